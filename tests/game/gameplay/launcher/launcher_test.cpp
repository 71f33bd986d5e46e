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

  /// Returns the pixel at this offset from the loaded bubble, in world units.
  Vec2 PixelAt(Vec2 fromLoadedBubble) const {
    const Vec3 bubble = launcher->BubbleHolder().FirstSlot().BubblePosition();
    return Vec2(level->GameplayCamera()->WorldToScreen(bubble + Vec3(fromLoadedBubble, 0)));
  }
  Vec2 PixelOfSlot(std::size_t slot) const {
    return Vec2(
        level->GameplayCamera()->WorldToScreen(launcher->BubbleHolder().Slots()[slot].TargetPosition()));
  }
  /// Returns the first pixel on the way from `from` in this direction that the HUD covers.
  Vec2 PixelWhereHudBegins(Vec2 from, Vec2 direction) const {
    std::vector<Engine::UIHit> hits;
    for (float distance = 0; distance < 30; distance += 0.1f) {
      const Vec2 pixel = PixelAt(from + direction * distance);
      Engine::UIEvents::HitsAt(pixel, hits);
      if (!hits.empty()) return pixel;
    }
    ADD_FAILURE() << "there is no HUD in this direction";
    return PixelAt(from);
  }
  /// `finger` is the number of a finger or of a mouse button.
  void Touch(Engine::InputEvent::Kind kind, Vec2 fromLoadedBubble, int finger = 0) {
    Engine::Input::Take({kind, finger, PixelAt(fromLoadedBubble)});
    world.Play(0.3);
  }
  void TapFor(double seconds, Vec2 pixel) {
    Engine::Input::Take({Engine::InputEvent::Kind::TouchDown, 0, pixel});
    world.Play(seconds);
    Engine::Input::Take({Engine::InputEvent::Kind::TouchUp, 0, pixel});
    world.Step();
  }
  /// Screens pause the gestures in this way.
  void PauseGestures() { ServiceLocator::GetInputService()->Pause(level, {.gestures = true}); }
  void ResumeGestures() { ServiceLocator::GetInputService()->UnPause(level); }

  void SetBubbleCount(std::size_t count) {
    auto& holder = launcher->BubbleHolder();
    while (holder.Slots().size() < count) holder.AddBubbleSlot({.refill = true, .showVisuals = true});
    while (holder.Slots().size() > count) holder.RemoveSpecialBubbleSlot();
    world.Play(1);  // until they have moved into place
  }
  /// Calls the bubbles in the launcher A, B, C …, beginning with the loaded one.
  void NameBubbles() {
    namedBubbles.clear();
    for (const auto& slot : launcher->BubbleHolder().Slots()) namedBubbles.push_back(slot.Bubble());
  }
  char NameOf(const ILaunchableBubble* bubble) const {
    return static_cast<char>('A' + (std::ranges::find(namedBubbles, bubble) - namedBubbles.begin()));
  }
  /// Returns the names of the bubbles in the launcher, beginning with the loaded one, as in "BCA".
  std::string BubbleOrder() const {
    std::string names;
    for (const auto& slot : launcher->BubbleHolder().Slots()) names += NameOf(slot.Bubble());
    return names;
  }

  /// Fills the charge bar. A moment later, the launcher gets the special bubble for it.
  void EarnSpecialBubble() {
    level->DrainCharger(/*percent=*/-99);  // a negative percentage charges the bar
    dynamic_cast<Charger&>(*level->UI()->Charger()).ChargeBarTapped();  // gives it a bubble, which fills it
  }

  /// `watcher.shots` doesn't include the shot that starts the turn.
  void StartTurnWithUncountedShot() {
    PlayInput("1 down 900,1200\n30 up 900,1200");
    ASSERT_FALSE(Ready());
    watcher.shots.clear();
  }

  // Places, as seen from the loaded bubble.
  static constexpr Vec2 swapButton{-2.2f, -2.8f}, basket{-4.6f, -2.1f};
  static constexpr Vec2 startOfPull{0, -1.2f}, endOfPull{0.3f, -3};

  Engine::TestWorld world;
  GameplayService* level = nullptr;
  Launcher* launcher = nullptr;
  Watcher watcher;
  std::vector<const ILaunchableBubble*> namedBubbles;
};

