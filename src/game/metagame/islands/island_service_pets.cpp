// The functions of IslandService that place pets, and show the arrival of a bought pet.
#include "engine/base/random.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/metagame/islands/island_service.h"
#include "game/metagame/islands/metagame_element_pools.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/level_flow/item_helper.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/player/economy/doobering_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/records/backend_settings.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/steps.h"
#include "game/ui/ui_service.h"

namespace QIV::Metagame {

using Backend::UserService;
using Engine::Listen;
using FTUE::FTUEStep;
using FTUE::TutorialSteps;

namespace {
constexpr int lastLevelOfTutorialPets = 4;
constexpr std::size_t tutorialPetCount = 3;  // they are at the start of the first drop table

/// During the first levels, returns true only for the pets of the tutorial.
bool MayBeShown(IslandService::PetId pet) {
  if (UserService::Instance().CurrentLevel > lastLevelOfTutorialPets) return true;
  const auto* tables = InventoryService::Instance().PetDropTables();
  if (!tables || tables->empty()) return false;
  const auto tutorialPets =
      std::span(tables->front().Pets).first(std::min(tutorialPetCount, tables->front().Pets.size()));
  return std::ranges::find(tutorialPets, pet) != tutorialPets.end();
}

/// Returns how many pets should have a gift, which the player collects with a tap on the pet.
int RandomGiftCount() {
  if (Backend::DooberingService::Instance().ReachedDailyTapLimits()) return 0;
  const Backend::DooberingSettings& settings = Backend::BackendSettings::Instance().dooberingSettings;
  return Engine::Random::Gameplay().Int(settings.minDooberablePets,
                                        std::max(settings.minDooberablePets, settings.maxDooberablePets) + 1);
}
}  // namespace

// ---- Spawn points

/// Upgrades bring places for pets, which can be used once the upgrade is built.
void IslandService::AddSpawnPointsOfBuiltUpgrades() {
  const auto* builtUpgrades = IslandUpgradeService::Instance().GetIslandUpgradeUserData(IslandIndex());
  if (!builtUpgrades) return;
  for (const bool isMajor : {true, false})
    for (const std::string& id : isMajor ? builtUpgrades->Major : builtUpgrades->Minor) {
      if (const IslandUpgrade* upgrade = FindUpgrade(id, isMajor))
        AddFreeSpawnPoints(upgrade->SpawnPoints());
      else
        Engine::Log::Error("The upgrade " + id + " is built, but " + data->SceneName() +
                           " has no such object");
    }
}

void IslandService::AddFreeSpawnPoints(const SpawnPoints& points) {
  for (const auto& point : points)
    if (std::ranges::count(allAvailablePetSpawnPoints, point) == 0 &&
        std::ranges::count(occupiedPetSpawnPoints, point) == 0)
      allAvailablePetSpawnPoints.push_back(point);
}

/// Returns a random free point, and marks it as occupied. Returns null if no point is free.
PetSpawnPoint* IslandService::GetRandomSpawnPoint() {
  SpawnPoints& freePoints = allAvailablePetSpawnPoints;
  if (freePoints.empty()) return nullptr;
  const auto chosenPoint =
      freePoints.begin() + Engine::Random::Visuals().Int(0, static_cast<int>(freePoints.size()));
  occupiedPetSpawnPoints.push_back(*chosenPoint);
  freePoints.erase(chosenPoint);
  return occupiedPetSpawnPoints.back().Get();
}

void IslandService::ClearSpawnpoints() {
  allAvailablePetSpawnPoints.clear();
  occupiedPetSpawnPoints.clear();
  metagameElementsPool->Clear();
  pets.clear();
  viewIsClear = false;  // pets placed from now on show their coins
}

// ---- Pets

bool IslandService::IsOnIsland(PetId pet) const {
  return std::ranges::any_of(pets, [pet](const auto& placedPet) { return placedPet->PetId() == pet; });
}

/// Whether the pet should be on the island, but isn't. A pet that is still to arrive or to be presented isn't
/// missing yet.
bool IslandService::IsMissing(PetId pet) const {
  return pet != latestPurchasedPet && !ServiceLocator::GetMetagameService()->HasYetToPresent(pet) &&
         !IsOnIsland(pet) && MayBeShown(pet);
}

/// Shows the pet at a point that GetRandomSpawnPoint has returned. If the pet has no model, frees the point
/// again and returns null.
Pet* IslandService::PlacePet(PetSpawnPoint& point, PetId id, bool randomizeWelcomeAnimation) {
  Pet* pet = metagameElementsPool->SpawnPet(point, id, randomizeWelcomeAnimation);
  if (pet) {
    pets.push_back(pet);
  } else {
    std::erase(occupiedPetSpawnPoints, Engine::Ref<PetSpawnPoint>(&point));
    allAvailablePetSpawnPoints.push_back(&point);
  }
  return pet;
}

/// Places all pets anew, at random spawn points.
void IslandService::RefreshSpawnPointsAndRespawnPets() {
  ServiceLocator::GetCameraService()->CancelFlight();  // the camera may be flying to a pet
  ClearSpawnpoints();
  AddFreeSpawnPoints(alwaysAvailablePetSpawnPoints);
  AddSpawnPointsOfBuiltUpgrades();
  latestPurchasedPet = PetId::None;         // otherwise, PlaceMissingPets would skip this pet
  const int giftCount = RandomGiftCount();  // some of the pets have a gift for the player
  PlaceMissingPets(giftCount);
}

void IslandService::UpdatePets() {
  if (isShown) PlaceMissingPets(/*giftCount=*/0);
}

/// Places the island's pets that aren't shown yet, as long as there are free spawn points. The first
/// `giftCount` of them get a gift, which the player collects with a tap.
void IslandService::PlaceMissingPets(int giftCount) {
  int giftsLeft = giftCount;
  for (const PetId id : data->AssociatedPetIDs()) {
    if (!IsMissing(id)) continue;
    PetSpawnPoint* point = GetRandomSpawnPoint();
    if (!point) return;  // the island is full
    Pet* pet = PlacePet(*point, id, /*randomizeWelcomeAnimation=*/true);
    if (!pet) continue;  // the pet has no model
    if (giftsLeft > 0) {
      pet->SetDooberable(true);  // gives the pet a gift
      --giftsLeft;
    }
    OnPetSpawned.CallListeners(*pet);
  }
}

// ---- The arrival of a bought pet

void IslandService::SetPurchasedPet(PetId pet) {
  if (!spawnPointForLatestPurchasedPet) latestPurchasedPet = pet;
}

/// If the player has just bought a pet, the camera flies to a free spawn point, where the pet appears. If
/// there is no place for the pet here, the player travels to the pet's island.
void IslandService::SpawnLatestPurchasedPet() {
  const bool isAlreadyArriving = bool(spawnPointForLatestPurchasedPet);
  const bool hasNewPet = latestPurchasedPet != PetId::None && !IsOnIsland(latestPurchasedPet);
  if (!isShown || !hasNewPet || isAlreadyArriving) return;
  // If a popup is open, places the pet without a camera flight, which would disable the popup's buttons. But
  // the tutorial always shows the flight.
  const bool isTutorialOver = TutorialSteps::IsComplete(FTUEStep::FTUEEndFTUE);
  if (isTutorialOver && gameService->UI()->PopupCount() > 0) {
    latestPurchasedPet = PetId::None;  // now UpdatePets places this pet, too
    return UpdatePets();
  }
  StartArrivalTutorialSteps();
  spawnPointForLatestPurchasedPet = FindPlaceForPurchasedPet();
  if (spawnPointForLatestPurchasedPet)
    FlyToArrivingPet();
  else
    TravelToPurchasedPet();
}

/// Reserves and returns a free spawn point. Returns null if there is none, or if the pet lives on another
/// island.
PetSpawnPoint* IslandService::FindPlaceForPurchasedPet() {
  const int homeIsland = UserService::Instance().GetIslandIndexForPet(latestPurchasedPet);
  const bool hasHome = homeIsland >= 0;  // a pet without a home appears on the shown island
  const bool livesElsewhere = hasHome && homeIsland != IslandIndex();
  return livesElsewhere ? nullptr : GetRandomSpawnPoint();
}

/// Loads the island where the pet lives. It then places all its pets, so there is no arrival to wait for.
/// Stays here if no island has a place for the pet.
void IslandService::TravelToPurchasedPet() {
  const int homeIsland = UserService::Instance().GetIslandIndexForPet(latestPurchasedPet);
  const bool hasHome = homeIsland >= 0;
  if (hasHome)
    gameService->Metagame()->TravelTo(homeIsland);
  else
    latestPurchasedPet = PetId::None;  // now UpdatePets places the pet as soon as it has a home
  CompleteArrivalTutorialSteps();
}

void IslandService::FlyToArrivingPet() {
  const bool isCameraFlying = spawnPointForLatestPurchasedPet->CameraTarget().AnimateIn(
      CameraTarget::PetZoom(), Listen<&IslandService::PetSpawnCameraAnimationHandling>(this));
  if (isCameraFlying) return KeepViewClear(true);
  FinishArrival();  // the camera is on another flight, so the pet appears at once
}

/// Called with each state of the camera's flight to the place of a bought pet. When the camera is there, an
/// animation begins, in which the pet appears.
void IslandService::PetSpawnCameraAnimationHandling(CameraService::State state) {
  switch (state) {
    case CameraService::State::AnimatingIn: break;
    case CameraService::State::OnTarget:
      // The animation calls SpawnPetFromAnimation when the pet must appear.
      spawnPointForLatestPurchasedPet->OnSpawnPet.RegisterListener(
          Listen<&IslandService::SpawnPetFromAnimation>(this));
      spawnPointForLatestPurchasedPet->PlayPetUnlockAnimation();
      break;
    case CameraService::State::AnimatingOut: KeepViewClear(false); break;
    case CameraService::State::Idle: FinishArrival(); break;
  }
}

/// Shows the bought pet at the spawn point that was reserved for it. Called by the unlock animation or, if
/// that hasn't played, by FinishArrival.
void IslandService::PlaceArrivingPet() {
  PetSpawnPoint& point = *spawnPointForLatestPurchasedPet;
  point.OnSpawnPet.DeregisterListener(Listen<&IslandService::SpawnPetFromAnimation>(this));
  Audio::PlaySound(Audio::AudioActionNames::PlayPetUnlock);
  PlacePet(point, latestPurchasedPet, /*randomizeWelcomeAnimation=*/false);
}

/// Whether PlaceArrivingPet was called for the bought pet.
bool IslandService::HasPlacedArrivingPet() const {
  // For a pet without a model, PlacePet has freed the spawn point again.
  const bool isPointReserved =
      std::ranges::count(occupiedPetSpawnPoints, spawnPointForLatestPurchasedPet) > 0;
  return spawnPointForLatestPurchasedPet->Pet() || !isPointReserved;
}

/// Called when the camera has flown back from a bought pet, or if it could not fly there.
void IslandService::FinishArrival() {
  PetSpawnPoint& point = *spawnPointForLatestPurchasedPet;
  if (!HasPlacedArrivingPet()) PlaceArrivingPet();  // there was no camera flight, or it was cancelled
  const int xp = Items::ItemHelper::GetPetBundleXP(latestPurchasedPet);
  latestPurchasedPet = PetId::None;
  spawnPointForLatestPurchasedPet = {};
  if (point.Pet()) point.Pet()->TriggerDooberVFX(ItemType::XP, xp);  // XP particles appear above the pet

  // In the tutorial, the next step begins at once, so no XP fly to the counter.
  const bool wasTutorialPurchase = CompleteTutorialPurchase();
  if (!wasTutorialPurchase && xp > 0) FlyXPToCounter(point, xp);
  CompleteArrivalTutorialSteps();
}

/// In the tutorial, the player buys two pets. Completes the step of the first purchase that isn't complete
/// yet. Returns false if both are.
bool IslandService::CompleteTutorialPurchase() {
  for (const FTUEStep purchase : {FTUEStep::IntroductionToThePetShop4, FTUEStep::PetShopIntro2Step4}) {
    if (TutorialSteps::IsComplete(purchase)) continue;
    TutorialSteps::SetAsCompleted(purchase);
    // The counter may still show the coins from before the purchase.
    gameService->Metagame()->UI()->UpdateCoinCounter();
    return true;
  }
  return false;
}

/// Lets XP fly from the pet at `point` to the counter of the island screen.
void IslandService::FlyXPToCounter(const PetSpawnPoint& point, int xp) {
  UI::MetagameUI& screen = *gameService->Metagame()->UI();
  Engine::Vec3 pixel =
      ServiceLocator::GetCameraService()->MetagameCamera()->WorldToScreen(point.GetTransform().Position());
  pixel.z = screen.Get<Engine::Canvas>()->Distance();
  screen.SpawnItemParticles(ItemType::XP, Vexo::UIService::Camera()->ScreenToWorld(pixel), xp);
}

/// The tutorial waits with these steps until a bought pet has appeared.
void IslandService::StartArrivalTutorialSteps() {
  for (const FTUEStep step : {FTUEStep::IntroductionToThePetShop5WaitForpPetUnlockZoom,
                              FTUEStep::PetShopIntro2Step5WaitForPetUnlockZoom})
    if (!TutorialSteps::IsComplete(step)) TutorialSteps::Trigger(step);
}

void IslandService::CompleteArrivalTutorialSteps() {
  TutorialSteps::SetAsCompletedIfInProgress(FTUEStep::IntroductionToThePetShop5WaitForpPetUnlockZoom);
  TutorialSteps::SetAsCompletedIfInProgress(FTUEStep::PetShopIntro2Step5WaitForPetUnlockZoom);
}

}  // namespace QIV::Metagame
