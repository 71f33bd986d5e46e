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
constexpr float maxSecondsBetween = 45, maxSecondsOffline = 150, maxSecondsOfFaults = 40;
constexpr float maxSecondsOfFullDisk = 60;
constexpr float chanceToFollowRequest = 0.5f, chanceWhileLoading = 0.2f;
constexpr double maxStallForMishaps = 15;  // seconds
constexpr float shortPause = 10;           // seconds; too short to miss a daily challenge
}  // namespace

Mishaps::Mishaps(std::int32_t seed, std::string_view names)
    : offline{"online again", [] { Device::SetNetwork(Reachability::WiFi); }},
      faults{"the services work again", &Faults::Clear},
      fullDisk{"the disk has free space again", [] { Engine::Simulation::FillDisk(false); }} {
  random.Seed(seed);
  if (!names.empty()) chosenMishaps.emplace(names);
}

void Mishaps::EndAll() {
  Device::SetNetwork(Reachability::WiFi);
  Faults::Clear();
  Engine::Simulation::FillDisk(false);
}

void Mishaps::ChoosePlayerKind(Robot& robot) {
  constexpr float chanceOfSlowHand = 0.3f;
  robot.DeviceMemory<LessonWatch>().isOn = chosenMishaps->Has(Mishap::OfflineInTutorials);
  if (chosenMishaps->Has(Mishap::LongPresses) && Chance(chanceOfSlowHand))
    robot.SetShortestPress(double(random.Float(0.22f, 0.7f)));
}

void Mishaps::MaybeShareAccount(Robot& second, Robot& first) {
  constexpr float chanceOfSharing = 0.6f;
  const std::string& person = first.DeviceMemory<AccountPlan>().homePerson;
  if (chosenMishaps->Has(Mishap::SharedAccount) && !person.empty() && Chance(chanceOfSharing))
    second.DeviceMemory<AccountPlan>().SwitchTo(second, person);
}

/// Keeps the network off and the disk full if that was so when the last run of the game ended.
void Mishaps::ResumeLastingMishaps(const Robot& robot) {
  faults.secondsLeft = 0;  // the services work again
  if (robot.HasOutdatedProgress()) {
    // The game must be able to load the progress from another device.
    offline.secondsLeft = 0;
    fullDisk.secondsLeft = 0;
  }
  const bool isOffline = offline.secondsLeft > 0, isDiskFull = fullDisk.secondsLeft > 0;
  Device::SetNetwork(isOffline ? Reachability::None : Reachability::WiFi);
  Engine::Simulation::FillDisk(isDiskFull);
  if (isDiskFull) secondsSinceFullDisk = 0;
}

void Mishaps::ResumeAfterStart(Robot& robot) {
  wantsQuit = false;
  ResumeLastingMishaps(robot);
  if (auto* social = Platform::EmbeddedSocial::Current(); social && chosenMishaps->Has(Mishap::OtherAccount))
    social->People().AddProfile({.id = "77", .name = "Cleo"});  // another person that the login window offers
  // The device may have been switched off since the last run. Its clock may then show a wrong time.
  if (chosenMishaps->Has(Mishap::WrongClock)) DeviceClock::MaybeRebootDevice(robot, random);
  constexpr float secondsOfLoading = 2;
  const bool happensWhileLoading = Chance(chanceWhileLoading);
  secondsUntilNext = double(random.Float(0, happensWhileLoading ? secondsOfLoading : maxSecondsBetween));
}

/// Whether the game has saved all progress, even if the disk was full for a while.
bool Mishaps::HasSavedSinceFullDisk() const {
  constexpr double maxSecondsUntilSaved = 300;
  if (Engine::Simulation::Killed()) return secondsSinceFullDisk > maxSecondsUntilSaved;
  return secondsSinceFullDisk > 0;  // a game that quits saves everything, unless the disk is still full
}

void Mishaps::ForgetProgressAfterFullDisk(Robot& robot) {
  if (HasSavedSinceFullDisk()) return;
  robot.Note("may have lost progress that the full disk could not store");
  robot.ForEachOwnAccount([](Memories& accountMemories) {
    accountMemories = {};
    auto& earnings = accountMemories.Of<Earnings>();
    earnings.diskWasFull = true;  // so that the checks allow for lost progress
    earnings.mustRecount = true;
  });
  // The game may even have lost the account that this robot usually plays.
  robot.DeviceMemory<AccountPlan>().ReplaceLostHomeAccount();
}

