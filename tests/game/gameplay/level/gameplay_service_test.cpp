// Whole levels, from their start to won or lost.
#include "game/gameplay/level/gameplay_service.h"

#include <map>
#include <set>

#include "../played_level.h"
#include "engine/audio/audio.h"
#include "engine/base/memory.h"
#include "game/core/app.h"
#include "game/core/ids/item_type.h"
#include "game/gameplay/ui/level_objective_ui.h"

namespace QIV::Gameplay {
namespace {

using namespace std::string_literals;
using States = GameplayService::States;

/// A match at the top, and little else.
constexpr const char* small = R"(
  1 1 2 2 3 3 4 4 1 1 2
   1 . . . . . . . . 2
  1 . . . . . . . . . 2)";

Vexo::UIContainer* Top() { return ServiceLocator::GetUIService()->GetTopUIContainer(); }

TEST(GameplayService, SaysAfterEachTurnHowTheLevelStands) {
  PlayedLevel level("shots 100", small);
  GameplayService& service = level.Service();
  struct Heard : Engine::Tracked {
    std::string text;
    void GoesOn() { text += "goes on "; }
    void Ended(bool won) { text += won ? "won " : "lost "; }
    void Empty(bool) { text += "empty "; }
    void Special(Charger*) { text += "special "; }
  } heard;
  service.OnLevelEndConditionFailed().RegisterListener(Engine::Listen<&Heard::GoesOn>(&heard));
  service.OnLevelEnded().RegisterListener(Engine::Listen<&Heard::Ended>(&heard));
  service.OnHopperIsEmpty().RegisterListener(Engine::Listen<&Heard::Empty>(&heard));
  service.OnSpecialBubbleIsRequired().RegisterListener(Engine::Listen<&Heard::Special>(&heard));
  const auto turn = [&](int number) {
    heard.text.clear();
    service.CurrentTurn().Set(number);
    return heard.text;
  };
  EXPECT_EQ(turn(0), "");
  EXPECT_EQ(turn(1), "goes on ");
  static_cast<IGameObjectiveTracker&>(service.ObjectiveTracker()).TopRowClearedValueChanged(11);
  EXPECT_EQ(turn(2), "won ") << "a cleared top row must win, whatever the launcher still has";
  EXPECT_EQ(turn(3), "") << "the win must be reported only once";
}

TEST(GameplayService, BringsTheSpecialBubbleInPlaceOfTheOfferWhenTheLastShotFillsTheBar) {
  // The shot pops 4, and 3 more drop.
  constexpr const char* rack = R"(
    2 2 3 3 4 4 2 2 3 3 4
     . . . . 1 . . . . .
    . . . . 1 1 . . . . .
     . . . 2 . . . . . .
    . . . 3 4 . . . . . .)";
  const struct {
    const char *name, *bar;
    bool special;
  } cases[] = {{"charged by pops", "fullChargeAmount=4 chargePerSecond=400", true},
               {"charged by drops, after the turn's check", "fullChargeAmount=7 chargePerSecond=400", true},
               {"charged by drops, and the bar is slower than the offer",
                "fullChargeAmount=7 chargePerSecond=2", true},
               {"not quite charged", "fullChargeAmount=8 chargePerSecond=400", false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    PlayedLevel level("shots 1", rack, {{"gameplay/ChargerSettings.tree", "+ChargerSettings "s + c.bar}});
    level.ShootColourTo(1, {6, 2});
    EXPECT_EQ(level.host.calls, c.special ? "began " : "began offer lost ");
    const auto& holder = level.Service().LauncherOfLevel().BubbleHolder();
    EXPECT_EQ(holder.ContainsSpecialPower(), c.special);
    EXPECT_EQ(holder.BubbleCount(), c.special ? 1 : 0);
    if (!c.special) continue;
    level.EachFrame = [&] {
      if (level.host.calls.ends_with("offer lost ")) {
        EXPECT_TRUE(level.Service().Rack().IsReadyForNextMove());
      }
    };
    level.ShootAtAngle(-30);  // at once, when an offer may still be due
  }
}

TEST(GameplayService, AsksForTheSpecialBubbleAtOnceWhenTheLauncherIsEmptyAndTheBarFull) {
  PlayedLevel level(
      "shots 1", small,
      {{"gameplay/ChargerSettings.tree", "+ChargerSettings fullChargeAmount=1 chargePerSecond=0.1"}});
  GameplayService& service = level.Service();
  const auto& holder = service.LauncherOfLevel().BubbleHolder();
  ASSERT_TRUE(service.LauncherOfLevel().AskForSacrifice());
  level.Field(0, 2).DestroyBubble(false);
  service.CurrentTurn().Set(1);
  EXPECT_FALSE(holder.ContainsSpecialPower()) << "the special bubble must wait for the charge in flight";
  level.world.Play(0.3);
  EXPECT_TRUE(holder.ContainsSpecialPower()) << "the special bubble must not wait for the bar's animation";

  service.LauncherOfLevel().SpecialBubbleAbort();
  service.CurrentTurn().Set(2);
  EXPECT_TRUE(holder.ContainsSpecialPower());
  EXPECT_EQ(level.host.calls, "began ");
}

TEST(GameplayService, LosesALevelWithoutBubblesWhenAllIsAtRest) {
  PlayedLevel level("shots 2", small);
  GameplayService& service = level.Service();
  level.ShootColourAtAngle(3, 0);
  EXPECT_FALSE(level.Over());
  level.ShootColourAtAngle(4, 10);
  EXPECT_EQ(service.State(), States::Lost);
  EXPECT_TRUE(service.Rack().IsReadyForNextMove());
  level.world.Play(1);
  EXPECT_EQ(level.host.calls, "began offer lost result ");
}

TEST(GameplayService, GoesOnWithBubblesThatComeJustBeforeTheOffer) {
  PlayedLevel level("shots 1", small);
  GameplayService& service = level.Service();
  bool boosted = false;
  level.EachFrame = [&] {
    if (service.CurrentTurn() == 1 && service.Rack().IsReadyForNextMove() && !std::exchange(boosted, true))
      service.BoostAditionalBubbles(2);
  };
  level.ShootColourAtAngle(3, 0);
  EXPECT_EQ(level.host.calls, "began ");
  EXPECT_EQ(service.LauncherOfLevel().FilledSlots(), 2);
}

TEST(GameplayService, GoesOnWithBoughtBubblesAndReportsWhatWasUsed) {
  PlayedLevel level("shots 1", small);
  GameplayService& service = level.Service();
  level.host.declines = false;
  level.EachFrame = [&] {
    if (!level.host.calls.ends_with("offer ")) return;
    level.host.calls += "bought ";
    service.DesperateAction(5, {});
  };
  level.ShootColourAtAngle(3, 0);
  EXPECT_EQ(level.host.calls, "began offer bought ");
  EXPECT_EQ(service.Hopper().RemainingBubbles(), 5);

  for (ItemType used : {ItemType::PowerUpFireball, ItemType::PowerUpClusterBomb, ItemType::PowerUpFireball})
    service.OnPowerUpGotRemoved().CallListeners(used);
  service.OnPowerUpPutBack().CallListeners(ItemType::PowerUpFireball);
  service.PreGameBoostersUses().push_back(ItemType::AimLineExtension);
  std::vector<int> reported;
  level.host.OnReport = [&](const LevelReport& report) {
    reported = {report.desperateBuys, report.remainingBubbles, int(report.preGameBoostersUsed.size())};
    for (const PowerUpUse& use : report.powerUpsUsed) reported.push_back(use.count);
  };
  service.CheatDesperateBuy();
  EXPECT_FALSE(service.LauncherOfLevel().AllowInput());
  service.OnCanceledDesperateBuy().CallListeners();
  EXPECT_EQ(level.host.calls, "began offer bought cheated lost ");
  EXPECT_EQ(reported, (std::vector{1, 5, 1, 2, 1}));

  service.RestartLevel();
  service.OnLevelEnded().CallListeners(false);
  EXPECT_EQ(reported, (std::vector{0, 1, 0})) << "each try must be counted separately";
}

TEST(GameplayService, DrawsTheColoursOfALevelByItsSeed) {
  const std::string row = "? ? ? ? ? ? ? ? ? ? ?\n";
  PlayedLevel level("", row + " ? ? ? ? ? ? ? ? ? ?\n" + row);
  std::vector<std::string> drawn;
  for (const int seed : {7, 8, 7}) {
    level.Service().Level()->SetSeeds(1, std::vector{seed});
    level.Service().RestartLevel();
    drawn.push_back(level.DrawRack());
  }
  EXPECT_EQ(drawn[0], drawn[2]);
  EXPECT_NE(drawn[0], drawn[1]);
}

TEST(GameplayService, DrawsASeedAnewAfterALevelThatWasLeft) {
  PlayedLevel level("", small);
  level.Service().Level()->SetSeeds(1, std::vector{1, 2, 3});
  const auto next = [&] {
    level.Service().RestartLevel();
    level.PlayUntilReady();
    return level.Service().Level()->LevelSeedInfo().seed;
  };
  std::map<int, std::set<int>> followers;
  for (int visit = 0, last = next(); visit < 30; ++visit) {
    const int seed = next();
    followers[std::exchange(last, seed)].insert(seed);
  }
  for (const int seed : {1, 2, 3}) EXPECT_GT(followers[seed].size(), 1u) << seed;
}

TEST(GameplayService, SizesTheHopperAsItsHostSays) {
  PlayedLevel level("shots 30", small);
  GameplayService& service = level.Service();
  level.host.tuning = {.tunedHopperSize = 25, .hopperBonus = 2};
  service.RestartLevel();
  EXPECT_EQ(service.Hopper().RemainingBubbles(), 27);
  service.StartLevel(level.host.LevelToPlay(GameplayMode::DailyChallenge), GameplayMode::DailyChallenge);
  EXPECT_EQ(service.Hopper().RemainingBubbles(), 32) << "event levels must ignore the tuned hopper size";
  EXPECT_EQ(level.host.calls, "began restarted began ");
}

TEST(GameplayService, OffersNothingWhenTheLevelHasBeenLeft) {
  PlayedLevel level("shots 1", small);
  GameplayService& service = level.Service();
  service.LauncherOfLevel().Clear();
  service.LauncherOfLevel().ActivateLauncherState();
  struct Heard : Engine::Tracked {
    int lost = 0;
    void Ended(bool) { ++lost; }
  } heard;
  service.OnLevelEnded().RegisterListener(Engine::Listen<&Heard::Ended>(&heard));
  service.OnHopperIsEmpty().CallListeners(false);
  service.OnHopperIsEmpty().CallListeners(true);
  level.world.Play(0.1);
  service.Clear();
  level.world.Play(3);
  EXPECT_EQ(heard.lost, 0);
}

TEST(GameplayService, GrantsAWonLevelOnceAndBeforeItsCelebration) {
  for (const bool quits : {false, true}) {
    SCOPED_TRACE(quits ? "celebration quit at once" : "celebration watched to the end");
    PlayedLevel level("shots 7", small);
    GameplayService& service = level.Service();
    constexpr int perBubble = 100;
    int reportedScore = 0;
    level.host.OnReport = [&](const LevelReport& report) { reportedScore = report.score; };
    service.OnLevelEnded().CallListeners(true);
    EXPECT_EQ(service.State(), States::Won);
    EXPECT_EQ(reportedScore, 9 * perBubble) << "the two bubbles in the launcher must count twice";
    EXPECT_EQ(level.host.calls, "began won ");
    if (quits) {
      Vexo::App::OnApplicationQuitEvent().CallListeners();
      EXPECT_EQ(level.host.calls, "began won granted ");
    }
    const auto& celebration = *service.Object().FindInSubtree<EndLevelCelebration>();
    for (int i = 0; i < 600 && celebration.CurrentState() != EndLevelCelebration::State::Celebrating; ++i)
      level.world.Step();
    EXPECT_EQ(level.host.calls, "began won granted ");

    for (int i = 0; i < 600 && !dynamic_cast<UI::LevelObjectiveUI*>(Top()); ++i) level.world.Step();
    ASSERT_TRUE(dynamic_cast<UI::LevelObjectiveUI*>(Top()));
    EXPECT_EQ(Rows(level.DrawRack()), "") << "all bubbles must have fallen";
    level.world.Play(5);
    EXPECT_EQ(level.host.calls, "began won granted result ");
    EXPECT_EQ(level.host.finalScore, service.Score()->CurrentScore() + 5 * perBubble);
    EXPECT_EQ(level.host.grantedScore, level.host.finalScore);
  }
}

TEST(GameplayService, LeavesNothingBehindWhenALevelStartsAnew) {
  PlayedLevel level("shots 100", small);
  GameplayService& service = level.Service();
  const auto listeners = [&] {
    Rack& rack = service.Rack();
    Launcher& launcher = service.LauncherOfLevel();
    Vexo::Input::IEventInput& input = *ServiceLocator::GetInputService();
    std::vector<int> counts;
    const auto count = [&counts](auto&... lists) { (counts.push_back(lists.ListenerCount()), ...); };
    count(service.OnLevelStarted(), service.OnLevelRestarted(), service.OnObjectiveUIClosed(),
          service.FirstBubbleShot(), service.OnLevelEndConditionFailed(), service.OnLevelEnded(),
          service.OnLevelEndAnimationStart(), service.OnLevelEndCelebrationEnded(),
          service.OnSpecialBubbleIsRequired(), service.OnSpecialBubbleGotUsed(),
          service.OnSpecialBubbleGotUsedWithInfo(), service.OnSuccessfulDesperateBuy(),
          service.OnCanceledDesperateBuy(), service.OnHopperIsEmpty());
    count(rack.OnRackFinishedScrolling(), rack.OnInitialized(), rack.OnAnimalCollected(),
          rack.OnBossStageCleared(), rack.OnBubblesMatched(), rack.OnCompletelyResoloved(),
          rack.OnComboChainBroken(), rack.OnRackHasBeenCostructed(), rack.OnTopRowSpotCleared());
    count(launcher.OnLaunched(), launcher.OnLaunchedWithInfo(), launcher.OnBubbleExchanged(),
          launcher.OnAimStarted(), launcher.OnSacrifice());
    count(input.OnInputBegan(), input.OnInputUpdated(), input.OnLastingInputReleased(),
          input.OnTapInputReleased(), input.OnUnpausableTapInputReleased());
    return counts;
  };
  const auto objects = [] {
    int count = 0;
    Engine::World::Current().Visit(true, [&count](const Engine::SceneObject&) { return ++count > 0; });
    return count;
  };
  struct Asked {
    std::uint64_t atStart, inPlay;
  };
  const auto restart = [&]() -> Asked {
    level.host.calls.clear();
    const std::uint64_t before = Engine::Memory::Allocations();
    service.RestartLevel();
    level.PlayUntilReady();
    const std::uint64_t started = Engine::Memory::Allocations();
    level.ShootColourAtAngle(2, 12);
    level.ShootColourAtAngle(1, -20);
    return {started - before, Engine::Memory::Allocations() - started};
  };
  restart();
  Engine::Audio::FinishUnpacking();  // the music comes when it is ready
  const std::uint64_t askedThen = restart().atStart;
  const auto listenersThen = listeners();
  const int objectsThen = objects();
  for (int i = 0; i < 20; ++i) {
    const Asked asked = restart();
    EXPECT_LE(asked.atStart, askedThen);
    EXPECT_EQ(asked.inPlay, 0u);
    EXPECT_EQ(listeners(), listenersThen);
    EXPECT_EQ(objects(), objectsThen);
    if (HasFailure()) break;
  }
}

TEST(GameplayService, MayLeaveALevelInEachFrameOfATurn) {
  // The shot pops fields of the top row, and a bubble drops.
  constexpr const char* rack = R"(
    2 2 3 3 1 1 4 4 2 2 3
     . . . . 1 . . . . 4
    . . . . 2 . . . . . 4)";
  PlayedLevel level("", rack);
  struct Heard : Engine::Tracked {
    int cleared = 0;
    void Cleared(Engine::SceneObject*) { ++cleared; }
  } heard;
  level.Service().Rack().OnTopRowSpotCleared().RegisterListener(Engine::Listen<&Heard::Cleared>(&heard));
  for (int leaveIn = 1; !HasFailure(); leaveIn += 2) {
    SCOPED_TRACE(leaveIn);
    level.Start("", rack);
    int frames = 0;
    level.EachFrame = [&] {
      if (++frames == leaveIn) level.Service().RestartLevel();
    };
    level.ShootColourTo(1, {5, 2});
    level.EachFrame = nullptr;
    if (frames < leaveIn) break;  // the turn was over before
    EXPECT_EQ(level.DrawRack(), Rows(rack));
    heard.cleared = 0;
    level.ShootColourTo(3, {9, 2});  // a miss: its turn ends only when no pop is pending
    level.ShootColourTo(1, {5, 2});
    EXPECT_EQ(heard.cleared, 2) << "fields cleared in the level that was left must not be counted";
  }
}

