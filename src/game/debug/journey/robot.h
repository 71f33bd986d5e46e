// A robot that plays the game. It can read any state of the game, but taps and types like a human player.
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

/// Has a device of its own, and outlives restarts of its game.
class Robot {
 public:
  Robot(std::string profile, std::int32_t seed, KnownAccounts& accounts);
  const std::string& Profile() const { return profile; }

  // ---- For rules and checks

  /// Makes the robot wait until the target stands still, and then tap it. Returns false if no finger can
  /// reach the target. engine/app/tap_targets.h explains the names.
  bool Tap(std::string_view name);
  /// Holds a finger on the pixel for the given time.
  void Press(Engine::Vec2 pixel, double seconds, std::string_view what);
  void PressBackKey();
  void Type(std::string_view text);
  /// Pauses the game for the given time, for example until a life is back.
  void GoAway(double seconds, const std::function<void()>& meanwhile = {});

  /// Returns true with this probability. Uses the robot's own random numbers, not the game's.
  bool Chance(float probability) { return random.Float() < probability; }
  Engine::Random& Random() { return random; }
  /// Returns this device's object of type T, in which rules and checks can store data. It survives restarts
  /// of the game.
  template <class T>
  T& Memory() {
    return memories.Of<T>();
  }
  /// Returns the current account's object of type T, which all devices share. While AccountId() is empty, the
  /// object is only temporary.
  template <class T>
  T& OfAccount() {
    return account.memories->Of<T>();
  }
  /// Empty while the game switches accounts, or still has to load progress made on another device.
  const std::string& AccountId() const { return account.id; }
  /// For how many seconds the game has run on this device, in all runs together. Pauses don't count.
  double Time() const { return time; }
  /// Grows with each start of the game on this device, but may skip numbers. 0 before the first start.
  int Starts() const { return starts; }
  /// How often the robot has pressed the screen or the back key.
  int Presses() const { return presses; }
  /// Where the robot's finger touches the screen, if it does.
  std::optional<Engine::Vec2> Finger() const { return fingerDown; }

  /// Call this when the game gets closer to a goal, not for mere taps. A minute without progress is a fault.
  void NoteProgress() { stalled = 0; }
  /// Call this when a mishap could reveal a fault, for example at a purchase. Makes a mishap more likely.
  void NoteDelicateMoment() { delicate = true; }
  /// Adds a note. The report of a fault includes the last notes.
  void Note(std::string_view what);
  /// Ends the journey. Only the first fault is reported.
  void Fail(std::string what);

  // ---- For the journey

  /// Whether to print each new note to stderr.
  void Echo(bool on) { echo = on; }
  void GameStarts(int number);
  /// Makes every press last at least this long.
  void SetShortestPress(double seconds) { shortestPress = seconds; }
  /// Runs the checks. `seconds` is the time since they last ran.
  void RunChecks(double seconds);
  /// Unless busy, follows the first rule that applies. Without `errands`, skips errands and shots.
  void Act(bool errands);
  bool ChecksAreSettled();
  /// Calls `change` with the memories of each account that was last played by this robot.
  void ForItsAccounts(const std::function<void(Memories&)>& change);
  /// Whether the account was played on another device, and this game hasn't loaded that progress yet.
  bool IsBehind() const { return isBehind; }

  double SecondsWithoutProgress() const { return stalled; }
  bool TakeDelicateMoment() { return std::exchange(delicate, false); }
  /// Returns the name of a view that the robot has just looked at for the first time.
  std::optional<std::string> TakeNewView() { return std::exchange(newView, std::nullopt); }
  const std::string& Fault() const { return fault; }
  /// Returns the last notes, which include taps, one per line.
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