void Mishaps::Update(Robot& robot, double seconds) {
  // The game must first load the progress from another device. Mishaps would only delay this.
  if (robot.HasOutdatedProgress()) {
    const bool hasStartedWithoutLogin = Sight::GameIsLoaded() && !Sight::IsLoggedIn();
    wantsQuit = hasStartedWithoutLogin;  // the next start tries to log in again
    EndAll();
    return;
  }
  MaybeReturnToHomeAccount(robot, seconds);
  // While the game makes no progress, no mishap may happen: it could free a game that hangs, and so hide the
  // fault.
  const bool isStalled = robot.SecondsWithoutProgress() > maxStallForMishaps;
  UpdateLastingMishaps(robot, seconds, /*endNow=*/isStalled);
  if (chosenMishaps->Has(Mishap::OfflineInTutorials)) MaybeGoOfflineInTutorial(robot);
  if (chosenMishaps->Has(Mishap::Pause)) MaybePauseAtOffer(robot);
  if (robot.TakeMishapRequest()) MaybeHastenNextMishap();
  secondsUntilNext -= seconds;
  if (secondsUntilNext <= 0 && !isStalled) StartRandomMishap(robot);
}

/// Called when a mishap could reveal a fault, for example during a purchase. Sometimes lets the next one
/// happen soon, or almost immediately.
void Mishaps::MaybeHastenNextMishap() {
  if (!Chance(chanceToFollowRequest)) return;
  const float maxSeconds = Chance(0.5f) ? 0.3f : 8;
  secondsUntilNext = double(random.Float(0, maxSeconds));
}

/// Ends a lasting mishap when its time is up. With `endNow`, ends it earlier. Ends only one in each frame.
void Mishaps::UpdateLastingMishaps(Robot& robot, double seconds, bool endNow) {
  secondsSinceFullDisk = fullDisk.secondsLeft > 0 ? 0 : secondsSinceFullDisk + seconds;
  for (LastingMishap* mishap : {&offline, &faults, &fullDisk}) {
    if (mishap->secondsLeft <= 0) continue;
    mishap->secondsLeft -= seconds;
    if (mishap->secondsLeft > 0 && !endNow) continue;
    robot.Note("mishap: " + std::string(mishap->noteAtEnd));
    mishap->secondsLeft = 0;
    mishap->end();
    return robot.NoteProgress();  // from now on, the game has a full minute to make progress again
  }
}

/// Draws one of the journey's mishaps at random, and lets it happen.
void Mishaps::StartRandomMishap(Robot& robot) {
  secondsUntilNext = double(random.Float(0, maxSecondsBetween));
  const std::optional<Mishap> mishap = chosenMishaps->Draw(random);
  if (!mishap) return;
  switch (*mishap) {
    case Mishap::Offline: return GoOffline(robot, maxSecondsOffline);
    case Mishap::Faults: return DisturbService(robot);
    case Mishap::SlowAnswers: return SlowServices(robot);
    case Mishap::InterceptedCalls: return InterceptCalls(robot);
    case Mishap::Pause: return robot.PauseGameFor(RandomPauseSeconds(robot));
    case Mishap::WrongClock: return DeviceClock::SetInSettings(robot, random);
    case Mishap::EventEnds: return SkipToEndOfEvent(robot);
    case Mishap::FullDisk: return FillDisk(robot);
    case Mishap::OtherAccount: return SwitchToOtherAccount(robot);
    // A player who quits in the middle of a level may lose the challenge.
    case Mishap::Quit: wantsQuit = !Sight::Level() || !ShouldStayForChallenge(robot); return;
    case Mishap::Kill: return Engine::Simulation::Kill();
    case Mishap::KillWhileWriting: {
      const int writes = random.Int(1, 8);
      robot.Note("mishap: the game will be killed after " + std::to_string(writes) + " more writes");
      return Engine::Simulation::Kill(writes);
    }
    case Mishap::LongPresses:
    case Mishap::OfflineInTutorials:
    case Mishap::SharedAccount: return;  // Draw() never returns these
  }
}

void Mishaps::GoOffline(Robot& robot, float maxSeconds) {
  robot.Note("mishap: offline");
  offline.secondsLeft = double(random.Float(1, maxSeconds));
  Device::SetNetwork(Reachability::None);
}

