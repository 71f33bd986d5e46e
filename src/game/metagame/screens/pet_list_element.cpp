#include "game/metagame/screens/pet_list_element.h"

#include "game/core/service_locator.h"
#include "game/metagame/shop/shop_texts.h"
#include "game/player/economy/catalog_service.h"
#include "game/tutorial/ftue_service.h"
#include "game/tutorial/steps.h"
#include "game/ui/sprite_configuration.h"
#include "game/ui/widgets/grouped_digits.h"
#include "game/util/loca_helper.h"

namespace QIV::UI {

void PetListElementPool::Describe(Engine::Description<PetListElementPool>& d) { d.Base<ScenePool>(); }

using FTUE::FTUEStep;
using FTUE::TutorialSteps;

namespace {
constexpr Backend::Data::PetData::PetId firstPet{20}, secondPet{51};  // sold by the tutorials
}

ENGINE_REGISTER(PetListElement, PetListElementPool);

void PetListElement::Describe(Engine::Description<PetListElement>& d) {
  using E = PetListElement;
  d.Base<ScenePoolItem>()
      .Fields<&E::background, &E::pet, &E::petCurrencyImage, &E::petIcon, &E::rarityCircle, &E::petDisplay3D,
              &E::index, &E::petName, &E::petText, &E::petUnlockText, &E::petPrice, &E::boostAmount,
              &E::button, &E::priceHint, &E::highlighter, &E::purchaseButtonArrowHolder, &E::mask, &E::locked,
              &E::common, &E::uncommon, &E::rare, &E::mythic, &E::petIconColorLocked>()
      .Operations<&E::TapCard, &E::UserAcceptedPurchase>();
}

void PetListElement::Initialize(PetOffer petOffer, Vexo::UIContainer& parent, const Placement& placement) {
  offer = std::move(petOffer);
  parentUIContainer = &parent;
  petElementSection = placement.section;
  Object().SetName(Backend::Data::PetData::PetIdNames::Name(offer.id));
  elementButtonCallback = placement.elementButtonCallback;
  index->Set(placement.showNumber ? '#' + std::to_string(placement.number) : "");

  petDisplay3D->Initialize(offer.id, parent,
                           {.fallbackImage = pet.Get(),
                            .colors = placement.colors,
                            .topViewPortPosition = placement.topPosition,
                            .bottomViewPortPosition = placement.bottomPosition,
                            .sleepingPet = offer.IsSleeping()});
  ShowAvailability(placement.isPartOfUnlockedSection);
  if (IsTutorialsPet()) PrepareForTutorial(/*shop=*/parent);
}

/// Lets the tutorial point out this pet, which it asks the player to buy.
void PetListElement::PrepareForTutorial(Vexo::UIContainer& shop) {
  KeepBrightBelowPopups(shop);
  MarkPriceButtonForArrow();
}

/// The tutorial speaks in a popup, which darkens the rest of the shop.
void PetListElement::KeepBrightBelowPopups(Vexo::UIContainer& shop) {
  shop.OnPopupOpenedOnTop.RegisterListener(Engine::Listen<&PetListElement::PopupOpenedOnTop>(this));
}

/// The tutorial shows its arrow at the place with the right id. It sells two pets, one after the other.
void PetListElement::MarkPriceButtonForArrow() {
  using FTUE::ArrowID;
  purchaseButtonArrowHolder->Get<Vexo::FTUE::UIArrowHolder>()->SetID(
      offer.id == secondPet ? ArrowID::PetShopSecondPurchaseButton : ArrowID::PetShopFirstPurchaseButton);
  purchaseButtonArrowHolder->SetActive(true);
}

void PetListElement::UpdatePetShadowing() {
  offer = PetOffer::For(offer.id);
  ShowAvailability(/*pageIsUnlocked=*/true);
}

/// Hides the pet in shadow, unless the player owns it or can buy it now.
void PetListElement::ShowAvailability(bool pageIsUnlocked) {
  const bool isForSale = !offer.owned && offer.IsUnlocked() && pageIsUnlocked;
  const bool isOwnedOrForSale = offer.owned || isForSale;
  constexpr PetShadowing inShadow = PetShadowing::UnlockedShadowing;  // "Unlocked" only chooses its colours
  petDisplay3D->ToggleShadowing(isOwnedOrForSale ? PetShadowing::None : inShadow);
  ApplyLook(isOwnedOrForSale);
  ShowTexts(isOwnedOrForSale);
  ShowPrice(isForSale);
  HighlightIfNew();
  ShowBonusItem(isOwnedOrForSale);
}

bool PetListElement::IsTutorialsPet() const {
  if (!TutorialSteps::IsComplete(FTUEStep::IntroductionToThePetShop3)) return offer.id == firstPet;
  return offer.id == secondPet && !TutorialSteps::IsComplete(FTUEStep::FTUEBuySecondPet);
}

/// Gives the tile the look of the pet's rarity, or the locked look.
void PetListElement::ApplyLook(bool isOwnedOrForSale) {
  const Look* byRarity[] = {&common, &uncommon, &rare, &mythic};
  const auto rarity = static_cast<std::size_t>(offer.data.rarity);
  const Look& look = isOwnedOrForSale && rarity < std::size(byRarity) ? *byRarity[rarity] : locked;
  background->SetSprite(look.background);
  rarityCircle->SetSprite(look.circlePicture);
  rarityCircle->SetColour(look.circle);
  for (const auto& text : {index, petName}) {
    text->SetColour(look.text);
    text->SetFont(look.font);
  }
}

/// Shows the name and kind of the player's pets, the name of pets for sale, and how to unlock the others.
void PetListElement::ShowTexts(bool isOwnedOrForSale) {
  petName->Object().SetActive(isOwnedOrForSale);
  petName->Set(Backend::Data::PetData::PetIdExtension::ToTranslation(offer.id));
  petText->Object().SetActive(offer.owned);
  if (offer.owned) petText->Set(offer.KindText());
  petUnlockText->Object().SetActive(!isOwnedOrForSale);
  if (!isOwnedOrForSale)
    petUnlockText->Set(offer.IsMythic()
                           ? Loc::ScriptLocalization::PetList::ExclusivePetLockedState()
                           : LocaHelper::GetLocalizationWithAmount(
                                 "PetList/BeatMoreLevels", offer.missingLevels, /*fillInAmount=*/true));
}

/// Shows the price on the button that buys the pet. Hides this button if the pet isn't for sale.
void PetListElement::ShowPrice(bool isForSale) {
  button->SetActive(isForSale);
  petPrice->Set(QIV::UI::Grouped(offer.cost.price));
  petCurrencyImage->SetSprite(SpriteConfiguration::Instance()->GetItemSprite(offer.cost.currency));
}

/// Highlights a pet that was unlocked by the last level that the player has won.
void PetListElement::HighlightIfNew() {
  const bool wasJustUnlocked = offer.missingLevels == 0;  // negative as soon as the player wins another level
  const bool isTutorialOver = TutorialSteps::IsComplete(FTUEStep::FTUEEndFTUE);
  highlighter->SetActive(wasJustUnlocked && !offer.owned && isTutorialOver);
}

/// Shows the item that the pet brings into a level. `petIcon` is the picture of this item.
void PetListElement::ShowBonusItem(bool isOwnedOrForSale) {
  const ItemType item = CatalogHelper::GetPetBonusItem(offer.id).itemType;
  petIcon->Object().SetActive(item != ItemType::Undefined);
  if (item == ItemType::Undefined) return;
  const auto pictures = SpriteConfiguration::Instance();
  petIcon->SetSprite(pictures->GetItemSprite(item));
  petIcon->GetTransform().SetLocalScale(pictures->GetItemSpriteScaleFactor(item));
  petIcon->SetColour(isOwnedOrForSale ? Engine::Colour() : petIconColorLocked);
  const bool showsAmount = isOwnedOrForSale && ItemTypeStringExtension::IsPreGameBoost(item);
  boostAmount->Object().SetActive(showsAmount);
  if (showsAmount) boostAmount->Set(GrantedAmountText(CatalogHelper::GetAdditionalBubblesAmount(item)));
}

void PetListElement::TapCard() {
  const auto callback = elementButtonCallback;  // a copy, as the tile may return to its pool before the call
  const bool showsPriceButton = button->Active();
  if (showsPriceButton && !IsSoldByTutorial())
    PointAtPriceButton();
  else
    BuyPetOrShowInfo();
  if (callback) callback();
}

void PetListElement::PointAtPriceButton() {
  parentUIContainer->PlayButtonSound();
  priceHint->SetTrigger("Show");
}

void PetListElement::BuyPetOrShowInfo() {
  if (!parentUIContainer || !parentUIContainer->InitializedOrOpen()) return;
  parentUIContainer->PlayButtonSound();
  // If the tutorial has asked for this purchase, but the player is offline, the tutorial asks again.
  const auto onOffline = [self = Engine::Ref<PetListElement>(this)] {
    if (self) self->RewindTutorial();
  };
  // Reads the offer again, as the player may own the pet by now: a purchase can be confirmed late.
  PetOffer::For(offer.id).Choose(*parentUIContainer, petElementSection, onOffline);
}

void PetListElement::RewindTutorial() {
  if (!TutorialSteps::IsInProgress(FTUEStep::IntroductionToThePetShop4) &&
      !TutorialSteps::IsInProgress(FTUEStep::PetShopIntro2Step4))
    return;
  ServiceLocator::GetFTUEService()->RewindOneStep();
  purchaseButtonArrowHolder->SetActive(true);
}

void PetListElement::Despawned() {
  if (parentUIContainer)
    parentUIContainer->OnPopupOpenedOnTop.DeregisterListener(
        Engine::Listen<&PetListElement::PopupOpenedOnTop>(this));
  parentUIContainer = nullptr;
  elementButtonCallback = {};
  purchaseButtonArrowHolder->SetActive(false);
  petDisplay3D->Clear();
}

}  // namespace QIV::UI