// A second finger could swap the bubbles. In a level, it is often only a thumb that holds the device.
// Each line of a script names a frame, what a finger does in it, and a pixel.
TEST_F(LauncherByHand, LevelsIgnoreASecondFinger) {
  const ILaunchableBubble* loadedBubble = launcher->ActiveBubble();
  PlayInput("1 down 700,1200\n20 down 200,1300 finger=1\n26 up 200,1300 finger=1\n40 up 700,1200");
  ASSERT_EQ(watcher.shots.size(), 1u);
  EXPECT_EQ(watcher.shots[0].BubbleTransform.Get(), &loadedBubble->BubbleObject())
      << "the second finger has swapped the bubbles";

  level->Clear();  // the player leaves the level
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

// Each line of a script names a frame, what a finger does in it, and a pixel.
TEST_F(LauncherByHand, ASecondFingerOrARightClickSwapsTheBubblesOnceUnlessItPressesAButton) {
  Engine::Input::SetMultiTouch(true);
  world.Place("Screen +Canvas +HitTest\n  Button at=bottomleft size=300,300 +Image +Button");
  const struct {
    const char* name;
    std::string script;
    bool swaps;
  } cases[] = {
      {"two fingers at once",
       "1 down 300,1200\n1 down 700,1200 finger=1\n5 up 300,1200\n6 up 700,1200 finger=1", true},
      {"right mouse button", "1 mousedown 300,1200 button=1\n3 mouseup 300,1200 button=1", true},
      {"the other finger presses a button",
       "1 down 700,1200\n5 down 100,100 finger=1\n8 up 100,100 finger=1\n30 cancel 700,1200", false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ILaunchableBubble* before = launcher->ActiveBubble();
    PlayInput(c.script);
    world.Play(0.5);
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

// Above the launcher, a finger aims, and the shot flies towards it. Below the launcher, a finger pulls, and
// the shot flies the opposite way, as with a slingshot. A finger that comes down on the loaded bubble, or
// just above it, does neither until it has moved away.
TEST_F(LauncherByHand, ShootsOnlyInUsableDirections) {
  const struct {
    const char* name;
    Vec2 fingerDown, fingerUp;  // from the loaded bubble
    bool shoots;
  } cases[] = {
      {"an aim at 73 degrees from straight up, just within the limit", {5.7f, 1.75f}, {5.7f, 1.75f}, true},
      {"an aim that is too flat", {5.7f, 1.3f}, {5.7f, 1.3f}, false},
      {"a tap on the loaded bubble", {0.1f, 0.4f}, {0.1f, 0.4f}, false},
      {"a pull that begins just above the loaded bubble", {0.2f, 1.2f}, {0.4f, -3}, true},
      {"a pull that ends on the swap button", {-0.3f, -1.2f}, swapButton, true},
      {"a quick pull from the loaded bubble onto the swap button", {0, 0}, swapButton, true},
      {"a pull from the basket", basket, {-3.4f, -3}, true},
      {"an aim that ends on the swap button", {0, 3}, swapButton, false},
      {"a tap that slips from the swap button to the charge bar", swapButton, {-2.2f, -3.48f}, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    WaitUntilReady();
    watcher.shots.clear();
    using enum Engine::InputEvent::Kind;
    Touch(MouseDown, c.fingerDown);
    Touch(MouseMove, c.fingerUp);
    Touch(MouseUp, c.fingerUp);
    EXPECT_EQ(watcher.shots.size(), c.shoots ? 1u : 0u);
  }
}

TEST_F(LauncherByHand, AQuickPullOrFlickShootsEvenIfItEndsOnTheHud) {
  const struct {
    const char* name;
    Vec2 start, direction;  // from the loaded bubble
  } cases[] = {{"a pull down onto the charge bar", {0, -1}, {0.05f, -1}},
               {"a flick up onto the counters", {0.5f, 3}, {0.05f, 1}}};
  using enum Engine::InputEvent::Kind;
  for (const int screenHeight : {1920, 2400})
    for (const auto& c : cases) {
      SCOPED_TRACE(c.name + std::string(", screen height ") + std::to_string(screenHeight));
      Engine::Screen::SetSize(1080, screenHeight);
      WaitUntilReady();
      watcher.shots.clear();

      const Vec2 start = PixelAt(c.start), end = PixelWhereHudBegins(c.start, c.direction);
      Engine::Input::Take({TouchDown, 0, start});
      world.Step();
      constexpr int frames = 8;
      for (int i = 1; i <= frames; ++i) {
        Engine::Input::Take({TouchMove, 0, glm::mix(start, end, static_cast<float>(i) / frames)});
        world.Step();
      }
      Engine::Input::Take({TouchUp, 0, end});
      world.Play(0.1);

      EXPECT_EQ(watcher.shots.size(), 1u);
      EXPECT_EQ(launcher->CurrentState(), Launcher::LauncherState::Idle);
    }
}

TEST_F(LauncherByHand, SwappingNeverShoots) {
  const auto take = [&](Engine::InputEvent::Kind kind, Vec2 fromLoadedBubble, int button = 0) {
    Engine::Input::Take({kind, button, PixelAt(fromLoadedBubble)});
    world.Step();
  };
  using enum Engine::InputEvent::Kind;
  constexpr Vec2 pull{-0.1f, -1.4f};

  // A right click swaps the bubbles during a pull, which is over then.
  take(MouseDown, {0, -1.2f});
  take(MouseMove, pull);
  take(MouseDown, pull, /*button=*/1);
  take(MouseUp, pull, /*button=*/1);
  take(MouseUp, pull);
  ASSERT_FALSE(launcher->AllowInput()) << "the launcher must block input while the bubbles move";
  WaitUntilReady();

  // The swap button doesn't shoot either when swapping is forbidden, as with a power-up.
  launcher->BubbleHolder().AllowSwapping = false;
  take(MouseDown, swapButton);
  take(MouseUp, swapButton);
  world.Play(0.1);
  EXPECT_TRUE(watcher.shots.empty());
}

TEST_F(LauncherByHand, ATapBesideOrBelowTheLauncherShootsNothing) {
  SetBubbleCount(3);
  const struct {
    const char* on;
    Vec2 fromLoadedBubble;
  } cases[] = {
      {"the basket", basket}, {"the pet's feet", {4.6f, -2.2f}}, {"the launcher's foot", {0, -1.5f}}};
  for (const auto& c : cases)
    for (const double seconds : {0.05, 0.5}) {
      SCOPED_TRACE(c.on + std::string(", for ") + std::to_string(seconds) + " s");
      WaitUntilReady();
      const Vec2 pixel = PixelAt(c.fromLoadedBubble);
      Engine::Input::Take({Engine::InputEvent::Kind::TouchDown, 0, pixel});
      world.Play(seconds);
      const Vec2 end = pixel + Vec2(5, -5);  // no finger keeps still
      Engine::Input::Take({Engine::InputEvent::Kind::TouchUp, 0, end});
      world.Play(0.1);
      EXPECT_TRUE(watcher.shots.empty());
    }
}

// Before each tap, the bubbles in the launcher are called A, B, C … A is the loaded one.
TEST_F(LauncherByHand, ATapOnAWaitingBubbleLoadsItAndATapOnTheSwapButtonLoadsTheNextOne) {
  launcher->BubbleHolder().OnBubbleExchanged.RegisterListener(Engine::Listen<&Watcher::Exchanged>(&watcher));
  const struct {
    std::string_view order, tapped, orderAfterTap;
  } cases[] = {
      {"ABC", "B", "BCA"},   {"ABC", "C", "CAB"},   {"ABC", "swap button", "BCA"},  {"ABCD", "B", "BCDA"},
      {"ABCD", "C", "CDAB"}, {"ABCD", "D", "DABC"}, {"ABCD", "swap button", "BCDA"}};
  for (const auto& c : cases)
    for (const double secondsOfTap : {0.05, 0.5}) {
      SCOPED_TRACE(std::string(c.order) + ", tap on " + std::string(c.tapped) + " for " +
                   std::to_string(secondsOfTap) + " s");
      SetBubbleCount(c.order.size());
      NameBubbles();
      watcher.exchanges = 0;

      TapFor(secondsOfTap,
             c.tapped == "swap button" ? PixelAt(swapButton) : PixelOfSlot(c.order.find(c.tapped)));
      world.Play(0.5);

      EXPECT_EQ(BubbleOrder(), c.orderAfterTap);
      EXPECT_EQ(watcher.exchanges, 1);
      EXPECT_TRUE(watcher.shots.empty());
    }
}

TEST_F(LauncherByHand, TapsLoadNoOtherBubbleWhileAPowerUpForbidsIt) {
  launcher->BubbleHolder().OnBubbleExchanged.RegisterListener(Engine::Listen<&Watcher::Exchanged>(&watcher));
  SetBubbleCount(4);
  NameBubbles();
  launcher->BubbleHolder().AllowSwapping = false;  // as power-ups do
  for (const Vec2 pixel : {PixelOfSlot(1), PixelOfSlot(2), PixelOfSlot(3), PixelAt(swapButton)})
    for (const double secondsOfTap : {0.05, 0.5}) {
      TapFor(secondsOfTap, pixel);
      world.Play(0.5);
      EXPECT_EQ(BubbleOrder(), "ABCD");
      EXPECT_EQ(watcher.exchanges, 0);
      EXPECT_TRUE(watcher.shots.empty());
    }
}

// The fourth bubble lies in front of the HUD's swap button, which also works while gestures are paused. It
// must not load the next bubble instead.
TEST_F(LauncherByHand, ATapOnTheFourthBubbleLoadsItEvenIfTheTapBeganDuringAPause) {
  SetBubbleCount(4);
  NameBubbles();
  PauseGestures();  // as while the rack scrolls in
  Engine::Input::Take({Engine::InputEvent::Kind::TouchDown, 0, PixelOfSlot(3)});
  world.Play(0.1);
  ResumeGestures();
  Engine::Input::Take({Engine::InputEvent::Kind::TouchUp, 0, PixelOfSlot(3)});
  world.Play(0.5);
  EXPECT_EQ(BubbleOrder(), "DABC");
}

// For half a second after a screen has closed, a tap near the last touch on the screen is probably the second
// half of a double tap. Each line of a touch names a frame, what the finger does in it, and a pixel.
TEST_F(LauncherByHand, TheSecondTapOfADoubleTapThatHasClosedAScreenShootsNothing) {
  const std::string samePlace = "700,1200", almostSamePlace = "705,1200";
  const std::string sameTap = "1 down " + samePlace + "\n6 up " + almostSamePlace;
  const struct {
    const char* name;
    double secondsAfterScreen;
    std::string touch;
    bool shoots;
  } cases[] = {{"a quick second tap", 0.05, sameTap, false},
               {"a slow second tap", 0.4, sameTap, false},
               {"a tap after more than half a second", 0.6, sameTap, true},
               {"a tap elsewhere", 0.05, "1 tap 540,1200", true},
               {"a finger that rests", 0.05, "1 down " + samePlace + "\n30 up " + samePlace, true},
               {"a quick aim", 0.05, "1 down " + samePlace + "\n4 move 600,1200\n6 up 600,1200", true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    WaitUntilReady();
    watcher.shots.clear();

    PauseGestures();  // as the screen does while it is open
    PlayInput("1 tap " + samePlace);
    world.Play(0.7);  // the screen closes slowly
    ResumeGestures();
    world.Play(c.secondsAfterScreen);
    PlayInput(c.touch);

    EXPECT_EQ(watcher.shots.size(), c.shoots ? 1u : 0u);
    EXPECT_EQ(launcher->CurrentState(), Launcher::LauncherState::Idle);
  }
}

// If a screen closes between two taps at the same place, the second one shoots nothing, as it counts as part
// of a double tap on the screen. The end of a turn must not have this effect.
TEST_F(LauncherByHand, ATapRightAfterATurnShootsEvenAfterATapDuringTheTurn) {
  StartTurnWithUncountedShot();                 // watcher.shots doesn't include this shot
  PlayInput("1 down 540,1200\n6 up 540,1200");  // a tap during the turn
  WaitUntilReady();                             // until the turn is over
  PlayInput("1 tap 540,1200");
  EXPECT_EQ(watcher.shots.size(), 1u) << "the tap after the turn must shoot";
}

// The banner shows the goal when a level starts, and closes by itself or after a tap. If it closes by itself,
// a tap in the next 0.8 seconds was probably meant to skip it. A finger that rests or moves aims at once.
// Each line of a touch names a frame, what the finger does in it, and a pixel.
TEST_F(LauncherByHand, ATapThatComesTooLateToSkipTheBannerShootsNothing) {
  const std::string tap = "1 down 540,1200\n6 up 545,1200", tapElsewhere = "1 down 200,1000\n6 up 200,1000";
  const std::string rest = "1 down 540,1200\n30 up 540,1200";
  const std::string quickAim = "1 down 540,1200\n4 move 440,1200\n6 up 440,1200";
  const struct {
    const char* name;
    bool isSkipped;  // the player has tapped the banner away
    double secondsAfterBanner;
    std::string touch;
    bool shoots;
  } cases[] = {{"a tap as soon as the banner has closed", false, 0, tap, false},
               {"a tap elsewhere, just before the 0.8 seconds are over", false, 0.65, tapElsewhere, false},
               {"a tap when they are over", false, 0.85, tap, true},
               {"a finger that rests", false, 0, rest, true},
               {"a quick aim", false, 0, quickAim, true},
               {"a tap after a skipped banner", true, 0, tap, true}};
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
    if (c.isSkipped) PlayInput("30 tap 800,1500");
    WaitUntilReady();
    world.Play(c.secondsAfterBanner);
    PlayInput(c.touch);
    EXPECT_EQ(watcher.shots.size(), c.shoots ? 1u : 0u);
  }
}

// Bubbles move forward after a shot, and when a tap has loaded one. A tap right after that was meant for the
// bubble that was there before. So the second half of a double tap loads the same bubble again. The letters
// A, B, C … stand for the bubbles at first, by their slots: A in slot 0 is loaded, B waits in slot 1, and so
// on.
TEST_F(LauncherByHand, ATapOnAWaitingBubbleLoadsTheOneThatThePlayerHasSeenThere) {
  constexpr std::size_t slotOfSwapButton = 0;  // no waiting bubble has this slot
  enum class When { WithoutShot, DuringTurn, AfterTurn };
  const struct {
    const char* name;
    std::size_t bubbles = 3;
    When when = When::WithoutShot;
    double seconds = 0;  // from the shot or from the end of its turn to the tap
    std::size_t tappedSlot;
    int taps = 1;
    char loaded;
  } cases[] = {
      {.name = "a double tap", .bubbles = 2, .tappedSlot = 1, .taps = 2, .loaded = 'B'},
      {.name = "a double tap with three bubbles", .tappedSlot = 1, .taps = 2, .loaded = 'B'},
      {.name = "a double tap on the third bubble", .tappedSlot = 2, .taps = 2, .loaded = 'C'},
      {.name = "a double tap on the fourth bubble", .bubbles = 4, .tappedSlot = 3, .taps = 2, .loaded = 'D'},
      {.name = "a tap as soon as the bubbles have moved",
       .when = When::AfterTurn,
       .tappedSlot = 2,
       .loaded = 'C'},
      {.name = "a tap before the player has seen the bubbles move",
       .when = When::AfterTurn,
       .seconds = 0.2,
       .tappedSlot = 2,
       .loaded = 'C'},
      {.name = "a tap after the player has seen the bubbles move, C into slot 1",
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
      {.name = "a double tap on the swap button, which loads the next bubble twice",
       .tappedSlot = slotOfSwapButton,
       .taps = 2,
       .loaded = 'C'}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    SetBubbleCount(c.bubbles);
    WaitUntilReady();
    world.Play(1);
    NameBubbles();
    if (c.when != When::WithoutShot) {
      StartTurnWithUncountedShot();
      if (c.when == When::AfterTurn) WaitUntilReady();
      world.Play(c.seconds);
    }
    for (int i = 0; i < c.taps; ++i) {
      TapFor(0.08, c.tappedSlot == slotOfSwapButton ? PixelAt(swapButton) : PixelOfSlot(c.tappedSlot));
      world.Play(0.15);
    }
    WaitUntilReady();
    world.Play(0.5);
    EXPECT_EQ(NameOf(launcher->ActiveBubble()), c.loaded);
  }
}

// Each line of a script names a frame, what the finger does in it, and a pixel.
TEST_F(LauncherByHand, AFingerThatComesDownDuringATurnAimsAsSoonAsTheLauncherIsReady) {
  const std::string rack = "540,1200", leftOfRack = "300,1200", menuButton = "1014,1858";
  const std::string launcherFoot = "540,360", belowLauncher = "560,200", onSwapButton = "400,330";
  const struct {
    const char* name;
    std::string duringTurn, whenReady;
    bool shoots;
  } cases[] = {
      {"a finger that rests", "1 down " + rack, "10 up " + rack, true},
      {"a finger that aims", "1 down " + rack + "\n8 move " + leftOfRack, "2 up " + leftOfRack, true},
      {"a pull", "1 down " + launcherFoot + "\n8 move " + belowLauncher, "10 up " + belowLauncher, true},
      {"a pull that ends on the swap button", "1 down " + launcherFoot + "\n8 move " + onSwapButton,
       "10 up " + onSwapButton, true},
      {"a tap that ends during the turn", "1 down " + rack + "\n6 up " + rack, "", false},
      {"a finger that came down on another button", "1 down " + menuButton + "\n8 move " + rack,
       "10 up " + rack, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    WaitUntilReady();
    world.Play(1);

    StartTurnWithUncountedShot();
    PlayInput(c.duringTurn);
    WaitUntilReady();
    world.Play(0.1);
    EXPECT_EQ(launcher->CurrentState() == Launcher::LauncherState::PreviewShot, c.shoots);

    PlayInput(c.whenReady);
    EXPECT_EQ(watcher.shots.size(), c.shoots ? 1u : 0u);
  }
}

TEST_F(LauncherByHand, AFingerThatCameDownOnAScreenShootsNothingAfterTheScreenHasClosed) {
  PauseGestures();  // as the screen does while it is open
  PlayInput("1 down 540,1200\n40 move 300,1200");
  ResumeGestures();
  PlayInput("30 up 300,1200");
  EXPECT_TRUE(watcher.shots.empty());
}

// A tap on the waiting bubble in slot 1 loads it. Here it comes just before the launcher gets the special
// bubble.
TEST_F(LauncherByHand, ATapOnAWaitingBubbleDoesNotKeepTheSpecialBubbleAway) {
  EarnSpecialBubble();
  world.Play(0.1);  // the special bubble isn't there yet
  TapFor(0.1, PixelOfSlot(1));
  WaitUntilReady();
  world.Play(1);
  EXPECT_TRUE(BubbleTypeExtension::IsSpecialPower(launcher->ActiveBubble()->Type()))
      << "the special bubble must be loaded, not the tapped one";
}

// During a turn, the player taps the third bubble, and then puts a finger on the rack. When the turn is over,
// the third bubble moves into the launcher. After that, the finger aims with it.
TEST_F(LauncherByHand, AFingerThatComesDownAfterATapOnAWaitingBubbleAimsWithThatBubble) {
  const struct {
    const char* name;
    double secondsAfterTurn;
    std::size_t shots;
  } cases[] = {{"the finger is lifted while the tapped bubble still moves", 0.05, 0},
               {"the finger is lifted later", 0.5, 1}};
  SetBubbleCount(3);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    WaitUntilReady();
    world.Play(1);
    const ILaunchableBubble* third = launcher->BubbleHolder().Slots()[2].Bubble();

    StartTurnWithUncountedShot();
    TapFor(0.05, PixelOfSlot(2));
    PlayInput("3 down 300,1200");
    WaitUntilReady();  // the turn is over, and only now the tapped bubble begins to move
    world.Play(c.secondsAfterTurn);
    EXPECT_EQ(launcher->ActiveBubble(), third);
    PlayInput("1 up 300,1200");

    EXPECT_EQ(watcher.shots.size(), c.shots);
    EXPECT_EQ(launcher->CurrentState(), Launcher::LauncherState::Idle)
        << "the launcher must not aim any more";
  }
}

// A right click (button=1) swaps the bubbles during an aim. Then the button that aims is released.
TEST_F(LauncherByHand, AFingerThatIsLiftedWhileTheBubblesMoveAimsNoLonger) {
  PlayInput("1 mousedown 700,1200\n20 mousedown 700,1200 button=1\n22 mouseup 700,1200");
  ASSERT_FALSE(launcher->AllowInput()) << "the launcher must block input while the bubbles move";
  WaitUntilReady();  // until the bubbles have moved
  EXPECT_TRUE(launcher->ReadyForUsage()) << "the launcher must not aim any more";
}

TEST_F(LauncherByHand, ATapRightAfterTheSpecialBubbleWasLoadedDoesNotShootIt) {
  const auto isReady = [&] {
    return launcher->AllowInput() && BubbleTypeExtension::IsSpecialPower(launcher->ActiveBubble()->Type());
  };
  EarnSpecialBubble();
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

// A pull aims from below the launcher, like a slingshot, and shoots when the finger is lifted. The basket
// lies beside the launcher. A touch there shoots nothing, unless it continues the pull.
TEST_F(LauncherByHand, APullThatEndedDuringAPauseIsNotContinuedByTheNextTouch) {
  using enum Engine::InputEvent::Kind;
  Touch(TouchDown, startOfPull);
  Touch(TouchMove, endOfPull);
  PauseGestures();
  Touch(TouchUp, endOfPull);  // the launcher doesn't notice this
  Touch(TouchDown, basket);
  ResumeGestures();
  world.Play(0.2);
  Touch(TouchUp, basket);
  EXPECT_TRUE(watcher.shots.empty());
}

TEST_F(LauncherByHand, APullGoesOnAfterASecondFingerHasSwappedTheBubbles) {
  Engine::Input::SetMultiTouch(true);  // levels switch it off
  const ILaunchableBubble* waiting = WaitingBubble();
  using enum Engine::InputEvent::Kind;
  Touch(TouchDown, startOfPull);
  Touch(TouchMove, endOfPull);
  Touch(TouchDown, basket, /*finger=*/1);
  Touch(TouchUp, basket, /*finger=*/1);
  EXPECT_EQ(launcher->ActiveBubble(), waiting);
  EXPECT_TRUE(watcher.shots.empty());
  Touch(TouchUp, endOfPull);
  EXPECT_EQ(watcher.shots.size(), 1u);
}

// A finger that moves from the basket pulls, and so it shoots. Here it rests, and only the finger of the shot
// before has pulled.
TEST_F(LauncherByHand, AFingerThatRestsOnTheBasketDuringATurnShootsNothing) {
  using enum Engine::InputEvent::Kind;
  Touch(TouchDown, startOfPull);
  Touch(TouchMove, endOfPull);
  Touch(TouchUp, endOfPull);
  ASSERT_EQ(watcher.shots.size(), 1u);
  watcher.shots.clear();
  Touch(TouchDown, basket);
  WaitUntilReady();
  Touch(TouchUp, basket);
  EXPECT_TRUE(watcher.shots.empty());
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
