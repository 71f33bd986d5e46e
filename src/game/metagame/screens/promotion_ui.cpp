#include "game/metagame/screens/promotion_ui.h"

#include <algorithm>

#include "game/core/audio/audio_action_names.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/core/time/time_provider_service.h"
#include "game/events/collection/collection_event_service.h"
#include "game/metagame/islands/i_island_service.h"
#include "game/metagame/screens/pet_list_ui.h"
#include "game/metagame/shop/diamond_shop_offers.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/metagame/shop/shop_texts.h"
#include "game/metagame/shop/store_readiness.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/store/in_app_purchase_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/ui/sprite_configuration.h"
#include "game/ui/ui_service.h"
#include "game/util/time_helper.h"

ENGINE_REGISTER(SecondaryPromotionItem);

void SecondaryPromotionItem::Describe(Engine::Description<SecondaryPromotionItem>& d) {
  using S = SecondaryPromotionItem;
  d.Base<Vexo::SceneBehaviour>().Fields<&S::primaryImage, &S::amountBackground, &S::amountText>();
}

void SecondaryPromotionItem::Initialize(Sprite primarySprite, Sprite amountSprite, std::string_view amount) {
  primaryImage->SetSprite(std::move(primarySprite));
  if (amountSprite) amountBackground->SetSprite(std::move(amountSprite));
  amountText->Set(amount);
  initialized = true;
}

