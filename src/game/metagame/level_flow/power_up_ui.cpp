#include "game/metagame/level_flow/power_up_ui.h"

#include "game/core/audio/audio_action_names.h"
#include "game/metagame/level_flow/item_helper.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/metagame/shop/pending_purchase.h"
#include "game/metagame/shop/purchase_confirm_ui.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/services/analytics/fabric_helper.h"
#include "game/tutorial/steps.h"
#include "game/ui/sprite_configuration.h"
#include "game/ui/ui_service.h"

namespace QIV::Gameplay::UI {

using Audio::AudioActionNames;
using Backend::UserService;
using Engine::Listen;
using FTUE::FTUEStep;
using FTUE::TutorialSteps;
using Items::ItemHelper::DescriptionOf;
ENGINE_REGISTER(PowerUpUI);

namespace {
constexpr std::string_view purchasePage = "powerup_purchase";

/// The tutorial that introduces a power-up. Its steps follow one another.
struct PowerUpTutorial {
  ItemType type;
  FTUEStep unlockStep, explainStep, firstUseStep;
};
constexpr PowerUpTutorial powerUpTutorials[] = {
    {ItemType::PowerUpFireball, FTUEStep::PowerupIntroFireBallPowerupStep1Level17Finished,
     FTUEStep::PowerupIntroFireBallPowerupStep2Level18Toaster,
     FTUEStep::PowerupIntroFireBallPowerupStep3Level18WaitForPowerupShot},
    {ItemType::PowerUpClusterBomb, FTUEStep::PowerupIntroClusterBombPowerupStep1Level20Finished,
     FTUEStep::PowerupIntroClusterBombPowerupStep2Level21Toaster,
     FTUEStep::PowerupIntroClusterBombPowerupStep3Level21WaitForPowerupShot},
    {ItemType::PowerUpRainbowBlast, FTUEStep::PowerupIntroRainbowBlastPowerupStep1Level22Finished,
     FTUEStep::PowerupIntroRainbowBlastPowerupStep2Level23Toaster,
     FTUEStep::PowerupIntroRainbowBlastPowerupStep3Level23WaitForPowerupShot}};

/// Returns where the player gets the uses of this power-up, which depends on the power-up's tutorial. Event
/// levels have no tutorials: there the power-up is locked until the tutorial is over.
PowerUpItemUI::Supply SupplyOf(ItemType type, GameplayMode mode) {
  using Supply = PowerUpItemUI::Supply;
  for (const PowerUpTutorial& tutorial : powerUpTutorials) {
    if (tutorial.type != type) continue;
    if (!TutorialSteps::IsComplete(tutorial.unlockStep)) return Supply::Locked;
    if (!TutorialSteps::IsComplete(tutorial.firstUseStep))
      return mode == GameplayMode::Standard ? Supply::Tutorial : Supply::Locked;
  }
  return Supply::Inventory;
}

bool IsPowerUpTutorialRunning() {
  return std::ranges::any_of(powerUpTutorials, [](const PowerUpTutorial& tutorial) {
    return TutorialSteps::IsInProgress(tutorial.explainStep) ||
           TutorialSteps::IsInProgress(tutorial.firstUseStep);
  });
}

/// The bar stays hidden until the player has completed the tutorials of the first levels.
bool IsPowerUpBarUnlocked() { return TutorialSteps::IsComplete(FTUEStep::FTUEEndFTUE); }
}  // namespace

void PowerUpUI::Describe(Engine::Description<PowerUpUI>& d) {
  using P = PowerUpUI;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&P::powerUpItemUIList, &P::abortUIContainer, &P::giftTag, &P::powerUpItemContainer,
              &P::powerUpTitle, &P::powerUpDescription, &P::infoIconTweenTimeInSeconds,
              &P::grantInfinitAmountofFreePowerupsForFTUE>()
      .Operations<&P::Abort>();
}

// ---- a level begins and ends

void PowerUpUI::Initialize(IGameService& game, GameplayService& session, bool restart) {
  SetUpOnce(game, session);
  Clear();
  Object().SetActive(true);
  if (!IsPowerUpBarUnlocked()) HideBar();
  isPaused = false;
  ++levelsStarted;  // so that a power-up that was bought in the last level isn't armed in this one
  // Added in each level, because PowerUp::Clear removes these listeners.
  for (const auto& powerUp : session.PowerUps().PowerUps())
    powerUp->OnFinished.RegisterListener(Listen<&PowerUpUI::PowerUpFinished>(this));
  if (!restart) PrepareForTutorial();
  InitializeUI();
}

/// A new level may begin with a tutorial, which lets the player use a power-up for free. The tutorial unlocks
/// the power-up while the rack scrolls into view, so the buttons must change after that.
void PowerUpUI::PrepareForTutorial() {
  freeUsesLeft = amountOfFreeFTUEItemsToGrant;
  level->RackEvents()->OnRackFinishedScrolling().RegisterOnce(Listen<&PowerUpUI::InitializeUI>(this));
}

void PowerUpUI::RemoveButtonsWithoutPowerUp(std::size_t powerUpCount) {
  Engine::Require(powerUpItemUIList.size() >= powerUpCount, "each power-up needs a button");
  while (powerUpItemUIList.size() > powerUpCount) {
    PowerUpItemUI& button = *powerUpItemUIList.back();
    Engine::Log::Warning(button.LogName() + " has no power-up");
    button.Object().SetActive(false);
    powerUpItemUIList.pop_back();
  }
}

/// At the first level, adds the listeners that stay for all levels.
void PowerUpUI::SetUpOnce(IGameService& game, GameplayService& session) {
  if (level) return;
  RemoveButtonsWithoutPowerUp(session.PowerUps().PowerUps().size());
  gameService = &game;
  level = &session;
  waitingGifts.reserve(powerUpItemUIList.size());
  // A shot disables the buttons. If the level goes on after the turn, OnLevelEndConditionFailed is called,
  // and they are enabled again.
  session.Launcher()->OnLaunched().RegisterListener(Listen<&PowerUpUI::DisableButtons>(this));
  session.OnLevelEndConditionFailed().RegisterListener(Listen<&PowerUpUI::EnableButtons>(this));
  session.OnLevelEnded().RegisterListener(Listen<&PowerUpUI::LevelEnded>(this));
  session.OnPowerUpIsRequired().RegisterListener(Listen<&PowerUpUI::ActivatePowerUpUI>(this));
  session.OnPetPowerUpIsRequired().RegisterListener(Listen<&PowerUpUI::ActivatePowerUp>(this));
  session.OnSuccessfulDesperateBuy().RegisterListener(Listen<&PowerUpUI::ContinueAfterOffer>(this));
  game.OnMetagameStarted().RegisterListener(Listen<&PowerUpUI::Clear>(this));
  InventoryService::Instance().OnInventoryUpdated.RegisterListener(
      Listen<&PowerUpUI::InventoryUpdated>(this));
  for (const auto& powerUp : session.PowerUps().PowerUps())
    powerUp->OnPowerUpBubbleDespawned.RegisterListener(Listen<&PowerUpUI::PowerUpBubbleDespawned>(this));
  for (const auto& button : powerUpItemUIList)
    button->OnClick.RegisterListener(Listen<&PowerUpUI::OnPowerUpClick>(this));
}

void PowerUpUI::InitializeUI() {
  const auto& powerUps = level->PowerUps().PowerUps();
  for (std::size_t i = 0; i < powerUps.size(); ++i)
    powerUpItemUIList[i]->Initialize(*powerUps[i], SupplyOf(powerUps[i]->ItemType(), level->GameplayMode()),
                                     infoIconTweenTimeInSeconds);
  ShowFreeUsesLeft();
}

void PowerUpUI::ShowFreeUsesLeft() {
  if (grantInfinitAmountofFreePowerupsForFTUE) return;
  for (const auto& button : powerUpItemUIList) button->SetTutorialUses(freeUsesLeft);
}

void PowerUpUI::LevelEnded(bool) {
  isPaused = true;
  waitingGifts.clear();
}

/// Resets and hides the bar, as when the player leaves the level.
void PowerUpUI::Clear() {
  isPaused = true;
  isPowerUpActive = hasSeenPanel = showsSpecialPower = false;
  activeButton = nullptr;
  waitingGifts.clear();
  // PowerUpBubbleDespawned may still wait for this event to close the panel, which is closed now.
  level->RackEvents()->OnAllPendingEffectsFinished().DeregisterListener(
      Listen<&PowerUpUI::PowerUpBubbleDespawned>(this));
  for (const auto& button : powerUpItemUIList) button->Clear();
  abortUIContainer->SetActive(false);
  Object().SetActive(false);  // also resets the animators
}

// ---- the buttons

PowerUpItemUI* PowerUpUI::FindPowerUpDataByItemType(ItemType type) const {
  for (const auto& button : powerUpItemUIList)
    if (button->PowerUp() && button->PowerUp()->ItemType() == type) return button.Get();
  return nullptr;
}

void PowerUpUI::UpdateAllRemainingUsesForPowerUps() {
  for (const auto& button : powerUpItemUIList) button->UpdateRemainingUses();
}

void PowerUpUI::EnableButtons() {
  if (isPowerUpActive) return;  // closing the panel enables them
  for (const auto& button : powerUpItemUIList) button->EnableButton();
}

void PowerUpUI::DisableButtons() {
  for (const auto& button : powerUpItemUIList) button->DisableButton();
}

// ---- arming

/// Returns false if the launcher is empty: the game then offers more bubbles, and an armed power-up could
/// prevent that offer.
bool PowerUpUI::CanArm() const {
  return !isPaused && !isPowerUpActive && level->Launcher()->ReadyForUsage() &&
         !level->Launcher()->IsEmpty() && level->Rack().IsReadyForNextMove();
}

/// Arms the power-up. If the player has none left, offers to buy some.
void PowerUpUI::OnPowerUpClick(PowerUpItemUI* button) {
  if (!CanArm()) return;
  if (button->CurrentSupply() == PowerUpItemUI::Supply::Tutorial)
    Arm(*button, Source::Tutorial);
  else if (button->RemainingUses() > 0)
    Arm(*button, Source::Inventory);
  else
    HandlePowerUpPurchase(*button);
}

void PowerUpUI::ActivatePowerUp(ItemType type) {
  if (level->State() != IGameplayService::States::Playing || !FindPowerUpDataByItemType(type)) return;
  waitingGifts.push_back(type);
  giftDelay.Restart();
}

/// Called when the player gets more shots, which may come with a free power-up.
void PowerUpUI::ContinueAfterOffer(const BoughtBubbles& bought) {
  if (bought.powerUp) ActivatePowerUp(*bought.powerUp);
  EnableButtons();
}

/// Whether gifts must wait, because a tutorial explains a power-up first. The explanation ends when the panel
/// closes.
bool PowerUpUI::MustGiftsWaitForTutorial() const {
  return !hasSeenPanel && level->GameplayMode() == GameplayMode::Standard && IsPowerUpTutorialRunning();
}

/// Arms the next gift when the player can use it.
void PowerUpUI::Update() {
  if (waitingGifts.empty()) return;
  if (LevelPlay::Current().IsCovered()) giftDelay.Restart();  // begins when the player sees the level
  if (!giftDelay.Ended() || !CanArm() || MustGiftsWaitForTutorial()) return;
  if (level->Hopper().PendingAdditionalHopperBubbles() > 0) return;  // more shots are still being added
  const ItemType type = waitingGifts.front();
  waitingGifts.erase(waitingGifts.begin());
  Arm(*FindPowerUpDataByItemType(type), Source::Gift);
}

/// Asks the power-up to load its bubble into the launcher. This also calls ActivatePowerUpUI.
void PowerUpUI::Arm(PowerUpItemUI& button, Source source) {
  armedSource = source;
  level->OnPowerUpIsRequired().CallListeners(
      {.type = button.PowerUp()->ItemType(),
       .canBePutBack = source != Source::Gift,
       .buttonWasTapped = source == Source::Inventory || source == Source::Tutorial});
}

/// Called when a power-up is armed. Shows the panel that explains it, with either a gift tag or the button to
/// take the power-up back.
void PowerUpUI::ActivatePowerUpUI(PowerUpRequest request) {
  PowerUpItemUI* button = FindPowerUpDataByItemType(request.type);
  if (!button) return;
  if (!request.canBePutBack) armedSource = Source::Gift;  // not all requests come from Arm
  activeButton = button;
  ShowPowerUpInfo(/*isSpecialPower=*/false);
  giftTag->SetActive(armedSource == Source::Gift);
  // The tutorial waits for the first free use, so the player can't take this one back.
  const bool isFirstFreeUse = armedSource == Source::Tutorial && freeUsesLeft == amountOfFreeFTUEItemsToGrant;
  abortUIContainer->SetActive(request.canBePutBack && !isFirstFreeUse);
}

void PowerUpUI::ShowPowerUpInfo(bool isSpecialPower) {
  Engine::Require(isSpecialPower || activeButton, "no power-up is active");
  isPowerUpActive = true;
  showsSpecialPower = isSpecialPower;
  if (!isSpecialPower)
    OpenPanel();
  else if (IsPowerUpBarUnlocked())
    HideBar();
}

/// Opens the panel that explains the active power-up. The power-up's button moves onto the panel, and the
/// other buttons disappear.
void PowerUpUI::OpenPanel() {
  const ItemType type = activeButton->PowerUp()->ItemType();
  powerUpTitle->Set(ItemTypeStringExtension::ToTranslation(type));
  powerUpDescription->Set(DescriptionOf(type));
  for (const auto& button : powerUpItemUIList) {
    if (button == activeButton)
      button->ShowPowerUpInfo(/*showUses=*/armedSource != Source::Gift);
    else
      button->HideFromPowerUpInfo();
  }
  powerUpItemContainer->SetTrigger("info_in");
}

void PowerUpUI::Abort() {
  if (isPaused || !activeButton || activeButton->PowerUp()->State() != SpecialBubble::States::Active) return;
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  abortUIContainer->SetActive(false);
  level->OnPowerUpPutBack().CallListeners(activeButton->PowerUp()->ItemType());
}

// ---- the end of an armed power-up

/// Takes one use from where the armed power-up came from. PowerUp calls this only once for each armed
/// power-up: when it is shot, or when the level ends before that.
void PowerUpUI::PowerUpFinished() {
  if (!activeButton) return;
  if (armedSource == Source::Tutorial) --freeUsesLeft;
  const bool isOwned = armedSource == Source::Inventory || armedSource == Source::Purchase;
  if (isOwned && activeButton->RemainingUses() > 0)
    UserService::Instance().ConsumeItem(
        InventoryService::Instance().GetItem(activeButton->PowerUp()->ItemType()));
  ShowFreeUsesLeft();
  UpdateAllRemainingUsesForPowerUps();
  abortUIContainer->SetActive(false);
}

/// Closes the panel, but first waits until all effects on the rack are over.
void PowerUpUI::PowerUpBubbleDespawned() {
  IDelayingEffectsManager& rackEvents = *level->RackEvents();
  const auto callAgain = Listen<&PowerUpUI::PowerUpBubbleDespawned>(this);
  if (rackEvents.EffectsArePending())
    return rackEvents.OnAllPendingEffectsFinished().RegisterListener(callAgain);
  rackEvents.OnAllPendingEffectsFinished().DeregisterListener(callAgain);
  HidePowerUpInfo();
}

void PowerUpUI::HidePowerUpInfo() {
  if (!isPowerUpActive) return;
  isPowerUpActive = false;
  for (const auto& button : powerUpItemUIList) button->ReturnFromPowerUpInfo();
  ReturnToBar();
  // In a power-up's tutorial, the free power-ups of pets and ads wait until the player has seen this panel.
  hasSeenPanel = true;
  OnInformationUIGotHidden.CallListeners();
}

/// A power-up's panel replaces the bar while the power-up is armed. A special power has no panel: it only
/// hides the bar.
void PowerUpUI::ReturnToBar() {
  if (!IsPowerUpBarUnlocked())
    HideBar();  // also closes the panel
  else if (showsSpecialPower)
    ShowHiddenBar();
  else
    ClosePanel();  // the bar then appears again
}

// ---- selling

/// Offers the power-up in a dialog. When the player confirms and can pay, buys it.
void PowerUpUI::HandlePowerUpPurchase(PowerUpItemUI& button) {
  const ItemType type = button.PowerUp()->ItemType();
  const auto* bundle =
      CatalogService::Instance().GetItem(ItemTypeStringExtension::ToPlayfabBundleString(type));
  if (!bundle) return;
  const auto cost = UserService::Instance().GetItemPriceAndCurrency(*bundle);
  const auto buy = [this, type, cost](PurchaseConfirmUI& screen) {
    screen.Close();
    BuyPowerUp(type, cost);
  };
  const auto cancel = [](PurchaseConfirmUI& screen) { screen.Close(); };
  const auto powerUpsInBundle = static_cast<int>(bundle->BundledItems.size());
  auto& dialog = gameService->UI()->GetUIContainer<PurchaseConfirmUI>();
  dialog.AddUIMaskToOverlay(button.Mask());  // keeps the button bright
  dialog.Show(ItemTypeStringExtension::ToTranslation(type), DescriptionOf(type),
              PurchaseFlow::WhenPayable(buy), powerUpsInBundle, cost.price,
              ItemTypeStringExtension::ToCurrency(cost.currency),
              SpriteConfiguration::Instance()->GetItemSprite(type), cancel, PurchaseConfirmUI::noLevel);
  DataCortexTrackingService::Instance().SendPageViewEvent(purchasePage,
                                                          ItemTypeStringExtension::ToPlayfabString(type));
}

/// Buys the power-up, and then arms it if the player is still in the same level.
void PowerUpUI::BuyPowerUp(ItemType type, ItemPriceCurrency cost) {
  const std::string_view itemId = ItemTypeStringExtension::ToPlayfabString(type);
  DataCortexTrackingService::Instance().SendButtonClickEvent(/*pageName=*/purchasePage,
                                                             /*buttonName=*/purchasePage, itemId);
  const auto purchase = PendingPurchase::Begin(itemId);
  if (!purchase) return;
  const auto price = static_cast<int>(cost.price);
  const auto onBought = [this, type, price, levelOfPurchase = levelsStarted] {
    PowerUpPruchaseSucccessful(type, price, /*inSameLevel=*/levelOfPurchase == levelsStarted);
  };
  UserService::Instance().PurchaseItem(price, type, cost.currency, purchase->WhenAnswered(onBought),
                                       purchase->WhenRefused(PowerUpPruchaseError),
                                       /*buyAsBundle=*/true);
}

/// If the answer comes too late to arm the power-up, the power-up stays in the inventory.
void PowerUpUI::PowerUpPruchaseSucccessful(ItemType type, int price, bool inSameLevel) {
  UpdateAllRemainingUsesForPowerUps();
  if (inSameLevel && CanArm()) Arm(*FindPowerUpDataByItemType(type), Source::Purchase);
  const std::string_view itemId = ItemTypeStringExtension::ToPlayfabString(type);
  DataCortexTrackingService::Instance().SendGameEconomyEvent({.spendCurrency = "hc",
                                                              .spendType = "outflow",
                                                              .spendAmount = price,
                                                              .kingdom = itemId,
                                                              .phylum = itemId,
                                                              .className = "bubble_shooter"});
  Vexo::Utilities::FabricHelper::LogItemPurchase(itemId);
  Audio::PlaySound(AudioActionNames::PlayPowerUpPurchaseSound);
}

void PowerUpUI::PowerUpPruchaseError() { PendingPurchase::ShowFailure(); }

}  // namespace QIV::Gameplay::UI
