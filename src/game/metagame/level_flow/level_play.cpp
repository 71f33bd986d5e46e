#include "game/metagame/level_flow/level_play.h"

#include "engine/base/state.h"
#include "engine/system/settings.h"
#include "game/backend/backend_service.h"
#include "game/backend/queue/action_service.h"
#include "game/core/service_locator.h"
#include "game/events/collection/collection_event_service.h"
#include "game/events/collection/collection_event_view_manager.h"
#include "game/events/i_event_screens.h"
#include "game/gameplay/ui/gameplay_ui.h"
#include "game/metagame/dialogs/settings_ui.h"
#include "game/metagame/level_flow/confirm_level_fail_ui.h"
#include "game/metagame/level_flow/gameplay_pet.h"
#include "game/metagame/level_flow/level_reports.h"
#include "game/metagame/level_flow/post_game_ui.h"
#include "game/metagame/level_flow/power_up_ui.h"
#include "game/metagame/level_flow/ui_helper.h"
#include "game/metagame/level_flow/used_pets_info_ui.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/economy/lives_service.h"
#include "game/player/economy/reward_service.h"
#include "game/player/records/game_data.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/data_cortex_send_event_service.h"
#include "game/services/analytics/event_trigger.h"
#include "game/tutorial/game_ftue_service.h"
#include "game/tutorial/steps.h"
#include "game/ui/ui_service.h"

