// One player of a journey. It may read any state of the game, and acts through the engine's input alone.
#pragma once
#include <deque>
#include <functional>
#include <optional>
#include <set>
#include <string>

#include "engine/app/tap_targets.h"
#include "engine/base/random.h"
#include "engine/input/input.h"
#include "game/debug/journey/memories.h"

namespace QIV::Debug {

/// It has a device of its own, and outlasts the starts of its game.
class Robot {
 public:
  Robot(std::string profile, std::int32_t seed, KnownAccounts& accounts);
  const std::string& Profile() const { return profile; }

  // ---- For rules and checks

  /// Names as in engine/app/tap_targets.h. False when no finger reaches it. Else the robot taps it as soon as
  /// it stands still, and follows no rule meanwhile.
  bool Tap(std::string_view name);
  /// Down at the pixel, and up after so many seconds.
  void Press(Engine::Vec2 pixel, double seconds, std::string_view what);
  void PressBackKey();
  void Type(std::string_view text);
  /// Puts the phone aside, until a life is back for example.
  void GoAway(double seconds, const std::function<void()>& meanwhile = {});

  /// Its own generator: a rule never draws from the game's.
  bool Chance(float probability) { return random.Float() < probability; }
  Engine::Random& Random() { return random; }
  /// What a rule or check remembers of this device, also over a restart.
  template <class T>
  T& Memory() {
    return memories.Of<T>();
  }
  /// What is known of the account that is played, on whichever device. It is blank while the game changes the
  /// account, and while it has not heard yet what another device has done.
  template <class T>
  T& OfAccount() {
    return account.memories->Of<T>();
  }
  /// Empty while OfAccount is blank.
  const std::string& AccountId() const { return account.id; }
  /// Seconds of frames in all starts of this device.
  double Time() const { return time; }
  /// The number of this start, counted over all devices of the journey; 0 before the first.
  int Starts() const { return starts; }
  /// How often it has pressed the screen or the back key.
  int Presses() const { return presses; }
  /// Where its finger is down.
  std::optional<Engine::Vec2> Finger() const { return fingerDown; }

  /// The game has come nearer to a goal. A minute without this is a fault; taps alone don't count.
  void NoteProgress() { stalled = 0; }
  /// The next seconds are a bad time for the game to end, so mishaps like them: a level is won, a purchase
  /// made.
  void NoteDelicateMoment() { delicate = true; }
  /// A line for the report of a fault.
  void Note(std::string_view what);
  /// Ends the journey. The first fault holds.
  void Fail(std::string what);

  // ---- For the journey

  /// Notes go to stderr as they come.
  void Echo(bool on) { echo = on; }
  void GameStarts(int number);
  /// Every press lasts at least so long.
  void SetShortestPress(double seconds) { shortestPress = seconds; }
  /// The checks, after a frame of so many seconds.
  void Look(double seconds);
  /// The first rule that fits, unless the hand is busy. `errands`: else it only answers what comes up.
  void Act(bool errands);
  bool ChecksAreSettled();
  /// What is known of each account that this device has played last.
  void ForItsAccounts(const std::function<void(Memories&)>& change);
  /// Another device has played the account since, and this one has not heard of it yet.
  bool IsBehind() const { return isBehind; }

  double SecondsWithoutProgress() const { return stalled; }
  bool TakeDelicateMoment() { return std::exchange(delicate, false); }
  /// The name of a view that it has just looked at for the first time.
  std::optional<std::string> TakeNewView() { return std::exchange(newView, std::nullopt); }
  const std::string& Fault() const { return fault; }
  /// Its last taps and what else was noted, a line each.
  std::string LastNotes() const;

 private:
  void FollowTarget();
  void WatchAccount();
  void ForgetAccount();
  void WatchView(double seconds);
  void Rest() { busyFor = double(random.Float(0.1f, 0.4f)); }

  const std::string profile;
  Engine::Random random;
  Memories memories;
  KnownAccounts& accounts;
  struct {
    std::string id;
    Memories* memories;
  } account;
  Memories ofNobody;
  bool isBehind = false;
  double time = 0, stalled = 0;
  int starts = 0, presses = 0;
  bool delicate = false, echo = false;
  std::string fault;
  std::deque<std::string> notes;

  double busyFor = 0, shortestPress = 0;
  std::optional<Engine::Vec2> fingerDown;
  std::optional<Engine::TapTarget> aimedAt;

  std::set<std::string> knownViews;
  std::string view;
  double viewSeconds = 0;
  std::optional<std::string> newView;
};

}  // namespace QIV::Debug
