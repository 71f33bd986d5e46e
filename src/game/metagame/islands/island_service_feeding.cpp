// Feeding: all pets eat, the camera flies to one of them, and a tap opens the gift that it brings.
#include "engine/base/random.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/metagame/islands/i_island_threats.h"
#include "game/metagame/islands/island_service.h"
#include "game/metagame/shop/reward_ui_container.h"
#include "game/player/economy/doobering_service.h"
#include "game/player/records/game_data.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/fabric_helper.h"
#include "game/tutorial/steps.h"
#include "game/tutorial/toasters.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/ui_service.h"

namespace QIV::Metagame {

using Audio::AudioActionNames;
using Engine::Listen;

namespace {
constexpr CameraTarget::Flight feedingFlight{
    .distance = 20, .speed = 0.25f, .xAngle = 40, .staysUntilAnimateOut = true};
constexpr float secondsBeforeMunching = 0.5f, secondsOfMunching = 1.5f;
constexpr float secondsOfGiftOpening = 0.7f;  // until the reward popup covers the opened gift

bool IsToasterOnTop(Vexo::UIService& ui) {
  const Vexo::UIContainer* top = ui.GetTopUIContainer();
  return top && typeid(*top) == typeid(Vexo::FTUE::ImageToaster);
}
}  // namespace

/// Lets all pets eat, and flies the camera to a random one. That pet then has a gift for the player.
void IslandService::FeedPets() {
  // Does nothing while a popup is open, as the camera flight would disable the popup's buttons.
  if (gameService->UI()->PopupCount() > 0) return;
  // Skips the threatened pet, which only plays the threat's animation.
  const IIslandThreats* threats = IIslandThreats::Find();
  const PetId threatened = threats ? threats->ThreatenedPet() : PetId::None;
  std::vector<PetSpawnPoint*> candidates;
  for (const auto& point : occupiedPetSpawnPoints)
    if (point->Pet() && point->Pet()->PetId() != threatened) candidates.push_back(point.Get());
  if (candidates.empty()) return;

  const int chosenIndex = Engine::Random::Visuals().Int(0, static_cast<int>(candidates.size()));
  PetSpawnPoint& chosen = *candidates[static_cast<std::size_t>(chosenIndex)];
  if (!chosen.CameraTarget().AnimateIn(feedingFlight, Listen<&IslandService::OnFeedingFlightState>(this)))
    return;
  petFeedingSpawnPoint = &chosen;
  for (const auto& pet : pets) pet->TriggerFeedAnimation();
  Vexo::Utilities::FabricHelper::LogCustomEvent("FeedPets");
}

/// Called with each state of the camera's flight to the pet. When the camera is there, the pet's gift
/// appears, and the game waits for the player's tap.
void IslandService::OnFeedingFlightState(CameraService::State state) {
  if (state == CameraService::State::OnTarget) {
    StartRoutine(PlayFeedingSounds());
    ListenToFeedingTaps(true);
    popupWatch = StartRoutine(EndFeedingWhenPopupOpens());
    petFeedingSpawnPoint->Pet()->SetDooberableVisuals(true, ItemType::FeedPet);
    Audio::PlaySound(AudioActionNames::PlayPetGiftAppear);
    FTUE::DurationExtensions::SetAsCompletedIfInProgress(FTUE::FTUEStep::PetFeedingWait);
  } else if (state == CameraService::State::Idle) {
    ListenToFeedingTaps(false);
    StopRoutine(popupWatch);
    const bool hasFedPet = !petFeedingSpawnPoint;  // cleared when the player has fed the pet
    if (hasFedPet) return AskForNotifications();
    // The flight has ended before the player tapped. The pet's gift disappears.
    if (Pet* pet = petFeedingSpawnPoint->Pet()) pet->SetDooberableVisuals(false, ItemType::FeedPet);
    petFeedingSpawnPoint = {};
  }
}

// During a feeding, buttons don't work. So this ends the feeding when a popup opens. The pets can be fed
// later.
Engine::Routine IslandService::EndFeedingWhenPopupOpens() {
  co_await Engine::Until(
      [this] { return gameService->UI()->PopupCount() > 0 && !IsToasterOnTop(*gameService->UI()); });
  ListenToFeedingTaps(false);
  petFeedingSpawnPoint->CameraTarget().AnimateOut();
}

Engine::Routine IslandService::PlayFeedingSounds() {
  co_await Engine::Seconds(secondsBeforeMunching);
  Audio::PlaySound(AudioActionNames::PlayFeedPetReactionSound);
  co_await Engine::Seconds(secondsOfMunching);
  gameService->Audio()->StopSound(AudioActionNames::StopFeedPetReactionSound);
}

// Starts or stops waiting for the tap that feeds the pet. Long presses count as taps.
void IslandService::ListenToFeedingTaps(bool listen) {
  Vexo::Input::IEventInput& input = *gameService->Input();
  const auto listener = Listen<&IslandService::OnPetTappedDuringPetFeeding>(this);
  for (Vexo::Input::Gesture* release : {&input.OnTapInputReleased(), &input.OnLastingInputReleased()}) {
    if (listen)
      release->RegisterListener(listener);
    else
      release->DeregisterListener(listener);
  }
}

/// Opens the pet's gift after a tap anywhere, except on a button or while a toaster is open.
void IslandService::OnPetTappedDuringPetFeeding(const Vexo::Input::IInputInformation& tap) {
  if (tap.IsInteractableUIInput() || IsToasterOnTop(*gameService->UI())) return;
  ListenToFeedingTaps(false);
  StopRoutine(popupWatch);
  Pet& pet = *petFeedingSpawnPoint->Pet();
  pet.SetDooberableVisuals(false, ItemType::FeedPet);  // hides the gift
  pet.FeedPet();                                       // grants what is in it
  StartRoutine(ShowFeedingReward(pet.PetId()));
}

/// Opens the popup with the contents of the pet's gift, and then lets the camera fly back.
Engine::Routine IslandService::ShowFeedingReward(PetId pet) {
  const std::vector<Reward>& giftContents = Backend::DooberingService::Instance().LatestGrants();
  const bool hasGift = !giftContents.empty();  // pets bring no gift while the player is offline
  if (hasGift) {
    Audio::PlaySound(AudioActionNames::PlayPetGiftActivate);
    co_await Engine::Seconds(secondsOfGiftOpening);
    if (!petFeedingSpawnPoint) co_return;  // the camera flight was cancelled
    gameService->UI()->GetUIContainer<RewardUIContainer>().Show(giftContents, /*onContinue=*/{}, pet);
  }
  FlyBackWhenPopupCloses();
}

/// Lets the camera fly back from the fed pet: at once if no popup is open.
void IslandService::FlyBackWhenPopupCloses() {
  Vexo::UIService& ui = *gameService->UI();
  if (ui.PopupCount() == 0) return FlyBackFromFeeding();
  CameraTarget::AllowPopupDuringFlight();  // otherwise, the popup's buttons wouldn't work
  ui.GetTopUIContainer()->OnClosed.RegisterOnce(Listen<&IslandService::OnFeedingRewardClosed>(this));
}

void IslandService::OnFeedingRewardClosed(Vexo::UIContainer*) {
  if (!petFeedingSpawnPoint) return;  // the camera flight was cancelled
  PetSpawnPoint& point = *petFeedingSpawnPoint;
  petFeedingSpawnPoint = {};  // the feeding is over
  point.CameraTarget().EndPopupAndFlyBack();
}

void IslandService::FlyBackFromFeeding() {
  PetSpawnPoint& point = *petFeedingSpawnPoint;
  petFeedingSpawnPoint = {};  // the feeding is over
  point.CameraTarget().AnimateOut();
}

/// Asks once, after a feeding in a certain level, whether the game may send notifications.
void IslandService::AskForNotifications() {
  const Backend::UserService& user = Backend::UserService::Instance();
  if (user.softNotificationOptIn == SoftNotificationOptIn::notYetAsked &&
      user.CurrentLevel == GameData::Instance().RegisterForNotificationsAfterLevel())
    gameService->UI()->GetUIContainer<ConfirmUI>().ShowRegisterNotificationDialog({});
}

}  // namespace QIV::Metagame