/// Sometimes goes offline when a tutorial step begins. checks/lessons.cpp checks that later steps still
/// appear in the right levels.
void Mishaps::MaybeGoOfflineInTutorial(Robot& robot) {
  constexpr float chanceAtEachStep = 0.1f, maxSeconds = 240;
  const Vexo::FTUE::FTUEService* tutorials = ServiceLocator::GetFTUEService();
  if (!tutorials || !Sight::GameIsLoaded() ||
      tutorials->CurrentState() != Vexo::FTUE::FTUEService::State::FlowElementActive)
    return;
  const int step = static_cast<int>(tutorials->CurrentlyActiveFTUEFlowStep());
  const bool isNewStep = step != lastStep;
  lastStep = step;
  if (isNewStep && Chance(chanceAtEachStep)) GoOffline(robot, maxSeconds);
}

/// Sometimes pauses the game while a screen offers something for sale. The offer may be outdated when the
/// game continues.
void Mishaps::MaybePauseAtOffer(Robot& robot) {
  constexpr float chanceAtEachOffer = 0.5f, day = 24 * 3600;
  const Vexo::UIContainer* screen = Sight::TopScreen();
  const bool isOffer = dynamic_cast<const PurchaseConfirmUI*>(screen) ||
                       dynamic_cast<const DailyChallenge::DailyChallengesDesperateBuyUIContainer*>(screen);
  const bool isNewOffer = isOffer && !wasOfferShown;
  wasOfferShown = isOffer;
  if (!isNewOffer || !Chance(chanceAtEachOffer)) return;
  const float maxSeconds = ShouldStayForChallenge(robot) ? shortPause : day;
  robot.PauseGameFor(double(random.Float(1, maxSeconds)));
}

/// Whether a level or a screen of the event is open. `screens` is how the names of its screens begin.
static bool IsEventOpen(std::string_view screens, Gameplay::GameplayMode mode) {
  const Gameplay::GameplayService* level = Sight::Level();
  return Sight::NameOfView().starts_with(screens) || (level && level->GameplayMode() == mode);
}

/// Pauses the game until just before an event ends, so that it ends while the player watches. Does so rarely,
/// unless a screen or level of the event is open.
void Mishaps::SkipToEndOfEvent(Robot& robot) {
  constexpr float chanceOutside = 0.15f, chanceInside = 0.5f, maxSecondsLeft = 5;
  if (!Sight::GameIsLoaded()) return;
  using Gameplay::GameplayMode;
  const auto& challenge = DailyChallengeService::Instance();
  const auto& collection = CollectionEventService::Instance();
  const bool collectionIsOpen = IsEventOpen("CollectionEvent", GameplayMode::CollectionEvent);
  const bool challengeIsOpen = IsEventOpen("DailyChallenge", GameplayMode::DailyChallenge);
  // Ends the event that is open. If neither is, ends one of them at random.
  const bool endsCollection = collectionIsOpen || (!challengeIsOpen && Chance(0.5f));
  const bool canTakePart = endsCollection ? collection.IsAllowedToPlay() : challenge.HasReachedLevelToPlay();
  if (!canTakePart) return;
  if (!Chance(collectionIsOpen || challengeIsOpen ? chanceInside : chanceOutside)) return;
  const double secondsLeft = endsCollection ? collection.EventTimeLeft() : challenge.TimeLeft();
  const double pauseSeconds = secondsLeft - double(random.Float(0, maxSecondsLeft));
  if (pauseSeconds <= 0) return;
  robot.Note(endsCollection ? "mishap: the collection event is about to end"
                            : "mishap: the challenge is about to end");
  robot.PauseGameFor(pauseSeconds);
}

/// Makes one service fail some calls, lose some answers, or answer slowly.
void Mishaps::DisturbService(Robot& robot) {
  using Platform::Service;
  constexpr float chanceOfBackend = 0.7f;
  const int index = Chance(chanceOfBackend) ? static_cast<int>(Service::Backend)
                                            : random.Int(0, std::size(Platform::allServices));
  Faults& serviceFaults = Faults::Of(Platform::allServices[index]);
  constexpr int lostConnection = 0, unavailable = 503;  // statuses of failed calls
  const int calls = random.Int(1, 6);
  std::string note = "mishap: service " + std::to_string(index);
  switch (random.Int(0, 3)) {
    case 0:
      serviceFaults.FailNext(calls, Chance(0.5f) ? unavailable : lostConnection);
      note += " fails " + std::to_string(calls) + " calls";
      break;
    case 1:
      serviceFaults.LoseNextAnswers(calls);
      note += " loses " + std::to_string(calls) + " answers";
      break;
    default: serviceFaults.SetDelay(double(random.Float(0.1f, 5))); note += " is slow";
  }
  robot.Note(note);
  faults.secondsLeft = double(random.Float(1, maxSecondsOfFaults));
}

