#include "game/events/challenge/daily_challenge_service.h"

#include <algorithm>

#include "engine/assets/bundle.h"
#include "engine/system/settings.h"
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

/// The theme of an ended challenge, if the player closed the game before being told about its end.
constexpr const char* unannouncedEndKey = "DailyChallenge/UnannouncedEnd";

IGameplayService& LevelSession() { return *ServiceLocator::GetGameService()->Gameplay(); }
/// The number of the main level that the player plays now or next, counted from 1.
int CurrentLevelNumber() { return QIV::Backend::UserService::Instance().CurrentLevel + 1; }

std::vector<QIV::Reward> RewardsOf(const std::string& itemId) {
  const auto* rewards = CatalogService::Instance().GetItemRewards(itemId);
  return rewards ? *rewards : std::vector<QIV::Reward>();
}

/// Schedules a notification whose text is a term of the theme. Does nothing if `delay` isn't positive.
void ScheduleThemeNotification(seconds delay, data::DailyChallengeThemeId themeId, const char* term) {
  auto* notifications = ServiceLocator::GetNotificationService();
  if (delay <= seconds(0) || !notifications) return;
  if (const auto theme = data::DailyChallengesThemeConfig::GetConfigById(themeId))
    notifications->ScheduleLocalNotification(
        TimeProviderService::Instance().DeviceTimeIn(delay),
        Loc::ScriptLocalization::Get(theme->LocalizationPrefix() + '/' + term), /*discardAtNight=*/true);
}

}  // namespace

void DailyChallengeService::Initialize() {
  if (initialized) return;
  initialized = true;
  using Self = DailyChallengeService;
  Vexo::App::OnApplicationQuitEvent().RegisterListener(Listen<&Self::ApplicationQuitEvent>(this));
  Vexo::App::OnApplicationPauseEvent().RegisterListener(Listen<&Self::ApplicationPauseEvent>(this));
  // Until the time server answers, a wrong clock may have selected the wrong challenge, or none.
  TimeProviderService::Instance().EventOnNtpSyncDone().RegisterListener(
      Listen<&Self::UpdateCurrentChallenge>(this));
  LoadCacheFiles();
  endedDailyChallengeThemeId = static_cast<ThemeId>(Engine::Settings::Int(unannouncedEndKey));
  Engine::Settings::Delete(unannouncedEndKey);
  UpdateCurrentChallenge();
  HandleChallengeEndedWhileClosed();
}

/// If the player's challenge ended while the game was closed, a popup will announce its end. Marks the
/// challenge as failed, unless another one runs now.
void DailyChallengeService::HandleChallengeEndedWhileClosed() {
  if (!playerData || !playerData->IsUnfinished() || IsTutorialChallenge()) return;
  const bool stillRuns = dailyChallenge && dailyChallenge->Id == playerData->Id;
  if (stillRuns) return;

  const Entry* ended = GetDailyChallengConfigById(playerData->Id);
  const auto themeIndex = static_cast<std::size_t>(playerData->ThemeIndex);
  if (ended && themeIndex < ended->Themes().size()) endedDailyChallengeThemeId = ended->Themes()[themeIndex];

  if (dailyChallenge) return;  // the progress in the new challenge will replace the old progress
  KeepResumablePlayerData();   // in case only a wrong clock has ended the challenge
  playerData->Failed = true;
  SavePlayerData(/*saveRemotely=*/false);  // the backend gets the record after the login
}

/// Keeps a copy of the player's progress in an ended challenge, in case only a wrong clock has ended it. Does
/// nothing if the server's time is known.
void DailyChallengeService::KeepResumablePlayerData() {
  if (!playerData || resumablePlayerData || TimeProviderService::Instance().IsServerTimeAvailable()) return;
  resumablePlayerData = playerData;
  resumableFile.Write(Engine::ToJsonText(*playerData));
}

/// Whether the player could now continue the challenge that resumablePlayerData belongs to.
bool DailyChallengeService::IsResumableChallengeRunning() {
  std::swap(playerData, resumablePlayerData);  // CreateDailyChallengeData reads playerData
  const std::optional<Challenge> resumed = CreateDailyChallengeData();
  std::swap(playerData, resumablePlayerData);
  return resumed && resumed->Id == resumablePlayerData->Id;
}