namespace QIV {

namespace SpecialOffers = Loc::ScriptLocalization::SpecialOffers;
using Backend::InAppPurchaseService, TimeHelper::FormatDuration;
using Engine::Listen;
ENGINE_REGISTER(PromotionUI);

namespace {
bool IsPetPromotion(Promotion kind) {
  return kind == Promotion::ValentinesDay || kind == Promotion::StarterPack ||
         kind == Promotion::ExclusivePetOffer;
}
bool IsChestPromotion(Promotion kind) {
  return kind >= Promotion::CurrencyOffer && kind <= Promotion::PreGameBoostOffer;
}
/// The island shows a new pet as soon as the inventory contains it. This makes the island wait with `pet`
/// until the screen closes. An offer without a pet passes `None`: then no pet has to wait.
void DelayArrivalOf(PromotionUI::PetId pet) {
  Metagame::UI::PetListUI::OnPurchasedNewPet().CallListeners(pet);
}
/// From now on, the island shows new pets at once again.
void StopDelayingNewPets() {
  Metagame::UI::PetListUI::OnPurchasedNewPet().CallListeners(PromotionUI::PetId::None);
}
void ShowBoughtPetOnIsland() {
  if (Metagame::IIslandService* island = ServiceLocator::GetGameService()->Island())
    island->SpawnLatestPurchasedPet();
}
}  // namespace

void PromotionUI::Item::Describe(Engine::Description<Item>& d) { d.Fields<&Item::places>(); }

void PromotionUI::Describe(Engine::Description<PromotionUI>& d) {
  using P = PromotionUI;
  d.Base<UIContainer>()
      .Fields<&P::headerContainerCaptionText, &P::headerContainerTimerText, &P::packageContentDescriptionText,
              &P::currentPrice, &P::oldPriceText, &P::offerPercentage, &P::diamondOffPercentage,
              &P::diamondAmount, &P::petName, &P::petRarity, &P::heartDurationText, &P::badge,
              &P::diamondPercentageLabel, &P::petPanel, &P::petContent, &P::heartObject, &P::chestContent,
              &P::diamondContent, &P::powerUpContent, &P::PetTemplateHolder, &P::PetBonusItem, &P::items,
              &P::chestRewards, &P::petChestRewards, &P::chestAnimationStateMachines, &P::physicalThickness>()
      .Operations<&P::Buy, &P::ChestOpened>();
}

void PromotionUI::Show(IGameService& game, const PromotionBundleData& bundle, bool openedManually) {
  constexpr float storeTimeout = 15;  // seconds
  const UIContainer* top = game.UI()->GetTopUIContainer();
  const bool isPopupOpen = top && top->Type() == Type();  // this screen is a popup, too
  if (isPopupOpen || !PurchaseFlow::RequireLogin()) return;
  FinishClosingNow();
  ChooseOffer(bundle);
  data = bundle;
  manuallyOpened = openedManually;
  Track("show");
  WhenStoreIsReady(storeTimeout, [self = Engine::Ref<PromotionUI>(this)] {
    if (self) self->Setup();
  });
}

/// Chooses what to sell from the bundle. A player who already owns its exclusive pet gets its fallback offer.
void PromotionUI::ChooseOffer(const PromotionBundleData& bundle) {
  const CatalogService& catalog = CatalogService::Instance();
  const bool ownsOfferedPet =
      bundle.promotionKind == Promotion::ExclusivePetOffer &&
      InventoryService::Instance().ContainsItem(catalog.GetPetItemReward(bundle.itemIdInCatalogue));
  itemId = ownsOfferedPet ? bundle.fallbackItemIdInCatalogue : bundle.itemIdInCatalogue;
  // The regular item, whose price is shown crossed out.
  itemIdToOverride = ownsOfferedPet ? bundle.fallbackItemIdToOverride : bundle.itemIdToOverride;
  promotionKind = ownsOfferedPet ? bundle.fallbackPromotionKind : bundle.promotionKind;
  const auto* itemRewards = catalog.GetItemRewards(itemId);
  rewards = itemRewards ? *itemRewards : std::vector<Reward>();
}

void PromotionUI::ShowPopupFromQueue() {
  if (const auto bundle = data) Show(*ServiceLocator::GetGameService(), *bundle, /*manuallyOpened=*/false);
}

void PromotionUI::Setup() {
  stage = Stage::Offering;
  lastSecondAmount.reset();  // so that Update draws the countdown at once
  // WasPaidAfterTimeout compares this with the later number of purchases.
  purchasesAtOpening = Backend::UserService::Instance().PurchasedPromotions.size();
  ShowContent();
  ShowTexts();
  ShowPrices();
  ServiceLocator::GetInputService()->Pause(this, {.cameraMovement = true, .gestures = true});
  Show();
}

void PromotionUI::ShowTexts() {
  std::string_view caption = SpecialOffers::SpecialOfferHeader(), description = SpecialOffers::LimitedTime();
  if (IsPetPromotion(promotionKind) && petId != PetId::None) {
    description = SpecialOffers::ExclusivePetOfferBody();
  } else if (promotionKind == Promotion::CurrencyOffer) {
    caption = SpecialOffers::CoinPackHeader();
    description = SpecialOffers::CurrencyOfferBody();
  } else if (promotionKind == Promotion::DiamondShopOffer) {
    caption = SpecialOffers::DiamondSpecialOfferHeader();
    description = {};
  } else if (promotionKind == Promotion::LivesOffer) {
    caption = SpecialOffers::LivesHeader();
    for (const auto& text : heartDurationText)
      text->Set(FormatDuration(CatalogService::Instance().GetItemData(itemId).intValue));
  } else if (promotionKind == Promotion::EventOffer && CollectionEventService::Instance().IsAllowedToPlay()) {
    const std::string eventPrefix = CollectionEventService::Instance().LocalizationPrefix();
    caption = Loc::ScriptLocalization::Get(eventPrefix + "/EventPackHeader");
    description = Loc::ScriptLocalization::Get(eventPrefix + "/EventPackBody");
  }
  headerContainerCaptionText->Set(caption);
  packageContentDescriptionText->Set(description);
  packageContentDescriptionText->Object().SetActive(!description.empty());
}

/// Also shows the regular price, crossed out, and the discount. `itemIdToOverride` is the regular item.
void PromotionUI::ShowPrices() {
  const InAppPurchaseService& store = InAppPurchaseService::Instance();
  const int discount =
      Metagame::UI::DiscountPercent(store.GetCurrencyValue(itemId), store.GetCurrencyValue(itemIdToOverride));
  const bool hasDiscount = discount >= 1 && discount <= 99;
  currentPrice->Set(store.GetCurrencyString(itemId).value_or("…"));
  oldPriceText->Object().SetActive(hasDiscount);
  oldPriceText->Set(store.GetCurrencyString(itemIdToOverride).value_or(""));
  // Gem offers have a label of their own for the discount.
  const bool isGemOffer = promotionKind == Promotion::DiamondShopOffer;
  const std::string percentOff = FormatTerm(SpecialOffers::Sticket(), discount);  // such as "−30%"
  badge->SetActive(hasDiscount && !isGemOffer);
  offerPercentage->Set(percentOff);
  diamondPercentageLabel->SetActive(hasDiscount && isGemOffer);
  diamondOffPercentage->Set(FormatTerm(SpecialOffers::DiamondSpecialOfferPercentage(), discount));
}

/// Shows the offer as a chest, a heart (for lives) or gems. If it also contains a pet, the pet is shown
/// large, with a small chest or heart beside it.
void PromotionUI::ShowContent() {
  const bool isGemOffer = promotionKind == Promotion::DiamondShopOffer,
             isLivesOffer = promotionKind == Promotion::LivesOffer,
             hasChest = IsPetPromotion(promotionKind) || IsChestPromotion(promotionKind);
  if (!hasChest && !isGemOffer && !isLivesOffer)
    Engine::Log::Warning("PromotionUI does not support " +
                         std::string(Engine::NamesOf<Promotion>::Name(promotionKind)) + " yet!");
  ShowRewards();
  const bool hasPet = petId != PetId::None;  // ShowRewards has set petId
  const auto &smallChest = petContent, &largeChest = chestContent;
  const auto &smallHeart = heartObject, &largeHeart = powerUpContent;
  petPanel->SetActive(hasPet);
  smallChest->SetActive(hasPet && hasChest);
  smallHeart->SetActive(hasPet && isLivesOffer);
  largeChest->SetActive(!hasPet && hasChest);
  largeHeart->SetActive(!hasPet && isLivesOffer);
  diamondContent->SetActive(isGemOffer);
}

void PromotionUI::HideRewards() {
  petId = PetId::None;
  for (const Item& item : items)
    for (const auto& place : item.places) place->Object().SetActive(false);
  for (const auto* chest : {&chestRewards, &petChestRewards})
    for (const auto& picture : *chest) picture->Object().SetActive(false);
}

void PromotionUI::ShowGemAmount() {
  const auto gems = std::ranges::find(rewards, ItemType::Diamonds, &Reward::itemType);
  const int amount = gems != rewards.end() ? gems->amount : 0;
  diamondAmount->Set(FormatTerm(SpecialOffers::DiamondSpecialOfferAmount(), amount));
}

/// Shows the first pet large, and the other rewards in the slots. Of a gem offer, shows only the number of
/// gems.
void PromotionUI::ShowRewards() {
  constexpr std::size_t rewardsShown = 4;
  HideRewards();
  if (promotionKind == Promotion::DiamondShopOffer) return ShowGemAmount();
  std::size_t slot = 0;
  for (std::size_t i = 0; i < std::min(rewards.size(), rewardsShown); ++i) {
    const Reward& reward = rewards[i];
    if (reward.itemType == ItemType::Pet && petId == PetId::None) {
      ShowPet(static_cast<PetId>(reward.amount));  // a pet's amount is its id
    } else if (slot < items.size()) {
      ShowItem(reward, slot++);
    }
  }
}

/// Shows the reward in all places of this slot, and as a picture in the chests.
void PromotionUI::ShowItem(const Reward& reward, std::size_t slot) {
  const auto sprite = SpriteConfiguration::Instance()->GetItemSprite(
      reward.itemType, /*useAlternativeSprite=*/reward.itemType == ItemType::Diamonds);
  const int count = reward.itemType == ItemType::Pet ? 1 : reward.amount;  // a pet's amount is its id
  const std::string amount = QIV::UI::Grouped(count);
  for (const auto& place : items[slot].places) {
    place->Object().SetActive(true);
    place->Initialize(sprite, /*amountSprite=*/{}, amount);
  }
  const auto spriteInChest =
      ServiceLocator::GetGameService()->TextureConfig()->GetItemTexture(reward.itemType);
  for (const auto* chest : {&chestRewards, &petChestRewards}) {
    if (slot >= chest->size()) continue;
    (*chest)[slot]->Object().SetActive(true);
    (*chest)[slot]->SetSprite(spriteInChest);
  }
}

void PromotionUI::ShowPet(PetId pet) {
  petId = pet;
  PetTemplateHolder->Initialize(pet, *this);
  petName->Set(Backend::Data::PetData::PetIdExtension::ToTranslation(pet));
  petRarity->Set(UI::PetOffer::For(pet).KindText());
  const ItemType bonus = CatalogHelper::GetPetBonusItem(pet).itemType;
  PetBonusItem->Object().SetActive(bonus != ItemType::Undefined);
  if (bonus != ItemType::Undefined)
    PetBonusItem->SetSprite(SpriteConfiguration::Instance()->GetItemSprite(bonus));
}

int PromotionUI::SecondsLeft() const {
  if (!data) return -1;
  return data->IsFlexiblePromotion() ? Backend::UserService::Instance().GetFlexiblePromotionTimeRemaining(
                                           data->promotionKind, data->flexiblePromotionTime)
                                     : data->RemainingTimeInSeconds();
}

/// Whether a purchase succeeded after its time-out, while the screen was still open.
bool PromotionUI::WasPaidAfterTimeout() const {
  const auto& purchases = Backend::UserService::Instance().PurchasedPromotions;
  return purchases.size() > purchasesAtOpening && purchases.back().ItemId == data->itemIdInCatalogue;
}

/// If the offer ends during a purchase, the screen stays open until the purchase is over.
void PromotionUI::Update() {
  const int seconds = SecondsLeft();
  const bool hasTimeChanged = lastSecondAmount != seconds;
  lastSecondAmount = seconds;
  if (hasTimeChanged && headerContainerTimerText)
    headerContainerTimerText->Set(FormatTerm(SpecialOffers::Timer(), FormatDuration(seconds)));
  if (stage != Stage::Offering || !InitializedOrOpen() ||
      ServiceLocator::GetUIService()->GetTopUIContainer() != this)
    return;
  if (WasPaidAfterTimeout())  // the store has confirmed the purchase late
    OnPurchaseConfirmed();
  else if (seconds < 1)
    Close();
}

// ---- buying

void PromotionUI::Buy() {
  if (stage != Stage::Offering) return;
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  if (!PurchaseFlow::RequireLogin()) return;
  const bool containsPet = !CatalogService::Instance().GetPetItemReward(itemId).empty();
  const bool hasPlace = Backend::UserService::Instance().HasFreeSpaceForNewPets();
  if (containsPet && !hasPlace) return UI::ShowIslandFullDialog();
  PurchaseBundle();
}

void PromotionUI::PurchaseBundle() {
  InAppPurchaseService& store = InAppPurchaseService::Instance();
  // BuyProduct doesn't say whether it has started a purchase, but the store allows only one at a time.
  const bool storeWasIdle = store.IsAllowedToMakePurchase();
  store.BuyProduct(itemId);  // answers in a later frame
  const bool purchaseHasStarted = storeWasIdle && !store.IsAllowedToMakePurchase();
  if (!purchaseHasStarted) return;
  stage = Stage::Buying;
  store.OnPurchaseSuccessful.RegisterListener(Listen<&PromotionUI::OnPurchaseSuccessful>(this));
  store.OnPurchaseFailedEvent.RegisterListener(Listen<&PromotionUI::OnPurchaseFailed>(this));
  // A bought pet is in the inventory before OnPurchaseSuccessful is called. So delay its arrival on the
  // island now: the player should see it when this screen has closed.
  DelayArrivalOf(petId);
}

void PromotionUI::OnPurchaseSuccessful() {
  if (promotionKind != Promotion::DiamondShopOffer)
    Backend::UserService::Instance().PurchasedPromotions.push_back(
        {.ItemId = data->itemIdInCatalogue, .DateUtc = ServerNow()});
  InAppPurchaseService::Instance().OnPurchaseGotConfirmed.RegisterListener(
      Listen<&PromotionUI::OnPurchaseConfirmed>(this));
}

void PromotionUI::OnPurchaseConfirmed() {
  stage = Stage::Bought;
  // The island should show a bought pet only when this screen has closed. PurchaseBundle has already delayed
  // the pet, but that ends if the player closes the screen.
  if (petId != PetId::None) DelayArrivalOf(petId);
  // Lets the island's screen update the button of this offer.
  Backend::UserService::Instance().OnPromotionsUpdate.CallListeners();
  Track("purchase_complete");
  if (InitializedOrOpen()) OpenChestAndClose();
}

/// Opens the chest with the bought items. The chest's animation then calls ChestOpened, which closes the
/// screen. An offer without a chest closes at once.
void PromotionUI::OpenChestAndClose() {
  const bool mayHaveChest =
      promotionKind != Promotion::DiamondShopOffer && promotionKind != Promotion::LivesOffer;
  const bool isChestOpening = mayHaveChest && AnimateChests("buy");
  if (!isChestOpening) CloseWhenUncovered();
}

bool PromotionUI::AnimateChests(std::string_view trigger) {
  bool animated = false;
  for (const auto& machine : chestAnimationStateMachines) {
    if (!machine->Ready()) continue;
    machine->SetTrigger(trigger);
    animated = true;
  }
  return animated;
}

void PromotionUI::OnPurchaseFailed() {
  if (stage != Stage::Buying) return;  // another screen's purchase has failed
  stage = Stage::Offering;
  Track("purchase_failed");
}

/// Closes the offer as soon as no popup covers it. Then a bought pet arrives on the island.
void PromotionUI::ChestOpened() {
  if (stage == Stage::Bought) CloseWhenUncovered();
}

void PromotionUI::Track(std::string_view action) const {
  DataCortexTrackingService::Instance().SendSpecialOfferEvent(action, manuallyOpened ? "button" : "popup",
                                                              itemId);
}

void PromotionUI::Close() {
  if (InitializedOrOpen()) AnimateChests("FadeOut");
  UIContainer::Close();
}

void PromotionUI::Closed() {
  ServiceLocator::GetInputService()->UnPause(this);
  const bool spawnPurchasedPet = stage == Stage::Bought && petId != PetId::None;
  stage = Stage::Offering;
  UIContainer::Closed();
  if (spawnPurchasedPet)
    ShowBoughtPetOnIsland();
  else
    StopDelayingNewPets();  // PurchaseBundle has begun this if the player tried to buy a pet
}

}  // namespace QIV
