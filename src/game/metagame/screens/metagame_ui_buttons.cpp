// The functions of MetagameUI for the buttons of the island screen.
#include "game/backend/backend_service.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/listeners/delayed_event_caller.h"
#include "game/core/service_locator.h"
#include "game/core/time/date_utilities.h"
#include "game/metagame/dialogs/settings_ui.h"
#include "game/metagame/islands/i_island_service.h"
#include "game/metagame/islands/i_island_threats.h"
#include "game/metagame/islands/pet.h"
#include "game/metagame/screens/island_selection_ui.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/metagame/screens/order_board_ui.h"
#include "game/metagame/screens/pet_list_ui.h"
#include "game/metagame/shop/ask_for_lives_ui.h"
#include "game/metagame/shop/diamond_shop_ui.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/player/economy/doobering_service.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/steps.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/ui_service.h"
#include "game/util/time_helper.h"

namespace QIV::Metagame::UI {

namespace {
/// A threatened pet is never fed.
bool HasPetToFeed(const IIslandService& island) {
  const IIslandThreats* threats = IIslandThreats::Find();
  return std::ranges::any_of(island.Pets(), [threats](const auto& pet) {
    return !threats || pet->PetId() != threats->ThreatenedPet();
  });
}
}  // namespace

void MetagameUI::StartLevel() {
  PurchaseFlow::CheckForLives([self = Engine::Ref<MetagameUI>(this)](OutOfLivesUserActionEnum action) {
    if (self && MayPlayAfter(action)) self->metagameService->StartLevel();
  });
}

void MetagameUI::ShowPetShop() {
  const int section =
      PetListHighlighter->ActiveSelf() ? PetListUI::sectionOfCurrentLevel : PetListUI::firstSection;
  DisablePetShopHighlighter();
  gameService->UI()->GetUIContainer<PetListUI>().Show(*gameService, section);
}

void MetagameUI::ShowShop() { gameService->UI()->GetUIContainer<DiamondShopUI>().Show(*gameService); }

void MetagameUI::ShowAskForLives(bool openedFromNotifictions) {
  gameService->UI()->GetUIContainer<AskForLivesUI>().Show(
      *gameService, /*onDone=*/{}, openedFromNotifictions ? "notification_icon" : "heart_icon_screen",
      /*autoAskForLives=*/false);
}

void MetagameUI::ShowOrderBoard() {
  xpButtonHighlighter->SetActive(false);
  gameService->UI()->GetUIContainer<OrderBoardUI>().ShowUI();
}

void MetagameUI::ShowSettings() {
  SettingsUI::OnLanguageChanged().RegisterListener(Engine::Listen<&MetagameUI::UpdatePlayButtonText>(this));
  gameService->UI()->GetUIContainer<SettingsUI>().Show(*gameService, /*inLevel=*/false);
}

void MetagameUI::ShowIslandSelection() {
  gameService->UI()->GetUIContainer<IslandSelectionUI>().Show(*gameService);
}

// ---- Feeding

// Enables the button if it is time to feed the pets. Otherwise, shows the time until then.
void MetagameUI::UpdateFeedButton() {
  // Doobers are the gifts that fed pets give to the player.
  const std::int64_t nextFeeding = Backend::UserService::Instance().dooberingData.nextGrant;
  const std::int64_t secondsLeft = nextFeeding - Vexo::DateUtilities::GetCurrentLocalTimestamp();
  const bool isFeedingDue = secondsLeft <= 0;
  ToggleFeedButton(isFeedingDue);
  if (isFeedingDue) {
    feedTimerText->SetKey("Pets/PetFeedButtonReady");
  } else if (secondsLeft != shownFeedSeconds) {
    feedTimerText->SetKey({});  // no longer shows PetFeedButtonReady
    feedTimerText->Set(TimeHelper::FormatDuration(secondsLeft));
  }
  shownFeedSeconds = secondsLeft;
}

void MetagameUI::ToggleFeedButton(bool enable) {
  feedPetsButtonAvailable = enable;
  FeedButtonHighlighter->SetActive(enable);
  feedButton->SetInteractable(enable);
}

void MetagameUI::FeedPets() {
  if (gameService->UI()->PopupCount() > 0) return;
  // Fed pets give rewards, for which the player must be logged in. If not, this shows the offline notice.
  const bool isLoggedIn = PurchaseFlow::RequireLogin();
  if (!isLoggedIn) {
    EndFeedingTutorial();  // or a tutorial would wait for the feeding
    return;
  }
  const IIslandService* island = gameService->Island();
  if (island && HasPetToFeed(*island)) {
    Backend::DooberingService::Instance().CheckPetFeeding();  // starts the feeding if it is due
  } else {
    triggerPetFeeding = true;  // FeedAfterTravel then feeds the pets of the other island
    TravelToIslandWithPets();
  }
}

/// Completes the tutorial's steps that ask the player to feed the pets, if the tutorial has reached them.
void MetagameUI::EndFeedingTutorial() {
  using FTUE::TutorialSteps;
  if (!TutorialSteps::IsInProgress(FTUE::FTUEStep::PetFeedingWait)) return;
  TutorialSteps::SetAsCompleted(FTUE::FTUEStep::PetFeedingWait);
  TutorialSteps::SetAsCompleted(FTUE::FTUEStep::PetFeedingTap);
}

/// Travels to the nearest earlier island with pets.
void MetagameUI::TravelToIslandWithPets() {
  for (int index = Backend::UserService::Instance().CurrentIsland - 1; index >= 0; --index)
    if (!ServiceLocator::GetBackendService()->GetIslandData(index)->AssociatedPetIDs().empty())
      return gameService->Metagame()->TravelTo(index);
}

void MetagameUI::OnIslandInitialized(IIslandService&) {
  Vexo::DelayedEventCaller::CallMeDelayed(Engine::Listen<&MetagameUI::FeedAfterTravel>(this),
                                          /*frameDelay=*/1);
}

// Feeds the pets if the player has travelled here to do this.
void MetagameUI::FeedAfterTravel() {
  if (!triggerPetFeeding) return;
  // Tries again in the next frame until the intro zoom has begun. Otherwise, the camera would return to its
  // first, distant position after the feeding.
  const CameraZoom introZoom = metagameService->StartMetagameCameraZoomState();
  const bool hasZoomBegun = introZoom != CameraZoom::Start;
  if (!hasZoomBegun) {
    Vexo::DelayedEventCaller::CallMeDelayed(Engine::Listen<&MetagameUI::FeedAfterTravel>(this),
                                            /*frameDelay=*/1);
    return;
  }
  triggerPetFeeding = false;
  Backend::DooberingService::Instance().CheckPetFeeding();  // starts the feeding if it is due
}

}  // namespace QIV::Metagame::UI
