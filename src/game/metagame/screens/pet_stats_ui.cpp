/*
 * Presents one pet with its name, rest state and bonus, and lets the player share a picture of it.
 * Show opens the screen for an owned pet, or, by way of Present, for a new one. An empty
 * sectionToReturnTo marks the new pet, and Continue then doesn't go back to the shop. Camera
 * movement is paused while the screen is open, and Closed() lets a new pet arrive on the island.
 * Sharing runs through a frame, a short delay, a screenshot, a flash and a dialog, so its later
 * callbacks must cope with a screen that has closed in the meantime.
 */
#include "game/metagame/screens/pet_stats_ui.h"

#include "engine/system/files.h"
#include "game/core/app.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/core/time/date_utilities.h"
#include "game/metagame/dialogs/screen_shot_confirm_ui.h"
#include "game/metagame/islands/i_island_service.h"
#include "game/metagame/islands/metagame_element_pools.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/screens/pet_list_ui.h"
#include "game/metagame/shop/shop_texts.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/event_trigger.h"
#include "game/services/analytics/fabric_helper.h"
#include "game/services/native_share_service.h"
#include "game/tutorial/steps.h"
#include "game/ui/rendering/screenshot_helper.h"
#include "game/ui/sprite_configuration.h"
#include "game/ui/ui_service.h"
#include "game/util/time_helper.h"

