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
constexpr const char* smallRack = R"(
  1 1 2 2 3 3 4 4 1 1 2
   1 . . . . . . . . 2
  1 . . . . . . . . . 2)";

// Asks the service at each call, because the top container changes while a test steps through
// frames. Callers find out its kind with a dynamic_cast, which gives null for any other kind and
// for no container at all.
Vexo::UIContainer* Top() { return ServiceLocator::GetUIService()->GetTopUIContainer(); }

// No frame is played here: each turn is ended by setting its number, and the listener's log is
// read directly afterwards, so the service has to decide and tell its listeners within Set().
TEST(GameplayService, TellsItsListenersAfterEachTurnWhetherTheLevelGoesOnOrIsWon) {
  PlayedLevel level("shots 100", smallRack);
  GameplayService& service = level.Service();
  // All four methods write to the same string, so a comparison shows which events came, how often
  // and in which order. An event that should have stayed away shows up as an extra word.
  struct Listener : Engine::Tracked {
    std::string calls;
    void GoesOn() { calls += "goes on "; }
    void Ended(bool won) { calls += won ? "won " : "lost "; }
    void Empty(bool) { calls += "empty "; }
    void Special(Charger*) { calls += "special "; }
  } listener;
  service.OnLevelEndConditionFailed().RegisterListener(Engine::Listen<&Listener::GoesOn>(&listener));
  service.OnLevelEnded().RegisterListener(Engine::Listen<&Listener::Ended>(&listener));
  service.OnHopperIsEmpty().RegisterListener(Engine::Listen<&Listener::Empty>(&listener));
  service.OnSpecialBubbleIsRequired().RegisterListener(Engine::Listen<&Listener::Special>(&listener));
  // The log is emptied first, so the returned text holds only what this one turn has caused.
  const auto callsAfterTurn = [&](int number) {
    listener.calls.clear();
    service.CurrentTurn().Set(number);
    return listener.calls;
  };
  EXPECT_EQ(callsAfterTurn(0), "") << "0 only resets the number between levels: no turn has ended";
  EXPECT_EQ(callsAfterTurn(1), "goes on ");
  // The top row of smallRack has 11 fields. Only the tracker's count is raised, the bubbles stay
  // where they are, so the win at the next turn comes from the tracker and not from the state of
  // the rack.
  static_cast<IGameObjectiveTracker&>(service.ObjectiveTracker())
      .TopRowClearedValueChanged(11);  // all fields
  EXPECT_EQ(callsAfterTurn(2), "won ") << "a cleared top row must win, whatever the launcher still has";
  // The objective is still complete at turn 3, so the service has to remember that it has already
  // reported the end.
  EXPECT_EQ(callsAfterTurn(3), "") << "the win must be reported only once";
}

// A full charge bar gives a special bubble. If the last shot fills the bar, the player can go on with that,
// and needs no offer of more shots. `host.calls` lists what the level has told the game, in its order.
TEST(GameplayService, OffersNoMoreShotsIfTheLastOneFillsTheChargeBar) {
  // The shot pops 4, and 3 more drop. Each of them charges the bar by 1, but the dropped ones do so only
  // after the level has noticed that no shot is left.
  constexpr const char* rack = R"(
    2 2 3 3 4 4 2 2 3 3 4
     . . . . 1 . . . . .
    . . . . 1 1 . . . . .
     . . . 2 . . . . . .
    . . . 3 4 . . . . . .)";
  // The shot and the three 1s give a charge of 4, and the 2, 3 and 4 that hang below them give 3
  // more. So 4 is reached by the pops alone, 7 only with the last drop, and 8 is missed by one. At
  // 2 per second, the bar needs 3.5 seconds to show a charge of 7, which leaves time for a
  // premature offer.
  const struct {
    const char *name, *chargerSettings;
    bool givesSpecialBubble;
  } cases[] = {{"charged by pops", "fullChargeAmount=4 chargePerSecond=400", true},
               {"charged by pops and drops", "fullChargeAmount=7 chargePerSecond=400", true},
               {"charged by pops and drops, but shown so slowly that an offer could come first",
                "fullChargeAmount=7 chargePerSecond=2", true},
               {"not quite charged", "fullChargeAmount=8 chargePerSecond=400", false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Each case gets a level of its own, with the charger's settings file replaced, so no charge
    // is carried over from the case before.
    PlayedLevel level("shots 1", rack,
                      {{"gameplay/ChargerSettings.tree", "+ChargerSettings "s + c.chargerSettings}});
    level.ShootColourTo(1, {6, 2});
    // The host declines an offer unless a test sets `declines` to false. That is why "lost"
    // follows "offer" here without any action of the player.
    EXPECT_EQ(level.host.calls, c.givesSpecialBubble ? "began " : "began offer lost ");
    const auto& holder = level.Service().LauncherOfLevel().BubbleHolder();
    EXPECT_EQ(holder.ContainsSpecialPower(), c.givesSpecialBubble);
    // The only shot is gone, so a count of 1 can only be the special bubble.
    EXPECT_EQ(holder.BubbleCount(), c.givesSpecialBubble ? 1 : 0);
    if (!c.givesSpecialBubble) continue;

    // Now the special bubble is the last one.
    level.EachFrame = [&] {
      // This holds from the frame of the loss until the host logs something else, so the rack is
      // checked in the very first frame in which the level counts as lost.
      const bool isLost = level.host.calls.ends_with("offer lost ");
      if (isLost) {
        EXPECT_TRUE(level.Service().Rack().IsReadyForNextMove())
            << "the level must not be lost before the rack is at rest";
      }
    };
    level.ShootAtAngle(-30);
  }
}

