// The bad luck of a journey: a seed decides what happens to the phone and its network, and when.
#pragma once
#include "game/debug/journey/mishap_deck.h"
#include "game/debug/journey/robot.h"

namespace QIV::Debug {

class Mishaps {
 public:
  /// Takes the same names as MishapDeck. If `names` is empty, there are no mishaps.
  Mishaps(std::int32_t seed, std::string_view names);
  bool AreEnabled() const { return chosenMishaps.has_value(); }

  /// Decides what kind of player the robot is. Called before the journey begins.
  void ChoosePlayerKind(Robot& robot);
  /// Called before the second device's turn. Sometimes makes its player switch to the first device's account.
  void MaybeShareAccount(Robot& second, Robot& first);
  /// Called when the game starts. Continues the simulated mishaps of the last run: the network may stay off,
  /// and the disk full. Then schedules the next mishap.
  void ResumeAfterStart(Robot& robot);
  /// Called when the game ends, even if it was killed. While the disk is full, the game can't save its
  /// progress. If it was full until recently, the robot forgets what it knows of its accounts.
  void ForgetProgressAfterFullDisk(Robot& robot);
  /// Called before each frame. May kill the game, either immediately or after it has written some more files:
  /// see Simulation::Kill.
  void Update(Robot& robot, double seconds);
  /// Whether the error only says that the action queue can't be saved to the full disk.
  bool IsExpectedError(std::string_view error) const {
    return secondsSinceFullDisk < 1 && error.starts_with("[ActionService.SaveQueue]");
  }
  bool WantsQuit() const { return wantsQuit; }
  /// How long the player stays away: from a second to days.
  double RandomPauseSeconds(Robot& robot);
  bool Chance(float probability) { return random.Float() < probability; }

  /// Makes the network, the services and the disk work again.
  static void EndAll();

 private:
  /// A mishap that lasts a while. The game may stall until the mishap ends, but must then go on.
  struct LastingMishap {
    const char* noteAtEnd;
    void (*end)();
    double secondsLeft = 0;
  };

  void ResumeLastingMishaps(const Robot& robot);
  bool HasSavedSinceFullDisk() const;
  void MaybeHastenNextMishap();
  void UpdateLastingMishaps(Robot& robot, double seconds, bool endNow);
  void StartRandomMishap(Robot& robot);
  bool ShouldStayForChallenge(Robot& robot);
  void SkipToEndOfEvent(Robot& robot);
  void GoOffline(Robot& robot, float longest);
  void MaybeGoOfflineInTutorial(Robot& robot);
  void MaybePauseAtOffer(Robot& robot);
  void DisturbService(Robot& robot);
  void SlowServices(Robot& robot);
  void InterceptCalls(Robot& robot);
  void FillDisk(Robot& robot);
  void SwitchToOtherAccount(Robot& robot);
  void MaybeReturnToHomeAccount(Robot& robot, double seconds);

  Engine::Random random;
  std::optional<MishapDeck> chosenMishaps;
  double secondsUntilNext = 0;
  LastingMishap offline, faults, fullDisk;
  double secondsSinceFullDisk = 1e9;
  bool wantsQuit = false;
  int lastStep = 0;            // of the tutorial, in the previous frame
  bool wasOfferShown = false;  // in the previous frame
};

}  // namespace QIV::Debug
