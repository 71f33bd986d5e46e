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
using FTUE::DurationExtensions;
using FTUE::FTUEStep;
using Items::ItemHelper::DescriptionOf;
ENGINE_REGISTER(PowerUpUI);

namespace {
constexpr std::string_view purchasePage = "powerup_purchase";

struct PowerUpLesson {
  ItemType type;
  FTUEStep unlocks, explains, waitsForShot;
};
constexpr PowerUpLesson powerUpLessons[] = {
    {ItemType::PowerUpFireball, FTUEStep::PowerupIntroFireBallPowerupStep1Level17Finished,
     FTUEStep::PowerupIntroFireBallPowerupStep2Level18Toaster,
     FTUEStep::PowerupIntroFireBallPowerupStep3Level18WaitForPowerupShot},
    {ItemType::PowerUpClusterBomb, FTUEStep::PowerupIntroClusterBombPowerupStep1Level20Finished,
     FTUEStep::PowerupIntroClusterBombPowerupStep2Level21Toaster,
     FTUEStep::PowerupIntroClusterBombPowerupStep3Level21WaitForPowerupShot},
    {ItemType::PowerUpRainbowBlast, FTUEStep::PowerupIntroRainbowBlastPowerupStep1Level22Finished,
     FTUEStep::PowerupIntroRainbowBlastPowerupStep2Level23Toaster,
     FTUEStep::PowerupIntroRainbowBlastPowerupStep3Level23WaitForPowerupShot}};

PowerUpItemUI::Supply SupplyOf(ItemType type, GameplayMode mode) {
  using Supply = PowerUpItemUI::Supply;
  for (const PowerUpLesson& lesson : powerUpLessons) {
    if (lesson.type != type) continue;
    if (!DurationExtensions::IsComplete(lesson.unlocks)) return Supply::Locked;
    if (!DurationExtensions::IsComplete(lesson.waitsForShot))
      return mode == GameplayMode::Standard ? Supply::Tutorial : Supply::Locked;
  }
  return Supply::Inventory;
}

bool APowerUpIsBeingExplained() {
  return std::ranges::any_of(powerUpLessons, [](const PowerUpLesson& lesson) {
    return DurationExtensions::IsInProgress(lesson.explains) ||
           DurationExtensions::IsInProgress(lesson.waitsForShot);
  });
}

bool PowerUpBarIsKnown() { return DurationExtensions::IsComplete(FTUEStep::FTUEEndFTUE); }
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
  RegisterForGood(game, session);
  Clear();
  Object().SetActive(true);
  if (!PowerUpBarIsKnown()) powerUpItemContainer->SetTrigger("out");
  pause = false;
  ++levelsStarted;
  for (const auto& powerUp : session.PowerUps().PowerUps())
    powerUp->OnFinished.RegisterListener(Listen<&PowerUpUI::PowerUpFinished>(this));
  InitializeUI();  // updates the numbers on the buttons, as a tutorial with free uses may have ended
  if (restart) return;
  freeFTUEUses = amountOfFreeFTUEItemsToGrant;
  session.RackEvents()->OnRackFinishedScrolling().RegisterOnce(
      Listen<&PowerUpUI::InitializeUI>(this));  // by then, a tutorial may have unlocked a power-up
}

void PowerUpUI::RegisterForGood(IGameService& game, GameplayService& session) {
  if (level) return;
  const std::size_t powerUps = session.PowerUps().PowerUps().size();
  Engine::Require(powerUpItemUIList.size() >= powerUps, "each power-up needs a button");
  for (; powerUpItemUIList.size() > powerUps; powerUpItemUIList.pop_back()) {
    Engine::Log::Warning(powerUpItemUIList.back()->LogName() + " has no power-up");
    powerUpItemUIList.back()->Object().SetActive(false);
  }
  gameService = &game;
  level = &session;
  gifts.reserve(powerUpItemUIList.size());
  session.Launcher()->OnLaunched().RegisterListener(Listen<&PowerUpUI::DisableButtons>(this));
  session.OnLevelEndConditionFailed().RegisterListener(Listen<&PowerUpUI::EnableButtons>(this));
  session.OnLevelEnded().RegisterListener(Listen<&PowerUpUI::LevelEnded>(this));
  session.OnPowerUpIsRequired().RegisterListener(Listen<&PowerUpUI::ActivatePowerUpUI>(this));
  session.OnPetPowerUpIsRequired().RegisterListener(Listen<&PowerUpUI::ActivatePowerUp>(this));
  session.OnSuccessfulDesperateBuy().RegisterListener(Listen<&PowerUpUI::BubblesBought>(this));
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
  ShowFreeFTUEUses();
}