// A single bubble fills the charge bar here, but the bar shows this only after ten seconds. Usually the
// special bubble comes then.
TEST(GameplayService, AnEmptyLauncherGetsTheSpecialBubbleBeforeTheChargeBarLooksFull) {
  PlayedLevel level(
      "shots 1", smallRack,
      {{"gameplay/ChargerSettings.tree", "+ChargerSettings fullChargeAmount=1 chargePerSecond=0.1"}});
  GameplayService& service = level.Service();
  const auto& holder = service.LauncherOfLevel().BubbleHolder();
  // Empties the launcher without a shot, so nothing flies or pops except what the next lines
  // cause. The test makes no sense with a bubble left, hence the ASSERT.
  ASSERT_TRUE(service.LauncherOfLevel().AskForSacrifice());            // takes the last bubble
  level.Field(0, 2).DestroyBubble(/*triggerMatchedParticles=*/false);  // its charge flies to the bar
  // The turn must end after the bubble was destroyed: the service then finds the launcher empty
  // while a charge is still on its way, and has to wait instead of offering more shots.
  service.CurrentTurn().Set(1);                                        // ends the turn
  EXPECT_FALSE(holder.ContainsSpecialPower()) << "the special bubble must wait for the charge in flight";
  // Long enough for the charge to arrive, but at 0.1 per second the bar can show only about 0.03
  // of the needed 1 by then.
  level.world.Play(0.3);
  EXPECT_TRUE(holder.ContainsSpecialPower()) << "the special bubble must not wait for the bar's animation";

  // The player puts the special bubble back, and another turn ends with an empty launcher.
  service.LauncherOfLevel().SpecialBubbleAbort();
  // Nothing was destroyed since the last turn, so no new charge can have brought this special
  // bubble. It must come from the one that was put back.
  service.CurrentTurn().Set(2);
  EXPECT_TRUE(holder.ContainsSpecialPower()) << "the special bubble must be loaded again";
  EXPECT_EQ(level.host.calls, "began ") << "the level must go on, without an offer of more shots";
}

// `host.calls` lists what the level has told the game, in its order.
TEST(GameplayService, TheLevelIsLostWhenTheLastShotHasSettledAndNoMoreAreBought) {
  PlayedLevel level("shots 2", smallRack);
  GameplayService& service = level.Service();
  level.ShootColourAtAngle(3, 0);
  EXPECT_FALSE(level.Over());
  level.ShootColourAtAngle(4, 10);
  EXPECT_EQ(service.State(), States::Lost);
  EXPECT_TRUE(service.Rack().IsReadyForNextMove());
  // The result is not shown together with the loss but a little later. Without this second, the
  // log would end with "lost".
  level.world.Play(1);
  EXPECT_EQ(level.host.calls, "began offer lost result ");
}

