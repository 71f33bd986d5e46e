// The launcher in a real level, played with fingers and mouse.
#include "game/gameplay/launcher/launcher.h"

#include <gtest/gtest.h>

#include "engine/app/app.h"
#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "engine/input/input.h"
#include "engine/input/input_script.h"
#include "engine/render/camera.h"
#include "engine/render/screen.h"
#include "game/app/robot_game.h"
#include "game/core/input/touch_input_handler.h"
#include "game/core/service_locator.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/powers/charger.h"
#include "game/gameplay/ui/level_objective_ui.h"

namespace QIV::Gameplay {
namespace {

using Engine::Vec2, Engine::Vec3;

class LauncherByHand : public testing::Test {
 protected:
  struct Watcher : Engine::Tracked {
    std::vector<BubbleInformation> shots;
    int exchanges = 0;
    void Launched(BubbleInformation shot) { shots.push_back(shot); }
    void Exchanged() { ++exchanges; }
  };

  void SetUp() override {
    Engine::OpenContent();
    auto& input = *world.Place("InputHandler +TouchInputHandler").Get<Input::TouchInputHandler>();
    level = &OpenGameFor(input);
    launcher = &level->LauncherOfLevel();
    launcher->OnLaunchedWithInfo().RegisterListener(Engine::Listen<&Watcher::Launched>(&watcher));
    level->StartLevel({Engine::Load<LevelData>("Levels/3")});
    WaitForShot();
  }
  void WaitForShot() {
    for (int i = 0; i < 1200 && !Ready(); ++i) world.Step();
    ASSERT_TRUE(Ready());
  }
  bool Ready() const { return !ServiceLocator::GetInputService()->IsPaused() && launcher->AllowInput(); }
  void Play(std::string script) {
    Engine::InputScript::Start("hand", std::move(script));
    while (Engine::InputScript::Running()) world.Step();
    world.Step();
  }
  ILaunchableBubble* Second() const { return launcher->BubbleHolder().Slots()[1].Bubble(); }

