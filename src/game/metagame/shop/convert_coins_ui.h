// Offers to change gems into coins when the player has too few coins.
#pragma once
#include <functional>

#include "engine/ui/text.h"
#include "game/core/i_game_service.h"
#include "game/ui/ui_container.h"

namespace QIV {

/// The close button is missing until the player owns the second pet of the tutorial. But it appears if the
/// player taps the confirm button while offline.
class ConvertCoinsUI : public UI::UIContainer {
 public:
  static constexpr std::string_view CLOSE_BUTTON_NAME = "CloseButton";
  static void Describe(Engine::Description<ConvertCoinsUI>& d);
  /// Returns how many gems replace the missing coins, or -1 if this is unknown.
  static int CalculateGemCosts(int missingCoins);

  using UIContainer::Show;
  /// Offers to buy the missing coins with gems. After that, the player has exactly `coinPrice` coins, and
  /// `onDone` may spend them.
  void Show(IGameService& game, std::uint32_t coinPrice, std::function<void()> onDone);
  int MissingCoins() const { return missingCoins; }
  int GemCost() const { return gemCost; }

  // ---- from the controls
  void Confirm();
  void OpenDiamondShop();

  void BackButtonPressed() override;
  void Created() override;

 private:
  void BalanceChanged(int);
  void UpdateCost();
  void ShowCloseButtons(bool visible);
  void OfferGemShop();
  void SendConversion();
  void OnConverted(int convertedOffer);
  void CloseAndCallBack();

  Engine::Ref<Engine::Text> coinText, gemText, coinAmount, diamondAmount;

  Engine::Ref<IGameService> gameService;
  int coinPrice = 0, missingCoins = 0, gemCost = 0;
  std::function<void()> onDone;
  int offerNumber = 0;  // each Show makes a new offer
  bool mayDecline = true;
};

}  // namespace QIV
