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

// A player who taps on while a screen opens or closes spends nothing, even if each tap would hit the button.
// A calm tap then does.
TEST(TappingOn, SpendsNothingThroughAButtonThatAppearsMeanwhile) {
  using Game = ChallengeScreensGame;
  const auto outOfLives = [](Game& game) {
    LivesService::Instance().SetLives(0);
    EXPECT_TRUE(game.Tap("MetagameUI/Play"));
  };
  const auto outOfCoins = [](Game& game) {
    Game::User().ConsumeCoins(Game::User().Coins);
    EXPECT_TRUE(game.EmptyQueue());
    EXPECT_TRUE(game.Tap("MetagameUI/PetShop"));
  };
  const auto outOfBubbles = [](Game& game) {
    EXPECT_TRUE(game.EnterLevel());
    game.Play(1);
    Game::OpenContinueOffer();
  };
  constexpr double quick = 0.4, shooting = 0.8, slow = 1;  // seconds between taps
  const auto shootingOn = [](Game& game) {
    EXPECT_TRUE(game.EnterLevel());
    EXPECT_TRUE(game.ShootFirstBubble());
    Engine::TapTargets::Tap({540, 1200});
    game.Play(shooting);
    Game::OpenContinueOffer();
  };
  const auto leavingChallenge = [](Game& game) {
    EXPECT_TRUE(game.EnterChallengeLevel());
    Game::OpenContinueOffer();
    EXPECT_TRUE(game.Tap("DesperateBuy/Close"));
  };
  constexpr int taps = 8;
  const struct {
    const char* name;
    std::function<void(Game&)> prepare;
    const char* firstTap;  // null: a shot
    const char* costly;
    double secondsBetweenTaps = quick;
  } cases[] = {{"order board", {}, "MetagameUI/OrderBoard", "OrderBoardUI/Buy"},
               {"pet shop", {}, "MetagameUI/PetShop", "Pet20/Buy"},
               {"gem shop", {}, "MetagameUI/Gems", "Coins0/Buy"},
               {"out of coins", outOfCoins, "Pet3/Buy", "ConvertCoinsUI/Confirm"},
               {"out of lives", outOfLives, "OutOfLivesUI/Refill", "PurchaseConfirmUI/Confirm"},
               {"out of bubbles", outOfBubbles, nullptr, "PurchaseConfirmUI/Continue"},
               {"shoots on", shootingOn, nullptr, "PurchaseConfirmUI/Continue", shooting},
               {"keeps playing a challenge", leavingChallenge, "DontLeave/Stay", "DesperateBuy/Buy"},
               {"slow taps there", leavingChallenge, "DontLeave/Stay", "DesperateBuy/Buy", slow}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Game game;
    ASSERT_TRUE(game.Begin({.online = true}));
    Game::User().AddCoins(10'000);
    ASSERT_TRUE(game.EmptyQueue());
    if (c.prepare) c.prepare(game);
    Engine::Vec2 pixel(540, 1200);
    if (c.firstTap) {
      ASSERT_TRUE(game.Until([&] { return Game::CanTap(c.firstTap); }));
      game.Play(1);
      pixel = Engine::TapTargets::Find(c.firstTap)->pixel;
    }

    const int coins = Game::User().Coins, gems = Game::User().Gems;
    for (int i = 0; i < taps; ++i) {
      if (const auto target = Engine::TapTargets::Find(c.costly); target && c.secondsBetweenTaps < slow)
        pixel = target->pixel;
      Engine::TapTargets::Tap(pixel);
      game.Play(c.secondsBetweenTaps);
    }
    EXPECT_EQ(Game::User().Coins, coins);
    EXPECT_EQ(Game::User().Gems, gems);
    EXPECT_TRUE(game.Tap(c.costly));
    EXPECT_TRUE(game.Until([&] { return Game::User().Coins < coins || Game::User().Gems < gems; }, 10));
  }
}

// Who knows the dialog may confirm as soon as it accepts taps.
TEST_F(SecondTap, AQuickButDeliberateTapConfirmsThePurchase) {
  ASSERT_TRUE(Arrive());
  LivesService::Instance().SetLives(0);
  ASSERT_TRUE(Tap("MetagameUI/Play"));
  ASSERT_TRUE(Tap("OutOfLivesUI/Refill"));
  ASSERT_TRUE(Until([] { return CanTap("PurchaseConfirmUI/Confirm"); }));
  Engine::TapTargets::Tap(Engine::TapTargets::Find("PurchaseConfirmUI/Confirm")->pixel);
  EXPECT_TRUE(Until([] { return Lives() == allLives; }, 10));
}

TEST_F(SecondTap, AQuickPlayerNeedsNoLongPauseToBuyAPet) {
  ASSERT_TRUE(Arrive());
  User().AddCoins(1000);
  ASSERT_TRUE(EmptyQueue());
  ASSERT_TRUE(Tap("MetagameUI/PetShop"));
  Play(0.4);
  ASSERT_TRUE(CanTap("Pet20/Buy"));
  const Engine::Vec2 pixel = Engine::TapTargets::Find("Pet20/Buy")->pixel;
  Engine::TapTargets::Tap(pixel);  // too early
  Play(0.5);
  Engine::TapTargets::Tap(pixel);
  EXPECT_TRUE(Until([] { return User().InventoryContainsPet(PetId{20}); }, 10));
}

}  // namespace

}  // namespace QIV
