// A special offer: what it holds, what it costs, and how long it runs.
#pragma once
#include <functional>
#include <optional>

#include "engine/animate/animator.h"
#include "engine/ui/text.h"
#include "game/core/i_game_service.h"
#include "game/core/ids/reward.h"
#include "game/metagame/pets/pet_ui_display.h"
#include "game/player/records/promotion_data.h"

class SecondaryPromotionItem : public Vexo::SceneBehaviour {
 public:
  using Sprite = Engine::Asset<Engine::Sprite>;
  static void Describe(Engine::Description<SecondaryPromotionItem>& d);

  /// `amountSprite` is the background of the amount. If it is null, the background doesn't change.
  void Initialize(Sprite primarySprite, Sprite amountSprite, std::string_view amount);
  bool Initialized() const { return initialized; }
  Engine::Image& ForeGroundImage() const { return *primaryImage; }

 private:
  Engine::Ref<Engine::Image> primaryImage, amountBackground;
  Engine::Ref<Engine::Text> amountText;
  bool initialized = false;
};

namespace QIV {

class PromotionUI : public UI::UIContainer {
 public:
  using PetId = Backend::Data::PetData::PetId;
  static void Describe(Engine::Description<PromotionUI>& d);

  using UIContainer::Show;
  /// Does nothing if another popup is open.
  void Show(IGameService& game, const PromotionBundleData& bundle, bool manuallyOpened);
  /// The item on sale. If the player already owns the bundle's exclusive pet, this is another item.
  const std::string& ItemId() const { return itemId; }

  /// Called by the button. If the offer contains a pet, first checks whether a place for it is free.
  void Buy();
  void PurchaseBundle();
  /// Called at the end of the purchase animation.
  void ChestOpened();

  float PhysicalThickness() const override { return physicalThickness; }
  void ShowPopupFromQueue() override;
  void Close() override;
  void Update() override;

 protected:
  void Closed() override;

 private:
  void ChooseOffer(const PromotionBundleData& bundle);
  void Setup();
  void ShowTexts();
  void ShowPrices();
  void ShowContent();
  void HideRewards();
  void ShowGemAmount();
  void ShowRewards();
  void ShowItem(const Reward& reward, std::size_t slot);
  void ShowPet(PetId pet);
  /// Returns false if there is no chest to animate.
  bool AnimateChests(std::string_view trigger);
  int SecondsLeft() const;
  bool WasPaidAfterTimeout() const;
  void OnPurchaseSuccessful();
  void OnPurchaseConfirmed();
  void OpenChestAndClose();
  void OnPurchaseFailed();
  void Track(std::string_view action) const;

  /// All places that show the same item of the offer.
  struct Item {
    static void Describe(Engine::Description<Item>& d);
    std::vector<Engine::Ref<SecondaryPromotionItem>> places;
  };

  Engine::Ref<Engine::Text> headerContainerCaptionText, packageContentDescriptionText, currentPrice,
      oldPriceText, offerPercentage, diamondOffPercentage, diamondAmount, petName, petRarity;
  Engine::Ref<Engine::Text> headerContainerTimerText;        // null: no countdown
  std::vector<Engine::Ref<Engine::Text>> heartDurationText;  // in powerUpContent and heartObject
  Engine::Ref<Engine::SceneObject> badge, diamondPercentageLabel;
  // An offer with a pet shows petPanel together with either petContent (a small chest) or heartObject (a
  // small heart). An offer without a pet shows chestContent, diamondContent or powerUpContent.
  Engine::Ref<Engine::SceneObject> chestContent, diamondContent, powerUpContent, petPanel, petContent,
      heartObject;
  Engine::Ref<UI::PetUIDisplay> PetTemplateHolder;
  Engine::Ref<Engine::Image> PetBonusItem;
  std::vector<Item> items;
  // The same rewards in two places: in the chest of chestContent, and in the chest of petContent.
  std::vector<Engine::Ref<Engine::Image>> chestRewards, petChestRewards;
  std::vector<Engine::Ref<Engine::Animator>> chestAnimationStateMachines;
  float physicalThickness = 1.2f;

  enum class Stage { Offering, Buying, Bought };
  std::optional<PromotionBundleData> data;
  std::string itemId, itemIdToOverride;
  Promotion promotionKind = Promotion::None;
  std::vector<Reward> rewards;
  PetId petId = PetId::None;
  Stage stage = Stage::Offering;
  bool manuallyOpened = false;
  std::optional<int> lastSecondAmount;
  std::size_t purchasesAtOpening = 0;
};

}  // namespace QIV