  Engine::TestWorld world;
  GameplayService* level = nullptr;
  Launcher* launcher = nullptr;
  Watcher watcher;
};

TEST_F(LauncherByHand, AThumbAtTheEdgeDoesNotDisturbTheAim) {
  const ILaunchableBubble* first = launcher->ActiveBubble();
  Play("1 down 700,1200\n20 down 200,1300 finger=1\n26 up 200,1300 finger=1\n40 up 700,1200");
  ASSERT_EQ(watcher.shots.size(), 1u);
  EXPECT_EQ(watcher.shots[0].BubbleTransform.Get(), &first->BubbleObject());
  level->Clear();
  Play("1 down 700,1200\n2 down 200,1300 finger=1");
  EXPECT_EQ(Engine::Input::Touches().size(), 2u)
      << "outside a level, both fingers must count: they zoom the island";
}

TEST_F(LauncherByHand, ASecondFingerSwapsTheBubblesWhileTheFirstAims) {
  Engine::Input::SetMultiTouch(true);  // levels switch it off
  const ILaunchableBubble *first = launcher->ActiveBubble(), *second = Second();
  Play("1 down 700,1200\n20 down 200,1300 finger=1\n24 up 200,1300 finger=1");
  EXPECT_EQ(launcher->ActiveBubble(), second);
  EXPECT_EQ(Second(), first);
  EXPECT_TRUE(watcher.shots.empty());
  Play("30 move 700,1200\n31 up 700,1200");
  ASSERT_EQ(watcher.shots.size(), 1u) << "the first finger must go on aiming, and shoot";
  EXPECT_EQ(watcher.shots[0].BubbleTransform.Get(), &second->BubbleObject());
}

TEST_F(LauncherByHand, OnlyTheFingerThatAimedShoots) {
  Engine::Input::SetMultiTouch(true);
  Play("1 down 700,1200\n20 down 300,1300 finger=1\n60 up 700,1200\n90 up 300,1300 finger=1");
  EXPECT_TRUE(watcher.shots.empty());
  Play("1 tap 540,1200");
  EXPECT_EQ(watcher.shots.size(), 1u) << "the next press must shoot again";
}

TEST_F(LauncherByHand, SwapsOnceForEachFingerOrRightClickOnTheGame) {
  Engine::Input::SetMultiTouch(true);
  world.Place("Screen +Canvas +HitTest\n  Button at=bottomleft size=300,300 +Image +Button");
  const struct {
    const char* name;
    std::string script;
    bool swaps;
  } cases[] = {
      {"two fingers at once",
       "1 down 300,1200\n1 down 700,1200 finger=1\n5 up 300,1200\n"
       "6 up 700,1200 finger=1\n30 wheel 0,0",
       true},
      {"right mouse button", "1 mousedown 300,1200 button=1\n3 mouseup 300,1200 button=1\n30 wheel 0,0",
       true},
      {"the other finger presses a button",
       "1 down 700,1200\n5 down 100,100 finger=1\n8 up 100,100 finger=1\n30 cancel 700,1200", false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ILaunchableBubble* before = launcher->ActiveBubble();
    Play(c.script);
    EXPECT_EQ(launcher->ActiveBubble() != before, c.swaps);
    EXPECT_TRUE(launcher->AllowInput());
    EXPECT_TRUE(watcher.shots.empty());
  }
}

TEST_F(LauncherByHand, TheMouseShootsWhereItPoints) {
  const Vec2 sizes[] = {{1080, 1920}, {540, 960}, {1400, 900}};
  for (Vec2 size : sizes) {
    SCOPED_TRACE(std::to_string(int(size.x)) + "x" + std::to_string(int(size.y)));
    Engine::Screen::SetSize(int(size.x), int(size.y));
    WaitForShot();
    const Vec3 from = launcher->BubbleHolder().FirstSlot().BubblePosition(), target = from + Vec3(3, 8, 0);
    const Vec2 start(level->GameplayCamera()->WorldToScreen(from + Vec3(-2, 6, 0)));
    const Vec2 end(level->GameplayCamera()->WorldToScreen(target));
    using Kind = Engine::InputEvent::Kind;
    Engine::Input::Take({Kind::MouseDown, 0, start});
    world.Play(0.3);
    Engine::Input::Take({Kind::MouseMove, 0, end});
    world.Play(0.3);
    EXPECT_EQ(launcher->CurrentState(), Launcher::LauncherState::PreviewShot);
    Engine::Input::Take({Kind::MouseUp, 0, end});
    watcher.shots.clear();
    world.Play(0.1);
    ASSERT_EQ(watcher.shots.size(), 1u);
    const Vec2 wanted = glm::normalize(Vec2(target - from));
    EXPECT_GT(glm::dot(watcher.shots[0].LaunchDirection, wanted), 0.99999f);
  }
}

TEST_F(LauncherByHand, ShootsWithinItsCones) {
  const struct {
    const char* name;
    Vec2 down, up;  // from the loaded bubble
    bool shoots;
  } cases[] = {{"flat, at 73 degrees", {5.7f, 1.75f}, {5.7f, 1.75f}, true},
               {"too flat", {5.7f, 1.3f}, {5.7f, 1.3f}, false},
               {"on the loaded bubble", {0.1f, 0.4f}, {0.1f, 0.4f}, false},
               {"a pull that begins above the loaded bubble's rim", {0.2f, 1.2f}, {0.4f, -3}, true},
               {"a pull that ends on the swap button", {-0.3f, -1.2f}, {-2, -2.2f}, true},
               {"a quick pull from the loaded bubble onto the swap button", {0, 0}, {-2, -2.2f}, true},
               {"a pull from the basket", {-4.6f, -2}, {-3.4f, -3}, true},
               {"an aim that ends on the swap button", {0, 3}, {-2, -2.2f}, false},
               {"a tap that slips to the charge bar", {-2.2f, -2.7f}, {-2.2f, -3.48f}, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    WaitForShot();
    watcher.shots.clear();
    const auto touch = [&](Engine::InputEvent::Kind kind, Vec2 offset) {
      const Vec3 at = launcher->BubbleHolder().FirstSlot().BubblePosition() + Vec3(offset, 0);
      Engine::Input::Take({kind, 0, Vec2(level->GameplayCamera()->WorldToScreen(at))});
      world.Play(0.3);
    };
    using enum Engine::InputEvent::Kind;
    touch(MouseDown, c.down);
    touch(MouseMove, c.up);
    touch(MouseUp, c.up);
    EXPECT_EQ(watcher.shots.size(), c.shoots ? 1u : 0u);
  }
}

TEST_F(LauncherByHand, ShootsWithQuickPullsAndFlicksThatEndOnTheHud) {
  const struct {
    const char* name;
    Vec2 from, direction;  // from the loaded bubble
  } cases[] = {{"a pull onto the charge bar", {0, -1}, {0.05f, -1}},
               {"a flick up to the counters", {0.5f, 3}, {0.05f, 1}}};
  using enum Engine::InputEvent::Kind;
  for (const int height : {1920, 2400})
    for (const auto& c : cases) {
      SCOPED_TRACE(c.name + std::string(", screen height ") + std::to_string(height));
      Engine::Screen::SetSize(1080, height);
      WaitForShot();
      watcher.shots.clear();
      const Vec3 bubble = launcher->BubbleHolder().FirstSlot().BubblePosition();
      const auto pixelAfter = [&](float way) {
        return Vec2(level->GameplayCamera()->WorldToScreen(bubble + Vec3(c.from + c.direction * way, 0)));
      };
      std::vector<Engine::UIHit> hud;
      float length = 0;
      for (; hud.empty() && length < 30; length += 0.1f) Engine::UIEvents::HitsAt(pixelAfter(length), hud);
      ASSERT_FALSE(hud.empty());
      constexpr int frames = 8;
      for (int i = 0; i <= frames; ++i) {
        Engine::Input::Take(
            {i == 0 ? TouchDown : TouchMove, 0, pixelAfter(length * static_cast<float>(i) / frames)});
        world.Step();
      }
      Engine::Input::Take({TouchUp, 0, pixelAfter(length)});
      world.Play(0.1);
      EXPECT_EQ(watcher.shots.size(), 1u);
      EXPECT_EQ(launcher->CurrentState(), Launcher::LauncherState::Idle);
    }
}

TEST_F(LauncherByHand, ATapOnTheSwapButtonNeverShoots) {
  const Vec3 bubble = launcher->BubbleHolder().FirstSlot().BubblePosition();
  const auto take = [&](Engine::InputEvent::Kind kind, Vec2 fromBubble, int button = 0) {
    Engine::Input::Take(
        {kind, button, Vec2(level->GameplayCamera()->WorldToScreen(bubble + Vec3(fromBubble, 0)))});
    world.Step();
  };
  using enum Engine::InputEvent::Kind;
  constexpr Vec2 pull{-0.1f, -1.4f}, swapButton{-2, -2.2f};
  take(MouseDown, {0, -1.2f});
  take(MouseMove, pull);
  take(MouseDown, pull, /*button=*/1);  // swaps
  take(MouseUp, pull, /*button=*/1);
  take(MouseUp, pull);
  ASSERT_FALSE(launcher->AllowInput()) << "the launcher must block input while the bubbles move";
  WaitForShot();
  level->LauncherOfLevel().BubbleHolder().AllowSwapping = false;  // as with a power-up
  take(MouseDown, swapButton);
  take(MouseUp, swapButton);
  world.Play(0.1);
  EXPECT_TRUE(watcher.shots.empty());
}

TEST_F(LauncherByHand, ATapBelowTheLauncherShootsNothing) {
  launcher->BubbleHolder().AddBubbleSlot({.refill = true, .showVisuals = true});
  const auto tap = [&](Vec2 fromBubble, double seconds) {
    WaitForShot();
    const Vec3 at = launcher->BubbleHolder().FirstSlot().BubblePosition() + Vec3(fromBubble, 0);
    const Vec2 pixel(level->GameplayCamera()->WorldToScreen(at));
    Engine::Input::Take({Engine::InputEvent::Kind::TouchDown, 0, pixel});
    world.Play(seconds);
    Engine::Input::Take({Engine::InputEvent::Kind::TouchUp, 0, pixel + Vec2(5, -5)});
    world.Play(0.1);
  };
  const struct {
    const char* on;
    Vec2 fromBubble;
  } cases[] = {{"the basket", {-4.6f, -2.1f}}, {"the pet's feet", {4.6f, -2.2f}}, {"the foot", {0, -1.5f}}};
  for (const auto& c : cases)
    for (const double seconds : {0.05, 0.5}) {
      SCOPED_TRACE(c.on + std::string(", for ") + std::to_string(seconds) + " s");
      tap(c.fromBubble, seconds);
      EXPECT_TRUE(watcher.shots.empty());
    }
}

TEST_F(LauncherByHand, ATapOnAWaitingBubbleLoadsIt) {
  auto& holder = launcher->BubbleHolder();
  holder.OnBubbleExchanged.RegisterListener(Engine::Listen<&Watcher::Exchanged>(&watcher));
  const auto tap = [&](Vec3 at, double seconds) {
    const Vec2 pixel(level->GameplayCamera()->WorldToScreen(at));
    Engine::Input::Take({Engine::InputEvent::Kind::TouchDown, 0, pixel});
    world.Play(seconds);
    Engine::Input::Take({Engine::InputEvent::Kind::TouchUp, 0, pixel});
    world.Play(0.5);
  };
  constexpr std::size_t arrows = 0;  // stands for the swap button
  const auto placeOf = [&](std::size_t tapped) {
    return tapped == arrows ? holder.FirstSlot().BubblePosition() + Vec3(-2.2f, -2.8f, 0)
                            : holder.Slots()[tapped].TargetPosition();
  };
  const struct {
    std::size_t tapped;
    std::string_view before, after;
  } cases[] = {{1, "ABC", "BCA"},   {2, "ABC", "CAB"},   {arrows, "ABC", "BCA"},  {1, "ABCD", "BCDA"},
               {2, "ABCD", "CDAB"}, {3, "ABCD", "DABC"}, {arrows, "ABCD", "BCDA"}};
  for (const auto& c : cases)
    for (const double seconds : {0.05, 0.5}) {
      SCOPED_TRACE(std::string(c.before) + " to " + std::string(c.after) + ", for " +
                   std::to_string(seconds) + " s");
      while (holder.Slots().size() < c.before.size()) {
        holder.AddBubbleSlot({.refill = true, .showVisuals = true});
        world.Play(0.5);
      }
      std::vector<const ILaunchableBubble*> before;
      for (const auto& slot : holder.Slots()) before.push_back(slot.Bubble());
      const auto order = [&] {
        std::string letters;
        for (const auto& slot : holder.Slots())
          letters += static_cast<char>('A' + (std::ranges::find(before, slot.Bubble()) - before.begin()));
        return letters;
      };
      watcher.exchanges = 0;
      tap(placeOf(c.tapped), seconds);
      EXPECT_EQ(order(), c.after);
      EXPECT_EQ(watcher.exchanges, 1);
      holder.AllowSwapping = false;  // as with a power-up
      tap(placeOf(c.tapped), seconds);
      EXPECT_EQ(order(), c.after);
      EXPECT_EQ(watcher.exchanges, 1);
      holder.AllowSwapping = true;
    }
  EXPECT_TRUE(watcher.shots.empty());

  const auto* fourth = holder.Slots()[3].Bubble();
  const Vec2 pixel(level->GameplayCamera()->WorldToScreen(placeOf(3)));
  auto& input = *ServiceLocator::GetInputService();
  input.Pause(level, {.gestures = true});  // as while the rack scrolls in
  Engine::Input::Take({Engine::InputEvent::Kind::TouchDown, 0, pixel});
  world.Play(0.1);
  input.UnPause(level);
  Engine::Input::Take({Engine::InputEvent::Kind::TouchUp, 0, pixel});
  world.Play(0.5);
  EXPECT_EQ(launcher->ActiveBubble(), fourth) << "a tap that began during a pause must not load a bubble";
}

TEST_F(LauncherByHand, TheSecondTapOnAScreenThatHasClosedShootsNothing) {
  const struct {
    const char* name;
    double secondsAfterScreen;
    std::string touch;
    bool shoots;
  } cases[] = {{"a tap at once", 0.05, "1 down 700,1200\n6 up 705,1200", false},
               {"a slow second tap", 0.4, "1 down 700,1200\n6 up 705,1200", false},
               {"a tap later", 0.6, "1 down 700,1200\n6 up 705,1200", true},
               {"a tap elsewhere", 0.05, "1 tap 540,1200", true},
               {"a finger that rests", 0.05, "1 down 700,1200\n30 up 700,1200", true},
               {"a quick aim", 0.05, "1 down 700,1200\n4 move 600,1200\n6 up 600,1200", true}};
  auto& input = *ServiceLocator::GetInputService();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    WaitForShot();
    watcher.shots.clear();
    input.Pause(level, {.gestures = true});
    Play("1 tap 700,1200");
    world.Play(0.7);  // it closes slowly
    input.UnPause(level);
    world.Play(c.secondsAfterScreen);
    Play(c.touch);
    EXPECT_EQ(watcher.shots.size(), c.shoots ? 1u : 0u);
    EXPECT_EQ(launcher->CurrentState(), Launcher::LauncherState::Idle);
  }
  watcher.shots.clear();
  Play("1 down 540,1200");  // while the last shot's turn runs
  WaitForShot();
  Play("1 up 540,1200\n4 tap 540,1200");
  EXPECT_EQ(watcher.shots.size(), 1u) << "the rack's own pause must not count as a screen";
}

TEST_F(LauncherByHand, ATapForTheBannerOfTheLevelShootsNothing) {
  const struct {
    const char* name;
    bool skipped;  // the banner has been tapped away
    double secondsAfterBanner;
    std::string touch;
    bool shoots;
  } cases[] = {{"a tap at once", false, 0, "1 down 540,1200\n6 up 545,1200", false},
               {"a late tap elsewhere", false, 0.65, "1 down 200,1000\n6 up 200,1000", false},
               {"a tap later", false, 0.85, "1 down 540,1200\n6 up 545,1200", true},
               {"a finger that rests", false, 0, "1 down 540,1200\n30 up 540,1200", true},
               {"a quick aim", false, 0, "1 down 540,1200\n4 move 440,1200\n6 up 440,1200", true},
               {"a tap after a skipped banner", true, 0, "1 down 540,1200\n6 up 545,1200", true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    watcher.shots.clear();
    level->StartLevel({Engine::Load<LevelData>("Levels/3")});
    const auto bannerIsThere = [] {
      const auto* banner = Engine::World::Current().Find<UI::LevelObjectiveUI>();
      return banner && banner->Open();
    };
    for (int i = 0; i < 600 && !bannerIsThere(); ++i) world.Step();
    ASSERT_TRUE(bannerIsThere());
    if (c.skipped) Play("30 tap 800,1500");
    WaitForShot();
    world.Play(c.secondsAfterBanner);
    Play(c.touch);
    EXPECT_EQ(watcher.shots.size(), c.shoots ? 1u : 0u);
  }
}

TEST_F(LauncherByHand, ATapOnAWaitingBubbleMeansTheOneThatWasSeenThere) {
  auto& holder = launcher->BubbleHolder();
  constexpr std::size_t arrows = 0;  // stands for the swap button
  const struct {
    const char* name;
    std::size_t slots;
    bool afterShot;  // the bubbles have just moved forward
    double secondsLater;
    std::size_t tapped;
    int taps;
    char loaded;  // of A, B, C, … as they stood at first
  } cases[] = {{"a double tap", 2, false, 0, 1, 2, 'B'},
               {"a double tap with three bubbles", 3, false, 0, 1, 2, 'B'},
               {"a double tap on the third bubble", 3, false, 0, 2, 2, 'C'},
               {"a double tap on the fourth bubble", 4, false, 0, 3, 2, 'D'},
               {"a tap as soon as the bubbles have moved", 3, true, 0, 2, 1, 'C'},
               {"a tap before the player has seen the bubbles move", 3, true, 0.2, 2, 1, 'C'},
               {"a tap after the player has seen the bubbles move", 3, true, 0.5, 1, 1, 'C'},
               {"a tap on the bubble that has moved into the launcher", 3, true, 0, 1, 1, 'B'},
               {"a tap during the turn", 3, true, -1, 2, 1, 'C'},
               {"a double tap on the swap button", 3, false, 0, arrows, 2, 'C'}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    while (holder.Slots().size() < c.slots) holder.AddBubbleSlot({.refill = true, .showVisuals = true});
    while (holder.Slots().size() > c.slots) holder.RemoveSpecialBubbleSlot();
    WaitForShot();
    world.Play(1);
    std::vector<const ILaunchableBubble*> before;
    for (const auto& slot : holder.Slots()) before.push_back(slot.Bubble());
    if (c.afterShot) {
      Play("1 down 900,1200\n30 up 900,1200");
      if (c.secondsLater >= 0) WaitForShot();
      world.Play(std::abs(c.secondsLater) / (c.secondsLater < 0 ? 4 : 1));
    }
    for (int i = 0; i < c.taps; ++i) {
      const Vec3 at = c.tapped == arrows ? holder.FirstSlot().BubblePosition() + Vec3(-2.2f, -2.8f, 0)
                                         : holder.Slots()[c.tapped].TargetPosition();
      const Vec2 pixel(level->GameplayCamera()->WorldToScreen(at));
      Engine::Input::Take({Engine::InputEvent::Kind::TouchDown, 0, pixel});
      world.Play(0.08);
      Engine::Input::Take({Engine::InputEvent::Kind::TouchUp, 0, pixel});
      world.Play(0.16);
    }
    WaitForShot();
    world.Play(0.5);
    EXPECT_EQ(static_cast<char>('A' + (std::ranges::find(before, launcher->ActiveBubble()) - before.begin())),
              c.loaded);
  }
}

TEST_F(LauncherByHand, AFingerThatComesDownEarlyAims) {
  const struct {
    const char* name;
    std::string down, release;
    bool shoots;
  } cases[] = {{"a finger that rests", "1 down 540,1200", "10 up 540,1200", true},
               {"a finger that aims", "1 down 540,1200\n8 move 300,1200", "2 up 310,1200", true},
               {"a pull", "1 down 540,360\n8 move 560,200", "10 up 560,200", true},
               {"a pull across the swap button", "1 down 540,360\n8 move 400,330", "10 up 400,330", true},
               {"a tap", "1 down 540,1200\n6 up 540,1200", "1 wheel 0,0", false},
               {"a finger on a button", "1 down 1014,1858\n8 move 540,1200", "10 up 540,1200", false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    WaitForShot();
    world.Play(1);
    Play("1 down 900,1200\n30 up 900,1200");
    ASSERT_FALSE(Ready());
    watcher.shots.clear();
    Play(c.down);
    WaitForShot();
    world.Play(0.1);
    EXPECT_EQ(launcher->CurrentState() == Launcher::LauncherState::PreviewShot, c.shoots);
    Play(c.release);
    EXPECT_EQ(watcher.shots.size(), c.shoots ? 1u : 0u);
  }
  WaitForShot();
  watcher.shots.clear();
  auto& input = *ServiceLocator::GetInputService();
  input.Pause(level, {.gestures = true});
  Play("1 down 540,1200\n40 move 300,1200");
  input.UnPause(level);
  Play("30 up 300,1200");
  EXPECT_TRUE(watcher.shots.empty()) << "a finger that came down on a screen must not shoot";
}

TEST_F(LauncherByHand, ATapBeforeTheChargedBubbleCameDoesNotPutItBack) {
  level->DrainCharger(-99);
  dynamic_cast<Charger&>(*level->UI()->Charger()).ChargeBarTapped();  // the sacrificed bubble fills the bar
  world.Play(0.1);
  const Vec2 pixel(
      level->GameplayCamera()->WorldToScreen(launcher->BubbleHolder().Slots()[1].TargetPosition()));
  Engine::Input::Take({Engine::InputEvent::Kind::TouchDown, 0, pixel});
  world.Play(0.1);
  Engine::Input::Take({Engine::InputEvent::Kind::TouchUp, 0, pixel});
  WaitForShot();
  world.Play(1);
  EXPECT_TRUE(BubbleTypeExtension::IsSpecialPower(launcher->ActiveBubble()->Type()));
}

TEST_F(LauncherByHand, AnEarlyFingerAimsOnceTheBubbleThatWasTappedBeforeIsLoaded) {
  using Kind = Engine::InputEvent::Kind;
  const auto touch = [&](Kind kind, Vec2 at) {
    Engine::Input::Take({kind, 0, at});
    world.Play(0.05);
  };
  launcher->BubbleHolder().AddBubbleSlot({.refill = true, .showVisuals = true});
  for (const bool isLifted : {true, false}) {  // the finger, before the tapped bubble is loaded
    SCOPED_TRACE(isLifted);
    WaitForShot();
    world.Play(1);
    const auto& third = launcher->BubbleHolder().Slots()[2];
    const ILaunchableBubble* tapped = third.Bubble();
    const Vec2 pixel(level->GameplayCamera()->WorldToScreen(third.TargetPosition()));
    Play("1 down 900,1200\n30 up 900,1200");
    watcher.shots.clear();
    touch(Kind::TouchDown, pixel);
    touch(Kind::TouchUp, pixel);
    touch(Kind::TouchDown, {300, 1200});
    WaitForShot();
    world.Play(isLifted ? 0.05 : 0.5);
    EXPECT_EQ(launcher->ActiveBubble(), tapped);
    touch(Kind::TouchUp, {300, 1200});
    EXPECT_EQ(watcher.shots.size(), isLifted ? 0u : 1u);
    EXPECT_EQ(launcher->CurrentState(), Launcher::LauncherState::Idle)
        << "the launcher must be idle, or the pet's present never comes";
  }
}

TEST_F(LauncherByHand, AFingerThatIsLiftedWhileTheBubblesMoveAimsNoLonger) {
  Play("1 mousedown 700,1200\n20 mousedown 700,1200 button=1\n22 mouseup 700,1200");
  ASSERT_FALSE(launcher->AllowInput()) << "the launcher must block input while the bubbles move";
  WaitForShot();
  EXPECT_TRUE(launcher->ReadyForUsage()) << "the launcher must be idle, or the pet's present never comes";
}

TEST_F(LauncherByHand, AHurriedTapDoesNotFireTheChargedBubbleThatHasJustCome) {
  const auto isReady = [&] {
    return launcher->AllowInput() && BubbleTypeExtension::IsSpecialPower(launcher->ActiveBubble()->Type());
  };
  level->DrainCharger(-99);
  dynamic_cast<Charger&>(*level->UI()->Charger()).ChargeBarTapped();
  for (int frames = 0; frames < 300 && !isReady(); ++frames) world.Step();
  ASSERT_TRUE(isReady());
  watcher.shots.clear();
  world.Play(0.1);
  Play("1 tap 540,1200");
  EXPECT_TRUE(watcher.shots.empty()) << "a charged bubble must not be shot before the player has seen it";
  world.Play(0.6);
  Play("1 tap 540,1200");
  EXPECT_EQ(watcher.shots.size(), 1u);
}

TEST_F(LauncherByHand, APullEndsWithItsFinger) {
  Engine::Input::SetMultiTouch(true);
  const Vec3 bubble = launcher->BubbleHolder().FirstSlot().BubblePosition();
  const auto take = [&](Engine::InputEvent::Kind kind, Vec2 fromBubble, int finger = 0) {
    Engine::Input::Take(
        {kind, finger, Vec2(level->GameplayCamera()->WorldToScreen(bubble + Vec3(fromBubble, 0)))});
    world.Play(0.2);
  };
  using enum Engine::InputEvent::Kind;
  constexpr Vec2 start{0, -1.2f}, end{0.3f, -3}, basket{-4.6f, -2.1f};
  auto& input = *ServiceLocator::GetInputService();
  take(TouchDown, start);
  take(TouchMove, end);
  input.Pause(level, {.gestures = true});
  take(TouchUp, end);
  take(TouchDown, basket);
  input.UnPause(level);
  world.Play(0.2);
  take(TouchUp, basket);
  EXPECT_TRUE(watcher.shots.empty()) << "the second finger must not shoot with the first one's pull";

  take(TouchDown, start);
  take(TouchMove, end);
  take(TouchDown, basket, 1);  // swaps
  take(TouchUp, basket, 1);
  EXPECT_TRUE(watcher.shots.empty());
  take(TouchUp, end);
  EXPECT_EQ(watcher.shots.size(), 1u) << "the first finger's pull must go on after the swap";

  take(TouchDown, basket);  // while the turn runs
  WaitForShot();
  take(TouchUp, basket);
  EXPECT_EQ(watcher.shots.size(), 1u);
}

TEST_F(LauncherByHand, GoesOnWheneverTheWindowChanges) {
  for (int frames = 0; frames < 150; frames += 10) {
    SCOPED_TRACE(frames);
    Play("1 tap 540,1200");
    world.Play(frames / 60.);
    Engine::Screen::SetSize(1080, frames % 20 ? 2400 : 1920);
    const auto isOver = [&] { return level->State() != GameplayService::States::Playing; };
    for (int i = 0; i < 1200 && !Ready() && !isOver(); ++i) world.Step();
    if (isOver()) break;
    ASSERT_TRUE(Ready()) << level->Rack().DescribeWaits();
    EXPECT_TRUE(level->Rack().IsReadyForNextMove()) << level->Rack().DescribeWaits();
  }
  EXPECT_GT(watcher.shots.size(), 8u);
}

TEST_F(LauncherByHand, ForgetsAnAimWhenTheWindowLosesTheFocus) {
  Play("1 mousedown 700,1200\n20 mousemove 720,1200");
  EXPECT_EQ(launcher->CurrentState(), Launcher::LauncherState::PreviewShot);
  Engine::App::OnFocus()(false);
  Play("1 mousemove 300,1200\n5 mouseup 300,1200");
  EXPECT_TRUE(watcher.shots.empty());
  Engine::App::OnFocus()(true);
  Play("1 mousedown 700,1200\n20 mouseup 700,1200");
  EXPECT_EQ(watcher.shots.size(), 1u);
}

}  // namespace
}  // namespace QIV::Gameplay