void PowerUpUI::ShowFreeFTUEUses() {
  if (grantInfinitAmountofFreePowerupsForFTUE) return;
  for (const auto& button : powerUpItemUIList) button->SetTutorialUses(freeFTUEUses);
}

void PowerUpUI::LevelEnded(bool) {
  pause = true;
  gifts.clear();
}

void PowerUpUI::Clear() {
  pause = true;
  panelIsOpen = panelHasClosed = showsSpecialPower = false;
  activeButton = nullptr;
  gifts.clear();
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
  if (panelIsOpen) return;  // closing the panel enables them
  for (const auto& button : powerUpItemUIList) button->EnableButton();
}

void PowerUpUI::DisableButtons() {
  for (const auto& button : powerUpItemUIList) button->DisableButton();
}

// ---- arming

/// Returns false if the launcher is empty: the game then offers more bubbles, and an armed power-up could
/// prevent that offer.
bool PowerUpUI::CanArm() const {
  return !pause && !panelIsOpen && level->Launcher()->ReadyForUsage() && !level->Launcher()->IsEmpty() &&
         level->Rack().IsReadyForNextMove();
}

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
  gifts.push_back(type);
  beforeGift.Restart();
}

void PowerUpUI::BubblesBought(const BoughtBubbles& bought) {
  if (bought.powerUp) ActivatePowerUp(*bought.powerUp);
  EnableButtons();
}

/// Whether free power-ups must wait until a tutorial has explained a power-up. The explanation ends when the
/// panel closes.
bool PowerUpUI::LessonComesFirst() const {
  return !panelHasClosed && level->GameplayMode() == GameplayMode::Standard && APowerUpIsBeingExplained();
}

void PowerUpUI::Update() {
  if (gifts.empty()) return;
  if (LevelPlay::Current().IsCovered()) beforeGift.Restart();
  if (!beforeGift.Ended() || !CanArm() || LessonComesFirst()) return;
  if (level->Hopper().PendingAdditionalHopperBubbles() > 0) return;
  const ItemType type = gifts.front();
  gifts.erase(gifts.begin());
  Arm(*FindPowerUpDataByItemType(type), Source::Gift);
}

void PowerUpUI::Arm(PowerUpItemUI& button, Source from) {
  source = from;
  level->OnPowerUpIsRequired().CallListeners(
      {.type = button.PowerUp()->ItemType(),
       .canBePutBack = from != Source::Gift,
       .isTapped = from == Source::Inventory || from == Source::Tutorial});
}

void PowerUpUI::ActivatePowerUpUI(PowerUpRequest request) {
  PowerUpItemUI* button = FindPowerUpDataByItemType(request.type);
  if (!button) return;
  if (!request.canBePutBack) source = Source::Gift;
  activeButton = button;
  ShowPowerUpInfo(/*isSpecialPower=*/false);
  giftTag->SetActive(source == Source::Gift);
  abortUIContainer->SetActive(request.canBePutBack &&
                              (source != Source::Tutorial || freeFTUEUses < amountOfFreeFTUEItemsToGrant));
}