/// Whether both the time and the calendar of challenges are up to date. An outdated calendar has no challenge
/// for today.
bool DailyChallengeService::IsScheduleCertain() const {
  return TimeProviderService::Instance().IsServerTimeAvailable() && CreateDailyChallengeData().has_value();
}

/// A wrong clock can end the player's challenge too early. resumablePlayerData is a copy of the progress in
/// that challenge. Restores the copy if the challenge still runs, and deletes it if the challenge has really
/// ended.
void DailyChallengeService::ResumeOrForgetEndedChallenge() {
  if (!resumablePlayerData) return;
  if (IsResumableChallengeRunning()) return RestoreResumablePlayerData();
  if (!IsScheduleCertain()) return;  // the challenge may still run, so keep the copy
  resumablePlayerData.reset();
  resumableFile.Delete();
}

/// Lets the player continue the challenge that a wrong clock had ended.
void DailyChallengeService::RestoreResumablePlayerData() {
  const Progress resumedProgress = *resumablePlayerData;
  resumablePlayerData.reset();  // otherwise, AdoptPlayerData would restore it again
  AdoptPlayerData(resumedProgress);
  // While the game is starting, saves only on this device. The backend gets the record after the login.
  SavePlayerData(/*saveRemotely=*/gameIsInitialized);
  resumableFile.Delete();
}

void DailyChallengeService::GameInitializationFinished() {
  if (gameIsInitialized) return;
  gameIsInitialized = true;
  using Self = DailyChallengeService;
  ServiceLocator::GetGameService()->OnMetagameStarted().RegisterListener(
      Listen<&Self::StartChallengeIfAble>(this));
  // A loaded account may have the level and the pets that a challenge needs.
  QIV::Backend::UserService::Instance().OnInventoryLoaded.RegisterListener(
      Listen<&Self::StartChallengeIfAble>(this));
  LevelSession().OnLevelStarted().RegisterListener(Listen<&Self::LevelStarted>(this));
  LevelSession().OnLevelEnded().RegisterListener(Listen<&Self::LevelEnded>(this));
  UpdateCurrentChallenge();  // adds the rewards, which are unknown until the catalog is loaded
}

// ---- what the player may do

bool DailyChallengeService::IsFeatureEnabled() const {
  return config && config->Activated() && ServiceLocator::GetGameService();
}

bool DailyChallengeService::HasReachedLevelToPlay() const {
  return IsFeatureEnabled() && CurrentLevelNumber() >= config->AvailableFromLevel();
}

bool DailyChallengeService::ShowSignPost() const {
  return IsFeatureEnabled() && CurrentLevelNumber() >= config->SignPostAvailableFromLevel() &&
         CurrentLevelNumber() < config->AvailableFromLevel();
}

bool DailyChallengeService::IsAbleToPlay() const {
  return HasReachedLevelToPlay() && dailyChallenge && playerData && playerData->IsUnfinished() &&
         playerData->Id == dailyChallenge->Id;
}

bool DailyChallengeService::IsAbleToStart() const {
  if (!gameIsInitialized || !HasReachedLevelToPlay()) return false;
  if (!playerData) return true;
  if (!dailyChallenge || dailyChallenge->Id == playerData->Id) return false;
  // Skip a challenge that began before the player had finished the tutorial.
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
  const auto& challenge = VisibleDailyChallenge();
  const int levelsPerTheme = challenge ? static_cast<int>(challenge->Levels.size()) : 0;
  return playerData->ThemeIndex * levelsPerTheme + playerData->LevelIndex;
}

/// Returns the challenge that must be current now: the player's tutorial challenge until it is finished, and
/// then the calendar's challenge.
std::optional<DailyChallengeService::Challenge> DailyChallengeService::CreateDailyChallengeData() const {
  if (!config || !config->Activated()) return {};
  const Vexo::DateTime now = ServerNow();
  const bool hasTutorialTimeLeft = IsTutorialChallenge() && playerData->TutorialEndUtc >= now;
  if (!hasTutorialTimeLeft) return CreateScheduledChallenge(now);
  return playerData->IsUnfinished() ? CreateTutorialChallenge() : ChallengeAfterFinishedTutorial(now);
}

