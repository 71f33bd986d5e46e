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
enum class BoostLesson { Ahead, Running, JustDone, Past };

BoostLesson LessonOf(ItemType boost) {
  const Vexo::FTUE::FTUEService* tutorials = ServiceLocator::GetFTUEService();
  const FTUE::FTUEStep step = PreGameBoostService::TutorialStepOf(boost);
  if (!tutorials || step == FTUE::FTUEStep::None) return BoostLesson::Past;
  const Vexo::FTUE::Progress& progress = tutorials->Progress();
  if (!progress.HasFTUEStepStarted(step)) return BoostLesson::Ahead;
  if (progress.FTUEStepInProgress(step)) return BoostLesson::Running;
  const bool past = progress.HasFTUEStepBeenSaved(step) || boost == ItemType::AdditionalHopperBubbles;
  return past ? BoostLesson::Past : BoostLesson::JustDone;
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

void PreGameBoostButton::SetUp(ItemType boostType, const Engine::Asset<Engine::Sprite>& picture, int owned,
                               Look look) {
  boost = boostType;
  BoostLesson lesson = LessonOf(boost);
  // In event levels, the boost isn't free during its tutorial.
  if (!look.lessons && lesson != BoostLesson::Ahead) lesson = BoostLesson::Past;
  const bool locked = lesson == BoostLesson::Ahead;
  free = lesson == BoostLesson::Running || lesson == BoostLesson::JustDone;
  sells = !free && owned < 1;
  BigButtonImage->SetSprite(picture);
  name->Set(ItemTypeStringExtension::ToTranslation(boost));
  countBuilder.Overwrite(owned + (free ? 1 : 0)).Draw(*count);
  countContainer->SetActive(!sells);
  buyIcon->SetActive(sells && !locked);
  lockIcon->SetActive(locked);
  ftueArrowHolder->SetID(look.lessons ? ArrowOf(boost) : FTUE::ArrowID::None);
  SetChosen(lesson == BoostLesson::JustDone || (look.keepHighlight && Chosen()));
  if (locked) bigPurchaseSelectButton->SetInteractable(false);
}

void PreGameBoostButton::SetChosen(bool chosen) {
  BigButtonHighlight->SetActive(chosen);
  tick->SetActive(chosen);
  bigPurchaseSelectButton->SetInteractable(!(free && chosen));  // a tutorial's free boost can't be unselected
}

void PreGameBoostButton::Clicked() {
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  if (sells)
    OnPurchaseWanted.CallListeners(this);
  else
    SetChosen(!Chosen());
}

// ---- all boosts

void PreGameUI::InitPreGameBoostHighlightButtons(bool keepHighlight) {
  const UserService::PreGameBoostList& offers = UserService::Instance().PreGameBoosts();
  if (pregameBoosterChooseButtons.size() < offers.size())
    Platform::ReportCrash("InvalidOperationException",
                          "gameService.User.PreGameBoosts: " + std::to_string(offers.size()) +
                              ", but slots: " + std::to_string(pregameBoosterChooseButtons.size()));
  auto& pictures = pregameBoostSettings->pregameBoosts;
  for (std::size_t i = 0; i < pregameBoosterChooseButtons.size(); ++i) {
    PreGameBoostButton& slot = *pregameBoosterChooseButtons[i];
    const ItemType boost = i < offers.size() ? offers[i].contentType : ItemType::Undefined;
    slot.Object().SetActive(pictures.ContainsKey(boost));
    if (pictures.ContainsKey(boost))
      slot.SetUp(boost, pictures[boost], LevelPlay::Current().PreGameBoost().GetCount(boost),
                 {.keepHighlight = keepHighlight, .lessons = gameplayMode == GameplayMode::Standard});
    else
      slot.SetChosen(false);
  }
}

void PreGameUI::OfferBoost(PreGameBoostButton* slot) {
  const UserService::PreGameBoostList& offers = UserService::Instance().PreGameBoosts();
  const auto found = std::ranges::find(offers, slot->Boost(), &UserService::PreGameBoost::contentType);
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
  const auto bought = [self = Engine::Ref<PreGameUI>(this), purchase, offer] {
    purchase->CloseDialog();
    if (self) self->BoostBought(offer);
  };
  UserService::Instance().PurchaseItem(
      static_cast<int>(offer.price), offer.contentType, ItemTypeStringExtension::ToItemType(offer.currency),
      purchase->WhenAnswered(bought), purchase->WhenAnswered([purchase] { purchase->CloseDialog(); }),
      /*buyAsBundle=*/true);
}

void PreGameUI::BoostBought(const UserService::PreGameBoost& offer) {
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
  for (const auto& slot : pregameBoosterChooseButtons)
    if (slot->Boost() == offer.contentType) slot->SetChosen(true);
}

void PreGameUI::SelectPreGameBoosts() {
  const UserService::PreGameBoostList& offers = UserService::Instance().PreGameBoosts();
  for (std::size_t i = 0; i < std::min(offers.size(), pregameBoosterChooseButtons.size()); ++i)
    if (pregameBoosterChooseButtons[i]->Chosen())
      LevelPlay::Current().PreGameBoost().SelectPreGameBoost(offers[i]);
}

}  // namespace QIV::Gameplay::UI
