// The HUD and the banner in a level as it is played.
#include "../played_level.h"
#include "engine/input/input_script.h"
#include "game/core/ids/item_type.h"
#include "game/core/input/touch_input_handler.h"
#include "game/gameplay/ui/level_objective_ui.h"
#include "game/gameplay/ui/settings_icon_view.h"

namespace QIV::Gameplay::UI {
namespace {

constexpr const char* columnsOfTwo = R"(
  1 1 2 2 3 3 4 4 1 1 2
   1 . . . . . . . . 2
  1 . . . . . . . . . 2)";

TEST(LowBubbleWarning, ShowsItsTextWhenAShotLeavesTen) {
  PlayedLevel level("shots 12", columnsOfTwo);
  const Engine::SceneObject& text = *level.Service().Object().Find("FewBubbles/Word");
  level.ShootAt(1, 0);
  EXPECT_FALSE(text.ActiveSelf());
  level.ShootAt(2, 0);
  EXPECT_TRUE(text.ActiveSelf());
  level.Start("shots 12", columnsOfTwo);
  EXPECT_FALSE(text.ActiveSelf());
}

TEST(SettingsIconView, StepsAsideWhileAPowerUpIsArmed) {
  PlayedLevel level("", columnsOfTwo);
  GameplayService& service = level.Service();
  const Engine::SceneObject& icon = Engine::World::Current().Find<SettingsIconView>(true)->Object();
  for (auto* gone : {&service.OnPowerUpPutBack(), &service.OnPowerUpGotRemoved()}) {
    service.OnPowerUpIsRequired().CallListeners({ItemType::PowerUpFireball});
    EXPECT_FALSE(icon.ActiveSelf());
    gone->CallListeners(ItemType::PowerUpFireball);
    EXPECT_TRUE(icon.ActiveSelf());
  }
}

TEST(LevelObjectiveUI, GoesWithATapAfterAWin) {
  Engine::TestWorld world;
  Engine::OpenContent();
  GameplayService& service =
      OpenGameFor(*world.Place("InputHandler +TouchInputHandler").Get<Input::TouchInputHandler>());
  service.StartLevel({Engine::Load<LevelData>("Levels/1")});
  world.Play(6);
  service.OnLevelEnded().CallListeners(true);
  const auto& banner = ServiceLocator::GetUIService()->GetCachedUIContainer<LevelObjectiveUI>();
  for (int i = 0; i < 600 && !banner.Active(); ++i) world.Step();
  ASSERT_TRUE(banner.Active());
  Engine::InputScript::Start("hand", "20 tap 540,1200");
  world.Play(1);
  EXPECT_FALSE(banner.Active());
}

}  // namespace
}  // namespace QIV::Gameplay::UI
