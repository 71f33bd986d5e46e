// The continue offer: more bubbles for gems when the hopper is empty.
#pragma once
#include "game/gameplay/level/i_level_host.h"
#include "game/player/records/backend_settings.h"
#include "game/ui/ui_container.h"

namespace QIV::Gameplay {

/// Stays open until it is bought or declined, even if a purchase fails or the player is offline. If a
/// purchase is confirmed after the player has declined, the next offer is free, even after a restart. If the
/// level's event has ended, or another device has won the challenge level, there is nothing to sell: the
/// offer closes or doesn't open, and the level is lost.
class DesperateBuyOffer : public Engine::Tracked {
 public:
  static constexpr std::string_view DESPERATE_BUY_ID = Backend::BackendSettings::PlayFabDesperateBuy;

  /// Returns a text that says how much of the goal is left. If the player has made no progress yet, says how
  /// many event items are left to collect; empty if there are none.
  static std::string ObjectiveText(const ContinueOffer& offer, int collectiblesLeft);

  void Show(const ContinueOffer& offer, int collectiblesLeft);
  void ConfirmDesparatBuy(Vexo::UIContainer* screen);
  void CancelDesparatBuy(Vexo::UIContainer& screen);
  /// For developers: buys without a screen, and reports it like a player's purchase.
  void DataCortextCheatEventDesparatBuy(IDesperateBuyCallback& session, int sessionLevelId);

 private:
  bool HasNothingToWin() const;
  void Buy(Engine::Ref<Vexo::UIContainer> screen);
  void GiveBubbles();
  void TrackPurchase(int price);

  Engine::Ref<IDesperateBuyCallback> level;
  int levelId = 0;
  bool currentlyCheating = false;
  int declines = 0;
};

}  // namespace QIV::Gameplay
