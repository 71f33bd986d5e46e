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
    WaitUntilReady();
  }
  void WaitUntilReady() {
    for (int i = 0; i < 1200 && !Ready(); ++i) world.Step();
    ASSERT_TRUE(Ready());
  }
  bool Ready() const { return !ServiceLocator::GetInputService()->IsPaused() && launcher->AllowInput(); }
  void PlayInput(std::string script) {
    Engine::InputScript::Start("hand", std::move(script));
    while (Engine::InputScript::Running()) world.Step();
    world.Step();
  }
  ILaunchableBubble* WaitingBubble() const { return launcher->BubbleHolder().Slots()[1].Bubble(); }

  Engine::TestWorld world;
  GameplayService* level = nullptr;
  Launcher* launcher = nullptr;
  Watcher watcher;
};

// Each line of a script names a frame, what a finger does in it, and a pixel.
TEST_F(LauncherByHand, LevelsIgnoreASecondFingerSoThatAThumbAtTheEdgeDoesNotDisturbTheAim) {
  const ILaunchableBubble* first = launcher->ActiveBubble();
  PlayInput("1 down 700,1200\n20 down 200,1300 finger=1\n26 up 200,1300 finger=1\n40 up 700,1200");
  ASSERT_EQ(watcher.shots.size(), 1u);
  EXPECT_EQ(watcher.shots[0].BubbleTransform.Get(), &first->BubbleObject());
  level->Clear();
  PlayInput("1 down 700,1200\n2 down 200,1300 finger=1");
  EXPECT_EQ(Engine::Input::Touches().size(), 2u)
      << "outside a level, both fingers must count: they zoom the island";
}

// Each line of a script names a frame, what a finger does in it, and a pixel.
// A press of a second finger swaps the loaded bubble and the waiting one.
TEST_F(LauncherByHand, ASecondFingerSwapsTheBubblesWhileTheFirstAims) {
  Engine::Input::SetMultiTouch(true);  // levels switch it off
  const ILaunchableBubble *first = launcher->ActiveBubble(), *second = WaitingBubble();
  PlayInput("1 down 700,1200\n20 down 200,1300 finger=1\n24 up 200,1300 finger=1");
  EXPECT_EQ(launcher->ActiveBubble(), second);
  EXPECT_EQ(WaitingBubble(), first);
  EXPECT_TRUE(watcher.shots.empty());
  PlayInput("30 move 700,1200\n31 up 700,1200");
  ASSERT_EQ(watcher.shots.size(), 1u) << "the first finger must go on aiming, and shoot";
  EXPECT_EQ(watcher.shots[0].BubbleTransform.Get(), &second->BubbleObject());
}

// Each line of a script names a frame, what a finger does in it, and a pixel.
TEST_F(LauncherByHand, NoFingerShootsIfTheAimingOneIsLiftedBeforeTheOther) {
  Engine::Input::SetMultiTouch(true);
  PlayInput("1 down 700,1200\n20 down 300,1300 finger=1\n60 up 700,1200\n90 up 300,1300 finger=1");
  EXPECT_TRUE(watcher.shots.empty());
  PlayInput("1 tap 540,1200");
  EXPECT_EQ(watcher.shots.size(), 1u) << "the next press must shoot again";
}

