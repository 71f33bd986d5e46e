// A hurried second tap, wherever on the button of the first one, never hits what costs something.
#include "engine/ui/canvas.h"
#include "engine/ui/ui_events.h"
#include "game/metagame/events/challenge/challenge_screens_game.h"

namespace QIV {

namespace {

class SecondTap : public testing::Test, public ChallengeScreensGame {
 protected:
  /// Taps `button`. True if, within `seconds`, a second tap at the same place could press `costly`.
  bool SecondTapCouldPress(std::string_view costly, std::string_view button, double seconds) {
    EXPECT_TRUE(Until([&] { return CanTap(button); }, 10)) << button;
    Play(0.5);
    const std::vector<Engine::Vec2> pixels = PixelsOf(*Engine::TapTargets::Find(button)->object);
    EXPECT_TRUE(Tap(button));
    for (double past = 0; past < seconds; past += 0.05) {
      if (std::ranges::any_of(pixels, [&](Engine::Vec2 pixel) { return Presses(pixel, costly); }))
        return true;
      Play(0.05);
    }
    EXPECT_TRUE(Until([&] { return CanTap(costly); }, 2))
        << "the costly button must appear, or this test proves nothing";
    return false;
  }

 private:
  static std::vector<Engine::Vec2> PixelsOf(const Engine::SceneObject& button) {
    constexpr int steps = 16;
    Engine::Rect& rect = *Engine::Rect::Of(button);
    const Engine::Camera* camera = rect.GetCanvas()->GetCamera();
    std::vector<Engine::Vec2> pixels;
    for (int i = 0; i <= steps; ++i)
      for (int j = 0; j <= steps; ++j) {
        const Engine::Vec2 share = Engine::Vec2(i, j) / static_cast<float>(steps) - 0.5f;
        const Engine::Vec3 point =
            button.GetTransform().PointToWorld(Engine::Vec3(rect.Area().Centre() + share * rect.Size(), 0));
        pixels.emplace_back(camera ? camera->WorldToScreen(point) : point);
      }
    return pixels;
  }
  static bool Presses(Engine::Vec2 pixel, std::string_view button) {
    std::vector<Engine::UIHit> hits;
    Engine::UIEvents::HitsAt(pixel, hits);
    const Engine::SceneObject* hit = hits.empty() ? nullptr : hits[0].object.Get();
    while (hit && !Engine::TapTargets::Matches(*hit, button)) hit = hit->Parent();
    return hit;
  }
};

constexpr double secondsOfHurry = 0.6, secondsOfPatience = 3;

// After a tap on a button, another tap at the same place must not press the costly one of the next dialog.
TEST_F(SecondTap, OnLeaveLevelNeverConfirmsGivingUp) {
  ASSERT_TRUE(Begin({}));
  for (const bool isChallenge : {false, true}) {
    SCOPED_TRACE(isChallenge ? "in a challenge" : "in a standard level");
    ASSERT_TRUE(isChallenge ? EnterChallengeLevel() : EnterLevel());
    Level().CurrentTurn().Set(1);  // as if a bubble had been shot
    ASSERT_TRUE(Tap("GameplayUI/Settings"));
    // In a standard level, the dialog's "Cancel" gives up the level.
    const char* giveUp = isChallenge ? "DontLeave/Leave" : "ConfirmUI2Buttons/Cancel";
    EXPECT_FALSE(SecondTapCouldPress(giveUp, /*button=*/"SettingsUI/Leave", secondsOfPatience));
    ASSERT_TRUE(Tap(giveUp));
    if (!isChallenge) {
      ASSERT_TRUE(AwaitIsland());
    }
  }
}

// After a tap on a button, another tap at the same place must not press the costly one of the next dialog.
TEST_F(SecondTap, OnRefillDoesNotConfirmThePurchase) {
  ASSERT_TRUE(Arrive());
  LivesService::Instance().SetLives(0);
  ASSERT_TRUE(Tap("MetagameUI/Play"));
  EXPECT_FALSE(
      SecondTapCouldPress("PurchaseConfirmUI/Confirm", /*button=*/"OutOfLivesUI/Refill", secondsOfHurry));
}

// After a tap on a button, another tap at the same place must not press the costly one of the next dialog.
TEST_F(SecondTap, OnKeepPlayingDoesNotBuyBubbles) {
  ASSERT_TRUE(Begin({.online = true}));
  ASSERT_TRUE(EnterChallengeLevel());
  OpenContinueOffer();
  ASSERT_TRUE(Tap("DesperateBuy/Close"));
  EXPECT_FALSE(SecondTapCouldPress("DesperateBuy/Buy", /*button=*/"DontLeave/Stay", secondsOfPatience));
}

// A player who taps on and on while a dialog opens buys nothing, even if each tap would hit the price.
TEST_F(SecondTap, AndAThirdDoNotConfirmThePurchase) {
  ASSERT_TRUE(Arrive());
  LivesService::Instance().SetLives(0);
  ASSERT_TRUE(Tap("MetagameUI/Play"));
  ASSERT_TRUE(Tap("OutOfLivesUI/Refill"));
  ASSERT_TRUE(Until([] { return CanTap("PurchaseConfirmUI/Confirm"); }));
  const Engine::Vec2 price = Engine::TapTargets::Find("PurchaseConfirmUI/Confirm")->pixel;
  ASSERT_TRUE(Tap("PurchaseConfirmUI/Cancel"));

  ASSERT_TRUE(Tap("OutOfLivesUI/Refill"));
  const int gems = User().Gems;
  for (int taps = 0; taps < 8; ++taps) {
    Engine::TapTargets::Tap(price);
    Play(0.4);
  }
  EXPECT_EQ(User().Gems, gems);
  Play(0.2);
  Engine::TapTargets::Tap(price);
  EXPECT_TRUE(Until([&] { return User().Gems < gems; }, 10)) << "a calm tap must buy";
}

}  // namespace

}  // namespace QIV