namespace QIV {

using Backend::UserService;
using Engine::Listen;
using Gameplay::GameplayMode;
ENGINE_REGISTER(LevelPlay);

namespace {
/// The level of the option --level.
struct LevelToBeginWith {
  int number = 0;  // 0 without this option
};

/// Makes the level of the option --level the player's current one.
void GoToLevelOfOption() {
  const int levelIndex = Engine::State::Get<LevelToBeginWith>().number - 1;
  UserService::Instance().ToNextLevel(levelIndex);  // with an argument, goes to exactly that level
}

/// The key of a setting that exists until the first turn is over. If the app is killed before that, the life
/// that the level took is returned later.
std::string ReturnableLifeKey() { return "LifeAtStake " + UserService::Instance().PlayFabUserId(); }

/// Returns the number of shots that the tuning server has set for this level, or 0.
int TunedHopperSize(int levelId) {
  const auto& tunedHoppers = UserService::Instance().TunedHoppers;
  const auto found = std::ranges::find(tunedHoppers, levelId, &Backend::TunedHopperData::LevelId);
  return found == tunedHoppers.end() ? 0 : found->Hopper();
}

/// Returns BonusCoinsPerPointStep coins for every BonusCoinsPointStep points in the score. But a score of
/// exactly one step earns none.
int BonusCoins(const RewardData& rewards, int finalScore) {
  const int step = rewards.BonusCoinsPointStep();
  return step > 0 && finalScore > step ? rewards.BonusCoinsPerPointStep() * (finalScore / step) : 0;
}

int CoinsOf(const Gameplay::PostGameReward& levelReward) {
  int coins = std::max(levelReward.bonusCoins, 0);
  if (levelReward.rewards)
    for (const Reward& reward : *levelReward.rewards)
      if (reward.itemType == ItemType::Coins) coins += reward.amount;
  return coins;
}
}  // namespace

void LevelPlay::Describe(Engine::Description<LevelPlay>& d) {
  d.Base<Vexo::SceneBehaviour>().Fields<&LevelPlay::hopperABData, &LevelPlay::session, &LevelPlay::pet>();
}

LevelPlay& LevelPlay::Current() { return *ServiceLocator::GetLevelPlay(); }

void LevelPlay::BeginWith(int level) { Engine::State::Get<LevelToBeginWith>().number = level; }
bool LevelPlay::HasLevelToBeginWith() { return Engine::State::Get<LevelToBeginWith>().number > 0; }
Gameplay::PostGameReward& LevelPlay::CurrentPostGameReward() {
  return Engine::State::Get<Gameplay::PostGameReward>();
}

void LevelPlay::Initialize(IGameService& gameService) {
  game = &gameService;
  ServiceLocator::SetLevelPlay(this);
  if (HasLevelToBeginWith()) GoToLevelOfOption();
  auto& hud = gameService.UI()->GetCachedUIContainer<Gameplay::UI::GameplayUI>();
  hud.OnSettingsWanted.RegisterListener(Listen<&LevelPlay::ShowSettings>(this));
  hud.OnQuitWanted.RegisterListener(Listen<&LevelPlay::QuitGameplay>(this));
  gameService.OnMetagameStarted().RegisterListener(Listen<&LevelPlay::CleanUpAfterLevel>(this));
  session->OnObjectiveUIClosed().RegisterListener(Listen<&LevelPlay::ShowPet>(this));
  // The listener is called now and at each new turn.
  session->CurrentTurn().Subscribe(this, Listen<&LevelPlay::ForfeitLifeAfterFirstTurn>(this));
  powerUpUI = hud.Object().FindInSubtree<Gameplay::UI::PowerUpUI>(/*inactiveToo=*/true);
  preGameBoosts.Inject(gameService);
  CollectionEventViewManager::Instance().Init(session->Rack(), *session);
}

Engine::Asset<Gameplay::LevelData> LevelPlay::GetCurrentLevelData(GameplayMode mode) const {
  // The option --level can also name a level that isn't in the standard list, such as an event level.
  const int requestedLevel = Engine::State::Get<LevelToBeginWith>().number;
  const bool isOutsideStandardList =
      HasLevelToBeginWith() && !ServiceLocator::GetBackendService()->GetAllLevelData()->Find(requestedLevel);
  if (isOutsideStandardList)
    return Engine::Load<Gameplay::LevelData>("Levels/" + std::to_string(requestedLevel));
  if (mode == GameplayMode::Standard) return ServiceLocator::GetBackendService()->GetCurrentLevelData();
  return eventLevels ? eventLevels->LevelToPlay(mode).level : nullptr;
}

/// Returns the next level, and what is special about it for this player. Contains no level if the event is
/// over.
Gameplay::LevelSetup LevelPlay::LevelToPlay(GameplayMode mode) {
  Gameplay::LevelSetup setup;
  if (mode == GameplayMode::Standard)
    setup = StandardLevelToPlay();
  else if (eventLevels)
    setup = eventLevels->LevelToPlay(mode);
  if (!setup.level) return {};
  const int id = setup.level->LevelId();
  setup.hopperBonus = HopperBonus(id);  // more shots, for an experiment
  setup.hard = UserService::Instance().IsHardLevel(id);
  // How long a player without shots waits for the offer to buy more ("desperate buy").
  setup.delayDesperateBuy = GameData::Instance().DelayDesperateBuy();
  return setup;
}

/// Only standard levels have a number, and a number of shots ("hopper size") that the tuning server can
/// change.
Gameplay::LevelSetup LevelPlay::StandardLevelToPlay() const {
  const Engine::Asset<Gameplay::LevelData> level = GetCurrentLevelData(GameplayMode::Standard);
  if (!level) return {};
  return {.level = level,
          .number = UserService::Instance().CurrentLevel + 1,
          .tunedHopperSize = TunedHopperSize(level->LevelId())};
}

/// Takes a life, reports the start, and prepares the pet and the power-up bar.
void LevelPlay::LevelBegan(const Gameplay::LevelStart& start) {
  // Analytics events are sent after the level.
  DataCortexSendEventService::Instance().SetEventSendingPaused(true);
  ReturnLifeIfLeftEarly();  // from the previous level, if the app was killed during it
  TakeLife(start.mode);
  LevelReports::SendLevelStart(start);
  DataCortexSendEventService::Instance().SaveIfDirty();  // now, to avoid a write in the middle of a turn
  // Removes the last level's pet first, as it may belong to another backdrop.
  Pet().Clear();
  FindPetOfBackdrop();
  powerUpUI->Initialize(*game, *session, start.restart);
  if (!start.restart) ReactivateSupershotFTUE();  // the tutorial about the charge bar
}

/// Event levels take no life. If the player leaves the level before the first turn is over, the life is
/// returned.
void LevelPlay::TakeLife(GameplayMode mode) {
  tookLife = mode == GameplayMode::Standard && !LivesService::Instance().HasUnlimitedLives();
  if (!tookLife) return;
  LivesService::Instance().ConsumeLives(1);
  Engine::Settings::SetInt(ReturnableLifeKey(), 1);
  Engine::Settings::Save();  // now, so that the life isn't lost if the game is killed
}

/// Some backdrops have an object of their own for the pet. Pet() then returns that object.
void LevelPlay::FindPetOfBackdrop() {
  const auto* backdrop = session->ActiveEnvironment();
  petOfBackdrop = backdrop && backdrop->Pet() ? backdrop->Pet()->Get<Gameplay::GameplayPet>() : nullptr;
}

/// After the first turn, a player who leaves the level no longer gets the life back.
void LevelPlay::ForfeitLifeAfterFirstTurn(int turn) {
  if (turn == 1) Engine::Settings::Delete(ReturnableLifeKey());
}

void LevelPlay::ReturnLifeIfLeftEarly() {
  if (!Engine::Settings::Has(ReturnableLifeKey())) return;
  Engine::Settings::Delete(ReturnableLifeKey());
  Engine::Settings::Save();  // first, so that the life isn't returned twice if the app is killed
  LivesService::Instance().ReturnLife();
}

/// Repeats the tutorial about the charge bar in each new level until the player has completed it.
void LevelPlay::ReactivateSupershotFTUE() {
  using FTUE::FTUEStep;
  using FTUE::TutorialSteps;
  if (TutorialSteps::IsComplete(FTUEStep::StartedLevel4Step2)) return;
  TutorialSteps::Reset(FTUEStep::StartedLevel4Step3);
  TutorialSteps::Reset(FTUEStep::ContextualIntroToChargeBarFull);
}

/// Called when the banner with the level's goal has closed. Shows a pet beside the launcher. Pets that have
/// already given their reward are exhausted: if all pets are, also tells the player so.
void LevelPlay::ShowPet() {
  // The banner also closes at the level's end.
  if (!session->Level() || session->State() != Gameplay::IGameplayService::States::Playing) return;
  UserService& user = UserService::Instance();
  const auto chosenPet = user.GetNextRestedPet();
  Pet().Initialize(chosenPet, *game);
  // GetNextRestedPet chooses an exhausted pet only if all are exhausted.
  const bool areAllExhausted = std::ranges::count(user.exhaustedPets.pets, chosenPet) > 0;
  const bool mayShowNotice = !user.exhaustedPets.noticeShown &&
                             user.CurrentLevel >= Backend::BackendSettings::Instance().petsUsedLevelBarrier;
  if (areAllExhausted && mayShowNotice)
    game->UI()->GetUIContainer<Gameplay::UI::UsedPetsInfoUI>().Show();  // sets noticeShown
}

Gameplay::ITutorialsInLevel* LevelPlay::Tutorials() const { return FTUE::FTUEService::Current(); }

bool LevelPlay::IsCovered() const {
  const Gameplay::ITutorialsInLevel* tutorials = Tutorials();
  return game->Input()->IsPaused() &&
         (game->UI()->PopupCount() > 0 || (tutorials && tutorials->BlocksTouches()));
}

void LevelPlay::OfferContinue(const Gameplay::ContinueOffer& offer) {
  continueOffer.Show(offer, eventLevels ? eventLevels->RemaingPumpkinsInLevel() : 0);
}

void LevelPlay::LevelEnded(const Gameplay::LevelReport& report) {
  Engine::Settings::Delete(ReturnableLifeKey());
  LevelReports::SendLevelEnd(report);
}

/// Gives the player what a win earns, and saves it.
void LevelPlay::GrantWin(const Gameplay::LevelResult& result) {
  const ActionService::Batch batch;  // until its end: one write for the rewards and the next level
  const bool isStandardLevel = result.mode == GameplayMode::Standard;
  const int levelIndex = isStandardLevel ? UserService::Instance().CurrentLevel : -1;  // events: no index
  FTUE::FireLevelEvent(FTUE::LevelEvent::LevelWinAboutToBeSaved, levelIndex);          // tells the tutorials
  if (isStandardLevel) GrantStandardWin(result);
  if (result.mode == GameplayMode::CollectionEvent) {
    CollectionEventViewManager::Instance().OnLevelEnded(/*won=*/true);  // submits the level's items
    CollectionEventService::Instance().LevelEnded(/*won=*/true);        // moves on to the event's next level
  }
  UserService::Instance().SaveUserData();
}

/// Opens the screen after a level, and returns it. Also counts lost levels.
Vexo::UIContainer* LevelPlay::ShowResult(const Gameplay::LevelResult& result) {
  if (!result.won) {
    ++UserService::Instance().LostLevels;
    auto& screen = game->UI()->GetUIContainer<Gameplay::UI::ConfirmLevelFailUI>();
    screen.Show(*game);
    return &screen;
  }
  constexpr float secondsAfterBanner = 0.1f;
  if (result.mode == GameplayMode::DailyChallenge) {
    Vexo::UIContainer* overview = IEventScreens::Get().ShowOverview(secondsAfterBanner);
    if (overview) return overview;
  }
  auto& screen = game->UI()->GetUIContainer<Gameplay::UI::PostGameUI>();
  const int coins = result.mode == GameplayMode::Standard ? CoinsOf(CurrentPostGameReward()) : 0;
  screen.PrepareContent(*game, result.level, result.finalScore, coins);
  screen.ShowDelayed(secondsAfterBanner);
  return &screen;
}

/// Returns how many more shots the level has for the player's group in the hopper experiment: 0 without a
/// group, and otherwise the group's bonus, unless the experiment sets another one for this level.
int LevelPlay::HopperBonus(int levelId) const {
  const int group = game->GetHopperExperimentGroup();
  if (group == 0) return 0;
  int bonus =
      group == 1 ? hopperABData->experimentAHopperBonusBubbles : hopperABData->experimentBHopperBonusBubbles;
  for (const auto& exception : hopperABData->levelExceptions) {
    if (exception.levelID != levelId) continue;
    Engine::Log::Info("this is a level exception.!!!!");
    bonus = exception.hopperAddition;
  }
  return bonus;
}

/// Grants the rewards, unlocks the next level, and returns the life.
void LevelPlay::GrantStandardWin(const Gameplay::LevelResult& result) {
  UserService& user = UserService::Instance();
  const RewardData& rewardData = *ServiceLocator::GetBackendService()->GetRewardData();
  Backend::EventTrigger::LevelFinished(user.CurrentLevel);

  const std::vector<Reward>& rewards =
      result.level.Rewards().empty() ? rewardData.DefaultLevelReward() : result.level.Rewards();
  const int bonusCoins = BonusCoins(rewardData, result.finalScore);
  // For the island, which shows these rewards after the level.
  CurrentPostGameReward() = {.rewards = rewards, .bonusCoins = bonusCoins > 0 ? bonusCoins : -1};  // -1: none
  for (const Reward& reward : rewards) RewardService::GrantReward(reward);
  if (bonusCoins > 0) user.AddCoins(bonusCoins);

  // The player may meanwhile have won this level on another device. A player who has won all levels stays at
  // the end until an update adds more.
  const bool isLevelToWin = GetCurrentLevelData(result.mode)->LevelId() == result.level.LevelId();
  if (isLevelToWin && !user.ReachedEndOfLevelContent()) user.ToNextLevel();
  if (const auto* pet = CatalogService::Instance().GetPetItemByUnlockLevel(user.CurrentLevel))
    user.LatestUnlockedPet = pet->ItemId;
  LivesService::Instance().AddLives(1);  // returns the life that the level took
}

void LevelPlay::ShowSettings() {
  auto& settings = game->UI()->GetUIContainer<SettingsUI>();
  settings.OnQuitWanted.RegisterListener(Listen<&LevelPlay::QuitGameplay>(this));
  settings.Show(*game, /*inLevel=*/true);
}

void LevelPlay::QuitGameplay() { UI::UIHelper::QuitGameplay(*game); }

void LevelPlay::CleanUpAfterLevel() {
  ReturnLifeIfLeftEarly();
  Pet().Clear();
  DataCortexSendEventService::Instance().SetEventSendingPaused(false);
}

}  // namespace QIV
