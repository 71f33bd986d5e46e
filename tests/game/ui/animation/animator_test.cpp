// Helpers for state machines: events, random choices, and waiting.
#include <gtest/gtest.h>

#include "engine/animate/skeleton.h"
#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/base/random.h"
#include "engine/scene/frame.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"
#include "game/ui/animation/animator_extensions.h"
#include "game/ui/animation/animator_state_events.h"
#include "game/ui/animation/random_states.h"

namespace {

using Engine::Animator;
using Engine::AnimatorState;

// Listener that writes one word per event into a string, so that a test can compare which events
// came and in what order. Each word ends with a space, and so do the expected strings.
struct StateWatcher : Engine::Behaviour {
  static void Describe(Engine::Description<StateWatcher>& d) { d.Base<Behaviour>(); }
  std::string events;
  void Entered(Animator&, const AnimatorState& state) {
    events += "OnEnterState(" + std::string(state.name) + ") ";
  }
  // The check runs inside the event, so an entry that is reported after the clip has moved on
  // leaves the text "too late" and breaks the comparison.
  void EnteredRef(AnimatorStateEvents& by, Animator&, const AnimatorState&) {
    events += by.NormalizedTime() == 0 ? "OnEnterStateRef " : "OnEnterStateRef too late ";
  }
  void Left(Animator&, const AnimatorState&) { events += "OnExitState "; }
  void Done(Animator&, const AnimatorState&) { events += "OnStateAnimationComplete "; }
  void RiseByOne(Animator&, const AnimatorState&) { GetTransform().Move({0, 1, 0}); }
  void TurnToLamp(Animator&, const AnimatorState&) { GetTransform().LookAt(lamp); }
  static constexpr Engine::Vec3 lamp{3, 4, 5};
  // Empties the record while returning it, so the next expectation sees only what has happened
  // since this call.
  std::string TakeEvents() { return std::exchange(events, {}); }
  // The condition is taken by value because the coroutine goes on after the caller has returned.
  // The callers pass temporaries, and a reference to one would dangle at the next resume.
  Engine::Routine Wait(WaitForAnimation condition) {
    co_await Engine::Until(condition);
    events += "wait is over ";
  }
};
ENGINE_REGISTER(StateWatcher);

class AnimationHelpers : public testing::Test {
 protected:
  Engine::TestWorld world;
  QIV::RoutineService routines;
  StateWatcher* watcher = nullptr;