// `host.calls` lists what the level has told the game, in its order.
TEST(GameplayService, OffersNoMoreShotsIfABoostAddsSomeJustBefore) {
  PlayedLevel level("shots 1", smallRack);
  GameplayService& service = level.Service();
  bool boosted = false;
  // The boost comes when the only shot has settled, and the offer would be next.
  level.EachFrame = [&] {
    // The exchange stands last, so it runs only when the other two conditions hold. It returns the
    // old value and sets the flag, which makes the boost come in the first matching frame and
    // never again.
    if (service.CurrentTurn() == 1 && service.Rack().IsReadyForNextMove() && !std::exchange(boosted, true))
      service.BoostAditionalBubbles(2);
  };
  level.ShootColourAtAngle(3, 0);
  EXPECT_EQ(level.host.calls, "began ");
  // Both added bubbles have moved on into the empty launcher, so the player can shoot at once.
  EXPECT_EQ(service.LauncherOfLevel().FilledSlots(), 2);
}

// `host.calls` lists what the level has told the game, in its order.
TEST(GameplayService, GoesOnWithTheBubblesThatThePlayerBuysAfterTheLastShot) {
  PlayedLevel level("shots 1", smallRack);
  level.host.declines = false;  // the player buys the offered bubbles
  level.EachFrame = [&] {
    // Appending "bought " below makes this condition false in the following frames, so the bubbles
    // are bought only once per offer.
    if (!level.host.calls.ends_with("offer ")) return;
    level.host.calls += "bought ";
    level.Service().DesperateAction(/*bubbles=*/5, {});
  };
  level.ShootColourAtAngle(3, 0);
  EXPECT_EQ(level.host.calls, "began offer bought ");
  EXPECT_EQ(level.Service().Hopper().RemainingBubbles(), 5);
}

// `host.calls` lists what the level has told the game, in its order.
TEST(GameplayService, TheLevelIsLostIfThePlayerDeclinesTheOfferOfMoreBubblesThatACheatShows) {
  PlayedLevel level("shots 30", smallRack);
  GameplayService& service = level.Service();
  level.host.declines = false;  // not at once, but below
  // The offer comes although none of the 30 shots is used. This shows that declining loses the
  // level by itself, and not because the bubbles have run out.
  service.CheatDesperateBuy();
  EXPECT_FALSE(service.LauncherOfLevel().AllowInput());
  // Stands for the player closing the offer. Until then the launcher takes no input, and the level
  // is neither lost nor continued.
  service.OnCanceledDesperateBuy().CallListeners();
  EXPECT_EQ(level.host.calls, "began cheated lost ");
}

// Uses up some of everything, loses to get a report, then restarts and loses again. The second
// report must show that each of the counts began anew.
TEST(GameplayService, ReportsWhatThePlayerHasUsedSinceTheLastRestart) {
  constexpr int shots = 3, boughtBubbles = 5;
  PlayedLevel level("shots " + std::to_string(shots), smallRack);
  GameplayService& service = level.Service();
  struct {
    int purchases, remainingBubbles;
    std::vector<ItemType> boosts;
    std::map<ItemType, int> powerUps;
  } reported;
  // Copies what is compared later into containers of the test, as the report is only passed by
  // reference for the duration of the call. Each report replaces the former one completely.
  level.host.OnReport = [&](const LevelReport& report) {
    reported = {.purchases = report.desperateBuys,
                .remainingBubbles = report.remainingBubbles,
                .boosts = {report.preGameBoostersUsed.begin(), report.preGameBoostersUsed.end()},
                .powerUps = {}};
    // Adds up the uses by type, so it makes no difference whether two fireballs are reported as
    // one entry of 2 or as two entries of 1.
    for (const PowerUpUse& use : report.powerUpsUsed) reported.powerUps[use.type] += use.count;
  };
  using enum ItemType;

  service.DesperateAction(boughtBubbles, /*powerUp=*/{});
  level.world.Play(2);  // until the bubbles have arrived
  service.PreGameBoostersUses().push_back(AimLineExtension);
  for (ItemType used : {PowerUpFireball, PowerUpClusterBomb, PowerUpFireball})
    service.OnPowerUpGotRemoved().CallListeners(used);
  // The player takes back a third fireball instead of shooting it, so that it doesn't count.
  service.OnPowerUpPutBack().CallListeners(PowerUpFireball);
  // Ends the level at once, which makes the host receive its report without any shot being played.
  service.InstantLose();
  EXPECT_EQ(reported.purchases, 1);
  EXPECT_EQ(reported.remainingBubbles, shots + boughtBubbles);
  EXPECT_EQ(reported.boosts, std::vector{AimLineExtension});
  EXPECT_EQ(reported.powerUps, (std::map<ItemType, int>{{PowerUpFireball, 2}, {PowerUpClusterBomb, 1}}));

  service.RestartLevel();
  service.InstantLose();
  EXPECT_EQ(reported.purchases, 0);
  EXPECT_EQ(reported.remainingBubbles, shots);
  EXPECT_TRUE(reported.boosts.empty());
  EXPECT_TRUE(reported.powerUps.empty());
}