namespace QIV::Metagame::UI {

using FTUE::TutorialSteps;

ENGINE_REGISTER(PetStatsUI);

namespace {
// TakeScreenShot writes the picture here and SharePicture passes on the same path, so both must
// use this function.
std::string PetImagePath() { return Engine::Files::DataFolder() + "/PetScreenshot.png"; }

// A negative index means that the pet lives on no island. A pet that already has a place gives
// false here, even if everything is full.
bool HasNoPlace(PetStatsUI::PetId pet) {
  const Backend::UserService& user = Backend::UserService::Instance();
  return user.GetIslandIndexForPet(pet) < 0 && !user.HasFreeSpaceForNewPets();
}
}  // namespace

// With a refresh at 1000 and the time at 940, the result is 60. At 1100 it is 0 and not -100, as
// the list of exhausted pets may still be waiting for its refresh. The difference is limited in 64
// bits before it is narrowed.
int SecondsUntilPetsWake() {
  const std::int64_t secondsLeft =
      Backend::UserService::Instance().exhaustedPets.nextRefresh - Vexo::DateUtilities::GetCurrentTimestamp();
  return static_cast<int>(std::max<std::int64_t>(secondsLeft, 0));
}

void PetStatsUI::Describe(Engine::Description<PetStatsUI>& d) {
  using P = PetStatsUI;
  d.Base<UIContainer>()
      .Fields<&P::bigPreviewImage, &P::BonusItem, &P::petDisplay, &P::nameText, &P::petStatusText,
              &P::petDescription, &P::bonusItemAmount, &P::selectButtonText, &P::petFrameText,
              &P::showShareButton, &P::showPetListButton, &P::petFrame, &P::cameraFlashPosition,
              &P::disabledDuringShareScreenshot>()
      .Operations<&P::Continue, &P::Share>();
}

void PetStatsUI::Created() {
  UIContainer::Created();
  Vexo::App::OnApplicationPauseEvent().RegisterListener(Engine::Listen<&PetStatsUI::ApplicationPaused>(this));
}

// Waits until the island is at rest. Then the listeners learn of the pet before the screen opens.
void PetStatsUI::Present(PetId newPet) {
  const auto show = [newPet] {
    Audio::PlaySound(Audio::AudioActionNames::PlayBuyPetSound);
    PetListUI::OnPurchasedNewPet().CallListeners(newPet);
    // The section has no effect here, because Show drops it for a pet that was just unlocked.
    ServiceLocator::GetUIService()->GetUIContainer<PetStatsUI>().Show(newPet, /*justUnlocked=*/true,
                                                                      PetListUI::firstSection);
  };
  // Passes newPet, too, so that the island doesn't place the pet before this screen opens.
  ServiceLocator::GetMetagameService()->ShowWhenAtRest(show, newPet);
}

void PetStatsUI::Show(PetId id, bool justUnlocked, int section) {
  namespace Texts = Loc::ScriptLocalization;
  // A previous closing must be over before new state is set. Otherwise its Closed() would clear
  // the pet that is about to be shown and resume camera movement.
  FinishClosingNow();
  const auto pet = QIV::UI::PetOffer::For(id);
  petName = Backend::Data::PetData::PetIdExtension::ToTranslation(id);
  // Must be set before ShowStatus, which tells a new pet from an owned one by whether this is
  // empty.
  sectionToReturnTo = justUnlocked ? std::nullopt : std::optional(section);
  petDisplay->Initialize(id, *this,
                         {.fallbackImage = bigPreviewImage.Get(),
                          .colors = PetShadowingColors::Default(),
                          .sleepingPet = pet.IsSleeping()});
  // Separates three cases: a new pet with a place, a new pet without one, and an owned pet. Each
  // has its own title. Only the first hides the status, since the other two have something to say
  // about beds or rest.
  const bool hasJustMovedIn = justUnlocked && !HasNoPlace(id);
  nameText->Set(hasJustMovedIn ? FormatTerm(Texts::PetStats::Unlocked(), petName)
                : justUnlocked ? Texts::PetStore::PurchaseSuccessHeader()
                               : petName);
  petFrameText->Set(petName);
  petStatusText->Object().SetActive(!hasJustMovedIn);
  ShowStatus(id);
  selectButtonText->SetKey(justUnlocked ? "Misc/Continue" : "PetStats/ButtonBack");
  ShowBonusItem(id);
  SetButtonsInteractable(true);
  // The pause is held under this screen as its key, so UnPause must be called with the same
  // pointer.
  ServiceLocator::GetInputService()->Pause(this, {.cameraMovement = true});
  Show();
  // The main tutorial doesn't present the pet. But the screen must open and close, as Closed() lets the pet
  // arrive on the island.
  const bool isInMainTutorial = !TutorialSteps::IsComplete(FTUE::FTUEStep::FTUEEndFTUE);
  if (isInMainTutorial) StartRoutine(CloseInNextFrame());
}

/// For a new pet without a place, says how it gets one. Otherwise, says whether the pet is rested.
void PetStatsUI::ShowStatus(PetId id) {
  namespace PetList = Loc::ScriptLocalization::PetList;
  const bool justUnlocked = !sectionToReturnTo;
  if (justUnlocked && HasNoPlace(id)) {
    // Zero is enough for this pet to get a place. Only a negative number leads to the text that
    // all beds are taken.
    const bool willHavePlace = Backend::UserService::Instance().FreeSpawnPointsWhenAllIsBuilt() >= 0;
    return petStatusText->Set(willHavePlace
                                  ? Loc::ScriptLocalization::PetStore::IslandFullCanStillUpgradeText()
                                  : FormatTerm(Loc::ScriptLocalization::PetStats::AllBedsTaken(), petName));
  }
  petStatusText->Set(QIV::UI::PetOffer::For(id).IsSleeping()
                         ? FormatTerm(PetList::PetIsNotReadyToHelp(), petName,
                                      TimeHelper::FormatDuration(SecondsUntilPetsWake()))
                         : FormatTerm(PetList::PetIsReadyToHelp(), petName));
}

void PetStatsUI::ApplicationPaused(bool paused) {
  // The listener is added in Created and not in Show, so this is also called while the screen is
  // closed and has no pet to update.
  if (paused || !InitializedOrOpen()) return;
  // Time has passed in the background, so pets may have woken. The refresh must come first,
  // because the text and the sleeping look below both read the list of exhausted pets.
  Backend::UserService::Instance().CheckPetRefresh();
  const PetId pet = petDisplay->CurrentPetId();
  ShowStatus(pet);
  petDisplay->SetSleeping(QIV::UI::PetOffer::For(pet).IsSleeping());
}

void PetStatsUI::ShowBonusItem(PetId id) {
  const Reward bonus = CatalogHelper::GetPetBonusItem(id);
  // A reward of type Pet doesn't count as a bonus, nor does an undefined type or an amount of 0.
  // As the screen is reused, the icon and the description are reset in these cases too, or those
  // of the previous pet would stay.
  const bool hasBonus =
      bonus.itemType != ItemType::Undefined && bonus.itemType != ItemType::Pet && bonus.amount > 0;
  BonusItem->Object().SetActive(hasBonus);
  petDescription->Set(hasBonus ? FormatTerm(Loc::ScriptLocalization::PetStore::PetPurchaseDescription(),
                                            petName, ItemTypeStringExtension::ToTranslation(bonus.itemType))
                               : "");
  if (!hasBonus) return;
  BonusItem->SetSprite(SpriteConfiguration::Instance()->GetItemSprite(bonus.itemType));
  // A boost adds several bubbles to the level. Shows their number, not the number of boosts.
  const int amount = ItemTypeStringExtension::IsPreGameBoost(bonus.itemType)
                         ? CatalogHelper::GetAdditionalBubblesAmount(bonus.itemType)
                         : bonus.amount;
  bonusItemAmount->Set(GrantedAmountText(amount));
}

// Waits one frame so that Show can finish opening the screen before it is closed again.
Engine::Routine PetStatsUI::CloseInNextFrame() {
  co_await Engine::NextFrame();
  InstantClose();
}

void PetStatsUI::Continue() {
  const bool isClosing = !InitializedOrOpen();
  if (isClosing) return;  // a second tap
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  Close();
  // Closing leaves sectionToReturnTo unchanged, so it can still be read here. For a new pet it is
  // empty, and the player stays on the island.
  if (sectionToReturnTo)
    ServiceLocator::GetUIService()->GetUIContainer<PetListUI>().Show(*ServiceLocator::GetGameService(),
                                                                     *sectionToReturnTo);
}

// Gives camera movement back as soon as closing begins, without waiting for Closed().
void PetStatsUI::Close() {
  ServiceLocator::GetInputService()->UnPause(this);
  UIContainer::Close();
}

void PetStatsUI::Closed() {
  // Repeated for a closing that didn't go through Close().
  ServiceLocator::GetInputService()->UnPause(this);
  // The screen can close in the short time between Share and the screenshot. The picture would
  // then be taken without the pet.
  CancelDelayedCalls(Engine::Listen<&PetStatsUI::TakeScreenShot>(this));
  // Brings back the objects that were hidden for the picture, or they would be missing the next
  // time the screen opens.
  ShowFrame(false);
  petDisplay->Clear();
  UIContainer::Closed();
  // If the pet has just been bought, it arrives on the island now.
  if (IIslandService* island = ServiceLocator::GetGameService()->Island()) island->SpawnLatestPurchasedPet();
}

// ---- sharing

void PetStatsUI::Share() {
  // The buttons stay disabled through all steps of sharing, so a second picture can't be started.
  // The dialog's buttons and OnPictureFailed enable them again, as does the next Show.
  SetButtonsInteractable(false);
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  ShowFrame(true);
  constexpr float secondsOfFrame = 0.1f;  // until the border around the pet is visible
  CallLater(Engine::Listen<&PetStatsUI::TakeScreenShot>(this), secondsOfFrame);
}

void PetStatsUI::SetButtonsInteractable(bool value) {
  showShareButton->SetInteractable(value);
  // Unlike the share button, this one is optional and may be null.
  if (showPetListButton) showPetListButton->SetInteractable(value);
}

/// Takes a picture of the part of the screen that is inside the frame.
void PetStatsUI::TakeScreenShot() {
  // The layout is in canvas units, but the screenshot is measured in pixels. At 2 pixels per unit,
  // a frame 300 wide and 40 above its anchor gives a width of 600 and an offset of 80.
  const float pixelsPerUnit = petFrame->GetCanvas()->PixelsPerUnit();
  const int offsetFromCenter = static_cast<int>(petFrame->AnchoredPosition().y * pixelsPerUnit);
  const int frameWidth = static_cast<int>(std::round(petFrame->Width() * pixelsPerUnit));
  ScreenshotHelper::TakeScreenshot(
      PetImagePath(), *Vexo::UIService::Camera(),
      {this, [this](const Engine::Asset<Engine::Sprite>& picture) { OnPictureTaken(picture); }},
      {this, [this] { OnPictureFailed(); }}, /*yPixleOffsetFromCenter=*/offsetFromCenter,
      /*largestSide=*/frameWidth);
  ShowFrame(false);  // the picture has been taken, and is only being loaded
}

// The frame and the listed objects are never visible together, so one flag switches both.
void PetStatsUI::ShowFrame(bool visible) {
  petFrame->Object().SetActive(visible);
  for (const auto& object : disabledDuringShareScreenshot) object->SetActive(!visible);
}

void PetStatsUI::OnPictureTaken(const Engine::Asset<Engine::Sprite>& picture) {
  Audio::PlaySound(Audio::AudioActionNames::PlayGameWonSound);
  ServiceLocator::GetMetagameService()->MetagameElementsPool().SpawnCameraFlash(
      [self = Engine::Ref<PetStatsUI>(this), picture] {
        // The flash calls back later, when the screen may be gone or closed. The picture is then
        // dropped without a dialog.
        if (self && self->InitializedOrOpen()) self->ConfirmPicture(picture);
      },
      cameraFlashPosition->GetTransform().Position());
}

void PetStatsUI::ConfirmPicture(const Engine::Asset<Engine::Sprite>& picture) {
  // Creates the callback of a button: both buttons close the dialog, and one also shares the picture.
  const auto callbackOfButton = [self = Engine::Ref<PetStatsUI>(this)](bool share) {
    return [self, share](ConfirmUI& dialog) {
      dialog.Close();
      // The dialog closes in any case, but without the screen there are no buttons to enable and
      // nothing is shared.
      if (!self) return;
      self->SetButtonsInteractable(true);
      if (share) self->SharePicture();
    };
  };
  ServiceLocator::GetUIService()->GetUIContainer<ScreenShotConfirmUI>().Show(
      picture, callbackOfButton(/*share=*/true), callbackOfButton(/*share=*/false));
}

void PetStatsUI::SharePicture() {
  namespace NativeShare = Loc::ScriptLocalization::NativeShare;
  // Counts the decision to share. It is sent before the native share opens, and no result is
  // awaited.
  Backend::EventTrigger::SocialShare(Backend::EventTriggerEnum::PetShare);
  NativeShareService::Share(FormatTerm(NativeShare::PetShareMessage(), petName, NativeShare::androidLink()),
                            PetImagePath(), /*subject=*/"");
  Vexo::Utilities::FabricHelper::LogShare("NativeShare", "PetShare");
}

void PetStatsUI::OnPictureFailed() {
  namespace Texts = Loc::ScriptLocalization;
  if (!InitializedOrOpen()) return;  // the screen may have closed before the failure is reported
  SetButtonsInteractable(true);
  ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>().Show(Texts::Misc::Sorry(),
                                                                   Texts::Error::NotEnoughFreeDiskSpace());
}

}  // namespace QIV::Metagame::UI
