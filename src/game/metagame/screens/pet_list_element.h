// One pet's tile in the pet shop.
#pragma once
#include "engine/animate/animator.h"
#include "engine/ui/text.h"
#include "game/metagame/pets/pet_ui_display.h"
#include "game/metagame/screens/pet_offer.h"
#include "game/ui/ui_mask.h"

namespace QIV::UI {

class PetListElement : public Vexo::PoolSystem::ScenePoolItem, public Vexo::PoolSystem::IPoolable {
 public:
  using PetId = Backend::Data::PetData::PetId;
  struct Placement {
    int number = 0;  // among all pets, from 1
    bool showNumber = true;
    int section = 0;  // the level that unlocks the pet's page
    bool isPartOfUnlockedSection = false;
    Engine::SceneObject *topPosition = nullptr, *bottomPosition = nullptr;  // the pet is drawn between them
    PetShadowingColors colors{};
    std::function<void()> elementButtonCallback = {};  // called after a tap on the card
  };
  static void Describe(Engine::Description<PetListElement>& d);

  void Initialize(PetOffer petOffer, Vexo::UIContainer& parent, const Placement& placement);
  const PetOffer& Offer() const { return offer; }
  PetUIDisplay& Display() const { return *petDisplay3D; }
  /// Called by a tap on the card. If the pet is for sale, this only points at the price button, so that
  /// nobody buys it by accident. In a tutorial that sells the pet, the card acts like that button.
  void TapCard();
  /// Called when the page is unlocked. Removes the pet's shadow if the player owns or can buy the pet.
  void UpdatePetShadowing();
  /// Called by the price button.
  void UserAcceptedPurchase() { BuyPetOrShowInfo(); }

  void Spawned() override {}
  void Despawned() override;

 private:
  /// How a tile of one rarity looks.
  struct Look {
    static void Describe(Engine::Description<Look>& d) {
      d.Fields<&Look::background, &Look::circle, &Look::circlePicture, &Look::text, &Look::font>();
    }
    Engine::Asset<Engine::Sprite> background, circlePicture;
    Engine::Colour circle, text;       // `text` is for the pet's number and name
    Engine::Asset<Engine::Font> font;  // for the pet's number and name
  };
  void ShowAvailability(bool pageIsUnlocked);
  void ApplyLook(bool isOwnedOrForSale);
  void ShowTexts(bool isOwnedOrForSale);
  void ShowPrice(bool isForSale);
  void HighlightIfNew();
  void ShowBonusItem(bool isOwnedOrForSale);
  bool IsTutorialsPet() const;
  void PrepareForTutorial(Vexo::UIContainer& shop);
  void KeepBrightBelowPopups(Vexo::UIContainer& shop);
  void MarkPriceButtonForArrow();
  void PopupOpenedOnTop(Vexo::UIContainer*, Vexo::UIContainer* popup) {
    popup->AddUIMaskToOverlay(mask.Get());
  }
  /// PrepareForTutorial shows the place of the tutorial's arrow only on the pet that the tutorial sells.
  bool IsSoldByTutorial() const { return purchaseButtonArrowHolder->ActiveSelf(); }
  void PointAtPriceButton();
  /// Buys the pet. If the player owns it already, shows its stats. If it can't be bought now, says why.
  void BuyPetOrShowInfo();
  void RewindTutorial();

  Engine::Ref<Engine::Image> background, pet, petCurrencyImage, petIcon, rarityCircle;
  Engine::Ref<PetUIDisplay> petDisplay3D;
  Engine::Ref<Engine::Text> index, petName, petText, petUnlockText, petPrice, boostAmount;
  Engine::Ref<Engine::SceneObject> button, highlighter, purchaseButtonArrowHolder;
  Engine::Ref<Engine::Animator> priceHint;
  Engine::Ref<Vexo::UIMask> mask;
  Look locked, common, uncommon, rare, mythic;
  Engine::Colour petIconColorLocked;

  PetOffer offer;
  Engine::Ref<Vexo::UIContainer> parentUIContainer;
  int petElementSection = 0;
  std::function<void()> elementButtonCallback;
};

class PetListElementPool : public Vexo::PoolSystem::ScenePool<PetListElement> {
 public:
  static void Describe(Engine::Description<PetListElementPool>& d);
};

}  // namespace QIV::UI
