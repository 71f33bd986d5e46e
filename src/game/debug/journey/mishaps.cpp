#include "game/debug/journey/mishaps.h"

#include "engine/system/device.h"
#include "engine/system/simulation.h"
#include "game/core/service_locator.h"
#include "game/debug/journey/account_plan.h"
#include "game/debug/journey/checks/challenges.h"
#include "game/debug/journey/checks/lessons.h"
#include "game/debug/journey/device_clock.h"
#include "game/debug/journey/sight.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/events/collection/collection_event_service.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/metagame/events/challenge/daily_challenge_level_ui.h"
#include "game/metagame/shop/purchase_confirm_ui.h"
#include "game/tutorial/ftue_service.h"
#include "platform/faults.h"
#include "platform/social/embedded_social.h"

namespace QIV::Debug {

using Engine::Device, Engine::Reachability, Platform::Faults;

namespace {
constexpr float longestBetweenMishaps = 45, longestOffline = 150, longestFaults = 40;  // seconds
constexpr float longestFullDisk = 60;
constexpr float chanceAtDelicateMoment = 0.5f, chanceWhileLoading = 0.2f;
// After this many seconds without progress, random mishaps stop. Otherwise, a mishap could free a game that
// hangs, and so hide the fault.
constexpr double suspiciousStall = 15;
}  // namespace

Mishaps::Mishaps(std::int32_t seed, std::string_view names)
    : offline{"online again", [] { Device::SetNetwork(Reachability::WiFi); }},
      faults{"the services work again", &Faults::Clear},
      fullDisk{"the disk has free space again", [] { Engine::Simulation::FillDisk(false); }} {
  random.Seed(seed);
  if (!names.empty()) deck.emplace(names);
}

void Mishaps::EndAll() {
  Device::SetNetwork(Reachability::WiFi);
  Faults::Clear();
  Engine::Simulation::FillDisk(false);
}

void Mishaps::Meets(Robot& robot) {
  constexpr float chanceOfSlowHand = 0.3f;
  robot.Memory<LessonWatch>().on = deck->Has(Mishap::OfflineLessons);
  if (deck->Has(Mishap::LongPresses) && Chance(chanceOfSlowHand))
    robot.SetShortestPress(double(random.Float(0.22f, 0.7f)));
}

void Mishaps::TakesTurn(Robot& second, Robot& first) {
  constexpr float chanceOfFirst = 0.6f;
  const std::string& person = first.Memory<AccountPlan>().homePerson;
  if (deck->Has(Mishap::SharedAccount) && !person.empty() && Chance(chanceOfFirst))
    second.Memory<AccountPlan>().Want(second, person);
}

void Mishaps::GameStarts(Robot& robot) {
  wantsQuit = false;
  faults.secondsLeft = 0;
  if (robot.IsBehind()) offline.secondsLeft = fullDisk.secondsLeft = 0;
  Device::SetNetwork(offline.secondsLeft > 0 ? Reachability::None : Reachability::WiFi);
  Engine::Simulation::FillDisk(fullDisk.secondsLeft > 0);
  if (fullDisk.secondsLeft > 0) sinceFullDisk = 0;
  if (auto* social = Platform::EmbeddedSocial::Current(); social && deck->Has(Mishap::OtherAccount))
    social->People().Join({.id = "77", .name = "Cleo"});  // another person that the login window offers
  if (deck->Has(Mishap::WrongClock)) DeviceClock::MayHaveBeenOff(robot, random);
  untilNext =
      double(Chance(chanceWhileLoading) ? random.Float(0, 2) : random.Float(0, longestBetweenMishaps));
}

/// If the disk was full until recently, the game may not have saved its latest progress. So the robot forgets
/// what it knows of its accounts.
void Mishaps::GameEnds(Robot& robot) {
  constexpr double secondsUntilAllIsWritten = 300;
  const double unsafe = Engine::Simulation::Killed() ? secondsUntilAllIsWritten : 0;
  if (sinceFullDisk > unsafe) return;
  robot.Note("may have lost progress that the full disk could not store");
  robot.ForItsAccounts([](Memories& known) {
    known = {};
    auto& earnings = known.Of<Earnings>();
    earnings.afterFullDisk = earnings.areUnknown = true;
  });
  // If the home account isn't connected with a person in the social network, the robot can't return to it.
  // The next account that the robot plays then becomes `home`.
  if (auto& plan = robot.Memory<AccountPlan>(); plan.homePerson.empty()) plan.home.clear();
}

void Mishaps::Step(Robot& robot, double seconds) {
  // The game must first load the progress from another device. Mishaps would only delay this.
  if (robot.IsBehind()) {
    wantsQuit = Sight::GameIsLoaded() && !Sight::IsLoggedIn();
    return EndAll();
  }
  sinceFullDisk = fullDisk.secondsLeft > 0 ? 0 : sinceFullDisk + seconds;
  WantWayBack(robot, seconds);
  const bool stalls = robot.SecondsWithoutProgress() > suspiciousStall;
  EndLastingMishaps(robot, seconds, stalls);
  if (deck->Has(Mishap::OfflineLessons)) DisturbLesson(robot);
  if (deck->Has(Mishap::Pause)) LeaveOffer(robot);
  if (robot.TakeDelicateMoment() && Chance(chanceAtDelicateMoment))
    untilNext = Chance(0.5f) ? double(random.Float(0, 0.3f)) : double(random.Float(0, 8));
  if ((untilNext -= seconds) > 0 || stalls) return;
  untilNext = double(random.Float(0, longestBetweenMishaps));
  StartMishap(robot);
}

void Mishaps::EndLastingMishaps(Robot& robot, double seconds, bool atOnce) {
  for (LastingMishap* mishap : {&offline, &faults, &fullDisk}) {
    if (mishap->secondsLeft <= 0 || ((mishap->secondsLeft -= seconds) > 0 && !atOnce)) continue;
    robot.Note("mishap: " + std::string(mishap->nameOfEnd));
    mishap->secondsLeft = 0;
    mishap->end();
    return robot.NoteProgress();
  }
}

void Mishaps::StartMishap(Robot& robot) {
  const auto mishap = deck->Draw(random);
  if (!mishap) return;
  switch (*mishap) {
    case Mishap::Offline: return GoOffline(robot, longestOffline);
    case Mishap::Faults: return DisturbService(robot);
    case Mishap::SlowAnswers: return SlowServices(robot);
    case Mishap::Pages: return InterceptCalls(robot);
    case Mishap::Pause: return robot.GoAway(SecondsAway(robot));
    case Mishap::WrongClock: return DeviceClock::Turn(robot, random);
    case Mishap::EventEnds: return SkipToEndOfEvent(robot);
    case Mishap::FullDisk: return FillDisk(robot);
    case Mishap::OtherAccount: return WantOtherAccount(robot);
    case Mishap::Quit: wantsQuit = !Sight::Level() || !ProtectsChallenge(robot); return;
    case Mishap::Kill: return Engine::Simulation::Kill();
    case Mishap::KillWhileWriting: {
      const int writes = random.Int(1, 8);
      robot.Note("mishap: the game will be killed after " + std::to_string(writes) + " more writes");
      return Engine::Simulation::Kill(writes);
    }
    case Mishap::LongPresses:
    case Mishap::OfflineLessons:
    case Mishap::SharedAccount: return;  // Draw() never returns these
  }
}

void Mishaps::GoOffline(Robot& robot, float longest) {
  robot.Note("mishap: offline");
  offline.secondsLeft = double(random.Float(1, longest));
  Device::SetNetwork(Reachability::None);
}

/// Sometimes goes offline when a tutorial step begins. checks/lessons.cpp checks that later steps still
/// appear in the right levels.
void Mishaps::DisturbLesson(Robot& robot) {
  constexpr float chanceAtEachLesson = 0.1f, longest = 240;
  const Vexo::FTUE::FTUEService* tutorials = ServiceLocator::GetFTUEService();
  if (!tutorials || !Sight::GameIsLoaded() ||
      tutorials->CurrentState() != Vexo::FTUE::FTUEService::State::FlowElementActive)
    return;
  const int lesson = static_cast<int>(tutorials->CurrentlyActiveFTUEFlowStep());
  if (std::exchange(lastLesson, lesson) != lesson && Chance(chanceAtEachLesson)) GoOffline(robot, longest);
}

/// Sometimes pauses the game while a screen offers something for sale. The offer may be outdated when the
/// game continues.
void Mishaps::LeaveOffer(Robot& robot) {
  constexpr float chanceAtEachOffer = 0.5f, day = 24 * 3600;
  const Vexo::UIContainer* screen = Sight::OpenTopScreen();
  const bool isOffer = dynamic_cast<const PurchaseConfirmUI*>(screen) ||
                       dynamic_cast<const DailyChallenge::DailyChallengesDesperateBuyUIContainer*>(screen);
  if (!std::exchange(offerStands, isOffer) && isOffer && Chance(chanceAtEachOffer))
    robot.GoAway(double(random.Float(1, ProtectsChallenge(robot) ? 10 : day)));
}

/// Pauses the game until just before an event ends, so that it ends while the player watches. Does so rarely,
/// unless a screen or level of the event is open.
void Mishaps::SkipToEndOfEvent(Robot& robot) {
  constexpr float chanceOfEnding = 0.15f, chanceInside = 0.5f, mostSecondsLeft = 5;
  if (!Sight::GameIsLoaded()) return;
  using Gameplay::GameplayMode;
  const auto& challenge = DailyChallengeService::Instance();
  const auto& collection = CollectionEventService::Instance();
  const Gameplay::GameplayService* level = Sight::Level();
  const auto isOpen = [&](std::string_view screens, GameplayMode mode) {
    return Sight::NameOfView().starts_with(screens) || (level && level->GameplayMode() == mode);
  };
  const bool collectionIsOpen = isOpen("CollectionEvent", GameplayMode::CollectionEvent);
  const bool challengeIsOpen = isOpen("DailyChallenge", GameplayMode::DailyChallenge);
  const bool ofCollection = collectionIsOpen || (!challengeIsOpen && Chance(0.5f));
  if (ofCollection ? !collection.IsAllowedToPlay() : !challenge.HasReachedLevelToPlay()) return;
  if (!Chance(collectionIsOpen || challengeIsOpen ? chanceInside : chanceOfEnding)) return;
  const double left = ofCollection ? collection.EventTimeLeft() : challenge.TimeLeft();
  if (const double away = left - double(random.Float(0, mostSecondsLeft)); away > 0) {
    robot.Note(ofCollection ? "mishap: the collection event is about to end"
                            : "mishap: the challenge is about to end");
    robot.GoAway(away);
  }
}

void Mishaps::DisturbService(Robot& robot) {
  using Platform::Service;
  const int index =
      Chance(0.7f) ? static_cast<int>(Service::Backend) : random.Int(0, std::size(Platform::allServices));
  Faults& service = Faults::Of(Platform::allServices[index]);
  const int calls = random.Int(1, 6);
  std::string what = "mishap: service " + std::to_string(index);
  switch (random.Int(0, 3)) {
    case 0:
      service.FailNext(calls, Chance(0.5f) ? 503 : 0);
      what += " fails " + std::to_string(calls) + " calls";
      break;
    case 1:
      service.LoseNextAnswers(calls);
      what += " loses " + std::to_string(calls) + " answers";
      break;
    default: service.SetDelay(double(random.Float(0.1f, 5))); what += " is slow";
  }
  robot.Note(what);
  faults.secondsLeft = double(random.Float(1, longestFaults));
}

/// Slows down all answers, or delays some until the game has given up on the call (after 15 seconds).
void Mishaps::SlowServices(Robot& robot) {
  constexpr float slowest = 14, latest = 40;
  if (Chance(0.5f)) {
    const double delay = double(random.Float(1, slowest));
    robot.Note("mishap: all answers take " + std::to_string(std::lround(delay)) + " s");
    for (const Platform::Service service : Platform::allServices) Faults::Of(service).SetDelay(delay);
  } else {
    const int calls = random.Int(1, 4);
    robot.Note("mishap: " + std::to_string(calls) + " answers come too late");
    Faults::Of(Platform::Service::Backend).DelayNextAnswers(calls, double(random.Float(15, latest)));
  }
  faults.secondsLeft = double(random.Float(1, longestFaults));
}

/// Simulates a hotel's login page, a firewall or a load balancer, which answers instead of the service or
/// cuts its answer short.
void Mishaps::InterceptCalls(Robot& robot) {
  constexpr int statuses[] = {200, 403, 404, 511}, mostCalls = 12;
  const int calls = random.Int(1, mostCalls), status = statuses[random.Int(0, std::size(statuses))];
  const bool cuts = Chance(0.3f);
  robot.Note("mishap: a portal or firewall " +
             (cuts ? "cuts answers short" : "answers with status " + std::to_string(status)));
  for (const Platform::Service service : Platform::allServices)
    cuts ? Faults::Of(service).CutNextAnswers(calls) : Faults::Of(service).FailNext(calls, status);
  faults.secondsLeft = double(random.Float(1, longestFaults));
}

void Mishaps::FillDisk(Robot& robot) {
  robot.Note("mishap: the disk is full");
  fullDisk.secondsLeft = double(random.Float(1, longestFullDisk));
  sinceFullDisk = 0;
  Engine::Simulation::FillDisk(true);
}

/// Leaves the account only if the robot can return to it.
void Mishaps::WantOtherAccount(Robot& robot) {
  auto& plan = robot.Memory<AccountPlan>();
  if (!plan.wanted.empty() || robot.OfAccount<ConnectedPerson>().id.empty()) return;
  robot.Note("mishap: wants to play another account");
  plan.Want(robot, AccountPlan::anyoneElse);
}

void Mishaps::WantWayBack(Robot& robot, double seconds) {
  constexpr float meanStay = 40;  // seconds
  auto& plan = robot.Memory<AccountPlan>();
  if (!plan.wanted.empty() || robot.AccountId().empty() || plan.IsHome(robot) || plan.homePerson.empty() ||
      !Chance(static_cast<float>(seconds) / meanStay))
    return;
  robot.Note("mishap: wants its own account back");
  plan.Want(robot, plan.homePerson);
}

/// Whether to avoid quits and long pauses, which could end a challenge. Usually true while the robot plays a
/// challenge to reach the journey's goal.
bool Mishaps::ProtectsChallenge(Robot& robot) {
  constexpr float chanceOfSparing = 0.9f;
  const auto& seen = robot.OfAccount<ChallengesSeen>();
  return seen.seeksChallenges && seen.record && seen.record->IsUnfinished() && Chance(chanceOfSparing);
}

double Mishaps::SecondsAway(Robot& robot) {
  constexpr float hour = 3600, day = 24 * hour;
  constexpr float longest[] = {10, 10, hour, 8 * day};
  return double(random.Float(1, longest[ProtectsChallenge(robot) ? 0 : random.Int(0, std::size(longest))]));
}

}  // namespace QIV::Debug
