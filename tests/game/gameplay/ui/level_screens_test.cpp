/*
 * Opens the objective banner and the settings over a running level and checks what they do to the
 * game beneath them. The fixture starts the level and looks up the game service; each test then
 * makes its screen from a template, shows it, and lets time pass through the level's world.
 * Whether the input is paused is the state that the screens share with the level, so the tests
 * read it after each opening and closing.
 */
#include "../played_level.h"
#include "engine/scene/template.h"
#include "engine/text/terms.h"
#include "game/gameplay/ui/level_objective_ui.h"
#include "game/metagame/dialogs/settings_ui.h"
#include "game/player/user_service/user_service.h"

namespace QIV::Gameplay::UI {
namespace {

class LevelScreens : public testing::Test {
 protected:
  // The screen is created inactive, so nothing of it runs until the test calls Show().
  template <class T>
  T& Make(const char* path) {
    return Engine::Template<T>::Load(path).Instantiate({.inactive = true});
  }
  PlayedLevel level{"", "1 1 2 2 3 3 4 4 1 1 2\n 1 . . . . . . . . 2\n1 . . . . . . . . . 2"};
  IGameService& game = *ServiceLocator::GetGameService();
};

// The banner closes by itself after 2.5 seconds.
TEST_F(LevelScreens, TheBannerPausesTheInputUntilItClosesByItselfOrIsSkipped) {
  auto& banner = Make<LevelObjectiveUI>("gameplay/LevelObjectiveUI");
  struct Counter : Engine::Tracked {
    void Count() { ++count; }
    int count = 0;
  } closings;
  level.Service().OnObjectiveUIClosed().RegisterListener(Engine::Listen<&Counter::Count>(&closings));
  using enum LevelObjectiveUI::Form;
  for (int round = 1; round <= 2; ++round) {  // in the second round, it comes from the cache
    banner.Show(GameMode::ClearTopRow, game, round == 1 ? LevelStart : LevelEnd);
    // After 2.4 seconds the banner must still be open, and after 2.9 it must be gone. The count of
    // closings goes from 0 to 1 in the first round and from 1 to 2 in the second, so each closing
    // is reported exactly once.
    level.world.Play(2.4);
    EXPECT_TRUE(game.Input()->IsPaused());
    EXPECT_EQ(closings.count, round - 1);
    level.world.Play(0.5);
    EXPECT_FALSE(game.Input()->IsPaused());
    EXPECT_FALSE(banner.Active());
    EXPECT_EQ(closings.count, round);
  }
  banner.Show(GameMode::ClearTopRow, game, LevelStart);
  level.world.Play(0.5);
  // Only one second passes in all, less than the banner's own 2.5, so it is the skip that closes
  // it. A skip must report the closing too.
  banner.Leave();  // skips it
  level.world.Play(0.5);
  EXPECT_FALSE(banner.Active());
  EXPECT_EQ(closings.count, 3);
}

TEST_F(LevelScreens, SettingsTakeEffectAtOnceAndAreShownWhenTheScreenOpensAgain) {
  auto& settings = Make<SettingsUI>("dialogs/Settings");
  Engine::SceneObject& panel = *settings.Object().Child("Panel");
  auto toggle = [&](const char* row) { return panel.Child(row)->FindInSubtree<Engine::Toggle>(); };
  auto& language = *panel.FindInSubtree<Engine::Dropdown>();
  settings.Show(game, /*inLevel=*/true);
  EXPECT_TRUE(game.Input()->IsPaused());
  language.Open();
  settings.BackButtonPressed();
  EXPECT_FALSE(language.IsOpen());
  // Gives the screen time to close, in case the back key had wrongly reached it as well.
  level.world.Play(1);
  ASSERT_TRUE(settings.Active()) << "the back key must close only the language list";
  toggle("Music")->Set(false);
  toggle("Saver")->Set(true);
  language.Set(1);  // German
  EXPECT_EQ(Engine::Terms::Get("Misc/Cancel"), "Abbrechen");
  settings.InstantClose();
  EXPECT_FALSE(game.Input()->IsPaused());

  // Outside a level there is nothing to pause and nothing to leave. The effects were not touched
  // above, so their toggle must still be on.
  settings.Show(game, /*inLevel=*/false);
  EXPECT_FALSE(game.Input()->IsPaused());
  EXPECT_FALSE(panel.Child("Leave")->ActiveSelf());
  EXPECT_EQ(language.Options().size(), 2u);
  EXPECT_EQ(language.Value(), 1) << "German must be selected";
  EXPECT_FALSE(toggle("Music")->Value());
  EXPECT_TRUE(toggle("Effects")->Value());
  EXPECT_TRUE(Backend::UserService::Instance().EnergySaverModeEnabled);
}

}  // namespace
}  // namespace QIV::Gameplay::UI
