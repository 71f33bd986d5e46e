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
constexpr CameraTarget::Flight feedingFlight{.distance = 20, .speed = 0.25f, .xAngle = 40, .stays = true};
constexpr float secondsBeforeMunching = 0.5f, secondsOfMunching = 1.5f;
constexpr float secondsOfBurst = 0.7f;  // until the reward popup covers the opened gift

bool IsToasterOnTop(Vexo::UIService& ui) {
  const Vexo::UIContainer* top = ui.GetTopUIContainer();
  return top && typeid(*top) == typeid(Vexo::FTUE::ImageToaster);
}
}  // namespace

void IslandService::FeedPets() {
  // Does nothing while a popup is open, as the camera flight would disable the popup's buttons.
  if (gameService->UI()->PopupCount() > 0) return;
  const IIslandThreats* threats = IIslandThreats::Find();
  const PetId threatened = threats ? threats->ThreatenedPet() : PetId::None;
  std::vector<PetSpawnPoint*> hungry;
  for (const auto& point : occupiedPetSpawnPoints)
    if (point->Pet() && point->Pet()->PetId() != threatened) hungry.push_back(point.Get());
  if (hungry.empty()) return;

  PetSpawnPoint& point =
      *hungry[static_cast<std::size_t>(Engine::Random::Visuals().Int(0, static_cast<int>(hungry.size())))];
  if (!point.CameraTarget().AnimateIn(feedingFlight,
                                      Listen<&IslandService::PetFeedingCameraAnimationHandling>(this)))
    return;
  petFeedingSpawnPoint = &point;
  for (const auto& pet : pets) pet->TriggerFeedAnimation();
  Vexo::Utilities::FabricHelper::LogCustomEvent("FeedPets");
}

void IslandService::PetFeedingCameraAnimationHandling(CameraService::State state) {
  if (state == CameraService::State::OnTarget) {
    StartRoutine(PlayFeedingSounds());
    ListenToFeedingTaps(true);
    givingWay = StartRoutine(GiveWayToPopup());
    petFeedingSpawnPoint->Pet()->SetDooberableVisuals(true, ItemType::FeedPet);
    Audio::PlaySound(AudioActionNames::PlayPetGiftAppear);
    FTUE::DurationExtensions::SetAsCompletedIfInProgress(FTUE::FTUEStep::PetFeedingWait);
  } else if (state == CameraService::State::Idle) {
    ListenToFeedingTaps(false);
    StopRoutine(givingWay);
    const auto unfed = std::exchange(petFeedingSpawnPoint, {});
    if (!unfed) return AskForNotifications();
    if (unfed->Pet()) unfed->Pet()->SetDooberableVisuals(false, ItemType::FeedPet);
  }
}

// During a feeding, buttons don't work. So this ends the feeding when a popup opens. The pets can be fed
// later.
Engine::Routine IslandService::GiveWayToPopup() {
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

// Long presses count as taps.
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

void IslandService::OnPetTappedDuringPetFeeding(const Vexo::Input::IInputInformation& tap) {
  if (tap.IsInteractableUIInput() || IsToasterOnTop(*gameService->UI())) return;
  ListenToFeedingTaps(false);
  StopRoutine(givingWay);
  Pet& pet = *petFeedingSpawnPoint->Pet();
  pet.SetDooberableVisuals(false, ItemType::FeedPet);
  pet.FeedPet();
  StartRoutine(ShowFeedingReward(pet.PetId()));
}

Engine::Routine IslandService::ShowFeedingReward(PetId pet) {
  Vexo::UIService& ui = *gameService->UI();
  if (const auto& grants = Backend::DooberingService::Instance().LatestGrants(); !grants.empty()) {
    Audio::PlaySound(AudioActionNames::PlayPetGiftActivate);
    co_await Engine::Seconds(secondsOfBurst);
    if (!petFeedingSpawnPoint) co_return;  // the camera flight was cancelled
    ui.GetUIContainer<RewardUIContainer>().Show(grants, {}, pet);
  }
  if (ui.PopupCount() == 0) co_return FlyBackFromFeeding();
  CameraTarget::BeginPopup();
  ui.GetTopUIContainer()->OnClosed.RegisterOnce(Listen<&IslandService::OnFeedingRewardClosed>(this));
}

void IslandService::OnFeedingRewardClosed(Vexo::UIContainer*) {
  if (const auto point = std::exchange(petFeedingSpawnPoint, {}))
    point->CameraTarget().EndPopupAndAnimateOut();
}

void IslandService::FlyBackFromFeeding() {
  std::exchange(petFeedingSpawnPoint, {})->CameraTarget().AnimateOut();
}

void IslandService::AskForNotifications() {
  const Backend::UserService& user = Backend::UserService::Instance();
  if (user.softNotificationOptIn == SoftNotificationOptIn::notYetAsked &&
      user.CurrentLevel == GameData::Instance().RegisterForNotificationsAfterLevel())
    gameService->UI()->GetUIContainer<ConfirmUI>().ShowRegisterNotificationDialog({});
}

}  // namespace QIV::Metagame