TEST(GameplayService, HidesTheCountOfBubblesWhileAPowerUpIsArmed) {
  PlayedLevel level("shots 100", small);
  GameplayService& service = level.Service();
  const Engine::SceneObject& count = *service.Hopper().Object().Child("Count");
  EXPECT_TRUE(count.ActiveSelf());
  for (auto* gone : {&service.OnPowerUpPutBack(), &service.OnPowerUpGotRemoved()}) {
    service.OnPowerUpIsRequired().CallListeners({.type = ItemType::PowerUpFireball, .canBePutBack = true});
    EXPECT_FALSE(count.ActiveSelf());
    gone->CallListeners(ItemType::PowerUpFireball);
    EXPECT_TRUE(count.ActiveSelf());
  }
  service.OnPowerUpIsRequired().CallListeners({.type = ItemType::PowerUpFireball, .canBePutBack = true});
  service.RestartLevel();
  EXPECT_TRUE(count.ActiveSelf());
}

TEST(GameplayService, ReloadsAfterChargedTurnsAtAnyFrameRate) {
  for (double frame : {1 / 30., 1 / 60., 1 / 144.}) {
    SCOPED_TRACE(frame);
    PlayedLevel level("shots 100", R"(
  1 1 1 2 2 2 3 3 3 4 4
   1 1 2 2 2 3 3 3 4 4
  4 4 4 1 1 1 2 2 2 3 3
   4 4 1 1 1 2 2 2 3 3)");
    level.frame = frame;
    for (int colour : {1, 2, 3}) level.ShootColourAtAngle(colour, 0);
    EXPECT_TRUE(level.Service().LauncherOfLevel().AllowInput());
  }
}