/// Slows down all answers, or delays some until the game has given up on the call (after 15 seconds).
void Mishaps::SlowServices(Robot& robot) {
  constexpr float giveUpAfter = 15, maxDelay = giveUpAfter - 1, maxDelayOfLateAnswer = 40;  // seconds
  if (Chance(0.5f)) {
    const double delay = double(random.Float(1, maxDelay));
    robot.Note("mishap: all answers take " + std::to_string(std::lround(delay)) + " s");
    for (const Platform::Service service : Platform::allServices) Faults::Of(service).SetDelay(delay);
  } else {
    const int calls = random.Int(1, 4);
    robot.Note("mishap: " + std::to_string(calls) + " answers come too late");
    Faults::Of(Platform::Service::Backend)
        .DelayNextAnswers(calls, double(random.Float(giveUpAfter, maxDelayOfLateAnswer)));
  }
  faults.secondsLeft = double(random.Float(1, maxSecondsOfFaults));
}

/// Simulates a hotel's login page, a firewall or a load balancer, which answers instead of the service or
/// cuts its answer short.
void Mishaps::InterceptCalls(Robot& robot) {
  constexpr int statuses[] = {200, 403, 404, 511}, maxCalls = 12;
  const int calls = random.Int(1, maxCalls);
  const int status = PickRandom(random, statuses);
  const bool cutsAnswers = Chance(0.3f);
  robot.Note("mishap: a portal or firewall " +
             (cutsAnswers ? "cuts answers short" : "answers with status " + std::to_string(status)));
  for (const Platform::Service service : Platform::allServices) {
    if (cutsAnswers)
      Faults::Of(service).CutNextAnswers(calls);
    else
      Faults::Of(service).FailNext(calls, status);
  }
  faults.secondsLeft = double(random.Float(1, maxSecondsOfFaults));
}

void Mishaps::FillDisk(Robot& robot) {
  robot.Note("mishap: the disk is full");
  fullDisk.secondsLeft = double(random.Float(1, maxSecondsOfFullDisk));
  secondsSinceFullDisk = 0;
  Engine::Simulation::FillDisk(true);
}

/// Does nothing if the robot couldn't return to its present account.
void Mishaps::SwitchToOtherAccount(Robot& robot) {
  auto& plan = robot.DeviceMemory<AccountPlan>();
  const bool canReturn = !robot.AccountMemory<ConnectedPerson>().id.empty();
  if (!plan.wantedPerson.empty() || !canReturn) return;
  robot.Note("mishap: wants to play another account");
  plan.SwitchTo(robot, AccountPlan::anyoneElse);
}

/// While the robot plays another account than its own, sometimes makes it switch back.
void Mishaps::MaybeReturnToHomeAccount(Robot& robot, double seconds) {
  constexpr float meanSecondsAway = 40;
  auto& plan = robot.DeviceMemory<AccountPlan>();
  const bool isAway = !robot.AccountId().empty() && !plan.IsAtHome(robot);
  const bool isAlreadySwitching = !plan.wantedPerson.empty(), canReturn = !plan.homePerson.empty();
  if (!isAway || isAlreadySwitching || !canReturn) return;
  if (!Chance(static_cast<float>(seconds) / meanSecondsAway)) return;
  robot.Note("mishap: wants its own account back");
  plan.SwitchTo(robot, plan.homePerson);
}

/// Whether to avoid quits and long pauses, which could end a challenge. Usually true while the robot plays a
/// challenge to reach the journey's goal.
bool Mishaps::ShouldStayForChallenge(Robot& robot) {
  constexpr float chanceOfProtection = 0.9f;
  const auto& seen = robot.AccountMemory<ChallengesSeen>();
  return seen.seeksChallenges && seen.progress && seen.progress->IsUnfinished() && Chance(chanceOfProtection);
}

double Mishaps::RandomPauseSeconds(Robot& robot) {
  constexpr float hour = 3600, day = 24 * hour;
  constexpr float limits[] = {shortPause, shortPause, hour, 8 * day};
  const float maxSeconds = ShouldStayForChallenge(robot) ? shortPause : PickRandom(random, limits);
  return double(random.Float(1, maxSeconds));
}

}  // namespace QIV::Debug
