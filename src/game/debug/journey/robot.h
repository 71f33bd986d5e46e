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

/// Returns a random element of the list, which must not be empty.
template <class List>
const auto& PickRandom(Engine::Random& random, const List& list) {
  return list[static_cast<std::size_t>(random.Int(0, static_cast<int>(std::size(list))))];
}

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
  void PauseGameFor(double seconds, const std::function<void()>& meanwhile = {});

  /// Returns true with this probability. Uses the robot's own random numbers, not the game's.
  bool Chance(float probability) { return random.Float() < probability; }
  Engine::Random& Random() { return random; }
  /// Returns this device's object of type T, in which rules and checks can store data. It survives restarts
  /// of the game.
  template <class T>
  T& DeviceMemory() {
    return memories.Of<T>();
  }
  /// Returns the current account's object of type T, which all devices share. While AccountId() is empty, the
  /// object is only temporary.
  template <class T>
  T& AccountMemory() {
    return account.memories->Of<T>();
  }
  /// Empty while the game switches accounts, or still has to load progress made on another device.
  const std::string& AccountId() const { return account.id; }
  /// For how many seconds the game has run on this device, in all runs together. Pauses don't count.
  double PlayTime() const { return playTime; }
  /// Grows with each start of the game on this device, but may skip numbers. 0 before the first start.
  int StartNumber() const { return startNumber; }
  /// How often the robot has pressed the screen or the back key.
  int PressCount() const { return pressCount; }
  /// Where the robot's finger touches the screen, if it does.
  std::optional<Engine::Vec2> FingerPosition() const { return fingerDown; }

  /// Call this when the game gets closer to a goal, not for mere taps. A minute without progress is a fault.
  void NoteProgress() { secondsWithoutProgress = 0; }
  /// Asks the journey to simulate a mishap soon, such as a lost connection or a kill. Call this when a mishap
  /// could reveal a fault, for example at a purchase. The journey follows only some of these requests.
  void RequestMishap() { isMishapRequested = true; }
  /// Adds a note. The report of a fault includes the last notes.
  void Note(std::string_view what);
  /// Ends the journey. Only the first fault is reported.
  void Fail(std::string what);

  // ---- For the journey

  /// Whether to print each new note to stderr.
  void PrintNotes(bool on) { printsNotes = on; }
  /// Called when the game starts. Forgets taps and accounts of the last run that no longer apply.
  void PrepareForStart(int number);
  /// Makes every press last at least this long.
  void SetShortestPress(double seconds) { shortestPress = seconds; }
  /// Runs the checks. `seconds` is the time since they last ran, or 0 if they run again in the same frame.
  void RunChecks(double seconds);
  /// Unless busy, follows the first rule that applies. Without `errands`, skips errands and shots.
  void Act(bool errands);
  /// Whether no check waits for anything, such as an open order: see Check::settled.
  bool AreChecksSettled();
  /// Calls `change` with what the robots know of each account that was last played by this robot.
  void ForEachOwnAccount(const std::function<void(Memories&)>& change);
  /// Whether the account was played on another device, and this game hasn't loaded that progress yet.
  bool HasOutdatedProgress() const { return hasOutdatedProgress; }

  double SecondsWithoutProgress() const { return secondsWithoutProgress; }
  /// Whether RequestMishap() was called since the last call of this function.
  bool TakeMishapRequest() { return std::exchange(isMishapRequested, false); }
  /// Returns the name of a view that the robot has just looked at for the first time.
  std::optional<std::string> TakeNewView() { return std::exchange(newView, std::nullopt); }
  const std::string& Fault() const { return fault; }
  /// Returns the last notes, which include taps, one per line.
  std::string LastNotes() const;

 private:
  void TapTargetWhenStill();
  /// Whether this device has the account's latest progress.
  bool HasLatestProgress(const KnownAccount& knownAccount) const {
    return knownAccount.deviceWithLatestProgress == profile;
  }
  void NoticeUnsavedProgress();
  void LeaveOutdatedAccount();
  void UpdateAccount();
  void BeginAccount(const std::string& id);
  void MoveToThisDevice(const std::string& id, KnownAccount& knownAccount);
  void LeaveAccount();
  void UpdateView(double seconds);
  void DelayNextAction() { busySecondsLeft = double(random.Float(0.1f, 0.4f)); }

  const std::string profile;
  Engine::Random random;
  Memories memories;
  KnownAccounts& accounts;
  struct {
    std::string id;
    Memories* memories;
  } account;
  Memories memoriesWithoutAccount;
  bool hasOutdatedProgress = false;
  double playTime = 0, secondsWithoutProgress = 0;
  int startNumber = 0, pressCount = 0;
  bool isMishapRequested = false, printsNotes = false;
  std::string fault;
  std::deque<std::string> notes;

  double busySecondsLeft = 0, shortestPress = 0;
  std::optional<Engine::Vec2> fingerDown;
  std::optional<Engine::TapTarget> target;

  std::set<std::string> knownViews;
  std::string view;
  double secondsInView = 0;
  std::optional<std::string> newView;
};

}  // namespace QIV::Debug
