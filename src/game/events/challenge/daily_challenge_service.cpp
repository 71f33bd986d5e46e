#include "game/events/challenge/daily_challenge_service.h"

#include <algorithm>

#include "engine/assets/bundle.h"
#include "game/backend/backend_service.h"
#include "game/core/app.h"
#include "game/core/i_game_service.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"
#include "game/core/time/time_provider_service.h"
#include "game/events/challenge/daily_challenges_theme_config.h"
#include "game/events/i_event_screens.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/economy/reward_service.h"
#include "game/player/islands/island_data.h"
#include "game/player/user_service/user_service.h"
#include "game/services/notifications/notification_service.h"
#include "game/tutorial/steps.h"
#include "game/util/list_extensions.h"
#include "game/util/script_localization.h"
#include "game/util/time_helper.h"

namespace com::kvib::qiv::service {

using Engine::Listen;
using QIV::ServerNow;
using QIV::ServiceLocator;
using QIV::TimeProviderService;
using QIV::Gameplay::GameplayMode;
using QIV::Gameplay::IGameplayService;
using std::chrono::seconds;

namespace {

IGameplayService& LevelSession() { return *ServiceLocator::GetGameService()->Gameplay(); }
/// The number of the next main level, counted from 1.
int NextLevelNumber() { return QIV::Backend::UserService::Instance().CurrentLevel + 1; }

std::vector<QIV::Reward> RewardsOf(const std::string& itemId) {
  const auto* rewards = CatalogService::Instance().GetItemRewards(itemId);
  return rewards ? *rewards : std::vector<QIV::Reward>();
}

void NotifyIn(seconds delay, data::DailyChallengeThemeId themeId, const char* term) {
  auto* notifications = ServiceLocator::GetNotificationService();
  if (delay <= seconds(0) || !notifications) return;
  if (const auto theme = data::DailyChallengesThemeConfig::GetConfigById(themeId))
    notifications->ScheduleLocalNotification(
        lib::time::TimeProviderService::Instance().DeviceTimeNow() + delay,
        Loc::ScriptLocalization::Get(theme->LocalizationPrefix() + term), /*discardDuringSleep=*/true);
}

}  // namespace

void DailyChallengeService::Initialize() {
  if (std::exchange(initialized, true)) return;
  using Self = DailyChallengeService;
  Vexo::App::OnApplicationQuitEvent().RegisterListener(Listen<&Self::ApplicationQuitEvent>(this));
  Vexo::App::OnApplicationPauseEvent().RegisterListener(Listen<&Self::ApplicationPauseEvent>(this));
  // Until the time server answers, a wrong clock may have selected the wrong challenge, or none.
  TimeProviderService::Instance().EventOnNtpSyncDone().RegisterListener(
      Listen<&Self::UpdateCurrentChallenge>(this));
  LoadCacheFiles();
  UpdateCurrentChallenge();
  NoteChallengeThatEndedWhileAway();
}

void DailyChallengeService::NoteChallengeThatEndedWhileAway() {
  if (!playerData || !playerData->IsUnfinished() || IsTutorialChallenge()) return;
  if (dailyChallenge && dailyChallenge->Id == playerData->Id) return;
  const Entry* entry = GetDailyChallengConfigById(playerData->Id);
  if (const auto index = static_cast<std::size_t>(playerData->ThemeIndex);
      entry && index < entry->Themes().size())
    endedDailyChallengeThemeId = entry->Themes()[index];
  // If there is a new challenge, its record will replace this one.
  if (dailyChallenge) return;
  KeepResumableRecord();
  playerData->Failed = true;
  SavePlayerData(/*saveRemotely=*/false);  // the backend gets the record after the login
}

void DailyChallengeService::KeepResumableRecord() {
  if (!playerData || resumablePlayerData || TimeProviderService::Instance().IsServerTimeAvailable()) return;
  resumablePlayerData = playerData;
  resumableFile.Write(Engine::ToJsonText(*playerData));
}

void DailyChallengeService::ResumeRecord() {
  if (!resumablePlayerData) return;
  const std::optional<Player> latest = std::exchange(playerData, resumablePlayerData);
  const std::optional<Challenge> current = CreateDailyChallengeData();
  playerData = latest;
  const bool goesOn = current && current->Id == resumablePlayerData->Id;
  // Keep the resumable record until the server's time is known and the calendar has a challenge for today.
  // CreateDailyChallengeData depends on playerData, so its result may now differ from `current`.
  const bool knowsToday =
      TimeProviderService::Instance().IsServerTimeAvailable() && CreateDailyChallengeData();
  if (!goesOn && !knowsToday) return;

  const Player resumed = *std::exchange(resumablePlayerData, {});
  if (goesOn) {
    endedDailyChallengeThemeId = ThemeId::None;
    TakePlayerData(resumed);
    // While the game is starting, saves only on this device. The backend gets the record after the login.
    SavePlayerData(/*saveRemotely=*/gameIsInitialized);
  }
  resumableFile.Delete();
}

void DailyChallengeService::GameInitializationFinished() {
  if (std::exchange(gameIsInitialized, true)) return;
  using Self = DailyChallengeService;
  ServiceLocator::GetGameService()->OnMetagameStarted().RegisterListener(Listen<&Self::StartIfAble>(this));
  // A loaded account may have the level and the pets that a challenge needs.
  QIV::Backend::UserService::Instance().OnInventoryLoaded.RegisterListener(Listen<&Self::StartIfAble>(this));
  LevelSession().OnLevelStarted().RegisterListener(Listen<&Self::LevelStarted>(this));
  LevelSession().OnLevelEnded().RegisterListener(Listen<&Self::LevelEnded>(this));
  UpdateCurrentChallenge();  // adds the rewards, which are unknown until the catalog is loaded
}

// ---- what the player may do

bool DailyChallengeService::IsFeatureEnabled() const {
  return config && config->Activated() && ServiceLocator::GetGameService();
}

bool DailyChallengeService::HasReachedLevelToPlay() const {
  return IsFeatureEnabled() && NextLevelNumber() >= config->AvailableFromLevel();
}

bool DailyChallengeService::ShowSignPost() const {
  return IsFeatureEnabled() && NextLevelNumber() >= config->SignPostAvailableFromLevel() &&
         NextLevelNumber() < config->AvailableFromLevel();
}

bool DailyChallengeService::IsAbleToPlay() const {
  return HasReachedLevelToPlay() && dailyChallenge && playerData && playerData->IsUnfinished() &&
         playerData->Id == dailyChallenge->Id;
}

bool DailyChallengeService::IsAbleToStart() const {
  if (!gameIsInitialized || !HasReachedLevelToPlay()) return false;
  if (!playerData) return true;
  if (!dailyChallenge || dailyChallenge->Id == playerData->Id) return false;
  return !IsTutorialChallenge() || dailyChallenge->StartDateUtc > playerData->TutorialFinishedUtc;
}

// ---- the current challenge

std::string DailyChallengeService::LocalizationPrefix() const {
  if (!dailyChallenge) return {};
  const auto theme = data::DailyChallengesThemeConfig::GetConfigById(dailyChallenge->Theme);
  return theme ? theme->LocalizationPrefix() : std::string();
}

int DailyChallengeService::TimeLeft() const {
  if (!dailyChallenge) return -1;
  return static_cast<int>(
      std::chrono::duration_cast<seconds>(dailyChallenge->EndDateUtc - ServerNow()).count());
}

std::string DailyChallengeService::TimeLeftFormated() const {
  const int left = TimeLeft();
  return left < 0 ? "-" : lib::util::TimeHelper::FormatDuration(left);
}

int DailyChallengeService::CurrentLevelId() const {
  if (!dailyChallenge || !playerData) return 0;
  const auto index = static_cast<std::size_t>(playerData->LevelIndex);
  return index < dailyChallenge->Levels.size() ? dailyChallenge->Levels[index] : 0;
}

int DailyChallengeService::CurrentLevelIndex() const {
  if (!playerData) return 0;
  const auto& visible = VisibleDailyChallenge();
  return playerData->ThemeIndex * (visible ? static_cast<int>(visible->Levels.size()) : 0) +
         playerData->LevelIndex;
}

std::optional<DailyChallengeService::Challenge> DailyChallengeService::CreateDailyChallengeData() const {
  if (!config || !config->Activated()) return {};
  const Vexo::DateTime now = ServerNow();
  const bool tutorialHasTimeLeft = IsTutorialChallenge() && playerData->TutorialEndUtc >= now;
  std::optional<Challenge> challenge = tutorialHasTimeLeft && playerData->IsUnfinished()
                                           ? CreateTutorialChallenge()
                                           : CreateChallengeOfEntry(now);
  // Keep the tutorial challenge after its last level, like any other challenge: the overview must still show
  // the result.
  if (!challenge && tutorialHasTimeLeft && IsFinishedTutorialCurrent()) challenge = dailyChallenge;
  return challenge;
}

std::optional<DailyChallengeService::Challenge> DailyChallengeService::CreateChallengeOfEntry(
    Vexo::DateTime now) const {
  const auto& entries = config->DailyChallenges();
  const auto entry = std::ranges::find_if(
      entries, [&](const Entry& each) { return each.StartDateUtc() <= now && each.EndDateUtc() >= now; });
  if (entry == entries.end() || entry->Themes().empty()) return {};
  // Skips a challenge that began before the player had finished the tutorial.
  if (IsTutorialChallenge() && entry->StartDateUtc() <= playerData->TutorialFinishedUtc) return {};

  auto index =
      static_cast<std::size_t>(playerData && playerData->Id == entry->Id() ? playerData->ThemeIndex : 0);
  if (index >= entry->Themes().size()) index = 0;
  const auto definition = std::ranges::find(config->Themes(), entry->Themes()[index],
                                            &vo::dailychallenge::DailyChallengeConfigThemeVO::Theme);
  if (definition == config->Themes().end()) return {};
  const auto theme = definition->ApplyOverrides(*entry);
  return Challenge{.Id = entry->Id(),
                   .StartDateUtc = entry->StartDateUtc(),
                   .EndDateUtc = entry->EndDateUtc(),
                   .Levels = theme.Levels(),
                   .Theme = theme.Theme(),
                   .RewardItemId = theme.RewardItemId(),
                   .Rewards = RewardsOf(theme.RewardItemId()),
                   .TotalThemes = static_cast<int>(entry->Themes().size())};
}

DailyChallengeService::Challenge DailyChallengeService::CreateTutorialChallenge() const {
  return {.Id = TUTORIAL_ID,
          .StartDateUtc = playerData->TutorialEndUtc - seconds(config->TutorialDurationInSeconds()),
          .EndDateUtc = playerData->TutorialEndUtc,
          .Levels = config->TutorialLevels(),
          .Theme = config->TutorialTheme(),
          .RewardItemId = TUTORIAL_REWARD_ITEM_ID,
          .Rewards = RewardsOf(TUTORIAL_REWARD_ITEM_ID),
          .TotalThemes = 1};
}

bool DailyChallengeService::IsFinishedTutorialCurrent() const {
  return dailyChallenge && dailyChallenge->Id == TUTORIAL_ID && !playerData->IsUnfinished();
}

/// Corrects the time at which the tutorial was finished, if a wrong clock has set it to the future. No other
/// challenge starts before that time.
void DailyChallengeService::CorrectTutorialFinish() {
  if (!IsTutorialChallenge() || !TimeProviderService::Instance().IsServerTimeAvailable() ||
      playerData->TutorialFinishedUtc <= ServerNow())
    return;
  playerData->TutorialFinishedUtc = ServerNow();
  SavePlayerData(/*saveRemotely=*/false);
}

/// Called after any change of time, configuration or record. Changes nothing if the current challenge is up
/// to date.
void DailyChallengeService::UpdateCurrentChallenge() {
  CorrectTutorialFinish();
  ResumeRecord();
  std::optional<Challenge> fresh = CreateDailyChallengeData();
  if (dailyChallenge && (!fresh || fresh->Id != dailyChallenge->Id)) EndCurrentChallenge();
  SetCurrentChallenge(std::move(fresh));
  StartDailyChallenge(/*forceStart=*/false);
}

void DailyChallengeService::SetCurrentChallenge(std::optional<Challenge> challenge) {
  dailyChallenge = std::move(challenge);
  ScheduleEvents();
}

void DailyChallengeService::EndCurrentChallenge() {
  const Challenge ended = *dailyChallenge;
  CleanUp();
  // Only tell the player about the end if this challenge was still unfinished.
  if (playerData && playerData->Id == ended.Id && playerData->IsUnfinished())
    endedDailyChallengeThemeId = ended.Theme;
  OnDailyChallengeEnded.CallListeners(ended);
}

void DailyChallengeService::ScheduleEvents() {
  auto& routines = *Vexo::ServiceLocator::GetRoutineService();
  routines.StopRoutine(std::exchange(eventExecution, {}));
  std::optional<Vexo::DateTime> due;
  if (dailyChallenge) due = dailyChallenge->EndDateUtc;
  if (!dailyChallenge || IsFinishedTutorialCurrent())
    if (const Entry* next = GetNextDailyChallengeConfigEntry())
      due = std::min(next->StartDateUtc(), due.value_or(Vexo::DateTime::max()));
  if (due) eventExecution = routines.StartRoutine(UpdateCurrentChallengeAfter(*due));
}

/// Compares the server's time with `date` in each frame, as timers stop while the game is in the background.
Engine::Routine DailyChallengeService::UpdateCurrentChallengeAfter(Vexo::DateTime date) {
  co_await Engine::NextFrame();
  co_await Engine::Until([date] { return ServerNow() > date; });
  eventExecution = {};
  UpdateCurrentChallenge();
}

void DailyChallengeService::CleanUp() {
  dailyChallenge.reset();
  SetOutroDone();
  isIntroDialogDone = false;
  if (const auto levels = std::exchange(levelData, {})) Engine::Assets::Unload(levels.Get());
}

const Engine::Asset<QIV::Backend::AllLevelData>& DailyChallengeService::LevelData() {
  if (!levelData && dailyChallenge)
    levelData = Engine::Load<QIV::Backend::AllLevelData>(std::string(LEVEL_DATA_RESOURCE_FOLDER) + '/' +
                                                         LEVEL_DATA_FILE);
  return levelData;
}

// ---- what the island must still show

void DailyChallengeService::SetOutroDone() {
  oldDailyChallenge.reset();
  isLastOutroDue = false;
}

void DailyChallengeService::SetCurrentThemeIntroductionDone() {
  if (!playerData) return;
  playerData->IntroductionDoneIndex = playerData->ThemeIndex;
  endedDailyChallengeThemeId = ThemeId::None;  // it is too late to announce the end of the last challenge
  SavePlayerData(/*saveRemotely=*/true);
}

void DailyChallengeService::ShowEndOfChallengeUI(const std::function<void()>& onContinue) {
  const ThemeId ended = std::exchange(endedDailyChallengeThemeId, ThemeId::None);
  const std::function<void()> callback = onContinue ? onContinue : [] {};
  QIV::IEventScreens& screens = QIV::IEventScreens::Get();
  const bool shown = ended != ThemeId::None &&
                     (GetNextDailyChallengeConfigEntry() ? screens.ShowEndOfChallenge(callback, ended)
                                                         : screens.ShowNoMoreChallenges(callback, ended));
  if (!shown) callback();
}

// ---- the configuration

const DailyChallengeService::Entry* DailyChallengeService::GetNextDailyChallengeConfigEntry() const {
  if (!IsFeatureEnabled()) return nullptr;
  const auto& entries = config->DailyChallenges();
  const auto next = std::ranges::find_if(
      entries, [now = ServerNow()](const Entry& entry) { return entry.StartDateUtc() >= now; });
  return next == entries.end() ? nullptr : &*next;
}

const DailyChallengeService::Entry* DailyChallengeService::GetDailyChallengConfigById(
    std::string_view id) const {
  if (!config) return nullptr;
  const auto found = std::ranges::find(config->DailyChallenges(), id, &Entry::Id);
  return found == config->DailyChallenges().end() ? nullptr : &*found;
}

// ---- playing

void DailyChallengeService::StartDailyChallenge(bool forceStart) {
  if (!forceStart && !IsAbleToStart()) return;
  if (!config || (playerData && !dailyChallenge)) return;  // there is no challenge to start

  const QIV::Metagame::IslandData& island = *ServiceLocator::GetBackendService()->GetRandomInhabitedIsland();
  auto pets = island.AssociatedPetIDs();
  Player started{.Id = playerData ? dailyChallenge->Id : TUTORIAL_ID,
                 .AffectedIslandIndex = island.Index(),
                 .AffectedPetId = ListExtensions::TakeOneRandomElement(pets, Engine::Random::Visuals())};
  if (!playerData) started.TutorialEndUtc = ServerNow() + seconds(config->TutorialDurationInSeconds());
  KeepResumableRecord();
  playerData = std::move(started);
  SetCurrentChallenge(CreateDailyChallengeData());

  QIV::FTUE::DurationExtensions::Reset(QIV::FTUE::FTUEStep::ContextualDailyChallengeIntroduction);
  SavePlayerData(/*saveRemotely=*/true);
  OnDailyChallengeStarted.CallListeners();
}

void DailyChallengeService::LevelStarted() {
  playerDataAtLevelStart.reset();
  if (LevelSession().GameplayMode() != GameplayMode::DailyChallenge) return;
  playerDataAtLevelStart = playerData;
  playedDailyChallenge = dailyChallenge;
}

void DailyChallengeService::LevelEnded(bool won) {
  const bool opensChallenges = won && !playerData && IsFeatureEnabled() &&
                               LevelSession().GameplayMode() == GameplayMode::Standard &&
                               NextLevelNumber() + 1 == config->AvailableFromLevel();
  StartDailyChallenge(/*forceStart=*/opensChallenges);

  // The level doesn't count if another challenge has begun meanwhile, or another device has passed this
  // level.
  const std::optional<Player> before = std::exchange(playerDataAtLevelStart, {});
  if (!before || !IsAbleToPlay() || before->Id != playerData->Id ||
      before->ThemeIndex != playerData->ThemeIndex || before->LevelIndex != playerData->LevelIndex)
    return;
  if (!won)
    Fail();
  else if (++playerData->LevelIndex >= std::ssize(dailyChallenge->Levels))
    FinishTheme();
  SavePlayerData(/*saveRemotely=*/true);
}

void DailyChallengeService::FinishTheme() {
  isIntroDialogDone = false;
  // Another device may have finished the same theme, and added its reward already.
  if (RewardService& rewards = RewardService::Instance(); !rewards.ContainsReward(dailyChallenge->RewardId()))
    rewards.AddReward({.Id = dailyChallenge->RewardId(),
                       .ItemId = dailyChallenge->RewardItemId,
                       .Source = data::RewardSource::DailyChallenge,
                       .DateRequested = ServerNow()});

  if (playerData->ThemeIndex + 1 >= dailyChallenge->TotalThemes) {
    playerData->Completed = isLastOutroDue = true;
    FinishChallenge(dailyChallenge->Theme);
  } else {
    oldDailyChallenge = dailyChallenge;
    endedDailyChallengeThemeId = ThemeId::None;
    playerData->LevelIndex = 0;
    ++playerData->ThemeIndex;
    SetCurrentChallenge(CreateDailyChallengeData());
  }
  OnDailyChallengeFinished.CallListeners();
}

void DailyChallengeService::Fail() {
  isIntroDialogDone = false;
  playerData->Failed = true;
  FinishChallenge(VisibleDailyChallenge()->Theme);
  OnDailyChallengeFailed.CallListeners();
}

/// Called when the player has completed or failed the challenge.
void DailyChallengeService::FinishChallenge(ThemeId lastTheme) {
  endedDailyChallengeThemeId = lastTheme;
  oldDailyChallenge.reset();
  if (!IsTutorialChallenge()) return;
  playerData->TutorialFinishedUtc = ServerNow();
  ScheduleEvents();  // the next challenge may start before the tutorial's end date
}

void DailyChallengeService::Quit() {
  LevelEnded(/*won=*/false);
  LevelSession().Abandon();
  if (!QIV::IEventScreens::Get().ShowOverview(/*delay=*/0))
    ServiceLocator::GetGameService()->StartMetagame(/*levelWon=*/false);
}

void DailyChallengeService::ApplicationQuitEvent() {
  if (!playerDataAtLevelStart || LevelSession().State() != IGameplayService::States::Playing) return;
  if (LevelSession().CurrentTurn() > 0) LevelEnded(/*won=*/false);
}

void DailyChallengeService::ApplicationPauseEvent(bool paused) {
  if (!paused) return UpdateCurrentChallenge();
  SavePlayerData(/*saveRemotely=*/false);  // in case the last save failed
  if (HasReachedLevelToPlay()) ScheduleNotifications();
}

void DailyChallengeService::ScheduleNotifications() const {
  if (const Entry* next = GetNextDailyChallengeConfigEntry(); next && !next->Themes().empty())
    NotifyIn(std::chrono::ceil<seconds>(next->StartDateUtc() - ServerNow()), next->Themes().front(),
             "/notif_challenge_starts");
  if (dailyChallenge && playerData && playerData->IsUnfinished())
    NotifyIn(seconds(TimeLeft() - config->NotifyBeforeTheEndInSeconds()), dailyChallenge->Theme,
             "/notif_1_hour_left");
}

}  // namespace com::kvib::qiv::service
