// Measures the whole game on its islands: whether travelling and playing levels leaks memory, and how long
// players wait.
#include "bench/bench.h"
#include "engine/app/content.h"
#include "engine/app/step_frame.h"
#include "engine/app/tap_targets.h"
#include "engine/app/test_world.h"
#include "engine/render/graphics.h"
#include "game/core/service_locator.h"
#include "game/events/live_events.h"
#include "game/gameplay/contracts/game_mode.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/player/economy/doobering_service.h"
#include "game/player/economy/lives_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/game_ftue_service.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"

namespace IslandLifeFigures {

namespace {

using QIV::IslandUpgradeService;
using QIV::ServiceLocator;
using QIV::Backend::UserService;
using Vexo::LoadingScreen;

constexpr double secondsPerFrame = 1 / 60.;
constexpr int firstLevel = 10, petsOnAnIsland = 16;

/// A player who has unlocked and built all islands, with pets on each.
class Player {
 public:
  explicit Player(bool draws) {
    if (draws) graphics.emplace(540, 960, Engine::Graphics::Quality::AsInWindow);
    Engine::OpenContent();
    QIV::FTUE::FTUEService::SwitchOff();
    QIV::LiveEvents::Instance().SwitchChallengesOff();
    Engine::LoadScene("PreBoot");
    PlayUntil([] {
      if (const auto accept = Engine::TapTargets::Find("Terms/Accept"))
        Engine::TapTargets::Tap(accept->pixel);
      return ServiceLocator::GetMetagameService() && Metagame().IslandLoaded() && !LoadingScreen::IsActive();
    });
    UserService::Instance().CurrentLevel = firstLevel;
    IslandUpgradeService& upgrades = IslandUpgradeService::Instance();
    for (int index = 0; index < IslandCount(); ++index) {
      if (index > 0) upgrades.UnlockIsland(index);
      for (const auto& major : upgrades.GetIslandUpgradeData(index)->Major)
        upgrades.GetIslandUpgradeUserData(index)->Major.push_back(major.Id);
      for (const auto& minor : upgrades.GetIslandUpgradeData(index)->Minor)
        upgrades.GetIslandUpgradeUserData(index)->Minor.push_back(minor.Id);
    }
    Metagame().OnIslandInitialized().RegisterListener(Engine::Listen<&AddPets>());
  }

  static QIV::Metagame::MetagameService& Metagame() { return *ServiceLocator::GetMetagameService(); }
  static int IslandCount() {
    return static_cast<int>(IslandUpgradeService::Instance().Model().Islands().size());
  }

  /// Travel and PlayLevelAndReturn return the seconds for which the loading screen hid the game.
  double Travel(int index) {
    Metagame().TravelTo(index);
    return WaitForLoadingScreen();
  }
  double PlayLevelAndReturn(int level) {
    UserService::Instance().CurrentLevel = level;
    QIV::LivesService::Instance().AddLives(1);
    ServiceLocator::GetGameService()->StartGameplay({}, {}, QIV::Gameplay::GameplayMode::Standard);
    WaitForLoadingScreen();
    Play(0.5);
    ServiceLocator::GetGameService()->StartMetagame(/*levelWon=*/false);
    const double seconds = WaitForLoadingScreen();
    AddPets(*Metagame().IslandService());
    return seconds;
  }
  /// Plays until the island has greeted the player and no popup is left.
  void WaitUntilQuiet() {
    for (int i = 0; i < 4; ++i) {
      Play(2);
      ServiceLocator::GetUIService()->CloseAllPopups();
    }
    Play(1);
  }
  static void Play(double seconds) {
    for (double past = 0; past < seconds; past += secondsPerFrame)
      Engine::StepFrame(secondsPerFrame, /*draw=*/false);
  }