TEST(EndLevelCelebration, SendsUpEachBubbleThatIsLeft) {
  PlayedLevel level("shots 100", small);
  auto& celebration = *level.Service().Object().FindInSubtree<EndLevelCelebration>();
  celebration.Celebrate(10, {BubbleColor::Red, BubbleColor::Random, BubbleColor::Green, BubbleColor::Blue});
  celebration.StartCelebration();
  EXPECT_EQ(celebration.CurrentState(), EndLevelCelebration::State::Celebrating);
  std::map<std::string, int> flying;
  for (const char* color : {"Red", "Green", "Blue", "Yellow"}) {
    auto* effect = celebration.Object().Find("Bubbles/" + std::string(color))->Get<Engine::ParticleSystem>();
    if (effect->Playing())
      for (const Engine::Burst& burst : effect->Bursts()) flying[color] += burst.most;
  }
  EXPECT_EQ(flying, (std::map<std::string, int>{{"Red", 3}, {"Green", 3}, {"Blue", 4}}));
}

TEST(GameplayService, KeepsNoRareBubblesOnTheIsland) {
  PlayedLevel level("shots 100", small);
  std::vector<std::size_t> left;
  for (const char* kind : {"Spawner", "SpikeBubble", "Spawner"}) {
    level.Start("def X "s + kind, R"(
      1 1 2 2 3 3 4 4 1 1 2
       X X X X . X X X X X
      1 . . . . . . . . . 2)");
    level.ShootColourTo(3, {4, 1});
    ServiceLocator::GetGameService()->StartMetagame(/*levelWon=*/false);
    level.world.Play(0.1);
    std::vector<Bubble*> bubbles;
    level.Service().BubblePool().Object().FindAllInSubtree(bubbles, /*inactiveToo=*/true);
    left.push_back(bubbles.size());
  }
  EXPECT_EQ(left, std::vector(3, left[0]));
}

}  // namespace
}  // namespace QIV::Gameplay