/// Called when the player has completed or failed the tutorial challenge before its time is over. Returns the
/// calendar's challenge. Until there is one, the tutorial challenge stays, as the overview shows its result.
std::optional<DailyChallengeService::Challenge> DailyChallengeService::ChallengeAfterFinishedTutorial(
    Vexo::DateTime now) const {
  if (std::optional<Challenge> scheduled = CreateScheduledChallenge(now)) return scheduled;
  const bool isTutorialStillShown = dailyChallenge && dailyChallenge->Id == TUTORIAL_ID;
  return isTutorialStillShown ? dailyChallenge : std::nullopt;
}

/// Returns the calendar's challenge for this time, with the theme that the player has reached.
std::optional<DailyChallengeService::Challenge> DailyChallengeService::CreateScheduledChallenge(
    Vexo::DateTime now) const {
  const auto& entries = config->DailyChallenges();
  const auto entry = std::ranges::find_if(
      entries, [&](const Entry& each) { return each.StartDateUtc() <= now && each.EndDateUtc() >= now; });
  if (entry == entries.end() || entry->Themes().empty()) return {};
  // Skip a challenge that began before the player had finished the tutorial.
  if (IsTutorialChallenge() && entry->StartDateUtc() <= playerData->TutorialFinishedUtc) return {};

  const auto standardTheme = std::ranges::find(config->Themes(), ReachedThemeId(*entry),
                                               &vo::dailychallenge::DailyChallengeConfigThemeVO::Theme);
  if (standardTheme == config->Themes().end()) return {};
  // The calendar's entry may set another reward or other levels for the theme.
  const auto theme = standardTheme->ApplyOverrides(*entry);
  return Challenge{.Id = entry->Id(),
                   .StartDateUtc = entry->StartDateUtc(),
                   .EndDateUtc = entry->EndDateUtc(),
                   .Levels = theme.Levels(),
                   .Theme = theme.Theme(),
                   .RewardItemId = theme.RewardItemId(),
                   .Rewards = RewardsOf(theme.RewardItemId()),
                   .TotalThemes = static_cast<int>(entry->Themes().size())};
}