 private:
  // Places pets that aren't in the inventory. Each update of the inventory removes them again.
  static void AddPets(QIV::Metagame::IIslandService& island) {
    auto& pets = island.IslandData()->AssociatedPetIDs();
    pets.clear();
    for (int i = 1; i <= petsOnAnIsland; ++i)
      pets.push_back(static_cast<QIV::Metagame::IslandService::PetId>(
          island.IslandData()->Index() * petsOnAnIsland + i));
    Metagame().IslandService()->Activate();
  }
  static void PlayUntil(const std::function<bool()>& condition) {
    for (int frames = 0; !condition(); ++frames) {
      if (frames > 3600) throw std::runtime_error("the game is stuck");
      Engine::StepFrame(secondsPerFrame, /*draw=*/false);
    }
  }
  /// Returns the seconds for which the loading screen hid the game. Each frame counts as at least 1/60 s.
  double WaitForLoadingScreen() {
    PlayUntil([] { return LoadingScreen::State() != LoadingScreen::States::Show; });
    double seconds = 0;
    while (LoadingScreen::State() != LoadingScreen::States::Hide && seconds < 60) {
      const auto start = std::chrono::steady_clock::now();
      world.Step();
      if (graphics) Engine::Graphics::Wait();
      seconds += std::max(secondsPerFrame,
                          std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    PlayUntil([] { return !LoadingScreen::IsActive(); });
    return seconds;
  }

  Engine::TestWorld world;
  std::optional<Engine::OffscreenGraphics> graphics;
};

/// What the game holds in memory at one time. A leak makes these numbers grow.
struct Snapshot {
  double islands = 0, objectsAndBehaviours = 0, listeners = 0, megabytes = 0;
};

/// Counts the listeners of event lists that outlive an island or a level.
double CountListeners() {
  double listeners = 0;
  QIV::IGameService& game = *ServiceLocator::GetGameService();
  auto& upgrades = IslandUpgradeService::Instance();
  for (const EventListCore* list : std::initializer_list<const EventListCore*>{
           &game.OnMetagameStarted(), &game.OnGameplayStarted(), &game.Input()->OnInputBegan(),
           &game.Input()->OnTapAndHold(), &game.Input()->OnTapInputReleased(),
           &game.Input()->OnUnpausableTapInputReleased(), &ServiceLocator::GetCameraService()->OnStateChanged,
           &Player::Metagame().OnIslandLoad(), &Player::Metagame().OnIslandInitialized(),
           &Player::Metagame().OnMetagameReadyForInteraction(), &upgrades.OnMajorUpgradeUnlocked,
           &upgrades.OnMinorUpgradeUnlocked, &upgrades.OnIslandUnlocked,
           &UserService::Instance().OnPetsUpdated, &UserService::Instance().OnProgressLoaded,
           &UserService::Instance().OnJustReachedLevel,
           &QIV::Backend::DooberingService::Instance().OnFeedingDue})
    listeners += list->ListenerCount();
  return listeners;
}

/// Counts what exists now.
Snapshot TakeSnapshot() {
  Snapshot snapshot{.megabytes = double(Engine::Memory::HeapInUse()) / 1e6};
  Engine::World::Current().Visit(/*inactiveToo=*/true, [&snapshot](const Engine::SceneObject& object) {
    snapshot.objectsAndBehaviours += double(1 + object.Behaviours().size());
    snapshot.islands += object.Get<QIV::Metagame::IslandService>() != nullptr;
    return true;  // go on with the next object
  });
  snapshot.listeners = CountListeners();
  return snapshot;
}

/// Measures what stays in memory after 50 trips between islands and 300 short levels. The first visit to each
/// island and level doesn't count. `islands` isn't the growth, but how many are in memory at the end.
Snapshot MeasureGrowth() {
  constexpr int differentPlaces = 3, trips = 50, levels = 300;
  Player player(/*draws=*/false);
  // Visits the last three islands in turn, and plays three levels in turn.
  const auto visit = [&](int travelCount, int levelCount) {
    for (int i = 0; i < travelCount; ++i) player.Travel(Player::IslandCount() - 1 - i % differentPlaces);
    for (int i = 0; i < levelCount; ++i) player.PlayLevelAndReturn(firstLevel + i % differentPlaces);
    player.WaitUntilQuiet();
    return TakeSnapshot();
  };
  // `before` is taken after the first visit to each place.
  const Snapshot before = visit(differentPlaces, differentPlaces),
                 after = visit(trips - differentPlaces, levels - differentPlaces);
  return {after.islands, after.objectsAndBehaviours - before.objectsAndBehaviours,
          after.listeners - before.listeners, after.megabytes - before.megabytes};
}

/// Measures the growth only once, as this takes long and several figures use it.
const Snapshot& GrowthAfterManyVisits() {
  static const Snapshot growth = MeasureGrowth();
  return growth;
}

/// Returns how many seconds the loading screen is shown during the slowest trip to another island.
double SecondsOfSlowestTrip() {
  Player player(/*draws=*/true);
  double slowest = 0;
  for (int index = Player::IslandCount() - 1; index >= 0; --index)
    slowest = std::max(slowest, player.Travel(index));
  return slowest;
}

/// Returns how many seconds the loading screen is shown during the slowest return from a level to the island.
double SecondsOfSlowestReturn() {
  Player player(/*draws=*/true);
  player.Travel(Player::IslandCount() - 1);
  double slowest = 0;
  for (int i = 0; i < 3; ++i) slowest = std::max(slowest, player.PlayLevelAndReturn(firstLevel + i));
  return slowest;
}

/// Returns the number of heap allocations in ten seconds in which a pet is tapped in every tenth frame.
double AllocationsOfTappedPets() {
  constexpr int pets = 20, petsPerRow = 5;
  Player player(/*draws=*/false);
  player.WaitUntilQuiet();
  QIV::Metagame::IslandService& island = *Player::Metagame().IslandService();
  island.ClearSpawnpoints();
  std::vector<Engine::Vec3> places;
  for (int i = 0; i < pets; ++i) {
    auto& point = Engine::Template<QIV::Metagame::PetSpawnPoint>::Load("islands/SpawnPoint").Instantiate();
    places.emplace_back(float(i % petsPerRow - 2) * 3, float(i / petsPerRow) * 3, -9);
    point.GetTransform().SetPosition(places.back());
    Player::Metagame().MetagameElementsPool().SpawnPet(
        point, static_cast<QIV::Metagame::IslandService::PetId>(i + 1), /*randomizeWelcomeAnimation=*/true);
  }
  const Engine::Vec3 toMiddleOfPet(0, 0.8f, 0);
  const auto tapAll = [&] {
    for (int round = 0; round < 3; ++round)
      for (const Engine::Vec3 place : places) {
        Engine::TapTargets::Tap(Engine::Vec2(Engine::Camera::Main()->WorldToScreen(place + toMiddleOfPet)));
        Player::Play(10 * secondsPerFrame);
      }
  };
  tapAll(), tapAll();  // the first taps may allocate memory that is reused later
  return Bench::AllocationsPerCall(/*calls=*/1, tapAll);
}

const Bench::Figure figures[] = {
    {"50 trips and 300 levels: islands in memory", "", Bench::AtMost(1),
     [] { return GrowthAfterManyVisits().islands; }},
    {"50 trips and 300 levels: growth in objects", "", Bench::AtMost(0),
     [] { return GrowthAfterManyVisits().objectsAndBehaviours; }},
    {"50 trips and 300 levels: growth in listeners", "", Bench::AtMost(0),
     [] { return GrowthAfterManyVisits().listeners; }},
    {"50 trips and 300 levels: growth of the heap", "MB", Bench::AtMost(1),
     [] { return GrowthAfterManyVisits().megabytes; }},
    {"loading screen: from island to island", "s", Bench::AtMost(1), SecondsOfSlowestTrip},
    {"loading screen: from a level to the island", "s", Bench::AtMost(1), SecondsOfSlowestReturn},
    {"20 tapped pets on an island: allocations", "", Bench::AtMost(0), AllocationsOfTappedPets},
};

}  // namespace

}  // namespace IslandLifeFigures
