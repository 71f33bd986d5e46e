// Asks whether the player wants to buy something for coins or gems, such as more bubbles for a level that is
// about to be lost.
#pragma once
#include <functional>
#include <optional>

#include "engine/ui/control.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/core/time/duration.h"
#include "game/gameplay/ui/standard_hard_level_scene_objects.h"
#include "game/player/records/item_vo.h"
#include "game/ui/ui_container.h"

namespace QIV {

/// Only asks, and neither pays nor grants anything. The callbacks must close the screen; without a cancel
/// callback, cancelling closes it. The back key cancels.
class PurchaseConfirmUI : public UI::UIContainer {
 public:
  using Callback = std::function<void(PurchaseConfirmUI&)>;
  using ItemVO = QIV::ItemVO;
  using Sprite = Engine::Asset<Engine::Sprite>;
  static constexpr int noLevel = -1;
  static void Describe(Engine::Description<PurchaseConfirmUI>& d);

  using UIContainer::Show;
  void Show(std::string_view title, std::string_view description, Callback confirm, int purchaseAmount,
            std::uint32_t price, Currency currency, Sprite sprite, Callback cancel = {},
            int levelId = noLevel);
  /// Like ShowDesperateBuyPurchase, throws if the item has no price in gems or coins.
  void Show(std::string_view title, std::string_view description, Callback confirm, const ItemVO& catalogItem,
            Sprite sprite, Callback cancel = {}, int levelId = noLevel);
  void ShowDesperateBuyPurchase(std::string_view title, std::string_view description,
                                std::string_view objectiveText, int amountOfBubbles, Callback confirm,
                                const ItemVO& catalogItem, Sprite sprite, Callback cancel, int levelId);
  /// Call this before ShowDesperateBuyPurchase to add a countdown. When it ends, the offer stays open, and
  /// the objective text replaces the description.
  void SetTimer(float seconds);

  /// Returns how often this screen was shown. If the number has changed since an earlier call, the screen
  /// shows another offer now.
  int TimesShown() const { return timesShown; }
  bool IsDesperateBuy() const { return desperateBuy; }
  std::uint32_t Price() const { return offer.price; }
  Currency PriceCurrency() const { return offer.currency; }

  // ---- from the controls
  void Confirm();
  void Cancel();
  void OpenGemShop();

  void BackButtonPressed() override { Cancel(); }
  void ShowPopupFromQueue() override { BaseShow(); }
  void Created() override;
  void Update() override;

 protected:
  void Opened() override;
  void Closed() override;

 private:
  struct Offer {
    std::string title{}, description{}, amount{};
    std::uint32_t price = 0;
    Currency currency = Currency::None;
    Sprite sprite{};
    Callback confirm{}, cancel{};
    int levelId = noLevel;
    std::string objective{};  // replaces the description when the countdown ends
  };
  void ShowOffer(Offer newOffer, bool offersMoreBubbles);
  void BaseShow();
  void SetUpControls(bool offersMoreBubbles);
  void ShowGems(int gems);
  int SecondsLeft() const;

  Engine::Ref<Engine::Text> title, description, amount, confirmButtonText, gemAmount, timer, gemAmountDB;
  Engine::Ref<Engine::Image> image, currencyImage, currencyImageDB;
  Engine::Ref<Engine::SceneObject> confirmButton, confirmButtonDB, timerContainer;
  std::vector<Engine::Ref<Engine::SceneObject>> tutorialCharacter;  // the peeking cat, and its paws
  Engine::Ref<Engine::SceneObject> gameplayPfx, metagamePfx;
  Gameplay::UI::StandardHardLevelSceneObjects standardHardLevelSceneObjects;
  float fontSizeNormalMax = 46, fontSizeDB = 50, descriptionSpacingOptionLine = 1.1f;
  bool dontUseFontAutoResizeForDB = false;

  Offer offer;
  int timesShown = 0;
  Vexo::DurationUI timerDuration{1};
  int oldDisplayedTimerNumber = -1;
  bool desperateBuy = false;
};

}  // namespace QIV