/// Returns the theme that the player has reached in this challenge. Returns the first theme if the player
/// hasn't begun the challenge, or if the reached theme is no longer in the configuration.
DailyChallengeService::ThemeId DailyChallengeService::ReachedThemeId(const Entry& challenge) const {
  const bool hasBegun = playerData && playerData->Id == challenge.Id();
  const auto reachedIndex = static_cast<std::size_t>(hasBegun ? playerData->ThemeIndex : 0);
  const bool isInConfiguration = reachedIndex < challenge.Themes().size();
  return challenge.Themes()[isInConfiguration ? reachedIndex : 0];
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

/// Whether the current challenge is the tutorial challenge, and the player has completed or failed it.
bool DailyChallengeService::IsCurrentTutorialFinished() const {
  return dailyChallenge && dailyChallenge->Id == TUTORIAL_ID && !playerData->IsUnfinished();
}

/// A wrong clock on the device can end the player's challenge too early, or put the end of the tutorial
/// challenge into the future. Repairs both.
void DailyChallengeService::RepairMistakesOfWrongClock() {
  CorrectTutorialDates();
  ResumeOrForgetEndedChallenge();
}

/// If the clock was ahead when the tutorial began or was finished, its dates are too late. Corrects them, as
/// no other challenge starts before.
void DailyChallengeService::CorrectTutorialDates() {
  if (!IsFeatureEnabled() || !IsTutorialChallenge() ||
      !TimeProviderService::Instance().IsServerTimeAvailable())
    return;
  const Vexo::DateTime now = ServerNow(), latestEnd = now + seconds(config->TutorialDurationInSeconds());
  if (playerData->TutorialEndUtc <= latestEnd && playerData->TutorialFinishedUtc <= now) return;
  playerData->TutorialEndUtc = std::min(playerData->TutorialEndUtc, latestEnd);
  playerData->TutorialFinishedUtc = std::min(playerData->TutorialFinishedUtc, now);
  SavePlayerData(/*saveRemotely=*/false);
}

/// Called after any change of time, configuration or record. Changes nothing if the current challenge is up
/// to date.
void DailyChallengeService::UpdateCurrentChallenge() {
  RepairMistakesOfWrongClock();
  std::optional<Challenge> updated = CreateDailyChallengeData();
  const bool hasEnded = dailyChallenge && (!updated || updated->Id != dailyChallenge->Id);
  if (hasEnded) EndCurrentChallenge();
  SetCurrentChallenge(std::move(updated));
  StartChallengeIfAble();
}

void DailyChallengeService::SetCurrentChallenge(std::optional<Challenge> challenge) {
  dailyChallenge = std::move(challenge);
  ScheduleEvents();
}

void DailyChallengeService::EndCurrentChallenge() {
  const Challenge ended = *dailyChallenge;
  CleanUp();  // forgets the challenge, but not the player's progress in it
  // Only announce the end to the player if this challenge was still unfinished.
  if (playerData && playerData->Id == ended.Id && playerData->IsUnfinished())
    endedDailyChallengeThemeId = ended.Theme;
  OnDailyChallengeEnded.CallListeners(ended);
}

/// Schedules the next update: at the end of the current challenge or at the start of the next one.
void DailyChallengeService::ScheduleEvents() {
  std::optional<Vexo::DateTime> updateTime;
  if (dailyChallenge) updateTime = dailyChallenge->EndDateUtc;
  // A finished tutorial challenge doesn't delay the next challenge.
  if (!dailyChallenge || IsCurrentTutorialFinished())
    if (const Entry* next = GetNextDailyChallengeConfigEntry())
      updateTime = std::min(next->StartDateUtc(), updateTime.value_or(Vexo::DateTime::max()));

  auto& routines = *Vexo::ServiceLocator::GetRoutineService();
  routines.StopRoutine(eventExecution);
  eventExecution = {};
  if (updateTime) eventExecution = routines.StartRoutine(UpdateCurrentChallengeAfter(*updateTime));
}

/// Compares the server's time with `date` in each frame, as timers stop while the game is in the background.
Engine::Routine DailyChallengeService::UpdateCurrentChallengeAfter(Vexo::DateTime date) {
  co_await Engine::NextFrame();
  co_await Engine::Until([date] { return ServerNow() > date; });
  eventExecution = {};
  UpdateCurrentChallenge();
}

/// Forgets the current challenge and unloads its levels. The player's progress stays.
void DailyChallengeService::CleanUp() {
  dailyChallenge.reset();
  SetOutroDone();
  isIntroDialogDone = false;
  Engine::Assets::Unload(levelData.Get());
  levelData = {};
}

const Engine::Asset<QIV::Backend::AllLevelData>& DailyChallengeService::LevelData() {
  if (!levelData && dailyChallenge)
    levelData = Engine::Load<QIV::Backend::AllLevelData>(std::string(LEVEL_DATA_RESOURCE_FOLDER) + '/' +
                                                         LEVEL_DATA_FILE);
  return levelData;
}

// ---- what the island must still show

void DailyChallengeService::SetOutroDone() {
  challengeAwaitingOutro.reset();
  isLastOutroDue = false;
}

void DailyChallengeService::SetCurrentThemeIntroductionDone() {
  if (!playerData) return;
  playerData->IntroductionDoneIndex = playerData->ThemeIndex;
  endedDailyChallengeThemeId = ThemeId::None;  // it is too late to announce the end of the last challenge
  SavePlayerData(/*saveRemotely=*/true);
}

void DailyChallengeService::ShowEndOfChallengeUI(const std::function<void()>& onContinue) {
  const std::function<void()> callback = onContinue ? onContinue : [] {};
  const ThemeId endedTheme = endedDailyChallengeThemeId;
  endedDailyChallengeThemeId = ThemeId::None;
  const bool isPopupOpen = endedTheme != ThemeId::None && ShowEndPopup(endedTheme, callback);
  if (!isPopupOpen) callback();  // otherwise, the popup calls it later
}

/// Opens the popup that announces the end of a challenge. Returns false if it can't open now.
bool DailyChallengeService::ShowEndPopup(ThemeId endedTheme, const std::function<void()>& onContinue) const {
  QIV::IEventScreens& screens = QIV::IEventScreens::Get();
  const bool hasNextChallenge = GetNextDailyChallengeConfigEntry() != nullptr;
  return hasNextChallenge ? screens.ShowEndOfChallenge(onContinue, endedTheme)
                          : screens.ShowNoMoreChallenges(onContinue, endedTheme);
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

/// Returns the progress of a player who begins this challenge. Chooses the island and the pet that the
/// challenge threatens.
DailyChallengeService::Progress DailyChallengeService::CreatePlayerData(
    const std::string& challengeId) const {
  const QIV::Metagame::IslandData& island = *ServiceLocator::GetBackendService()->GetRandomInhabitedIsland();
  auto pets = island.AssociatedPetIDs();
  return {.Id = challengeId,
          .AffectedIslandIndex = island.Index(),
          .AffectedPetId = ListExtensions::TakeOneRandomElement(pets, Engine::Random::Visuals())};
}

void DailyChallengeService::StartDailyChallenge(bool forceStart) {
  if (!forceStart && !IsAbleToStart()) return;
  const bool startsTutorial = !playerData;                      // this is the player's first challenge
  if (!config || (!startsTutorial && !dailyChallenge)) return;  // there is no challenge to start

  Progress newPlayerData = CreatePlayerData(startsTutorial ? TUTORIAL_ID : dailyChallenge->Id);
  if (startsTutorial)
    newPlayerData.TutorialEndUtc = ServerNow() + seconds(config->TutorialDurationInSeconds());
  KeepResumablePlayerData();  // so that the player can return to the last challenge if it still runs
  previousPlayerData = std::exchange(playerData, std::move(newPlayerData));
  SetCurrentChallenge(CreateDailyChallengeData());  // depends on the new playerData
  // The introduction to a challenge is a tutorial step, which only appears again after a reset.
  QIV::FTUE::TutorialSteps::Reset(QIV::FTUE::FTUEStep::ContextualDailyChallengeIntroduction);
  SavePlayerData(/*saveRemotely=*/true);
  OnDailyChallengeStarted.CallListeners();
}

void DailyChallengeService::LevelStarted() {
  playerDataAtLevelStart.reset();
  if (LevelSession().GameplayMode() != GameplayMode::DailyChallenge) return;
  playerDataAtLevelStart = playerData;
  playedDailyChallenge = dailyChallenge;
}

/// A player's first challenge, the tutorial challenge, starts after the last level without challenges. Other
/// challenges start here only if they are due.
void DailyChallengeService::StartChallengeAfterLevel(bool won) {
  const bool unlocksChallenges = won && !playerData && IsFeatureEnabled() &&
                                 LevelSession().GameplayMode() == GameplayMode::Standard &&
                                 CurrentLevelNumber() + 1 == config->AvailableFromLevel();
  StartDailyChallenge(/*forceStart=*/unlocksChallenges);
}

void DailyChallengeService::LevelEnded(bool won) {
  StartChallengeAfterLevel(won);
  const bool countsForChallenge = PlayedLevelCountsForChallenge();  // false if a challenge has just started
  playerDataAtLevelStart.reset();  // a second call for the same level must not count
  if (!countsForChallenge) return;
  if (won) {
    ++playerData->LevelIndex;
    if (playerData->LevelIndex >= std::ssize(dailyChallenge->Levels)) FinishTheme();
  } else {
    FailChallenge();
  }
  SavePlayerData(/*saveRemotely=*/true);
}

/// Whether the level that has just ended is still the next level of the current challenge. Another challenge
/// may have begun meanwhile, or another device may have passed this level.
bool DailyChallengeService::PlayedLevelCountsForChallenge() const {
  const std::optional<Progress>& atLevelStart = playerDataAtLevelStart;
  return atLevelStart && IsAbleToPlay() && atLevelStart->Id == playerData->Id &&
         atLevelStart->ThemeIndex == playerData->ThemeIndex &&
         atLevelStart->LevelIndex == playerData->LevelIndex;
}

/// Called when the player has won the last level of a theme.
void DailyChallengeService::FinishTheme() {
  isIntroDialogDone = false;  // the next theme has its own introduction
  AddThemeReward();
  const bool wasLastTheme = playerData->ThemeIndex + 1 >= dailyChallenge->TotalThemes;
  if (wasLastTheme) {
    playerData->Completed = true;
    isLastOutroDue = true;  // the island must still show how the last threats leave
    FinishChallenge(dailyChallenge->Theme);
  } else {
    BeginNextTheme();
  }
  OnDailyChallengeFinished.CallListeners();
}

/// Continues the same challenge with its next theme.
void DailyChallengeService::BeginNextTheme() {
  challengeAwaitingOutro = dailyChallenge;     // its threats are still on the island
  endedDailyChallengeThemeId = ThemeId::None;  // no popup announces an end, as the challenge goes on
  playerData->LevelIndex = 0;
  ++playerData->ThemeIndex;
  SetCurrentChallenge(CreateDailyChallengeData());
}

void DailyChallengeService::AddThemeReward() {
  RewardService& rewards = RewardService::Instance();
  // Another device may have finished the same theme, and added its reward already.
  if (rewards.ContainsReward(dailyChallenge->RewardId())) return;
  rewards.AddReward({.Id = dailyChallenge->RewardId(),
                     .ItemId = dailyChallenge->RewardItemId,
                     .Source = data::RewardSource::DailyChallenge,
                     .DateRequested = ServerNow()});
}

void DailyChallengeService::FailChallenge() {
  isIntroDialogDone = false;
  playerData->Failed = true;
  FinishChallenge(VisibleDailyChallenge()->Theme);
  OnDailyChallengeFailed.CallListeners();
}

/// Called when the player has completed or failed the challenge. A popup will announce the end of
/// `lastTheme`.
void DailyChallengeService::FinishChallenge(ThemeId lastTheme) {
  endedDailyChallengeThemeId = lastTheme;
  challengeAwaitingOutro.reset();
  if (!IsTutorialChallenge()) return;
  playerData->TutorialFinishedUtc = ServerNow();
  ScheduleEvents();  // the next challenge may start before the tutorial's end date
}

void DailyChallengeService::Quit() {
  LevelEnded(/*won=*/false);  // Abandon() doesn't report the loss
  LevelSession().Abandon();
  if (!QIV::IEventScreens::Get().ShowOverview(/*delay=*/0))
    ServiceLocator::GetGameService()->StartMetagame(/*levelWon=*/false);
}

/// Counts the running level as lost, unless the player hasn't shot yet. If the challenge's end is still to be
/// announced, the next start does that.
void DailyChallengeService::ApplicationQuitEvent() {
  const bool isInLevel =
      playerDataAtLevelStart && LevelSession().State() == IGameplayService::States::Playing;
  if (isInLevel && LevelSession().CurrentTurn() > 0) LevelEnded(/*won=*/false);
  Engine::Settings::SetInt(unannouncedEndKey, static_cast<int>(endedDailyChallengeThemeId));
}

void DailyChallengeService::ApplicationPauseEvent(bool paused) {
  if (!paused) return UpdateCurrentChallenge();
  SavePlayerData(/*saveRemotely=*/false);  // in case the last save failed
  if (HasReachedLevelToPlay()) ScheduleNotifications();
}

void DailyChallengeService::ScheduleNotifications() const {
  if (const Entry* next = GetNextDailyChallengeConfigEntry(); next && !next->Themes().empty())
    ScheduleThemeNotification(std::chrono::ceil<seconds>(next->StartDateUtc() - ServerNow()),
                              next->Themes().front(), "notif_challenge_starts");
  if (dailyChallenge && playerData && playerData->IsUnfinished())
    ScheduleThemeNotification(seconds(TimeLeft() - config->NotifyBeforeTheEndInSeconds()),
                              dailyChallenge->Theme, "notif_1_hour_left");
}

}  // namespace com::kvib::qiv::service
