// Life on the island: the robot taps and feeds its pets, recolours what it has built, and opens the chest.
#include "engine/render/screen.h"
#include "engine/system/simulation.h"
#include "game/backend/backend_service.h"
#include "game/core/service_locator.h"
#include "game/debug/journey/checks/earnings.h"
#include "game/debug/journey/rule.h"
#include "game/metagame/islands/color_tint_applier_view.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/player/economy/doobering_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/ui/ui_service.h"

namespace QIV::Debug {

namespace {
constexpr double islandTapSeconds = 0.05;

/// Returns false if that point of the island is out of view, or covered by a screen.
bool PressOnIsland(Robot& robot, Engine::Vec3 point, double seconds, std::string_view what) {
  const Engine::Vec2 pixel(ServiceLocator::GetMainCamera()->WorldToScreen(point));
  // The screen is high enough for the whole island, but may be too narrow.
  const bool isBesideScreen = pixel.x < 0 || pixel.x >= static_cast<float>(Engine::Screen::Width());
  if (isBesideScreen) return false;
  std::vector<Engine::UIHit> hits;
  Engine::UIEvents::HitsAt(pixel, hits);
  const bool isCovered = !hits.empty() && !hits[0].inWorld;
  if (isCovered) return false;
  robot.Press(pixel, seconds, what);
  return true;
}

/// Sometimes taps a pet, if possible one that has coins for the player.
bool TapSomePet(Robot& robot, const Metagame::IslandService& island) {
  constexpr float chanceWithCoin = 0.7f, chanceWithoutCoin = 0.1f;
  if (island.Pets().empty()) return false;
  const auto petWithCoin =
      std::ranges::find_if(island.Pets(), [](const auto& pet) { return pet->Dooberable(); });
  const Metagame::Pet& pet =
      petWithCoin != island.Pets().end() ? **petWithCoin : *PickRandom(robot.Random(), island.Pets());
  const bool hasCoins = pet.Dooberable();
  if (!robot.Chance(hasCoins ? chanceWithCoin : chanceWithoutCoin)) return false;
  const Engine::Vec3 middleOfPet = pet.Object().FindInSubtree<Engine::Volume>()->Middle();
  return PressOnIsland(robot, middleOfPet, islandTapSeconds, "taps a pet");
}

/// Holds a finger on an upgrade that can be recoloured, which opens the colour picker. Sometimes lifts the
/// finger too early for that.
bool LongPressSomeUpgrade(Robot& robot, const Metagame::IslandService& island) {
  std::vector<ColorTintApplierView*> recolourable;
  island.Object().FindAllInSubtree(recolourable);
  return !recolourable.empty() &&
         PressOnIsland(robot, PickRandom(robot.Random(), recolourable)->Get<Engine::Volume>()->Middle(),
                       double(robot.Random().Float(0.4f, 1.2f)), "holds a finger on an upgrade");
}

// On the island, the robot sometimes opens the chest, taps or feeds the pets, or recolours an upgrade.
// Rules of the same rank are tried in alphabetical order. This one must come before "MetagameUI", which
// always finds something to tap.
const Rule islandLifeRule(Rule::Rank::Errand, "Island life", [](Robot& robot) {
  constexpr float chanceOfReadyChest = 0.6f, chanceOfLockedChest = 0.03f;
  constexpr float chanceOfFeeding = 0.4f, chanceOfRecolouring = 0.1f;
  const auto* screen = dynamic_cast<Metagame::UI::MetagameUI*>(Sight::TopScreen());
  if (!screen || !screen->Object().Active() || screen->IsCinematicModeActive()) return false;
  const Metagame::IslandService* island = ServiceLocator::GetMetagameService()->IslandService();
  if (!island) return false;
  const bool chestIsReady = IslandUpgradeService::Instance().IsTreasureChestAvailable();
  const float chanceOfChest = chestIsReady ? chanceOfReadyChest : chanceOfLockedChest;
  if (robot.Chance(chanceOfChest) && robot.Tap("Visuals/Chest")) return true;
  if (TapSomePet(robot, *island)) return true;
  if (robot.Chance(chanceOfFeeding) && robot.Tap("MetagameUI/Feed")) return true;
  return robot.Chance(chanceOfRecolouring) && LongPressSomeUpgrade(robot, *island);
});

/// Returns the place of the pet that is being fed now. Returns null if there is none.
const Metagame::PetSpawnPoint* PlaceOfFedPet() {
  const Metagame::MetagameService* metagame = ServiceLocator::GetMetagameService();
  const bool isOnIsland = metagame && metagame->IslandLoaded();
  return isOnIsland ? metagame->IslandService()->PetFeedingSpawnPoint() : nullptr;
}

/// A pet that is fed has a gift for the player, who must tap it.
const Rule giftRule(Rule::Rank::Popup, "gift of a fed pet", [](Robot& robot) {
  const auto* placeOfGift = PlaceOfFedPet();
  if (!placeOfGift || ServiceLocator::GetUIService()->PopupCount() > 0) return false;
  robot.RequestMishap();  // a lost connection or a kill now could reveal a fault
  return PressOnIsland(robot, placeOfGift->GetTransform().Position(), islandTapSeconds, "taps the gift");
});

/// In the dialog that recolours an upgrade, the robot picks a colour, applies it, or cancels. It applies
/// twice as often as it cancels.
const ScreenRule<ColorPickerDialogView> colorPickerRule([](Robot& robot, auto&) {
  constexpr const char* controls[] = {"Color1", "Color2", "Color3", "Apply", "Apply", "Cancel"};
  constexpr float chanceOfBackKey = 0.1f;
  if (robot.Chance(chanceOfBackKey))
    robot.PressBackKey();
  else
    robot.Tap(std::string("ColorPickerDialogView/") + PickRandom(robot.Random(), controls));
});

struct PetCoins {
  int listeningSinceStart = 0;  // the value of Robot::StartNumber() when listening began
  int inThisFrame = 0;
  void Count(Reward reward) {
    if (reward.itemType == ItemType::Coins) inThisFrame += reward.amount;
  }
};

/// Adds the coins that pets gave since the last frame to the Earnings.
void RecordPetCoins(Robot& robot, PetCoins& pets) {
  const int coins = pets.inThisFrame;
  if (coins == 0) return;
  pets.inThisFrame = 0;
  robot.Note("gets " + std::to_string(coins) + " coins from a pet");
  const bool isSaved = !Engine::Simulation::Killed();  // a killed game may have lost these coins
  robot.AccountMemory<Earnings>().Add({.coins = coins}, /*isCertain=*/isSaved);
}

/// Makes the game report coins from pets. A restart of the game removes the listener, so this adds it again.
void ListenToPetsAfterStart(Robot& robot, PetCoins& pets) {
  if (!Sight::GameIsLoaded() || pets.listeningSinceStart == robot.StartNumber()) return;
  pets.listeningSinceStart = robot.StartNumber();
  Backend::DooberingService::Instance().OnGranted.RegisterListener(Engine::Listen<&PetCoins::Count>(&pets));
}

const Check petCoinsCheck("coins from pets", [](Robot& robot) {
  auto& pets = robot.DeviceMemory<PetCoins>();
  RecordPetCoins(robot, pets);
  ListenToPetsAfterStart(robot, pets);
});

struct ChestsCounted {
  std::set<int> islands;
};

// Adds the contents of a chest to the Earnings as soon as the chest is in the inventory.
const Check chestsCheck("chests", [](Robot& robot) {
  if (!Sight::GameIsLoaded()) return;
  for (const auto& island : ServiceLocator::GetBackendService()->GetIslandData()) {
    if (!IslandUpgradeService::Instance().WasTreasureChestGranted(island.Get())) continue;
    const bool isNew = robot.AccountMemory<ChestsCounted>().islands.insert(island->Index()).second;
    if (!isNew) continue;
    robot.Note("has opened the chest of " + island->SceneName());
    robot.NoteProgress();
    robot.AccountMemory<Earnings>().Add(Earnings::ContentsOf(island->IslandUpgrade().TreasureChestBundleId));
  }
});

}  // namespace

}  // namespace QIV::Debug