  // The fixed seed makes the random choices the same in each run. Without it, the statistical
  // limits in the tests below could be missed by chance.
  void SetUp() override {
    Vexo::ServiceLocator::SetRoutineService(&routines);
    Engine::Random::Visuals().Seed(7);
  }
  // The text goes below "+Machine", so its outermost lines need an indent of two spaces. Each call
  // reuses the name m.tree and points watcher at the new object, so a test that needs an earlier
  // watcher must keep it itself.
  Animator& MakeAnimator(const std::string& text) {
    Engine::Assets::AddText({{"m.tree", "+Machine\n" + text}});
    Engine::SceneObject& object = world.Place("Chest +StateWatcher +Animator machine=m\n");
    watcher = object.Get<StateWatcher>();
    return *object.Get<Animator>();
  }
};

TEST_F(AnimationHelpers, AStateReportsEachEntryExitAndFirstEndOfItsClipOnce) {
  Animator& machine = MakeAnimator(R"(  bool Open no
  state Shut
    to Shaking when=Open
  state Shaking clip=Shake
    +AnimatorStateEvents
    to Shut when=!Open
  clip Shake length=0.1 loop=yes
)");
  auto& events = *machine.Behaviours<AnimatorStateEvents>().at(0);
  // The expected text has OnEnterState before OnEnterStateRef although the listeners are added the
  // other way round. The order is thus that of the events, not of the registration.
  events.OnEnterStateRef.Add(Engine::Listen<&StateWatcher::EnteredRef>(watcher));
  events.OnEnterState.Add(Engine::Listen<&StateWatcher::Entered>(watcher));
  events.OnExitState.Add(Engine::Listen<&StateWatcher::Left>(watcher));
  machine.Set("Open", true);
  world.Play(0.35);
  EXPECT_EQ(watcher->TakeEvents(), "OnEnterState(Shaking) OnEnterStateRef ");
  // 0.35 s of a 0.1 s clip are at most 3.5 loops, and a little less after the transition from
  // Shut. The range of 3.0 to 3.6 leaves room for those frames.
  EXPECT_NEAR(events.NormalizedTime(), 3.3f, 0.3f) << "the clip of 0.1 s must be in its fourth loop";
  // Several loops have ended by now without a listener. The next 0.35 s contain more loop ends,
  // yet only one call is expected.
  events.OnStateAnimationComplete.Add(Engine::Listen<&StateWatcher::Done>(watcher));
  world.Play(0.35);
  EXPECT_EQ(watcher->TakeEvents(), "OnStateAnimationComplete ")
      << "a listener that is added late must be called once, not in each loop";
  // Leaving and entering again starts a new count, so OnStateAnimationComplete is due once more.
  // Shut has no AnimatorStateEvents, so passing through it adds no text of its own.
  machine.Set("Open", false);
  world.Play(0.05);
  machine.Set("Open", true);
  world.Play(0.35);
  EXPECT_EQ(watcher->TakeEvents(),
            "OnExitState OnEnterState(Shaking) OnEnterStateRef OnStateAnimationComplete ");
}

TEST_F(AnimationHelpers, ListenersCanMoveAndTurnAnObjectAfterItsClipHasMovedIt) {
  Animator& machine = MakeAnimator(R"(  state Waving clip=Wave
    +AnimatorStateEvents
  clip Wave length=1 loop=yes
    . pos 0=0,0 1=2,0 ease=linear
    . turn 0=0 1=90 ease=linear
)");
  auto& events = *machine.Behaviours<AnimatorStateEvents>().at(0);
  events.OnIKState.Add(Engine::Listen<&StateWatcher::TurnToLamp>(watcher));
  // OnMoveState must come before OnIKState in a frame, although it is registered second here.
  // TurnToLamp aims from the current position, so a lift after the turn would leave the object
  // looking past the lamp.
  events.OnMoveState.Add(Engine::Listen<&StateWatcher::RiseByOne>(watcher));
  // The clip moves the object along x and turns it. The listeners lift it by 1, and turn it to a lamp.
  constexpr float unitsPerSecond = 2, secondsPerFrame = 0.25f;
  for (const float frame : {0, 1, 2}) {  // frame 0 shows the beginning of the clip
    const Engine::Transform& waving = machine.GetTransform();
    world.Step(secondsPerFrame);
    const float x = unitsPerSecond * secondsPerFrame * frame;
    // RiseByOne adds 1 in each frame, but y stays 1 rather than growing to 2 and 3, because the
    // clip writes the position anew before the listeners run. For x, frame 1 gives 2 * 0.25 * 1 =
    // 0.5 and frame 2 gives 1.
    EXPECT_NEAR(glm::distance(waving.Position(), {x, 1, 0}), 0, 1e-4);
    EXPECT_NEAR(glm::dot(waving.Forward(), glm::normalize(StateWatcher::lamp - waving.Position())), 1, 1e-4);
  }
}

TEST_F(AnimationHelpers, RandomTransitionsFollowTheirWeights) {
  // Only positive weights may count: 3 + 1 = 4, so Often gets three quarters. If -2 were added as
  // it is, the total would shrink to 2 and the shares would shift. IdleIndex starts at 9, which
  // matches neither "enter" line, so Two and Three can be reached only if RandomIdleBehaviour sets
  // the index.
  Animator& machine = MakeAnimator(R"(  trigger Often
  trigger Seldom
  trigger Never
  int IdleIndex 9
  state Choosing
    +AutomatedStateTransition
      transitions
        - nameOfTriggerToTransitionTo=Never weighting=0
        - nameOfTriggerToTransitionTo=Often weighting=3
        - nameOfTriggerToTransitionTo=Never weighting=-2
        - nameOfTriggerToTransitionTo=Seldom weighting=1
    to Idles when=Often
    to Rare when=Seldom
    to Wrong when=Never
  state Rare
    to Choosing exit=0.01
  state Wrong
  machine Idles
    +RandomIdleBehaviour numberOfStates=3
    enter Two when=IdleIndex=1
    enter Three when=IdleIndex=2
    state One clip=Still
      +AnimatorStateEvents
      to Choosing exit=0.01
    state Two clip=Still
      +AnimatorStateEvents
      to Choosing exit=0.01
    state Three clip=Still
      +AnimatorStateEvents
      to Choosing exit=0.01
  clip Still length=1
)");
  // Only the three idle states carry AnimatorStateEvents. A round that goes through Rare leaves no
  // text and isn't counted as idle, and Wrong would leave none either, which is why the loop
  // checks the state's name.
  for (auto* events : machine.Behaviours<AnimatorStateEvents>())
    events->OnEnterState.Add(Engine::Listen<&StateWatcher::Entered>(watcher));
  std::map<std::string, int> entered;
  constexpr int rounds = 800;  // one choice in each, as the chosen states end after 0.01 s
  for (int i = 0; i < rounds; ++i) {
    // The step is slightly longer than the exit time of 0.01 s, so one step is enough to leave a
    // chosen state.
    world.Step(0.011);
    EXPECT_NE(machine.State().name, "Wrong");
    ++entered[watcher->TakeEvents()];
  }
  // "Often" has three times the weight of "Seldom", and leads to one of three equally likely idle states.
  const int idles =
      entered["OnEnterState(One) "] + entered["OnEnterState(Two) "] + entered["OnEnterState(Three) "];
  // 800 * 3 / 4 = 600, with a tolerance of 80, so 520 to 680 idle rounds pass. Each idle state
  // should then get about 200.
  EXPECT_NEAR(idles, rounds * 3 / 4, rounds / 10);
  for (const char* idle : {"OnEnterState(One) ", "OnEnterState(Two) ", "OnEnterState(Three) "})
    EXPECT_NEAR(entered[idle], idles / 3, rounds / 10);
}

TEST_F(AnimationHelpers, FiguresStartAtDifferentTimesAndPointsOfTheirClip) {
  // The clip lasts 100 s so that the time played hardly changes the normalised time: a tenth of a
  // second is only 0.001. What the test reads is therefore almost exactly the starting point.
  Animator& machine = MakeAnimator(R"(  trigger canStart
  trigger again
  state Waiting
    +RandomAnimationStartTime minimumWait=0.5 maximumWait=1
    to Breathing when=canStart
  state Breathing clip=Breathe
    +RandomAnimationStartingPoint maxPosition=0.5
    to Breathing when=again
  clip Breathe length=100 loop=yes
)");
  // RandomAnimationStartTime sets the trigger canStart after 0.5 to 1 s.
  world.Play(0.45);
  EXPECT_EQ(machine.State().name, "Waiting");
  // 0.45 + 0.6 = 1.05 s have passed, just over the longest wait. Breathing has run for at most
  // 0.55 s, or 0.0055 of its clip. A start at the beginning would thus stay below 0.01, and a
  // random one can't exceed 0.5 by more than 0.01.
  world.Play(0.6);
  ASSERT_EQ(machine.State().name, "Breathing");
  const float first = machine.State().normalisedTime;
  EXPECT_GT(first, 0.01f) << "the clip must not start at its beginning";
  EXPECT_LE(first, 0.51f) << "the clip must start in its first half, as maxPosition says";
  // Breathing leads to itself, so this enters the state a second time. After 0.05 s from the
  // beginning, the normalised time is about 0.0005.
  machine.SetTrigger("again");
  world.Play(0.05);
  EXPECT_LT(machine.State().normalisedTime, 0.01f) << "only the first start may be random";

  // A figure that is destroyed while it waits.
  const auto running = Engine::Routines::Current().Count();
  Animator& gone = MakeAnimator(
      "  trigger canStart\n  state Waiting\n"
      "    +RandomAnimationStartTime minimumWait=10 maximumWait=10\n");
  // The state must be entered before its routine runs. As both limits are 10 s, the wait can't end
  // by itself within these steps, and only the destruction can end it.
  world.Step();
  EXPECT_GT(Engine::Routines::Current().Count(), running);
  Engine::Destroy(&gone.Object());
  world.Step();
  EXPECT_EQ(Engine::Routines::Current().Count(), running)
      << "the routine must end when its animator is destroyed";
}

TEST_F(AnimationHelpers, TriggersAndValuesWaitUntilTheAnimatorIsActive) {
  Animator& machine =
      MakeAnimator("  trigger Go\n  float Pace 1\n  state Standing\n    to Going when=Go\n  state Going\n");
  EXPECT_TRUE(AnimatorExtensions::HasParameter(machine, "Pace"));
  // Parameter names are case-sensitive.
  EXPECT_FALSE(AnimatorExtensions::HasParameter(machine, "pace"));
  EXPECT_TRUE(AnimatorExtensions::HasParameterOfType(machine, "Go", Engine::Machine::Kind::Trigger));
  EXPECT_FALSE(AnimatorExtensions::HasParameterOfType(machine, "Go", Engine::Machine::Kind::Bool));

  // The host is an object of its own, so it stays active while the animator's object is switched
  // off.
  auto& host = *world.Place("Host +StateWatcher\n").Get<StateWatcher>();
  machine.Object().SetActive(false);
  AnimatorExtensions::SetAnimationTriggerCachedIfNeeded(host, machine, "Go");
  AnimatorExtensions::SetAnimationFloatCachedIfNeeded(host, machine, "Pace", 3);
  world.Play(0.1);
  machine.Object().SetActive(true);
  EXPECT_EQ(machine.Get<float>("Pace"), 1) << "the animator must get the value only when it runs";
  // The stored calls arrive in the frames after the activation, and the machine then still has to
  // take the transition that Go triggers.
  world.Step(), world.Step();
  EXPECT_EQ(machine.State().name, "Going");
  EXPECT_EQ(machine.Get<float>("Pace"), 3);
  AnimatorExtensions::SetAnimationFloatCachedIfNeeded(host, machine, "Pace", 4);
  EXPECT_EQ(machine.Get<float>("Pace"), 4) << "a running animator must get the value at once";
}

TEST_F(AnimationHelpers, ARoutineCanWaitUntilAClipHasReachedATimeOrAWeight) {
  Engine::Assets::AddText({{"bee.tree", "+SkeletonClips\n  clip wave length=0.5\n  clip nod length=0.5\n"}});
  auto& bee = world.Place("Bee +StateWatcher +Skeleton clips=bee\n");
  watcher = bee.Get<StateWatcher>();
  // Plays the clip "wave", and returns how many frames a routine waits for the condition.
  const auto framesUntil = [&](const WaitForAnimation& condition) {
    bee.Get<Engine::Skeleton>()->Play("wave");
    watcher->StartRoutine(watcher->Wait(condition));
    int frames = 0;
    for (; watcher->events.empty() && frames < 100; ++frames) world.Step();
    EXPECT_EQ(watcher->TakeEvents(), "wait is over ");
    return frames;
  };
  constexpr int wholeClip = 30;  // frames in the 0.5 s of "wave"
  constexpr int startup = 2;     // frames that every wait takes in addition

  using AnimatorExtensions::WaitForAnimationWeight;
  // The time is a fraction of the clip: 1 is its end.
  const auto waitForTime = [&](const char* clip, float fractionOfClip) {
    return AnimatorExtensions::WaitForAnimation(&bee, clip, fractionOfClip);
  };
  constexpr float middle = 0.5f, end = 1, afterTheEnd = 7;
  // 2 + 30 / 2 = 17 frames.
  EXPECT_EQ(framesUntil(waitForTime("wave", middle)), startup + wholeClip / 2);
  EXPECT_EQ(framesUntil(waitForTime("wave", afterTheEnd)), startup + wholeClip)
      << "it must not wait after the clip's end";
  // framesUntil plays only "wave", so "nod" is a clip that the skeleton has but doesn't play.
  EXPECT_EQ(framesUntil(waitForTime("nod", end)), startup) << "it must not wait for a clip that doesn't play";

  // Clips fade in to weights from 0.5 on, and fade out to lower ones. This clip has the weight 1 while it
  // plays, and 0 at its end.
  EXPECT_EQ(framesUntil(WaitForAnimationWeight(&bee, "wave", 0.8f)), startup)
      << "a high weight must be reached from below, which a playing clip has done";
  EXPECT_EQ(framesUntil(WaitForAnimationWeight(&bee, "wave", 0.2f)), startup + wholeClip)
      << "a weight below 0.5 must be reached from above, when the clip ends";
  // Without a figure there is nothing to wait for, so the routine goes on after the usual startup.
  EXPECT_EQ(framesUntil(WaitForAnimationWeight(/*figure=*/nullptr, "wave", 0.2f)), startup);
}

}  // namespace