// Each line of a script names a frame, what a finger does in it, and a pixel. The line
// "wheel 0,0" only lets the script run on until its frame.
TEST_F(LauncherByHand, ASecondFingerOrARightClickSwapsTheBubblesOnceUnlessItPressesAButton) {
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
    PlayInput(c.script);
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
    WaitUntilReady();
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

// An aim begins above the loaded bubble, and shoots towards the finger. A pull begins at or below it, and
// shoots away from the finger, like a slingshot.
TEST_F(LauncherByHand, ShootsOnlyInUsableDirections) {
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
    WaitUntilReady();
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

// The finger moves from `from` in `direction` until it reaches the HUD.
TEST_F(LauncherByHand, AQuickPullOrFlickMayEndOnTheHud) {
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
      WaitUntilReady();
      watcher.shots.clear();
      const Vec3 bubble = launcher->BubbleHolder().FirstSlot().BubblePosition();
      const auto pixelAfter = [&](float distance) {
        return Vec2(
            level->GameplayCamera()->WorldToScreen(bubble + Vec3(c.from + c.direction * distance, 0)));
      };
      std::vector<Engine::UIHit> hudAtFinger;
      float length = 0;
      for (; hudAtFinger.empty() && length < 30; length += 0.1f)
        Engine::UIEvents::HitsAt(pixelAfter(length), hudAtFinger);
      ASSERT_FALSE(hudAtFinger.empty());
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

TEST_F(LauncherByHand, SwappingNeverShoots) {
  const Vec3 bubble = launcher->BubbleHolder().FirstSlot().BubblePosition();
  const auto take = [&](Engine::InputEvent::Kind kind, Vec2 fromBubble, int button = 0) {
    Engine::Input::Take(
        {kind, button, Vec2(level->GameplayCamera()->WorldToScreen(bubble + Vec3(fromBubble, 0)))});
    world.Step();
  };
  using enum Engine::InputEvent::Kind;
  constexpr Vec2 pull{-0.1f, -1.4f}, swapButton{-2, -2.2f};

  // A right click swaps the bubbles during a pull, which is over then.
  take(MouseDown, {0, -1.2f});
  take(MouseMove, pull);
  take(MouseDown, pull, /*button=*/1);
  take(MouseUp, pull, /*button=*/1);
  take(MouseUp, pull);
  ASSERT_FALSE(launcher->AllowInput()) << "the launcher must block input while the bubbles move";
  WaitUntilReady();

  // The swap button doesn't shoot either when swapping is forbidden, as with a power-up.
  level->LauncherOfLevel().BubbleHolder().AllowSwapping = false;
  take(MouseDown, swapButton);
  take(MouseUp, swapButton);
  world.Play(0.1);
  EXPECT_TRUE(watcher.shots.empty());
}

TEST_F(LauncherByHand, ATapBesideOrBelowTheLauncherShootsNothing) {
  launcher->BubbleHolder().AddBubbleSlot({.refill = true, .showVisuals = true});
  const auto tap = [&](Vec2 fromBubble, double seconds) {
    WaitUntilReady();
    const Vec3 at = launcher->BubbleHolder().FirstSlot().BubblePosition() + Vec3(fromBubble, 0);
    const Vec2 pixel(level->GameplayCamera()->WorldToScreen(at));
    Engine::Input::Take({Engine::InputEvent::Kind::TouchDown, 0, pixel});
    world.Play(seconds);
    const Vec2 end = pixel + Vec2(5, -5);  // no finger keeps still
    Engine::Input::Take({Engine::InputEvent::Kind::TouchUp, 0, end});
    world.Play(0.1);
  };
  const struct {
    const char* on;
    Vec2 fromBubble;
  } cases[] = {
      {"the basket", {-4.6f, -2.1f}}, {"the pet's feet", {4.6f, -2.2f}}, {"the launcher's foot", {0, -1.5f}}};
  for (const auto& c : cases)
    for (const double seconds : {0.05, 0.5}) {
      SCOPED_TRACE(c.on + std::string(", for ") + std::to_string(seconds) + " s");
      tap(c.fromBubble, seconds);
      EXPECT_TRUE(watcher.shots.empty());
    }
}

// The letters A, B, C … stand for the bubbles in the launcher, with the loaded one first.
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
  constexpr std::size_t swapButton = 0;  // instead of the index of a waiting bubble
  const auto positionOf = [&](std::size_t tapped) {
    return tapped == swapButton ? holder.FirstSlot().BubblePosition() + Vec3(-2.2f, -2.8f, 0)
                                : holder.Slots()[tapped].TargetPosition();
  };
  const struct {
    std::size_t tapped;
    std::string_view before, after;
  } cases[] = {{1, "ABC", "BCA"},   {2, "ABC", "CAB"},   {swapButton, "ABC", "BCA"},  {1, "ABCD", "BCDA"},
               {2, "ABCD", "CDAB"}, {3, "ABCD", "DABC"}, {swapButton, "ABCD", "BCDA"}};
  for (const auto& c : cases)
    for (const double secondsOfTap : {0.05, 0.5}) {
      SCOPED_TRACE(std::string(c.before) + " to " + std::string(c.after) + ", for " +
                   std::to_string(secondsOfTap) + " s");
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
      tap(positionOf(c.tapped), secondsOfTap);
      EXPECT_EQ(order(), c.after);
      EXPECT_EQ(watcher.exchanges, 1);
      holder.AllowSwapping = false;  // as with a power-up
      tap(positionOf(c.tapped), secondsOfTap);
      EXPECT_EQ(order(), c.after);
      EXPECT_EQ(watcher.exchanges, 1);
      holder.AllowSwapping = true;
    }
  EXPECT_TRUE(watcher.shots.empty());

  const auto* fourth = holder.Slots()[3].Bubble();
  const Vec2 pixel(level->GameplayCamera()->WorldToScreen(positionOf(3)));
  auto& input = *ServiceLocator::GetInputService();
  input.Pause(level, {.gestures = true});  // as while the rack scrolls in
  Engine::Input::Take({Engine::InputEvent::Kind::TouchDown, 0, pixel});
  world.Play(0.1);
  input.UnPause(level);
  Engine::Input::Take({Engine::InputEvent::Kind::TouchUp, 0, pixel});
  world.Play(0.5);
  EXPECT_EQ(launcher->ActiveBubble(), fourth) << "a tap that began during a pause must not load a bubble";
}

// In each case, a tap at 700,1200 closes a screen, and then comes the touch. Each line of a script names a
// frame, what a finger does in it, and a pixel.
TEST_F(LauncherByHand, TheSecondTapOfADoubleTapThatHasClosedAScreenShootsNothing) {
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
    WaitUntilReady();
    watcher.shots.clear();
    input.Pause(level, {.gestures = true});
    PlayInput("1 tap 700,1200");
    world.Play(0.7);  // the screen closes slowly
    input.UnPause(level);
    world.Play(c.secondsAfterScreen);
    PlayInput(c.touch);
    EXPECT_EQ(watcher.shots.size(), c.shoots ? 1u : 0u);
    EXPECT_EQ(launcher->CurrentState(), Launcher::LauncherState::Idle);
  }
  watcher.shots.clear();
  PlayInput("1 down 540,1200");  // while the last shot's turn runs
  WaitUntilReady();
  PlayInput("1 up 540,1200\n4 tap 540,1200");
  EXPECT_EQ(watcher.shots.size(), 1u) << "the rack's own pause must not count as a screen";
}

// The banner shows the goal when a level starts, and closes by itself or after a tap.
// Each line of a script names a frame, what a finger does in it, and a pixel.
TEST_F(LauncherByHand, ATapThatComesTooLateToSkipTheBannerShootsNothing) {
  const struct {
    const char* name;
    bool skipped;  // the banner has been tapped away
    double secondsAfterBanner;
    std::string touch;
    bool shoots;
  } cases[] = {{"a tap as soon as the banner has closed", false, 0, "1 down 540,1200\n6 up 545,1200", false},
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
    if (c.skipped) PlayInput("30 tap 800,1500");
    WaitUntilReady();
    world.Play(c.secondsAfterBanner);
    PlayInput(c.touch);
    EXPECT_EQ(watcher.shots.size(), c.shoots ? 1u : 0u);
  }
}

// After a shot, the waiting bubbles move forward. A tap right after that was meant for the bubble that was
// there before. The letters A, B, C … stand for the bubbles before the shot, with the loaded one first.
TEST_F(LauncherByHand, ATapOnAWaitingBubbleLoadsTheOneThatThePlayerHasSeenThere) {
  auto& holder = launcher->BubbleHolder();
  constexpr std::size_t swapButton = 0;  // instead of the slot of a waiting bubble
  enum class When { WithoutShot, DuringTurn, AfterTurn };
  const struct {
    const char* name;
    std::size_t slots = 3;
    When when = When::WithoutShot;
    double seconds = 0;  // from the shot or from the end of its turn to the tap
    std::size_t tappedSlot;
    int taps = 1;
    char loaded;
  } cases[] = {
      {.name = "a double tap", .slots = 2, .tappedSlot = 1, .taps = 2, .loaded = 'B'},
      {.name = "a double tap with three bubbles", .tappedSlot = 1, .taps = 2, .loaded = 'B'},
      {.name = "a double tap on the third bubble", .tappedSlot = 2, .taps = 2, .loaded = 'C'},
      {.name = "a double tap on the fourth bubble", .slots = 4, .tappedSlot = 3, .taps = 2, .loaded = 'D'},
      {.name = "a tap as soon as the bubbles have moved",
       .when = When::AfterTurn,
       .tappedSlot = 2,
       .loaded = 'C'},
      {.name = "a tap before the player has seen the bubbles move",
       .when = When::AfterTurn,
       .seconds = 0.2,
       .tappedSlot = 2,
       .loaded = 'C'},
      {.name = "a tap after the player has seen the bubbles move",
       .when = When::AfterTurn,
       .seconds = 0.5,
       .tappedSlot = 1,
       .loaded = 'C'},
      {.name = "a tap on the bubble that has moved into the launcher",
       .when = When::AfterTurn,
       .tappedSlot = 1,
       .loaded = 'B'},
      {.name = "a tap during the turn",
       .when = When::DuringTurn,
       .seconds = 0.25,
       .tappedSlot = 2,
       .loaded = 'C'},
      {.name = "a double tap on the swap button", .tappedSlot = swapButton, .taps = 2, .loaded = 'C'}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    while (holder.Slots().size() < c.slots) holder.AddBubbleSlot({.refill = true, .showVisuals = true});
    while (holder.Slots().size() > c.slots) holder.RemoveSpecialBubbleSlot();
    WaitUntilReady();
    world.Play(1);
    std::vector<const ILaunchableBubble*> before;
    for (const auto& slot : holder.Slots()) before.push_back(slot.Bubble());
    if (c.when != When::WithoutShot) {
      PlayInput("1 down 900,1200\n30 up 900,1200");
      if (c.when == When::AfterTurn) WaitUntilReady();
      world.Play(c.seconds);
    }
    for (int i = 0; i < c.taps; ++i) {
      const Vec3 at = c.tappedSlot == swapButton ? holder.FirstSlot().BubblePosition() + Vec3(-2.2f, -2.8f, 0)
                                                 : holder.Slots()[c.tappedSlot].TargetPosition();
      const Vec2 pixel(level->GameplayCamera()->WorldToScreen(at));
      Engine::Input::Take({Engine::InputEvent::Kind::TouchDown, 0, pixel});
      world.Play(0.08);
      Engine::Input::Take({Engine::InputEvent::Kind::TouchUp, 0, pixel});
      world.Play(0.16);
    }
    WaitUntilReady();
    world.Play(0.5);
    EXPECT_EQ(static_cast<char>('A' + (std::ranges::find(before, launcher->ActiveBubble()) - before.begin())),
              c.loaded);
  }
}

// Each script goes on when the launcher is ready. Each line of a script names a frame, what a finger does in
// it, and a pixel.
TEST_F(LauncherByHand, AFingerThatComesDownDuringATurnAimsAsSoonAsTheLauncherIsReady) {
  const struct {
    const char* name;
    std::string duringTurn, whenReady;
    bool shoots;
  } cases[] = {{"a finger that rests", "1 down 540,1200", "10 up 540,1200", true},
               {"a finger that aims", "1 down 540,1200\n8 move 300,1200", "2 up 310,1200", true},
               {"a pull", "1 down 540,360\n8 move 560,200", "10 up 560,200", true},
               {"a pull across the swap button", "1 down 540,360\n8 move 400,330", "10 up 400,330", true},
               {"a tap", "1 down 540,1200\n6 up 540,1200", "1 wheel 0,0", false},
               {"a finger on a button", "1 down 1014,1858\n8 move 540,1200", "10 up 540,1200", false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    WaitUntilReady();
    world.Play(1);
    PlayInput("1 down 900,1200\n30 up 900,1200");  // shoots, which starts a turn
    ASSERT_FALSE(Ready());
    watcher.shots.clear();
    PlayInput(c.duringTurn);
    WaitUntilReady();
    world.Play(0.1);
    EXPECT_EQ(launcher->CurrentState() == Launcher::LauncherState::PreviewShot, c.shoots);
    PlayInput(c.whenReady);
    EXPECT_EQ(watcher.shots.size(), c.shoots ? 1u : 0u);
  }
  WaitUntilReady();
  watcher.shots.clear();

  // Gestures are paused while a screen is open.
  auto& input = *ServiceLocator::GetInputService();
  input.Pause(level, {.gestures = true});
  PlayInput("1 down 540,1200\n40 move 300,1200");
  input.UnPause(level);
  PlayInput("30 up 300,1200");
  EXPECT_TRUE(watcher.shots.empty()) << "a finger that came down on a screen must not shoot";
}

// A tap on the charge bar sacrifices a bubble. Here this fills the bar, and the special bubble is loaded.
TEST_F(LauncherByHand, ATapThatBeganBeforeTheSpecialBubbleWasLoadedDoesNotPutItBack) {
  level->DrainCharger(/*percent=*/-99);  // fills the charge bar almost
  dynamic_cast<Charger&>(*level->UI()->Charger()).ChargeBarTapped();
  world.Play(0.1);
  // A tap on the waiting bubble would load that one instead of the special bubble.
  const Vec2 pixel(
      level->GameplayCamera()->WorldToScreen(launcher->BubbleHolder().Slots()[1].TargetPosition()));
  Engine::Input::Take({Engine::InputEvent::Kind::TouchDown, 0, pixel});
  world.Play(0.1);
  Engine::Input::Take({Engine::InputEvent::Kind::TouchUp, 0, pixel});
  WaitUntilReady();
  world.Play(1);
  EXPECT_TRUE(BubbleTypeExtension::IsSpecialPower(launcher->ActiveBubble()->Type()));
}

// All this happens during a turn. Then the tapped bubble is loaded.
TEST_F(LauncherByHand, AFingerThatComesDownAfterATapOnAWaitingBubbleAimsWithThatBubble) {
  using Kind = Engine::InputEvent::Kind;
  const auto touch = [&](Kind kind, Vec2 at) {
    Engine::Input::Take({kind, 0, at});
    world.Play(0.05);
  };
  launcher->BubbleHolder().AddBubbleSlot({.refill = true, .showVisuals = true});
  for (const bool isLiftedTooEarly : {true, false}) {  // before the tapped bubble is loaded
    SCOPED_TRACE(isLiftedTooEarly);
    WaitUntilReady();
    world.Play(1);
    const auto& third = launcher->BubbleHolder().Slots()[2];
    const ILaunchableBubble* tapped = third.Bubble();
    const Vec2 pixel(level->GameplayCamera()->WorldToScreen(third.TargetPosition()));
    PlayInput("1 down 900,1200\n30 up 900,1200");  // shoots, which starts a turn
    watcher.shots.clear();
    touch(Kind::TouchDown, pixel);
    touch(Kind::TouchUp, pixel);
    touch(Kind::TouchDown, {300, 1200});
    WaitUntilReady();
    world.Play(isLiftedTooEarly ? 0.05 : 0.5);
    EXPECT_EQ(launcher->ActiveBubble(), tapped);
    touch(Kind::TouchUp, {300, 1200});
    EXPECT_EQ(watcher.shots.size(), isLiftedTooEarly ? 0u : 1u);
    EXPECT_EQ(launcher->CurrentState(), Launcher::LauncherState::Idle)
        << "the launcher must be idle, or the pet's present never comes";
  }
}

// A right click (button=1) swaps the bubbles during an aim. Then the button that aims is released.
TEST_F(LauncherByHand, AFingerThatIsLiftedWhileTheBubblesMoveAimsNoLonger) {
  PlayInput("1 mousedown 700,1200\n20 mousedown 700,1200 button=1\n22 mouseup 700,1200");
  ASSERT_FALSE(launcher->AllowInput()) << "the launcher must block input while the bubbles move";
  WaitUntilReady();
  EXPECT_TRUE(launcher->ReadyForUsage()) << "the launcher must be idle, or the pet's present never comes";
}

// A full charge bar loads the special bubble. A tap on the bar sacrifices a bubble to fill it.
TEST_F(LauncherByHand, ATapRightAfterTheSpecialBubbleWasLoadedDoesNotShootIt) {
  const auto isReady = [&] {
    return launcher->AllowInput() && BubbleTypeExtension::IsSpecialPower(launcher->ActiveBubble()->Type());
  };
  level->DrainCharger(/*percent=*/-99);  // fills the charge bar almost
  dynamic_cast<Charger&>(*level->UI()->Charger()).ChargeBarTapped();
  for (int frames = 0; frames < 300 && !isReady(); ++frames) world.Step();
  ASSERT_TRUE(isReady());
  watcher.shots.clear();
  world.Play(0.1);
  PlayInput("1 tap 540,1200");
  EXPECT_TRUE(watcher.shots.empty()) << "a special bubble must not be shot before the player has seen it";
  world.Play(0.6);
  PlayInput("1 tap 540,1200");
  EXPECT_EQ(watcher.shots.size(), 1u);
}

TEST_F(LauncherByHand, APullBelongsToTheFingerThatBeganIt) {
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
  // The pulling finger is lifted unnoticed, while a screen pauses the gestures. Another one comes down.
  take(TouchDown, start);
  take(TouchMove, end);
  input.Pause(level, {.gestures = true});
  take(TouchUp, end);
  take(TouchDown, basket);
  input.UnPause(level);
  world.Play(0.2);
  take(TouchUp, basket);
  EXPECT_TRUE(watcher.shots.empty()) << "the second finger must not shoot with the first one's pull";

  // A second finger swaps the bubbles during the pull.
  take(TouchDown, start);
  take(TouchMove, end);
  take(TouchDown, basket, /*finger=*/1);
  take(TouchUp, basket, /*finger=*/1);
  EXPECT_TRUE(watcher.shots.empty());
  take(TouchUp, end);
  EXPECT_EQ(watcher.shots.size(), 1u) << "the first finger's pull must go on after the swap";

  // A finger comes down on the basket while the turn runs.
  take(TouchDown, basket);
  WaitUntilReady();
  take(TouchUp, basket);
  EXPECT_EQ(watcher.shots.size(), 1u);
}

// In each round, the window is resized ten frames later after the shot.
TEST_F(LauncherByHand, TheTurnEndsEvenIfTheWindowIsResizedDuringIt) {
  for (int framesAfterShot = 0; framesAfterShot < 150; framesAfterShot += 10) {
    SCOPED_TRACE(framesAfterShot);
    PlayInput("1 tap 540,1200");
    world.Play(framesAfterShot / 60.);
    Engine::Screen::SetSize(1080, framesAfterShot % 20 ? 2400 : 1920);
    const auto isOver = [&] { return level->State() != GameplayService::States::Playing; };
    for (int i = 0; i < 1200 && !Ready() && !isOver(); ++i) world.Step();
    if (isOver()) break;
    ASSERT_TRUE(Ready()) << level->Rack().DescribeWaits();
    EXPECT_TRUE(level->Rack().IsReadyForNextMove()) << level->Rack().DescribeWaits();
  }
  EXPECT_GT(watcher.shots.size(), 8u) << "the level was over too early to try enough moments";
}

// Each line of a script names a frame, what a finger does in it, and a pixel.
TEST_F(LauncherByHand, ForgetsAnAimWhenTheWindowLosesTheFocus) {
  PlayInput("1 mousedown 700,1200\n20 mousemove 720,1200");
  EXPECT_EQ(launcher->CurrentState(), Launcher::LauncherState::PreviewShot);
  Engine::App::OnFocus()(false);
  PlayInput("1 mousemove 300,1200\n5 mouseup 300,1200");
  EXPECT_TRUE(watcher.shots.empty());
  Engine::App::OnFocus()(true);
  PlayInput("1 mousedown 700,1200\n20 mouseup 700,1200");
  EXPECT_EQ(watcher.shots.size(), 1u);
}

}  // namespace
}  // namespace QIV::Gameplay
