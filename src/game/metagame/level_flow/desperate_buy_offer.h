// The continue offer: more bubbles for gems when the hopper is empty.
#pragma once
#include "game/gameplay/level/i_level_host.h"
#include "game/player/records/backend_settings.h"
#include "game/player/records/item_vo.h"
#include "game/ui/ui_container.h"

namespace QIV::Gameplay {

/// Stays open until the player buys or declines. If the backend confirms a purchase only after the player has
/// declined, the next offer is free. If the level's event has ended, the level is lost without an offer.
class DesperateBuyOffer : public Engine::Tracked {
 public:
  static constexpr std::string_view DESPERATE_BUY_ID = Backend::BackendSettings::PlayFabDesperateBuy;

  /// Says how much of the goal is left, if the player has made any progress. Otherwise, says how many event
  /// items are left, or returns an empty text.
  static std::string ObjectiveText(const ContinueOffer& offer, int collectiblesLeft);

  /// Offers more bubbles to a player who has shot all. `collectiblesLeft` counts the event's items on the
  /// rack.
  void Show(const ContinueOffer& offer, int collectiblesLeft);
  void ConfirmDesparatBuy(Vexo::UIContainer* screen);
  void CancelDesparatBuy(Vexo::UIContainer& screen);
  /// For developers: buys without a screen, and reports it like a player's purchase.
  void DataCortextCheatEventDesparatBuy(IDesperateBuyCallback& session, int sessionLevelId);

 private:
  void ShowDialog(const ContinueOffer& offer, int bubbles, const ItemVO& item, int collectiblesLeft);
  bool IsLevelOutdated() const;
  void LoseLevel();
  bool GiveBubblesPaidEarlier();
  void BuyOrOfferGems(Vexo::UIContainer* screen);
  void Buy(Vexo::UIContainer* dialog);
  void SendPurchase(const ItemVO& item, Vexo::UIContainer* screen);
  void GiveBubbles();
  void TrackPurchase(int price);

  Engine::Ref<IDesperateBuyCallback> waitingLevel;  // waits for the player's answer
  int levelId = 0;
  bool currentlyCheating = false;
  int declineCount = 0;
};

}  // namespace QIV::Gameplay