// A level with a single seed leaves the restart no choice. The order 7, 8, 7 shows both that
// another seed gives other colours, and that the first rack comes back although a different one
// was drawn in between.
TEST(GameplayService, TheSeedDecidesTheRandomColoursOfALevel) {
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

// It is not enough that all seeds occur: a restart that went through them in turn would do that
// too. So the test records which seeds follow which.
TEST(GameplayService, ARestartPicksARandomSeedOfTheLevel) {
  PlayedLevel level("", smallRack);
  level.Service().Level()->SetSeeds(1, std::vector{1, 2, 3});
  const auto restartAndGetSeed = [&] {
    level.Service().RestartLevel();
    level.PlayUntilReady();
    return level.Service().Level()->LevelSeedInfo().seed;
  };
  std::map<int, std::set<int>> followers;  // the seeds that came after each seed
  // `last` starts with the seed of a first restart, and each visit files the new seed under the
  // one before it. For the seeds 1, 3, 3, 2, seed 1 gets {3}, and seed 3 gets {3, 2}.
  for (int visit = 0, last = restartAndGetSeed(); visit < 30; ++visit) {
    const int seed = restartAndGetSeed();
    followers[std::exchange(last, seed)].insert(seed);
  }
  // Going round as 1, 2, 3, 1 would give each seed a single follower and fail here. A seed that
  // was never picked fails too, as operator[] then creates an empty set.
  for (const int seed : {1, 2, 3})
    EXPECT_GT(followers[seed].size(), 1u) << "always the same seed after " << seed;
}

// The level has 30 shots.
TEST(GameplayService, TheHostCanChangeTheNumberOfShots) {
  PlayedLevel level("shots 30", smallRack);
  GameplayService& service = level.Service();
  // The level began when PlayedLevel was made, before these values were set, so they show only
  // after the restart. The tuned size replaces the level's 30 shots, while the bonus is added to
  // whichever size is used.
  level.host.tuning = {.tunedHopperSize = 25, .hopperBonus = 2};
  service.RestartLevel();
  EXPECT_EQ(service.Hopper().RemainingBubbles(), 25 + 2);
  service.StartLevel(level.host.LevelToPlay(GameplayMode::DailyChallenge), GameplayMode::DailyChallenge);
  EXPECT_EQ(service.Hopper().RemainingBubbles(), 30 + 2) << "event levels must ignore the tuned hopper size";
  EXPECT_EQ(level.host.calls, "began restarted began ");
}

// The level waits a moment between its last turn and the offer. If that wait outlived Clear(), the
// host would decline the offer, and a loss would be reported for a level that is no longer played.
TEST(GameplayService, ALevelIsNotLostIfThePlayerLeavesItBetweenTheLastShotAndTheOfferOfMore) {
  PlayedLevel level("shots 1", smallRack);
  GameplayService& service = level.Service();
  struct EndCounter : Engine::Tracked {
    int count = 0;
    void Ended(bool) { ++count; }
  } ends;
  service.OnLevelEnded().RegisterListener(Engine::Listen<&EndCounter::Ended>(&ends));

  ASSERT_TRUE(service.LauncherOfLevel().AskForSacrifice());  // takes the last bubble
  service.CurrentTurn().Set(1);  // ends the turn, so more bubbles will be offered soon
  // Short enough that the offer has not come yet, so the player leaves in the middle of the wait.
  level.world.Play(0.1);
  service.Clear();  // the player leaves
  // Leaves ample time for anything still pending to come due.
  level.world.Play(3);
  EXPECT_EQ(ends.count, 0);
}

// The player wins with seven bubbles left: two in the launcher, and five in the hopper, which earn a bonus.
// `host.calls` lists what the level has told the game, in its order.
TEST(GameplayService, AWinIsGrantedOnceWithItsBonusBeforeTheCelebration) {
  constexpr int inLauncher = 2, inHopper = 5, bonusPerBubble = 100;
  for (const bool quits : {false, true}) {
    SCOPED_TRACE(quits ? "celebration quit at once" : "celebration watched to the end");
    PlayedLevel level("shots 7", smallRack);
    GameplayService& service = level.Service();
    int reportedScore = 0;
    level.host.OnReport = [&](const LevelReport& report) { reportedScore = report.score; };
    // Triggers the win directly. No shot is played, so all seven bubbles are left to be counted.
    service.OnLevelEnded().CallListeners(true);
    EXPECT_EQ(service.State(), States::Won);
    // The report has (2 * 2 + 5) * 100 = 900 points. The player's own score gets only 5 * 100 =
    // 500 for the hopper, as checked at the end.
    EXPECT_EQ(reportedScore, (2 * inLauncher + inHopper) * bonusPerBubble)
        << "in the report, unlike in the player's score, the bubbles in the launcher must count, and twice";
    EXPECT_EQ(level.host.calls, "began won ");
    if (quits) {
      Vexo::App::OnApplicationQuitEvent().CallListeners();  // only the event: the test plays on
      EXPECT_EQ(level.host.calls, "began won granted ") << "the win must be granted before the game ends";
    }
    const auto& celebration = *service.Object().FindInSubtree<EndLevelCelebration>();
    // The limit on the frames lets the test fail, instead of hanging, if the celebration never
    // starts.
    for (int i = 0; i < 600 && celebration.CurrentState() != EndLevelCelebration::State::Celebrating; ++i)
      level.world.Step();
    // The same log is expected in both runs: after a quit the win was granted already, and the
    // start of the celebration must not grant it a second time.
    EXPECT_EQ(level.host.calls, "began won granted ");

    for (int i = 0; i < 600 && !dynamic_cast<UI::LevelObjectiveUI*>(Top()); ++i) level.world.Step();
    ASSERT_TRUE(dynamic_cast<UI::LevelObjectiveUI*>(Top()));
    EXPECT_EQ(Rows(level.DrawRack()), "") << "all bubbles must have fallen";
    level.world.Play(5);
    EXPECT_EQ(level.host.calls, "began won granted result ");
    // The current score leaves the bonus out even after the celebration. It is added only in the
    // scores that the host receives, and the granted one must be equal to the final one although
    // it was granted earlier.
    const int scoreWithoutBonus = service.Score()->CurrentScore();
    EXPECT_EQ(level.host.finalScore, scoreWithoutBonus + inHopper * bonusPerBubble);
    EXPECT_EQ(level.host.grantedScore, level.host.finalScore);
  }
}

// Plays the same round again and again and compares each with an early one: the listeners of the
// events, the objects in the world, and the allocations while starting and while shooting.
TEST(GameplayService, ARestartLeavesNoListenersObjectsOrMemoryBehind) {
  PlayedLevel level("shots 100", smallRack);
  GameplayService& service = level.Service();
  const auto countListeners = [&] {
    Rack& rack = service.Rack();
    Launcher& launcher = service.LauncherOfLevel();
    Vexo::Input::IEventInput& input = *ServiceLocator::GetInputService();
    std::vector<int> counts;
    // Takes any number of events, whatever their listener types, and appends their counts in the
    // order of the arguments. The same position thus means the same event in each result, and two
    // results can be compared as a whole.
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
  const auto countObjects = [] {
    int count = 0;
    // The count is raised before it is compared, so the visitor returns true for each object it is
    // given.
    Engine::World::Current().Visit(true, [&count](const Engine::SceneObject&) { return ++count > 0; });
    return count;
  };
  struct Allocations {
    std::uint64_t atStart, inPlay;
  };
  // Returns the allocations of the start and of the two shots separately, because they are held to
  // different limits. The counter is a running total, so each number is a difference of two
  // readings.
  const auto restartAndPlay = [&]() -> Allocations {
    // Without this, the log would grow with each restart, and a growing string allocates memory
    // itself.
    level.host.calls.clear();
    const std::uint64_t before = Engine::Memory::Allocations();
    service.RestartLevel();
    level.PlayUntilReady();
    const std::uint64_t started = Engine::Memory::Allocations();
    level.ShootColourAtAngle(2, 12);
    level.ShootColourAtAngle(1, -20);
    return {started - before, Engine::Memory::Allocations() - started};
  };
  // The first round may create things that later ones reuse, so its numbers are dropped, and the
  // second round gives those to compare with.
  restartAndPlay();
  Engine::Audio::FinishUnpacking();  // the music comes when it is ready
  const std::uint64_t allocationsThen = restartAndPlay().atStart;
  // Counted between the rounds, as the vector built for it allocates too and would otherwise spoil
  // the measurement.
  const auto listenersThen = countListeners();
  const int objectsThen = countObjects();
  for (int i = 0; i < 20; ++i) {
    const Allocations allocations = restartAndPlay();
    EXPECT_LE(allocations.atStart, allocationsThen);
    // Starting a level may allocate as much as before, but shooting must not allocate at all.
    EXPECT_EQ(allocations.inPlay, 0u);
    EXPECT_EQ(countListeners(), listenersThen);
    EXPECT_EQ(countObjects(), objectsThen);
    // Something left behind by one restart usually shows after each further one, so the first bad
    // round is enough.
    if (HasFailure()) break;
  }
}

TEST(GameplayService, ALevelCanBeRestartedInAnyFrameOfATurn) {
  // A 1 in row 2 pops with the three other ones, two of which are in the top row. The 2 below them drops.
  constexpr const char* rack = R"(
    2 2 3 3 1 1 4 4 2 2 3
     . . . . 1 . . . . 4
    . . . . 2 . . . . . 4)";
  // The first place touches the lower 1, so a 1 shot there completes the group of four. The second
  // lies beside and below 4s, so a 3 shot there matches nothing.
  constexpr PlayedLevel::Place besideTheOnes{5, 2}, farFromTheOnes{9, 2};
  PlayedLevel level("", rack);
  struct ClearedFieldCounter : Engine::Tracked {
    int count = 0;
    void Cleared(Engine::SceneObject*) { ++count; }
  } clearedFields;
  level.Service().Rack().OnTopRowSpotCleared().RegisterListener(
      Engine::Listen<&ClearedFieldCounter::Cleared>(&clearedFields));
  // Restarts in frame 1 of the turn, then in frame 3, 5 and so on, until the turn is over before
  // the chosen frame comes. The number of frames in a turn need not be known for this.
  for (int restartFrame = 1; !HasFailure(); restartFrame += 2) {
    SCOPED_TRACE(restartFrame);
    level.Start("", rack);
    int frames = 0;
    level.EachFrame = [&] {
      if (++frames == restartFrame) level.Service().RestartLevel();
    };
    level.ShootColourTo(1, besideTheOnes);
    // The function refers to `frames`, which ends with this pass of the loop, and it must not
    // count during the shots below either.
    level.EachFrame = nullptr;
    if (frames < restartFrame) break;  // the turn was over before
    EXPECT_EQ(level.DrawRack(), Rows(rack));

    // The shot before the restart may have cleared fields already, and these don't matter. From
    // here on, a shot that pops nothing must leave the count at 0, and only then is the real match
    // counted.
    clearedFields.count = 0;
    level.ShootColourTo(3, farFromTheOnes);
    EXPECT_EQ(clearedFields.count, 0) << "the shot before the restart still pops bubbles";
    level.ShootColourTo(1, besideTheOnes);
    EXPECT_EQ(clearedFields.count, 2) << "the two 1s of the top row must be counted";
  }
}

TEST(GameplayService, HidesTheNumberOfRemainingBubblesWhileAPowerUpIsLoaded) {
  PlayedLevel level("shots 100", smallRack);
  GameplayService& service = level.Service();
  const Engine::SceneObject& count = *service.Hopper().Object().Child("Count");
  EXPECT_TRUE(count.ActiveSelf());
  // A power-up leaves the launcher by being put back or by being used, and each way has its own
  // event. Both have to bring the number back.
  for (auto* powerUpIsGone : {&service.OnPowerUpPutBack(), &service.OnPowerUpGotRemoved()}) {
    service.OnPowerUpIsRequired().CallListeners({.type = ItemType::PowerUpFireball, .canBePutBack = true});
    EXPECT_FALSE(count.ActiveSelf());
    powerUpIsGone->CallListeners(ItemType::PowerUpFireball);
    EXPECT_TRUE(count.ActiveSelf());
  }
  // This time neither event comes, so the restart itself has to show the number again.
  service.OnPowerUpIsRequired().CallListeners({.type = ItemType::PowerUpFireball, .canBePutBack = true});
  service.RestartLevel();
  EXPECT_TRUE(count.ActiveSelf());
}

TEST(GameplayService, TheLauncherIsReadyAgainAfterTurnsThatChargeTheBarAtAnyFrameRate) {
  for (double secondsPerFrame : {1 / 30., 1 / 60., 1 / 144.}) {
    SCOPED_TRACE(secondsPerFrame);
    PlayedLevel level("shots 100", R"(
  1 1 1 2 2 2 3 3 3 4 4
   1 1 2 2 2 3 3 3 4 4
  4 4 4 1 1 1 2 2 2 3 3
   4 4 1 1 1 2 2 2 3 3)");
    // Set after the level was made, so it applies to the three turns below.
    level.frame = secondsPerFrame;
    for (int colour : {1, 2, 3}) level.ShootColourAtAngle(colour, 0);
    EXPECT_TRUE(level.Service().LauncherOfLevel().AllowInput());
  }
}

// Ten bubbles are shared among three colours. Random is no colour.
TEST(EndLevelCelebration, LaunchesAllRemainingBubblesInTheColoursOfTheLevel) {
  PlayedLevel level("shots 100", smallRack);
  auto& celebration = *level.Service().Object().FindInSubtree<EndLevelCelebration>();
  celebration.Celebrate(10, {BubbleColor::Red, BubbleColor::Random, BubbleColor::Green, BubbleColor::Blue});
  // Called directly, so the ten bubbles are launched without a level that was won first.
  celebration.StartCelebration();
  EXPECT_EQ(celebration.CurrentState(), EndLevelCelebration::State::Celebrating);
  // A colour gets an entry only if its effect plays and has bursts. An effect for Yellow that
  // played by mistake would therefore add a fourth entry and fail the comparison.
  std::map<std::string, int> launched;
  for (const char* color : {"Red", "Green", "Blue", "Yellow"}) {
    auto* effect = celebration.Object().Find("Bubbles/" + std::string(color))->Get<Engine::ParticleSystem>();
    if (effect->Playing())
      for (const Engine::Burst& burst : effect->Bursts()) launched[color] += burst.most;
  }
  // 10 / 3 gives 3 bubbles for each colour, and the one left over goes to Blue, the last in the
  // list.
  EXPECT_EQ(launched, (std::map<std::string, int>{{"Red", 3}, {"Green", 3}, {"Blue", 4}}));
}

TEST(GameplayService, FreesTheSpecialBubblesOfALevelWhenThePlayerReturnsToTheIsland) {
  PlayedLevel level("shots 100", smallRack);
  std::vector<std::size_t> bubblesInPool;
  // The kinds alternate so that leftovers show: if the pool kept the bubbles of the first round,
  // the second would end with more of them than the first.
  for (const char* kind : {"Spawner", "SpikeBubble", "Spawner"}) {
    level.Start("def X "s + kind, R"(
      1 1 2 2 3 3 4 4 1 1 2
       X X X X . X X X X X
      1 . . . . . . . . . 2)");
    // The gap in the second row lies below the two 3s of the top row, so this shot pops them and
    // the level has been played before it is left.
    level.ShootColourTo(3, {4, 1});
    ServiceLocator::GetGameService()->StartMetagame(/*levelWon=*/false);
    level.world.Play(0.1);
    std::vector<Bubble*> bubbles;
    // Bubbles waiting in the pool can be inactive, and a search without them would miss just those
    // that were left behind.
    level.Service().BubblePool().Object().FindAllInSubtree(bubbles, /*inactiveToo=*/true);
    bubblesInPool.push_back(bubbles.size());
  }
  EXPECT_EQ(bubblesInPool, std::vector(3, bubblesInPool[0])) << "bubbles of an earlier kind are still there";
}

}  // namespace
}  // namespace QIV::Gameplay
