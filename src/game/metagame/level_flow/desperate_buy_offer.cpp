#include "game/metagame/level_flow/desperate_buy_offer.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/i_game_service.h"
#include "game/core/service_locator.h"
#include "game/events/i_event_screens.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/metagame/shop/pending_purchase.h"
#include "game/metagame/shop/purchase_confirm_ui.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/records/game_data.h"
#include "game/player/store/paid_continue.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/services/analytics/fabric_helper.h"
#include "game/ui/close_with_popups_above.h"
#include "game/ui/ui_service.h"
#include "game/util/format_term.h"
#include "game/util/script_localization.h"

namespace QIV::Gameplay {

using Backend::UserService;

std::string DesperateBuyOffer::ObjectiveText(const ContinueOffer& offer, int collectiblesLeft) {
  namespace Text = Loc::ScriptLocalization::Gameplay;
  const bool hasProgress = offer.objectiveValue > 0;
  if (!hasProgress) {
    const bool isCollecting = offer.mode == GameplayMode::CollectionEvent && collectiblesLeft > 0;
    return isCollecting ? FormatTerm(Text::DBCollection(), collectiblesLeft) : "";
  }
  const int objectiveLeft = offer.objectiveTarget - offer.objectiveValue;
  switch (offer.level.GameMode()) {
    case GameMode::BeatTheBoss: return FormatTerm(Text::DBBossLevel(), objectiveLeft);
    case GameMode::RescueAnimals: return FormatTerm(Text::DBAnimalrescue(), objectiveLeft);
    default: return FormatTerm(Text::DBClearthetop(), objectiveLeft);
  }
}

void DesperateBuyOffer::Show(const ContinueOffer& offer, int collectiblesLeft) {
  waitingLevel = &offer.waitingLevel;
  levelId = offer.level.LevelId();
  currentlyCheating = offer.cheated;  // a purchase is then not reported
  if (IsLevelOutdated()) return LoseLevel();
  const auto* item = CatalogService::Instance().GetItem(DESPERATE_BUY_ID);
  const int bubbles = CatalogService::Instance().GetItemData(DESPERATE_BUY_ID).intValue;
  if (!item || bubbles < 1) {
    Engine::Log::Error(
        "The catalog has no \"DesperateBuy\" with bubbles; the level is lost without an offer");
    return LoseLevel();
  }

  Audio::PlaySound(Audio::AudioActionNames::PlayDesperateBuySound);
  const bool hasBubblesNow = GiveBubblesPaidEarlier();
  if (!hasBubblesNow) ShowDialog(offer, bubbles, *item, collectiblesLeft);
}

/// If an earlier purchase was confirmed too late for its offer, the player has already paid for bubbles.
/// Gives them to the player now. Otherwise, returns false.
bool DesperateBuyOffer::GiveBubblesPaidEarlier() {
  const bool isAlreadyPaid = PaidContinue::Redeem();
  if (isAlreadyPaid) GiveBubbles();
  return isAlreadyPaid;
}

/// Shows the offer in the daily challenge's own dialog, or in the dialog that sells all items.
void DesperateBuyOffer::ShowDialog(const ContinueOffer& offer, int bubbles, const ItemVO& item,
                                   int collectiblesLeft) {
  const auto confirm = [this](Vexo::UIContainer& screen) { ConfirmDesparatBuy(&screen); };
  const auto cancel = [this](Vexo::UIContainer& screen) { CancelDesparatBuy(screen); };
  if (offer.mode == GameplayMode::DailyChallenge &&
      IEventScreens::Get().ShowContinueOffer(bubbles, confirm, cancel))
    return;
  namespace Text = Loc::ScriptLocalization::Gameplay;
  auto& screen = ServiceLocator::GetUIService()->GetUIContainer<PurchaseConfirmUI>();
  const auto& settings = Backend::BackendSettings::Instance();
  const std::string objective = ObjectiveText(offer, collectiblesLeft);
  if (settings.useTimerForDesperateBuy) screen.SetTimer(static_cast<float>(settings.timerLength));
  screen.SetOverlayEffect(Vexo::UIOverlayEffect::BlackFade);
  const bool showsObjective = !settings.useTimerForDesperateBuy && !objective.empty();
  screen.ShowDesperateBuyPurchase(Text::DBHeader(), showsObjective ? objective : Text::DBDefault(), objective,
                                  bubbles, confirm, item, GameData::Instance().DesperateBuyIcon(), cancel,
                                  levelId);
}

/// Whether a win would earn nothing, as the event has ended, or another device has won this level of the
/// daily challenge.
bool DesperateBuyOffer::IsLevelOutdated() const {
  const GameplayMode mode = ServiceLocator::GetGameService()->Gameplay()->GameplayMode();
  const Engine::Asset<LevelData> levelToWin = LevelPlay::Current().GetCurrentLevelData(mode);
  return !levelToWin || (mode == GameplayMode::DailyChallenge && levelToWin->LevelId() != levelId);
}

/// Called when the player accepts the offer of more bubbles. `screen` shows the offer. It is null for
/// developers, who buy without a dialog.
void DesperateBuyOffer::ConfirmDesparatBuy(Vexo::UIContainer* screen) {
  if (screen && IsLevelOutdated()) return CancelDesparatBuy(*screen);
  // An earlier purchase may have been confirmed while this offer was open. The player then doesn't pay again.
  const bool hasBubblesNow = GiveBubblesPaidEarlier();
  if (hasBubblesNow)
    CloseIfOpen(screen);
  else
    BuyOrOfferGems(screen);
}

/// Buys the bubbles. If the player has too few gems, first opens the gem shop, and buys after that.
void DesperateBuyOffer::BuyOrOfferGems(Vexo::UIContainer* screen) {
  const auto* item = CatalogService::Instance().GetItem(DESPERATE_BUY_ID);
  if (!item) return;
  const auto buy = [this, dialog = Engine::Ref<Vexo::UIContainer>(screen)] { Buy(dialog.Get()); };
  const auto onOffline = [] {};  // the player only sees a notice, and the offer stays open
  PurchaseFlow::CheckItemPurchase(*item, buy, onOffline);
}

void DesperateBuyOffer::CancelDesparatBuy(Vexo::UIContainer& screen) {
  ++declineCount;
  screen.Close();
  LoseLevel();
}

void DesperateBuyOffer::LoseLevel() { waitingLevel->OnCanceledDesperateBuy().CallListeners(); }

void DesperateBuyOffer::DataCortextCheatEventDesparatBuy(IDesperateBuyCallback& session, int sessionLevelId) {
  waitingLevel = &session;
  levelId = sessionLevelId;
  currentlyCheating = false;
  ConfirmDesparatBuy(/*screen=*/nullptr);
}

/// Buys more shots for a player who has none left ("desperate buy"). Called when the player can pay, which
/// may be after a visit to the gem shop. By then, the offer may no longer be valid. `dialog` shows the offer.
/// Developers buy without one, so it may be null.
void DesperateBuyOffer::Buy(Vexo::UIContainer* dialog) {
  const auto* item = CatalogService::Instance().GetItem(DESPERATE_BUY_ID);
  if (!item) return;
  const bool hasDialogClosed = dialog && !dialog->InitializedOrOpen();
  if (hasDialogClosed) return;
  if (dialog && IsLevelOutdated()) return CancelDesparatBuy(*dialog);
  // If an earlier purchase was interrupted, the backend hasn't said yet whether the player has paid for it.
  const bool mayHavePaidAlready = PaidContinue::MayStillArrive();
  if (mayHavePaidAlready) return PendingPurchase::ShowWaitNotice();
  SendPurchase(*item, dialog);
}

/// Buys the bubbles, and gives them to the player when the backend has confirmed the purchase. If the player
/// has declined the offer before that, the next offer is free instead.
void DesperateBuyOffer::SendPurchase(const ItemVO& item, Vexo::UIContainer* screen) {
  const auto purchase = PendingPurchase::Begin(DESPERATE_BUY_ID, {.dialog = screen});
  if (!purchase) return;  // the last purchase hasn't been confirmed yet
  const auto price = static_cast<int>(UserService::Instance().GetItemPriceAndCurrency(item).price);
  const auto onBought = [this, purchase, price, declinesAtPurchase = declineCount] {
    const bool hasDeclinedSince = declineCount != declinesAtPurchase;
    if (hasDeclinedSince)
      PaidContinue::SaveForLater();  // makes the next offer free
    else
      GiveBubbles();
    purchase->CloseDialog();
    if (!currentlyCheating) TrackPurchase(price);
  };
  UserService::Instance().PurchaseItem(item, purchase->WhenAnswered(onBought), purchase->WhenRefused());
}

void DesperateBuyOffer::GiveBubbles() {
  const auto& data = CatalogService::Instance().GetItemData(DESPERATE_BUY_ID);
  waitingLevel->DesperateAction(/*bubbles=*/data.intValue,
                                /*powerUp=*/ItemTypeStringExtension::ToItemType(data.stringValue));
}

void DesperateBuyOffer::TrackPurchase(int price) {
  auto& tracker = DataCortexTrackingService::Instance();
  tracker.SendGameEconomyEvent({.spendCurrency = "sc",  // "soft currency", although the player pays in gems
                                .spendType = "outflow",
                                .spendAmount = price,
                                .kingdom = "AdditionalHopperBubbles",
                                .className = "desperate_buy"});
  const IGameplayService& session = *ServiceLocator::GetGameService()->Gameplay();
  if (session.GameplayMode() == GameplayMode::DailyChallenge)
    tracker.SendDailyChallengeDesperateBuyEconomyTracking(std::to_string(levelId),
                                                          session.DailyChallengeLevelIndex(), price);
  Vexo::Utilities::FabricHelper::LogItemPurchase("desperate_buy");
}

}  // namespace QIV::Gameplay
