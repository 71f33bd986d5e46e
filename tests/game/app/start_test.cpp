// From the icon to the start screen, with the packed content.
#include <gtest/gtest.h>

#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/audio/audio.h"
#include "engine/input/input_script.h"
#include "engine/render/screen.h"
#include "engine/scene/frame.h"
#include "engine/scene/scenes.h"
#include "engine/system/device.h"
#include "engine/system/files.h"
#include "engine/system/settings.h"
#include "engine/text/terms.h"
#include "engine/ui/image.h"
#include "engine/ui/ui_events.h"
#include "game/app/app.h"
#include "game/app/start_screen_ui.h"
#include "game/core/audio/audio_service.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/core/time/time_provider_service.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/metagame/level_flow/post_game_ui.h"
#include "game/player/user_service/user_service.h"
#include "game/ui/loading_screen.h"
#include "game/ui/loading_screen_progress.h"
#include "game/ui/ui_service.h"
#include "game/whole_game.h"

namespace QIV {
namespace {

// Stands for a part of loading that fails at once and succeeds when it is restarted, so the test
// reaches the error state without breaking any real loading.
struct FailsUntilRetried : Vexo::LoadingScreenProgressPart {
  static void Describe(Engine::Description<FailsUntilRetried>& d) { d.Base<LoadingScreenProgressPart>(); }
  void StartProgression() override { SetProgressState(ProgressStates::Error); }
  void ProgressionRestarted() override { SetProgress(1), SetProgressState(ProgressStates::Done); }
};
ENGINE_REGISTER(FailsUntilRetried);

TEST(Start, LoadingContinuesAfterATapOnRetry) {
  Engine::TestWorld world;
  Engine::OpenContent();
  Engine::Template<Vexo::LoadingScreenProgress>::Load("start/Loading").Instantiate();
  bool done = false;
  auto* failsOnce = world.Place("Part +FailsUntilRetried").Get<FailsUntilRetried>();
  // The only part has the whole share of the progress, so the screen can finish as soon as this
  // part is done. The callback writes to a local variable, which must live until then.
  Vexo::LoadingScreenProgress::Show([&] { done = true; }, {{/*share=*/1, failsOnce}});
  world.Play(0.2);
  // The tap makes sense only in this state: Retry restarts the failed part, which then reports
  // that it is done.
  EXPECT_EQ(Vexo::LoadingScreenProgress::State(), Vexo::LoadingScreenProgress::States::ErrorHandling);
  Engine::InputScript::Start("script", "1 tap Retry");
  world.Play(1);
  EXPECT_TRUE(done);
  EXPECT_FALSE(Vexo::LoadingScreenProgress::IsActive());
}

TEST(Start, TheLoadingScreenBlocksTapsAcrossTheWholeWidthOfAWideWindow) {
  Engine::TestWorld world;
  Engine::OpenContent();
  Engine::Screen::SetSize(5120, 1440);
  world.Place("Clocks +TimeManager");
  Engine::Template<Vexo::LoadingScreen>::Load("start/Curtain").Instantiate();
  Vexo::LoadingScreen::Show({}, /*waitAfterCallbackExecution=*/-1);  // stays closed until Hide
  world.Play(1);
  // The taps are tried only once the screen has closed, so a gap can't be blamed on its animation.
  ASSERT_EQ(Vexo::LoadingScreen::State(), Vexo::LoadingScreen::States::Waiting);
  // The points lie 20 from the left edge, in the middle (5120 / 2 = 2560), and 20 from the right
  // edge. A screen laid out for a narrower window would miss the outer two.
  for (const float x : {20, 2560, 5100}) {
    std::vector<Engine::UIHit> hits;
    Engine::UIEvents::HitsAt({x, 60}, hits);
    EXPECT_FALSE(hits.empty()) << "the loading screen must block taps at x = " << x;
  }
}

/// While a purchase runs, a shade blocks taps. It is invisible at first, as most purchases take only a frame
/// or two.
TEST(Start, ThePurchaseSpinnerDarkensTheScreenOnlyAfterAWhile) {
  Engine::TestWorld world;
  Engine::OpenContent();
  world.Place("Clocks +TimeManager");
  Engine::Template<Vexo::LoadingScreen>::Load("start/Curtain").Instantiate();
  // Looks the shade up on each call, because it disappears after each purchase and a kept pointer
  // would be stale. Call this only while the shade exists.
  const auto shadeOpacity = [] {
    return Engine::World::Current().FindByName("Shade")->Get<Engine::Image>()->GetColour().a;
  };
  const auto blocksTaps = [] {
    std::vector<Engine::UIHit> hits;
    Engine::UIEvents::HitsAt({Engine::Screen::Width() / 2.f, Engine::Screen::Height() / 2.f}, hits);
    return !hits.empty();
  };
  // The second round shows that the shade starts out invisible again, and doesn't keep its
  // darkness from the first purchase.
  for (int purchase = 0; purchase < 2; ++purchase) {
    Vexo::LoadingScreen::ShowSpinner();
    world.Play(0.1);
    // At 0.1 seconds the shade is invisible but already blocks taps; at 0.1 + 0.5 = 0.6 seconds it
    // must be more than half opaque.
    EXPECT_EQ(shadeOpacity(), 0);
    EXPECT_TRUE(blocksTaps());
    world.Play(0.5);
    EXPECT_GT(shadeOpacity(), 0.5f);
    Vexo::LoadingScreen::HideSpinner();
    world.Step();
    EXPECT_GT(shadeOpacity(), 0.5f)
        << "the shade must stay for a popup that follows and hasn't darkened the screen yet";
    // Darkness and blocking end at different times: one frame after HideSpinner taps go through
    // again, though the shade is still visible. After another 0.4 seconds the object itself must
    // be gone.
    EXPECT_FALSE(blocksTaps());
    world.Play(0.4);
    EXPECT_EQ(Engine::World::Current().FindByName("Shade"), nullptr);
  }
}

TEST(Start, MissingGameFilesShowAnErrorAndLoadingCanBeRetried) {
  WholeGame game;
  game.Launch();
  Engine::Log::Quiet(true);
  const std::string package = Engine::Files::Package();
  // Set before the terms are accepted, because the files are needed only after that. The real path
  // is kept to make the retry succeed.
  Engine::Files::SetPackage("nowhere");
  ASSERT_TRUE(game.Tap("Accept"));
  ASSERT_TRUE(game.Until([&] { return game.CanTap("Retry"); }));
  // "Trouble" is the loading screen's error message.
  EXPECT_EQ(Engine::World::Current().FindByName("Trouble")->FindInSubtree<Engine::Text>()->Value(),
            Engine::Terms::Get("Error/GameFilesMissing"));
  // The failure must be reported once, not again in each frame that the message is visible.
  EXPECT_EQ(game.Errors().size(), 1u);
  // The files must be back before the tap on Retry, or loading would fail a second time.
  Engine::Files::SetPackage(package);
  game.Play(0.5);
  ASSERT_TRUE(game.Tap("Retry"));
  EXPECT_TRUE(game.Load());
}

TEST(Start, AKillLosesOnlySettingsThatWereNotYetSaved) {
  WholeGame game;
  ASSERT_TRUE(game.Start());
  const std::string id = Engine::Device::Id();
  game.Play(100, 0.1);
  // Read before the kill, as the later check measures how much of the game's time passes from
  // here.
  const auto killedAt = ServerNow();
  // No frame runs between this line and the kill, so the game gets no chance to save the value.
  Engine::Settings::SetInt("not yet saved", 1);
  game.Kill();

  game.Wait(WholeGame::day);
  game.Launch();
  game.Play(0.5);
  EXPECT_FALSE(game.CanTap("Terms/Accept")) << "the terms must not be shown again";
  ASSERT_TRUE(game.Load());
  EXPECT_FALSE(Engine::Settings::Has("not yet saved"));
  // The id comes from the first run, so finding it again shows that earlier settings did survive.
  EXPECT_EQ(Engine::Device::Id(), id);
  const double secondsSinceLaunch = Engine::Frame::Time();
  // Frame time starts anew with the launch. If it is 12 seconds here, the game's time must have
  // moved on by a day and 12 seconds, give or take 0.01.
  EXPECT_NEAR(std::chrono::duration<double>(ServerNow() - killedAt).count(),
              WholeGame::day + secondsSinceLaunch, 0.01)
      << "the game's time must go on as if it hadn't been killed";
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(Start, TurnsMusicAndSoundsOffIfThePlayerHadTurnedThemOff) {
  using Audio = Vexo::Audio::AudioService;
  WholeGame game;
  ASSERT_TRUE(game.Start());
  // In both cases one setting is on and the other off, so mixing up music and sounds would fail.
  for (const auto& [music, sounds] : {std::pair(false, true), std::pair(true, false)}) {
    // Fetched anew in each round, because the game is started again at the end of the previous
    // one.
    auto& user = Backend::UserService::Instance();
    user.PlayMusic = music;
    user.PlaySFX = sounds;
    user.SaveUserData();
    // This start has to read the settings that were just saved, which is what the test is about.
    ASSERT_TRUE(game.Start());
    EXPECT_EQ(Engine::Audio::Muted(Audio::MusicBus), !music);
    // The one setting for sounds governs two buses, that of the user interface and that of the
    // action.
    EXPECT_EQ(Engine::Audio::Muted(Audio::UIBus), !sounds);
    EXPECT_EQ(Engine::Audio::Muted(Audio::ActionBus), !sounds);
  }
}

TEST(Start, LeadsFromTheTermsToTheFirstLevelsAndTheIsland) {
  WholeGame game;
  game.Launch();
  game.Play(1);
  // The game's App object shows whether the game itself has started.
  EXPECT_FALSE(Engine::World::Current().Find<App>())
      << "the game must not start before the terms are accepted";
  ASSERT_TRUE(game.Load());
  EXPECT_FALSE(game.CanTap("Play")) << "a new player must not have to press Play";
  EXPECT_FALSE(Engine::World::Current().FindByName("Isle"))
      << "the start screen's island must be gone, or it shows through";
  // Exactly one: none would mean that the level data is missing, and two that it was loaded twice.
  EXPECT_EQ(std::ranges::count_if(Engine::Assets::Bundles(),
                                  [](const auto& bundle) { return bundle->Name() == "commons_leveldata"; }),
            1);

  // The first level starts by itself, or after a press of Play on the island.
  const auto until = [&game](const auto& holds) { return game.Until(holds); };
  // This pointer serves until the game is started again near the end of the test, and isn't used
  // after that.
  auto* level = Engine::World::Current().Find<Gameplay::GameplayService>(true);
  ASSERT_TRUE(level);
  // A shot is possible only if the loading screen is gone, input isn't paused, and the launcher
  // accepts it.
  const auto playable = [level] {
    return !Vexo::LoadingScreen::IsActive() && !ServiceLocator::GetInputService()->IsPaused() &&
           level->LauncherOfLevel().AllowInput();
  };
  const auto playFromIsland = [&] {
    return until([&] {
      if (game.CanTap("MetagameUI/Play")) game.Tap("MetagameUI/Play");
      // The level is checked first, so the launcher is asked only when there is a level.
      return level->Level() && playable();
    });
  };
  ASSERT_TRUE(playFromIsland()) << "the first level must start and wait for a shot";
  const int first = level->Level()->LevelId();

  // After a win, the player sees the result, the island, and the next level.
  const auto screen = [] { return ServiceLocator::GetUIService()->GetTopUIContainer(); };
  // Tells the listeners of a win without any shot, so all that follows a level runs as it does in
  // play.
  level->OnLevelEnded().CallListeners(/*won=*/true);
  // The cast gives null while a different container is on top, and so the wait below goes on until
  // the result appears.
  const auto result = [&] { return dynamic_cast<Gameplay::UI::PostGameUI*>(screen()); };
  // Being on top isn't enough: Continue is pressed only when the result has finished opening.
  ASSERT_TRUE(until([&] { return result() && result()->CurrentState() == Vexo::UIContainer::State::Open; }));
  result()->OnContinueButtonClicked();
  const auto onIsland = [] { return ServiceLocator::GetGameService()->IsMetagameActive(); };
  ASSERT_TRUE(until(onIsland));
  ASSERT_TRUE(playFromIsland());

  // After a loss, the same level starts again. The back key leads to the island.
  level->OnLevelEnded().CallListeners(/*won=*/false);
  // The state is checked as well, because the lost level may still look playable right after its
  // end.
  ASSERT_TRUE(
      until([&] { return level->State() == Gameplay::GameplayService::States::Playing && playable(); }));
  // If the first level was 1, this is 2: the win moved the player on by one level, and the loss by
  // none. Leaving for the island and coming back mustn't change it either.
  EXPECT_EQ(level->Level()->LevelId(), first + 1);
  screen()->BackButtonPressed();
  ASSERT_TRUE(until(onIsland));
  EXPECT_FALSE(level->Level());
  ASSERT_TRUE(playFromIsland());
  EXPECT_EQ(level->Level()->LevelId(), first + 1);

  // The next start of the game, for a player who has passed the first levels.
  Backend::UserService::Instance().CurrentLevel = 5;
  ASSERT_TRUE(game.Start());
  game.Play(2);
  EXPECT_TRUE(game.CanTap("StartScreen/Play"))
      << "after the first levels, the game must wait for a press of Play";
  // The reverse of the check after the first start: here the island belongs on the start screen.
  EXPECT_TRUE(Engine::World::Current().FindByName("Isle"));
  // Covers the whole way, so an error in any of the steps above fails the test even if play went
  // on.
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

}  // namespace
}  // namespace QIV
