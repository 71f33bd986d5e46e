// The functions of PreGameUI that show, select and sell boosts.
#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/metagame/level_flow/item_helper.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/metagame/level_flow/pre_game_ui.h"
#include "game/metagame/shop/pending_purchase.h"
#include "game/metagame/shop/purchase_confirm_ui.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/services/analytics/fabric_helper.h"
#include "game/tutorial/ftue_service.h"
#include "game/ui/ui_service.h"
#include "platform/crash_reports.h"

namespace QIV::Gameplay::UI {

using Audio::AudioActionNames;
using Backend::UserService;
using Items::ItemHelper::DescriptionOf;
ENGINE_REGISTER(PreGameBoostButton);

namespace {
/// The state of the tutorial that introduces a boost. The boost is locked before it, and free during it.
enum class BoostTutorial {
  NotStarted,
  Running,
  StillFree,  // the step is completed, and the screen selects the boost for the player
  Over,       // the boost is no longer free
};

/// Returns how far the player is in the boost's tutorial. FTUE, the first-time user experience, is the code's
/// name for all tutorials.
BoostTutorial TutorialStateOf(ItemType boost) {
  const Vexo::FTUE::FTUEService* tutorials = ServiceLocator::GetFTUEService();
  const FTUE::FTUEStep step = PreGameBoostService::TutorialStepOf(boost);
  if (!tutorials || step == FTUE::FTUEStep::None) return BoostTutorial::Over;
  const Vexo::FTUE::Progress& progress = tutorials->Progress();
  if (!progress.HasFTUEStepStarted(step)) return BoostTutorial::NotStarted;
  if (progress.FTUEStepInProgress(step)) return BoostTutorial::Running;
  // A completed step is saved when the player wins the tutorial's level. Most boosts stay free until then.
  const bool isSaved = progress.HasFTUEStepBeenSaved(step);
  const bool staysFreeUntilSaved = boost != ItemType::AdditionalHopperBubbles;
  return staysFreeUntilSaved && !isSaved ? BoostTutorial::StillFree : BoostTutorial::Over;
}

FTUE::ArrowID ArrowOf(ItemType boost) {
  switch (boost) {
    case ItemType::AdditionalHopperBubbles: return FTUE::ArrowID::PregameBoosterExtraBubbles;
    case ItemType::AimLineExtension: return FTUE::ArrowID::PregameBoosterExtendedAim;
    case ItemType::AdditionalLauncherSlot: return FTUE::ArrowID::PregameBoosterAdditionalSlot;
    default: return FTUE::ArrowID::None;
  }
}
}  // namespace

// ---- the button of one boost

void PreGameBoostButton::Describe(Engine::Description<PreGameBoostButton>& d) {
  using B = PreGameBoostButton;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&B::BigButtonImage, &B::BigButtonHighlight, &B::tick, &B::countContainer, &B::buyIcon,
              &B::lockIcon, &B::name, &B::count, &B::bigPurchaseSelectButton, &B::ftueArrowHolder>()
      .Operations<&B::Clicked>();
}

void PreGameBoostButton::SetUp(ItemType boostType, const Engine::Asset<Engine::Sprite>& picture,
                               int ownedCount, Options options) {
  boost = boostType;
  BoostTutorial tutorial = TutorialStateOf(boost);
  // In event levels, the boost isn't free during its tutorial.
  if (!options.hasTutorials && tutorial != BoostTutorial::NotStarted) tutorial = BoostTutorial::Over;
  const bool isLocked = tutorial == BoostTutorial::NotStarted;
  isFree = tutorial == BoostTutorial::Running || tutorial == BoostTutorial::StillFree;
  isForSale = !isFree && ownedCount < 1;
  BigButtonImage->SetSprite(picture);
  name->Set(ItemTypeStringExtension::ToTranslation(boost));
  countBuilder.Overwrite(ownedCount + (isFree ? 1 : 0)).Draw(*count);
  countContainer->SetActive(!isForSale);
  buyIcon->SetActive(isForSale && !isLocked);
  lockIcon->SetActive(isLocked);
  ftueArrowHolder->SetID(options.hasTutorials ? ArrowOf(boost) : FTUE::ArrowID::None);
  SetSelected(tutorial == BoostTutorial::StillFree || (options.keepHighlight && IsSelected()));
  if (isLocked) bigPurchaseSelectButton->SetInteractable(false);
}

void PreGameBoostButton::SetSelected(bool isSelected) {
  BigButtonHighlight->SetActive(isSelected);
  tick->SetActive(isSelected);
  // A tutorial's free boost can't be unselected.
  bigPurchaseSelectButton->SetInteractable(!(isFree && isSelected));
}

void PreGameBoostButton::Clicked() {
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  if (isForSale)
    OnPurchaseWanted.CallListeners(this);
  else
    SetSelected(!IsSelected());
}

// ---- all boosts

/// Updates the buttons of all boosts. With `keepHighlight`, boosts that the player has selected stay
/// selected.
void PreGameUI::InitPreGameBoostHighlightButtons(bool keepHighlight) {
  const UserService::PreGameBoostList& offers = UserService::Instance().PreGameBoosts();
  // Only reports a lack of buttons: the screen still shows the boosts that have one.
  if (pregameBoosterChooseButtons.size() < offers.size())
    Platform::ReportCrash("InvalidOperationException",
                          "gameService.User.PreGameBoosts: " + std::to_string(offers.size()) +
                              ", but slots: " + std::to_string(pregameBoosterChooseButtons.size()));
  auto& pictures = pregameBoostSettings->pregameBoosts;
  for (std::size_t i = 0; i < pregameBoosterChooseButtons.size(); ++i) {
    PreGameBoostButton& button = *pregameBoosterChooseButtons[i];
    const ItemType boost = i < offers.size() ? offers[i].contentType : ItemType::Undefined;
    button.Object().SetActive(pictures.ContainsKey(boost));
    if (pictures.ContainsKey(boost))
      button.SetUp(boost, pictures[boost], LevelPlay::Current().PreGameBoost().GetCount(boost),
                   {.keepHighlight = keepHighlight, .hasTutorials = gameplayMode == GameplayMode::Standard});
    else
      button.SetSelected(false);
  }
}

/// Opens a dialog that sells the boost.
void PreGameUI::OfferBoost(PreGameBoostButton* button) {
  const UserService::PreGameBoostList& offers = UserService::Instance().PreGameBoosts();
  const auto found = std::ranges::find(offers, button->Boost(), &UserService::PreGameBoost::contentType);
  if (found == offers.end()) return;
  const UserService::PreGameBoost offer = *found;
  const auto buy = [self = Engine::Ref<PreGameUI>(this), offer](PurchaseConfirmUI& screen) {
    if (self) self->BuyBoost(offer, screen);
  };
  gameService->UI()->GetUIContainer<PurchaseConfirmUI>().Show(
      ItemTypeStringExtension::ToTranslation(offer.contentType), DescriptionOf(offer.contentType),
      PurchaseFlow::WhenPayable(buy), offer.amountToPurchase, offer.price, offer.currency,
      pregameBoostSettings->pregameBoosts[offer.contentType]);
}

void PreGameUI::BuyBoost(const UserService::PreGameBoost& offer, Vexo::UIContainer& dialog) {
  const auto purchase = PendingPurchase::Begin(offer.playfabId, {.dialog = &dialog});
  if (!purchase) return;
  const auto onBought = [self = Engine::Ref<PreGameUI>(this), purchase, offer] {
    purchase->CloseDialog();
    if (self) self->SelectBoughtBoost(offer);
  };
  UserService::Instance().PurchaseItem(
      static_cast<int>(offer.price), offer.contentType, ItemTypeStringExtension::ToItemType(offer.currency),
      purchase->WhenAnswered(onBought),
      /*onError=*/purchase->WhenAnswered([purchase] { purchase->CloseDialog(); }),
      /*buyAsBundle=*/true);
}

/// Called when the player has bought a boost: selects it, and reports the purchase.
void PreGameUI::SelectBoughtBoost(const UserService::PreGameBoost& offer) {
  InitPreGameBoostHighlightButtons(/*keepHighlight=*/true);
  DataCortexTrackingService::Instance().SendGameEconomyEvent(
      {.spendCurrency = "sc",
       .spendType = "outflow",
       .spendAmount = static_cast<int>(offer.price),
       .kingdom = ItemTypeStringExtension::ToPlayfabString(offer.contentType),
       .phylum = offer.displayName,
       .className = "pregame_screen"});
  Vexo::Utilities::FabricHelper::LogItemPurchase(offer.displayName);
  Audio::PlaySound(AudioActionNames::PlayPreGameBoosterSound);
  for (const auto& button : pregameBoosterChooseButtons)
    if (button->Boost() == offer.contentType) button->SetSelected(true);
}

void PreGameUI::SelectPreGameBoosts() {
  const UserService::PreGameBoostList& offers = UserService::Instance().PreGameBoosts();
  for (std::size_t i = 0; i < std::min(offers.size(), pregameBoosterChooseButtons.size()); ++i)
    if (pregameBoosterChooseButtons[i]->IsSelected())
      LevelPlay::Current().PreGameBoost().SelectPreGameBoost(offers[i]);
}

}  // namespace QIV::Gameplay::UI
