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
using FTUE::TutorialSteps;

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
  PetSpawnPoint* chosen = ChoosePetToVisit();
  if (!chosen) return;
  const bool isCameraFlying =
      chosen->CameraTarget().AnimateIn(feedingFlight, Listen<&IslandService::OnFeedingFlightState>(this));
  if (!isCameraFlying) return;  // the camera is on another flight
  petFeedingSpawnPoint = chosen;
  for (const auto& pet : pets) pet->TriggerFeedAnimation();
  Vexo::Utilities::FabricHelper::LogCustomEvent("FeedPets");
}

/// Returns the place of a random pet, or null if there is none. Never chooses a threatened pet, as that only
/// plays the threat's animation.
PetSpawnPoint* IslandService::ChoosePetToVisit() const {
  const IIslandThreats* threats = IIslandThreats::Find();
  const PetId threatened = threats ? threats->ThreatenedPet() : PetId::None;
  std::vector<PetSpawnPoint*> candidates;
  for (const auto& point : occupiedPetSpawnPoints)
    if (point->Pet() && point->Pet()->PetId() != threatened) candidates.push_back(point.Get());
  if (candidates.empty()) return nullptr;
  const int chosenIndex = Engine::Random::Visuals().Int(0, static_cast<int>(candidates.size()));
  return candidates[static_cast<std::size_t>(chosenIndex)];
}

/// Called with each state of the camera's flight to the pet.
void IslandService::OnFeedingFlightState(CameraService::State state) {
  if (state == CameraService::State::OnTarget) OfferGift();
  if (state == CameraService::State::Idle) OnFeedingFlightEnded();
}

/// Called when the camera has reached the pet. Shows the pet's gift, which the player opens with a tap.
void IslandService::OfferGift() {
  StartRoutine(PlayFeedingSounds());
  BeginToWaitForTap();
  petFeedingSpawnPoint->Pet()->ShowGift(true);
  Audio::PlaySound(AudioActionNames::PlayPetGiftAppear);
  TutorialSteps::SetAsCompletedIfInProgress(FTUE::FTUEStep::PetFeedingWait);
}

/// Called when the camera has flown back, or when its flight was cancelled.
void IslandService::OnFeedingFlightEnded() {
  StopWaitingForTap();
  // The point is cleared when the player has opened the gift, before the camera flies back.
  const bool hasOpenedGift = !petFeedingSpawnPoint;
  if (hasOpenedGift) return AskForNotifications();
  if (Pet* pet = petFeedingSpawnPoint->Pet()) pet->ShowGift(false);
  petFeedingSpawnPoint = {};
}

/// Waits until the player opens the gift with a tap. If a popup opens before that, ends the feeding.
void IslandService::BeginToWaitForTap() {
  ListenToFeedingTaps(true);
  popupWatch = StartRoutine(EndFeedingWhenPopupOpens());
}

void IslandService::StopWaitingForTap() {
  ListenToFeedingTaps(false);
  StopRoutine(popupWatch);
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

// Long presses count as taps, so this uses the events of both.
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

/// Called by taps while a fed pet shows its gift. A tap anywhere opens the gift, except on a button or while
/// a toaster is open.
void IslandService::OnPetTappedDuringPetFeeding(const Vexo::Input::IInputInformation& tap) {
  if (tap.IsInteractableUIInput() || IsToasterOnTop(*gameService->UI())) return;
  StopWaitingForTap();
  Pet& pet = *petFeedingSpawnPoint->Pet();
  pet.ShowGift(false);
  pet.FeedPet();  // gives the player what is in the gift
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
