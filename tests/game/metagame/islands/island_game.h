// The whole game on its island, for a player who is past the first levels.
#pragma once
#include "engine/input/input.h"
#include "game/account_game.h"
#include "game/backend/actions/item_actions.h"
#include "game/core/camera/smooth_orbit_camera.h"
#include "game/metagame/islands/island_service.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/ui/ui_service.h"

class IslandGame : public AccountGame {
 public:
  using State = QIV::CameraService::State;
  using PetId = QIV::Backend::Data::PetData::PetId;

  static QIV::Metagame::MetagameService& Metagame() { return *QIV::ServiceLocator::GetMetagameService(); }
  static QIV::Metagame::IslandService& Island() { return *Metagame().IslandService(); }
  static QIV::CameraService& Cameras() { return *QIV::ServiceLocator::GetCameraService(); }
  static Vexo::UIService& Screens() { return *QIV::ServiceLocator::GetUIService(); }
  static QIV::IslandUpgradeService& Upgrades() { return QIV::IslandUpgradeService::Instance(); }

  /// Starts, and plays until the intro zoom is over.
  testing::AssertionResult Arrive() {
    if (auto started = Start(); !started) return started;
    User().CurrentLevel = std::max(User().CurrentLevel, 10);
    User().softNotificationOptIn = QIV::SoftNotificationOptIn::softOptIn;
    return AwaitIsland();
  }
  /// Plays until the island is open, and closes the popups that greet the player.
  testing::AssertionResult AwaitIsland() {
    auto there = Until([this] {
      if (CanTap("StartScreen/Play")) Tap("StartScreen/Play");
      return QIV::ServiceLocator::GetMetagameService() && Metagame().Activated() &&
             Metagame().IslandLoaded() && !Vexo::LoadingScreen::IsActive() &&
             Metagame().StartMetagameCameraZoomState() == QIV::Metagame::CameraZoom::Finished;
    });
    if (there) Screens().CloseAllPopups();
    return there;
  }
  testing::AssertionResult AwaitCamera(State state) {
    return Until([state] { return Cameras().AnimationState() == state; }, 15);
  }
  /// Plays until the camera is back and the island screen takes taps.
  testing::AssertionResult IslandTakesTapsAgain() {
    return Until(
        [] {
          return Cameras().AnimationState() == State::Idle && !Screens().IsInLetterboxMode() &&
                 Screens().PopupCount() == 0 && Engine::UIEvents::Enabled() &&
                 Cameras().OrbitCamera()->Usable();
        },
        15);
  }

  /// Buys the first pet in the shop that the player lacks, through the backend and with coins from the test.
  PetId BuyPet() {
    for (const auto& table : *QIV::InventoryService::Instance().PetDropTables())
      for (const PetId pet : table.Pets) {
        const auto* item =
            QIV::CatalogService::Instance().GetItem("Pet" + std::to_string(static_cast<int>(pet)));
        if (User().InventoryContainsPet(pet) || !item) continue;
        User().AddCoins(static_cast<int>(User().GetItemPriceAndCurrency(*item).price));
        EXPECT_TRUE(EmptyQueue());
        User().PurchasePet(*item, {}, [](const std::string& error) { ADD_FAILURE() << error; });
        EXPECT_TRUE(Until([pet] { return User().InventoryContainsPet(pet); }, 5));
        return pet;
      }
    return PetId::None;
  }
  /// Marks upgrades as if they had been bought on an earlier day.
  static void MarkBuilt(int majors, int minors) {
    auto& built = *Upgrades().GetIslandUpgradeUserData(User().CurrentIsland);
    const auto& all = *Upgrades().GetIslandUpgradeData();
    const auto take = [](auto& to, const auto& from, int count) {
      to.clear();
      for (const auto& entry : from)
        if (count-- > 0) to.push_back(entry.Id);
    };
    take(built.Major, all.Major, majors);
    take(built.Minor, all.Minor, minors);
  }
  static constexpr int all = 99;  // for MarkBuilt: more upgrades than any island has
  static void MarkAllBuilt() { MarkBuilt(all, all); }
  testing::AssertionResult ReloadAndAwaitIsland() {
    Metagame().ReloadIsland();
    return AwaitIsland();
  }
  static void BuyUpgrade(const std::string& id, bool isMajor) {
    User().AddCoins(Upgrades().GetIslandUpgradeCost(id));
    Upgrades().UnlockUpgrade(id, isMajor);
  }

  static Engine::Vec2 PixelOf(Engine::Vec3 point) {
    return Engine::Vec2(Cameras().MetagameCamera()->WorldToScreen(point));
  }
  void Press(Engine::Vec2 pixel, double seconds = 0) {
    Engine::Input::Take({Engine::InputEvent::Kind::TouchDown, 0, pixel});
    Step();
    Play(seconds);
    Engine::Input::Take({Engine::InputEvent::Kind::TouchUp, 0, pixel});
    Step(), Step();
  }
};
