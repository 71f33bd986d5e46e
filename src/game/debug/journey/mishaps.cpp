#include "game/debug/journey/mishaps.h"

#include "engine/system/device.h"
#include "engine/system/simulation.h"
#include "game/debug/journey/checks/challenges.h"
#include "game/debug/journey/sight.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "platform/faults.h"

namespace QIV::Debug {

using Engine::Device, Engine::Reachability;

namespace {
constexpr float longestBetweenMishaps = 45, longestOffline = 150, longestFaults = 40;  // seconds
constexpr float chanceAtDelicateMoment = 0.5f, chanceWhileLoading = 0.2f;
constexpr double suspiciousStall = 15;  // from then on a restart could hide that the game hangs

enum class Mishap { Offline, Faults, Pause, ChallengeEnds, Quit, Kill, KillWhileWriting };
constexpr Mishap mishapDeck[] = {Mishap::Offline,
                                 Mishap::Offline,
                                 Mishap::Faults,
                                 Mishap::Faults,
                                 Mishap::Faults,
                                 Mishap::Pause,
                                 Mishap::Pause,
                                 Mishap::Quit,
                                 Mishap::Kill,
                                 Mishap::Kill,
                                 Mishap::KillWhileWriting,
                                 Mishap::ChallengeEnds};
}  // namespace

Mishaps::Mishaps(std::int32_t seed) { random.Seed(seed); }

void Mishaps::Calm() {
  Device::SetNetwork(Reachability::WiFi);
  Platform::Faults::Clear();
}

void Mishaps::GameStarts() {
  wantsQuit = false;
  faultsFor = 0;
  Device::SetNetwork(offlineFor > 0 ? Reachability::None : Reachability::WiFi);
  untilNext =
      double(Chance(chanceWhileLoading) ? random.Float(0, 2) : random.Float(0, longestBetweenMishaps));
}

void Mishaps::Step(Robot& robot, double seconds) {
  // The game may wait for the network, but not for long once it is back.
  const bool stalls = robot.SecondsWithoutProgress() > suspiciousStall;
  if (offlineFor > 0 && ((offlineFor -= seconds) <= 0 || stalls)) {
    robot.Note("mishap: online again");
    offlineFor = 0;
    Device::SetNetwork(Reachability::WiFi);
    robot.NoteProgress();
  } else if (faultsFor > 0 && ((faultsFor -= seconds) <= 0 || stalls)) {
    robot.Note("mishap: the services work again");
    faultsFor = 0;
    Platform::Faults::Clear();
    robot.NoteProgress();
  }
  if (robot.TakeDelicateMoment() && Chance(chanceAtDelicateMoment))
    untilNext = Chance(0.5f) ? double(random.Float(0, 0.3f)) : double(random.Float(0, 8));
  if ((untilNext -= seconds) > 0 || stalls) return;
  untilNext = double(random.Float(0, longestBetweenMishaps));
  Strike(robot);
}

void Mishaps::Strike(Robot& robot) {
  switch (mishapDeck[random.Int(0, std::size(mishapDeck))]) {
    case Mishap::Offline:
      robot.Note("mishap: offline");
      offlineFor = double(random.Float(1, longestOffline));
      return Device::SetNetwork(Reachability::None);
    case Mishap::Faults: return DisturbService(robot);
    case Mishap::Pause: return robot.GoAway(SecondsAway(robot));
    case Mishap::ChallengeEnds: return SkipToEndOfChallenge(robot);
    case Mishap::Quit: wantsQuit = !Sight::Level() || !SparesChallenge(robot); return;
    case Mishap::Kill: return Engine::Simulation::Kill();
    case Mishap::KillWhileWriting: {
      const int writes = random.Int(1, 8);
      robot.Note("mishap: a kill after " + std::to_string(writes) + " more writes");
      return Engine::Simulation::Kill(writes);
    }
  }
}

/// So that it ends before the player's eyes, wherever that is. Most challenges are left to be played out.
void Mishaps::SkipToEndOfChallenge(Robot& robot) {
  constexpr float chanceOfEnding = 0.15f, mostSecondsLeft = 5;
  if (!Sight::GameIsLoaded()) return;
  const auto& challenge = com::kvib::qiv::service::DailyChallengeService::Instance();
  if (!challenge.HasReachedLevelToPlay() || !Chance(chanceOfEnding)) return;
  if (const double away = challenge.TimeLeft() - double(random.Float(0, mostSecondsLeft)); away > 0) {
    robot.Note("mishap: the challenge is about to end");
    robot.GoAway(away);
  }
}

void Mishaps::DisturbService(Robot& robot) {
  using Platform::Service;
  const int index =
      Chance(0.7f) ? static_cast<int>(Service::Backend) : random.Int(0, std::size(Platform::allServices));
  Platform::Faults& faults = Platform::Faults::Of(Platform::allServices[index]);
  const int calls = random.Int(1, 6);
  std::string what = "mishap: service " + std::to_string(index);
  switch (random.Int(0, 3)) {
    case 0:
      faults.FailNext(calls, Chance(0.5f) ? 503 : 0);
      what += " fails " + std::to_string(calls) + " calls";
      break;
    case 1:
      faults.LoseNextAnswers(calls);
      what += " loses " + std::to_string(calls) + " answers";
      break;
    default: faults.SetDelay(double(random.Float(0.1f, 5))); what += " is slow";
  }
  robot.Note(what);
  faultsFor = double(random.Float(1, longestFaults));
}

/// Else a robot that is out for a challenge's reward would hardly ever get through its levels.
bool Mishaps::SparesChallenge(Robot& robot) {
  constexpr float chanceOfSparing = 0.9f;
  const auto& seen = robot.Memory<ChallengesSeen>();
  return seen.seeksChallenges && seen.record && seen.record->IsUnfinished() && Chance(chanceOfSparing);
}

double Mishaps::SecondsAway(Robot& robot) {
  constexpr float hour = 3600, day = 24 * hour;
  constexpr float longest[] = {10, 10, hour, 8 * day};
  return double(random.Float(1, longest[SparesChallenge(robot) ? 0 : random.Int(0, std::size(longest))]));
}

}  // namespace QIV::Debug
