#include "bench/bench.h"
#include "game/backend/queue/action_service.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/user_service/user_service.h"

namespace {

/// Measures how long it takes to save the game after a won level. The player has every pet and has seen every
/// tutorial, so there is much to save.
double MillisecondsOfRecordSave() {
  QIV::RoutineService routines;
  Vexo::ServiceLocator::SetRoutineService(&routines);
  QIV::ActionService::Instance().Init();
  QIV::IslandUpgradeService::Instance().CreateInitialIslandUpgradeUserData();
  auto& user = QIV::Backend::UserService::Instance();
  user.Initialize();

  // Import an account with money and every pet, as the backend would return it. It replaces the new player's
  // record.
  QIV::Backend::UserService::CombinedInfo info;
  info.AccountInfo.AndroidDeviceInfo.AndroidDeviceId = user.DeviceId();
  info.UserVirtualCurrency = {{"CO", 500}, {"GE", 50}, {"XP", 0}, {"EN", 5}};
  for (int pet = 1; pet <= QIV::Backend::Data::PetData::PetIdNames::count; ++pet)
    info.UserInventory.push_back({.ItemId = "Pet" + std::to_string(pet),
                                  .ItemClass = "PurchasablePet",
                                  .ItemInstanceId = std::to_string(1'000'000'000'000'000 + pet),
                                  .PurchaseDate = "2027-03-01T10:00:00Z",
                                  .CustomData = {{"islandIndex", "3"}}});
  user.ImportPlayFabUserData(info, /*forcePlayfabDataCopy*/ true, /*processUserData*/ true);
  constexpr int tutorialSteps = 301, saved = 3;  // the stored number of FTUEStepProgressState::Saved
  Vexo::FTUE::FTUEStepSaveData tutorials;
  for (int step = 0; step < tutorialSteps; ++step) {
    tutorials.steps.push_back(step);
    tutorials.stepFinishedStates.push_back(saved);
  }
  user.TutorialProgress().LoadFTUESaveData(tutorials, 0, /*acceptReloadWithLessProgress*/ false);

  const auto winAndSave = [&] {
    user.Coins.Set(user.Coins.Value() + 20);
    user.ToNextLevel();
    user.SaveUserData();
  };
  return Bench::MillisecondsPerCall(/*calls=*/10, winAndSave);
}

constexpr double halfAFrame = 1000. / 60 / 2;
const Bench::Figure recordSave("saving the progress of a player with 176 pets", "ms",
                               Bench::AtMost(halfAFrame), MillisecondsOfRecordSave);

}  // namespace