void PowerUpUI::ShowPowerUpInfo(bool isSpecialPower) {
  Engine::Require(isSpecialPower || activeButton, "no power-up is active");
  panelIsOpen = true;
  showsSpecialPower = isSpecialPower;
  if (isSpecialPower) {
    if (PowerUpBarIsKnown()) powerUpItemContainer->SetTrigger("out");
    return;
  }
  const ItemType type = activeButton->PowerUp()->ItemType();
  powerUpTitle->Set(ItemTypeStringExtension::ToTranslation(type));
  powerUpDescription->Set(DescriptionOf(type));
  for (const auto& button : powerUpItemUIList) {
    if (button == activeButton)
      button->ShowPowerUpInfo(/*showUses=*/source != Source::Gift);
    else
      button->HideFromPowerUpInfo();
  }
  powerUpItemContainer->SetTrigger("info_in");
}

void PowerUpUI::Abort() {
  if (pause || !activeButton || activeButton->PowerUp()->State() != SpecialBubble::States::Active) return;
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  abortUIContainer->SetActive(false);
  level->OnPowerUpPutBack().CallListeners(activeButton->PowerUp()->ItemType());
}

// ---- the end of an armed power-up

void PowerUpUI::PowerUpFinished() {
  if (!activeButton) return;
  if (source == Source::Tutorial) --freeFTUEUses;
  const bool isOwned = source == Source::Inventory || source == Source::Purchase;
  if (isOwned && activeButton->RemainingUses() > 0)
    UserService::Instance().ConsumeItem(
        InventoryService::Instance().GetItem(activeButton->PowerUp()->ItemType()));
  ShowFreeFTUEUses();
  UpdateAllRemainingUsesForPowerUps();
  abortUIContainer->SetActive(false);
}

void PowerUpUI::PowerUpBubbleDespawned() {
  IDelayingEffectsManager& rack = *level->RackEvents();
  const auto again = Listen<&PowerUpUI::PowerUpBubbleDespawned>(this);
  if (rack.EffectsArePending()) return rack.OnAllPendingEffectsFinished().RegisterListener(again);
  rack.OnAllPendingEffectsFinished().DeregisterListener(again);
  HidePowerUpInfo();
}

void PowerUpUI::HidePowerUpInfo() {
  if (!std::exchange(panelIsOpen, false)) return;
  for (const auto& button : powerUpItemUIList) button->ReturnFromPowerUpInfo();
  const bool wasSpecialPower = std::exchange(showsSpecialPower, false);
  powerUpItemContainer->SetTrigger(!PowerUpBarIsKnown() ? "out" : wasSpecialPower ? "in" : "info_out");
  panelHasClosed = true;
  OnInformationUIGotHidden.CallListeners();
}

// ---- selling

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
  auto& dialog = gameService->UI()->GetUIContainer<PurchaseConfirmUI>();
  dialog.AddUIMaskToOverlay(button.Mask());
  dialog.Show(
      ItemTypeStringExtension::ToTranslation(type), DescriptionOf(type), PurchaseFlow::WhenPayable(buy),
      static_cast<int>(bundle->BundledItems.size()), cost.price,
      ItemTypeStringExtension::ToCurrency(cost.currency),
      SpriteConfiguration::Instance()->GetItemSprite(type), [](PurchaseConfirmUI& screen) { screen.Close(); },
      -1);
  DataCortexTrackingService::Instance().SendPageViewEvent(purchasePage,
                                                          ItemTypeStringExtension::ToPlayfabString(type));
}

void PowerUpUI::BuyPowerUp(ItemType type, ItemPriceCurrency cost) {
  const std::string_view itemId = ItemTypeStringExtension::ToPlayfabString(type);
  DataCortexTrackingService::Instance().SendButtonClickEvent(purchasePage, purchasePage, itemId);
  const auto purchase = PendingPurchase::Begin(itemId);
  if (!purchase) return;
  const auto price = static_cast<int>(cost.price);
  const auto bought = [this, type, price, boughtIn = levelsStarted] {
    PowerUpPruchaseSucccessful(type, price, boughtIn == levelsStarted);
  };
  UserService::Instance().PurchaseItem(price, type, cost.currency, purchase->WhenAnswered(bought),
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
