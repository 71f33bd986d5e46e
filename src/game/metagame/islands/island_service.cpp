#include "game/metagame/islands/island_service.h"

#include "engine/base/state.h"
#include "game/core/service_locator.h"
#include "game/metagame/islands/i_island_threats.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/islands/particle_spawner.h"
#include "game/metagame/screens/pet_list_ui.h"
#include "game/player/economy/doobering_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/data_cortex_flow_element_component.h"
#include "game/tutorial/steps.h"
#include "game/tutorial/toasters.h"
#include "game/ui/ui_service.h"

namespace QIV::Metagame {

using Backend::UserService;
using Engine::Listen;
using FTUE::FTUEStep;
using FTUE::TutorialSteps;

ENGINE_REGISTER(IslandService);

namespace {
/// Remembers to show a toaster when the player arrives on an island that was just unlocked.
struct IslandUnlockToaster {
  bool show = false;
};

Vexo::FTUE::ImageToaster& UpgradeToaster() {
  return ServiceLocator::GetUIService()->GetCachedUIContainer<Vexo::FTUE::ImageToaster>();
}

/// A speaker's text about an upgrade belongs to a tutorial step. Returns that step, or nothing for an upgrade
/// without a text.
std::optional<FTUEStep> StepWithTextAbout(std::string_view upgradeId, int islandId) {
  return Engine::NamesOf<FTUEStep>::Value("ContextualIslandUnlock_" + std::to_string(islandId) + '_' +
                                          std::string(upgradeId));
}
}  // namespace

void IslandService::Describe(Engine::Description<IslandService>& d) {
  using Self = IslandService;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Self::visualElements, &Self::alwaysAvailablePetSpawnPoints, &Self::majorUpgrades,
              &Self::minorUpgrades, &Self::rotationCenter, &Self::colorsForItemCustomisation>();
}

void IslandService::Created() {
  UI::PetListUI::OnPurchasedNewPet().RegisterListener(Listen<&IslandService::SetPurchasedPet>(this));
  UserService::Instance().OnPetsUpdated.RegisterListener(Listen<&IslandService::UpdatePets>(this));
}

void IslandService::Initialize(Metagame::IslandData& island, IGameService& game, MetaGameElementPools& pools,
                               bool activate) {
  data = &island;
  gameService = &game;
  metagameElementsPool = &pools;
  InstantlyUpgradeToCurrentIslandUpgrades();

  UserService& user = UserService::Instance();
  IslandUpgradeService& upgrades = IslandUpgradeService::Instance();
  game.OnMetagameStarted().RegisterListener(Listen<&IslandService::Activate>(this));
  game.OnGameplayStarted().RegisterListener(Listen<&IslandService::OnGameplayStarted>(this));
  user.OnJustReachedLevel.RegisterListener(Listen<&IslandService::SchedulePetListUnlock>(this));
  user.OnProgressLoaded.RegisterListener(Listen<&IslandService::OnProgressLoaded>(this));
  upgrades.OnMajorUpgradeUnlocked.RegisterListener(Listen<&IslandService::MajorUpgradeUnlocked>(this));
  upgrades.OnMinorUpgradeUnlocked.RegisterListener(Listen<&IslandService::MinorUpgradeUnlocked>(this));
  upgrades.OnIslandUnlocked.RegisterListener(Listen<&IslandService::IslandUnlocked>(this));
  Backend::DooberingService::Instance().OnFeedingDue.RegisterListener(Listen<&IslandService::FeedPets>(this));

  pools.Initialize(game);
  for (const auto* list : {&majorUpgrades, &minorUpgrades})
    for (const auto& upgrade : *list)
      if (auto* spawner = upgrade->Get<ParticleSpawner>()) spawner->Initialize(pools);

  if (!activate) return Deactivate();
  WelcomeToUnlockedIsland();
  Activate();
}

/// If this island was just unlocked, a speaker welcomes the player.
void IslandService::WelcomeToUnlockedIsland() {
  IslandUnlockToaster& toaster = Engine::State::Get<IslandUnlockToaster>();
  if (!toaster.show) return;
  toaster.show = false;  // only once
  ShowIslandUpgradeCompletedToaster("unlock");
  IslandUpgradeCompletedForceInput();
}

void IslandService::Activate() {
  if (isLeaving) return;
  ShowVisuals(true);
  RefreshSpawnPointsAndRespawnPets();
}

void IslandService::Deactivate() {
  if (isLeaving) return;
  ServiceLocator::GetCameraService()->CancelFlight();
  ShowVisuals(false);
  ClearSpawnpoints();
}

void IslandService::Leave() {
  Deactivate();
  if (upgradeToasterIsOpen)
    CloseUpgradeToasterAtOnce();  // on the next island, a tap wouldn't close the toaster
  isLeaving = true;
}

void IslandService::ShowVisuals(bool show) {
  isShown = show;
  for (const auto& element : visualElements) element->SetActive(show);
}

// ---- Upgrades

IslandUpgrade* IslandService::FindUpgrade(std::string_view upgradeId, bool isMajor) const {
  for (const auto& upgrade : isMajor ? majorUpgrades : minorUpgrades)
    if (upgrade->IslandUpgradeId() == upgradeId) return upgrade.Get();
  return nullptr;
}

void IslandService::InstantlyUpgradeToCurrentIslandUpgrades() {
  const auto* builtUpgrades = IslandUpgradeService::Instance().GetIslandUpgradeUserData(IslandIndex());
  if (!builtUpgrades) return;
  for (const bool isMajor : {true, false})
    for (const std::string& id : isMajor ? builtUpgrades->Major : builtUpgrades->Minor)
      if (IslandUpgrade* upgrade = FindUpgrade(id, isMajor)) upgrade->InstantUpgrade();
}

void IslandService::KeepViewClear(bool clear) {
  if (IIslandThreats* threats = IIslandThreats::Find()) threats->SetThreatVisibility(!clear);
  if (clear == viewIsClear) return;
  viewIsClear = clear;
  for (const auto& pet : pets) pet->ShowCoin(!clear);
}

void IslandService::OnProgressLoaded() {
  if (isLeaving) return;
  InstantlyUpgradeToCurrentIslandUpgrades();
  if (isShown) AddSpawnPointsOfBuiltUpgrades();
}

void IslandService::MajorUpgradeUnlocked(const UpgradeEntry& entry) {
  IslandUpgrade* upgrade = FindUpgrade(entry.Id, /*isMajor=*/true);
  if (!upgrade) return;
  TutorialSteps::TryTrigger(FTUEStep::FinishedLevel2Step2WaitForFirstIslandUpgrade);
  PlayUpgrade(*upgrade);
}

void IslandService::MinorUpgradeUnlocked(const UpgradeEntry& entry) {
  if (IslandUpgrade* upgrade = FindUpgrade(entry.Id, /*isMajor=*/false)) PlayUpgrade(*upgrade);
}

void IslandService::PlayUpgrade(IslandUpgrade& upgrade) {
  AddFreeSpawnPoints(upgrade.SpawnPoints());
  UpdatePets();  // pets that have waited for a place move in
  if (isShown)
    upgrade.Upgrade();
  else
    upgrade.InstantUpgrade();
}

void IslandService::IslandUnlocked(const IslandUpgradeVO&) {
  Engine::State::Get<IslandUnlockToaster>().show = true;
}

// ---- The toaster after an upgrade

/// Shows a speaker who comments on the upgrade that was just built. With the `upgradeId` "unlock", the
/// speaker welcomes the player to a new island.
void IslandService::ShowIslandUpgradeCompletedToaster(std::string_view upgradeId) {
  const std::optional<FTUEStep> stepWithText = StepWithTextAbout(upgradeId, data->Id());
  // This step lasts while the player learns to recolour an upgrade. The tutorial then has its own speaker.
  const bool isTutorialSpeaking = TutorialSteps::IsInProgress(FTUEStep::FTUEPlayLevelThreeWait);
  if (!stepWithText || isTutorialSpeaking) return;
  UpgradeToaster().Show(UserService::Instance().GetIslandToasterTalkingHeadCharacter(data->Id(), upgradeId),
                        *stepWithText, {.yPosition = -200, .showTapToContinue = true});
  upgradeToasterIsOpen = true;
  UpgradeToaster().OnClose.RegisterListener(Listen<&IslandService::OnToasterClosed>(this));
  // Closes the toaster if a late answer from the backend opens a popup above it.
  UpgradeToaster().OnPopupOpenedOnTop.RegisterListener(Listen<&IslandService::OnPopupOpenedOnToaster>(this));
}

/// While the toaster (a "talking head" with a text about the upgrade) is open, pauses all buttons, and lets
/// the next tap close the toaster.
void IslandService::IslandUpgradeCompletedForceInput() {
  if (!upgradeToasterIsOpen) return;
  Vexo::Input::IEventInput& input = *gameService->Input();
  input.Pause(this, {.ui = true});
  // Uses a tap event that can't be paused, because a screen below the toaster may have paused the others.
  input.OnUnpausableTapInputReleased().RegisterListener(
      Listen<&IslandService::HideTalkingHeadOnNextTap>(this));
}

void IslandService::HideTalkingHeadOnNextTap(const Vexo::Input::IInputInformation&) {
  EndUpgradeToaster();
  UpgradeToaster().Close();
}

// Only the topmost popup can close. The new popup isn't on the stack yet, so the toaster can still close.
void IslandService::OnPopupOpenedOnToaster(Vexo::UIContainer*, Vexo::UIContainer*) {
  CloseUpgradeToasterAtOnce();
}

void IslandService::CloseUpgradeToasterAtOnce() {
  EndUpgradeToaster();
  UpgradeToaster().InstantClose();
}

// Also completes the tutorial step about the first upgrade, if it is in progress.
void IslandService::EndUpgradeToaster() {
  OnToasterClosed(&UpgradeToaster());
  if (TutorialSteps::IsInProgress(FTUEStep::FinishedLevel2Step2WaitForFirstIslandUpgrade)) {
    FTUE::DataCortexFlowElementComponent::FireEvent(FTUE::DataCortexFTUEEvent::IslandUpgrade, "accept");
    TutorialSteps::SetAsCompleted(FTUEStep::FinishedLevel2Step2WaitForFirstIslandUpgrade);
  }
}

// Makes the buttons work again, and removes the listeners. Also called when the toaster closes without a tap.
void IslandService::OnToasterClosed(Vexo::UIContainer* toaster) {
  upgradeToasterIsOpen = false;
  Vexo::Input::IEventInput& input = *gameService->Input();
  input.UnPause(this);
  input.OnUnpausableTapInputReleased().DeregisterListener(
      Listen<&IslandService::HideTalkingHeadOnNextTap>(this));
  toaster->OnClose.DeregisterListener(Listen<&IslandService::OnToasterClosed>(this));
  toaster->OnPopupOpenedOnTop.DeregisterListener(Listen<&IslandService::OnPopupOpenedOnToaster>(this));
}

/// Highlights the button of the pet shop if new pets are for sale from this level.
void IslandService::SchedulePetListUnlock(int level) {
  constexpr int firstLevelWithHighlight = 2;
  const auto* tables = InventoryService::Instance().PetDropTables();
  if (level < firstLevelWithHighlight || !tables) return;
  if (std::ranges::any_of(*tables, [level](const auto& table) { return table.UnlockedAt == level; }))
    ServiceLocator::GetMetagameService()->TogglePetListHighlighter(true);
}

}  // namespace QIV::Metagame
