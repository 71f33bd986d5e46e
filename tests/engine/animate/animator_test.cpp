// State machines, which open and close every screen.
#include "engine/animate/stage.h"
#include "engine/base/memory.h"

namespace Engine {
namespace {

std::string animationLog;
/// Makes no temporary strings, as a test counts allocations.
void LogAnimation(std::string_view who, std::string_view what = "") {
  if (!animationLog.empty()) animationLog += ", ";
  animationLog += who;
  animationLog += what;
}

struct GlassPane : Behaviour {
  static void Describe(Description<GlassPane>& d) { d.Base<Behaviour>().Fields<&GlassPane::alpha>(); }
  float alpha = 1;
};
/// Sets the parameter Open when it is enabled, and logs the end of the animations that open and close it.
/// Comes before the Animator on its object, as in most screens.
struct AnimatedDialog : Behaviour {
  static void Describe(Description<AnimatedDialog>& d) {
    d.Base<Behaviour>().Operations<&AnimatedDialog::OnAnimationEnded, &AnimatedDialog::Say>();
  }
  enum { Nothing, DeactivateObject, DestroyObject } afterAnimation = Nothing;
  void Enabled() override {
    if (auto* machine = Get<Animator>()) machine->Set("Open", true);
  }
  void OnAnimationEnded() {
    LogAnimation(Get<Animator>()->Get<bool>("Open") ? "opened" : "closed");
    if (afterAnimation == DeactivateObject) Object().SetActive(false);
    if (afterAnimation == DestroyObject) Destroy(&Object());
  }
  void Say(const std::string& what) { LogAnimation(what); }
};
/// Logs its callbacks, for example "A entered".
struct LoggingState : StateBehaviour {
  static void Describe(Description<LoggingState>& d) {
    d.Base<StateBehaviour>().Fields<&LoggingState::name>();
  }
  std::string name;
  void Created(Animator&) override { LogAnimation(name, " created"); }
  void Enter(Animator&, const AnimatorState&) override { LogAnimation(name, " entered"); }
  void Update(Animator&, const AnimatorState& state) override {
    if (state.normalisedTime >= 1) LogAnimation(name, " past its end");
  }
  void Exit(Animator&, const AnimatorState&) override { LogAnimation(name, " left"); }
  void Destroyed() override { LogAnimation(name, " destroyed"); }
};
struct SetsFaceTo2WhenEntered : StateBehaviour {
  static void Describe(Description<SetsFaceTo2WhenEntered>& d) { d.Base<StateBehaviour>(); }
  void EnterMachine(Animator& animator) override { animator.Set("Face", 2); }
};
struct SkipsFirstHalfOfItsState : StateBehaviour {
  static void Describe(Description<SkipsFirstHalfOfItsState>& d) { d.Base<StateBehaviour>(); }
  void Enter(Animator& animator, const AnimatorState& state) override { animator.Play(state.name, 0.5f); }
};
ENGINE_REGISTER(GlassPane, AnimatedDialog, LoggingState, SetsFaceTo2WhenEntered, SkipsFirstHalfOfItsState);

/// A dialog whose child Panel fades in and grows when Open is set, and fades out when Open is cleared.
const char* popup = R"(+Machine
  bool Open no
  trigger Shake
  state Hidden clip=In speed=0
    to Showing when=Open
  state Showing clip=In
    to Hiding when=!Open
    to Shaking when=Shake
  state Shaking clip=Shake
    to Showing exit=1
  state Hiding clip=Out
    to Showing when=Open
  clip In length=0.3
    Panel scale 0=0.7 0.2=1.05 0.3=1 ease=smooth
    Panel alpha 0=0 0.15=1
    event 0.3 OnAnimationEnded
  clip Out length=0.2
    Panel scale 0=1 0.2=0.7
    Panel alpha 0=1 0.2=0
    event 0.2 OnAnimationEnded
  clip Shake length=0.1
    Panel alpha 0=1 0.05=0.5 0.1=1
    event 0 Say(shaken)
)";

class Animators : public AnimationStage {
 protected:
  void SetUp() override { animationLog.clear(); }
  /// Returns what was logged since the last call of TakeLog().
  std::string TakeLog() { return std::exchange(animationLog, {}); }
  /// Makes an object with a child "Body", animated by this machine.
  Animator& Machine(const std::string& text) {
    Assets::AddText({{"m.tree", text}});
    return *world.Place("Boss +AnimatedDialog +Animator machine=m\n  Body +GlassPane\n").Get<Animator>();
  }
};

/// A dialog that opens whenever it is activated: AnimatedDialog then sets the machine's parameter Open.
/// Each test runs with frames of 1/60, 0.1 and 2 seconds.
class PopupAtAnyFrameRate : public Animators, public testing::WithParamInterface<double> {
 protected:
  void SetUp() override {
    Animators::SetUp();
    Assets::AddText({{"ui/Popup.tree", popup}});
    object = &world.Place("Screen off +AnimatedDialog +Animator machine=ui/Popup\n  Panel +GlassPane\n");
    dialog = object->Get<AnimatedDialog>();
    machine = object->Get<Animator>();
    panel = object->Child("Panel");
  }
  float PanelAlpha() const { return panel->Get<GlassPane>()->alpha; }
  static double SecondsPerFrame() { return GetParam(); }
  void PlayUntilTheAnimationEnds() { world.Step(SecondsPerFrame()), world.Play(2, SecondsPerFrame()); }
  /// Activates the dialog, and plays until it is open. Then empties the log.
  void OpenAndClearLog() {
    object->SetActive(true);
    PlayUntilTheAnimationEnds();
    EXPECT_EQ(TakeLog(), "opened");
  }

  SceneObject *object, *panel;
  AnimatedDialog* dialog;
  Animator* machine;
};
INSTANTIATE_TEST_SUITE_P(SecondsPerFrame, PopupAtAnyFrameRate, testing::Values(1 / 60., 0.1, 2.));

// Activating the object opens the dialog: its panel fades in and grows.
TEST_P(PopupAtAnyFrameRate, IsInvisibleUntilItFadesIn) {
  EXPECT_FALSE(machine->Ready());
  object->SetActive(true);
  EXPECT_EQ(PanelAlpha(), 0) << "the dialog must be invisible before its first pose";
  world.Step(SecondsPerFrame());
  EXPECT_EQ(PanelAlpha(), 0) << "the first frame must show the start of the animation";
  EXPECT_EQ(machine->State().name, "Showing");

  PlayUntilTheAnimationEnds();
  EXPECT_EQ(TakeLog(), "opened");
  EXPECT_EQ(PanelAlpha(), 1);
  EXPECT_EQ(panel->GetTransform().LocalScale(), Vec3(1));
}

// The trigger leads from the state Showing to Shaking. Then Showing follows again, whose animation logs
// "opened" at its end.
TEST_P(PopupAtAnyFrameRate, ShakesOnceAfterATriggerThatIsSetTwice) {
  OpenAndClearLog();
  machine->SetTrigger("Shake");
  machine->SetTrigger("Shake");
  PlayUntilTheAnimationEnds();
  EXPECT_EQ(TakeLog(), "shaken, opened") << "the first transition must use up the trigger";
  EXPECT_EQ(machine->State().name, "Showing");
}

// Activating the object opens the dialog: AnimatedDialog sets the machine's parameter Open. Clearing Open
// closes the dialog.
TEST_P(PopupAtAnyFrameRate, StartsInvisibleAgainAfterItHasClosed) {
  OpenAndClearLog();
  dialog->afterAnimation = AnimatedDialog::DeactivateObject;
  machine->Set("Open", false);
  EXPECT_FALSE(machine->Get<bool>("Open"));
  PlayUntilTheAnimationEnds();
  EXPECT_EQ(TakeLog(), "closed");
  EXPECT_FALSE(object->Active()) << "afterAnimation must deactivate the object";
  EXPECT_EQ(machine->State().name, "Hidden");

  dialog->afterAnimation = AnimatedDialog::Nothing;  // so that it stays active once it has opened
  object->SetActive(true);  // AnimatedDialog sets Open again, before the Animator is enabled
  EXPECT_TRUE(machine->Get<bool>("Open")) << "the Animator must not reset Open when it is enabled";
  EXPECT_EQ(PanelAlpha(), 0);
  PlayUntilTheAnimationEnds();
  EXPECT_EQ(TakeLog(), "opened");
}

TEST_P(PopupAtAnyFrameRate, KeepsItsStateWhileOnlyItsAnimatorIsDisabled) {
  OpenAndClearLog();
  machine->SetEnabled(false), machine->SetEnabled(true);
  EXPECT_EQ(machine->State().name, "Showing");
}

// Clearing the parameter Open closes the dialog.
TEST_P(PopupAtAnyFrameRate, MayDestroyItselfWhenItsClosingAnimationEnds) {
  OpenAndClearLog();
  dialog->afterAnimation = AnimatedDialog::DestroyObject;
  machine->Set("Open", false);
  PlayUntilTheAnimationEnds();
  EXPECT_EQ(TakeLog(), "closed");
}

TEST_F(Animators, AHundredRunWithoutAllocations) {
  Assets::AddText({{"ui/Popup.tree", popup}});
  const auto screen = Template("Screen +AnimatedDialog +Animator machine=ui/Popup\n  Panel +GlassPane\n");
  std::vector<Animator*> all;
  for (int i = 0; i < 100; ++i) all.push_back(Instantiate(*screen).Get<Animator>());
  const ParameterId open = Animator::Id("Open");
  // Opens and closes all dialogs again and again, and switches the first one off and on.
  auto run = [&](int frames) {
    for (int f = 0; f < frames; ++f) {
      if (f % 30 == 0)
        for (auto* machine : all) machine->Set(open, f % 60 == 0);
      if (f % 50 == 0) all[0]->Object().SetActive(f % 100 != 0);
      world.Step();
    }
  };
  animationLog.reserve(1 << 16);
  run(120);
  const auto before = Memory::Allocations();
  run(600);
  EXPECT_EQ(Memory::Allocations(), before);
}

/// The boss is Idle at first. `to Hurt when=[...]` leads to the state Hurt once all these conditions are met.
const char* const bossMachine = R"(+Machine
  int Stage 1
  float Rate 0.5
  trigger Hit
  bool Asleep no
  bool Open no
  to Dying when=Stage>2
  state Idle clip=Still
    to Hurt when=[Hit !Asleep !Stage=0]
  state Hurt clip=Hurt
    to Idle exit=1
  state Dying clip=Fade
  clip Still
    Body scale 0=1
    Body alpha 0=1
  clip Hurt length=0.3
    Body scale 0=1 0.07=0.86 0.3=1
  clip Fade length=0.5
    Body alpha 0=1 0.5=0
    event 0.5 ..:Say(fallen)
    event 0.1 Say(ouch)
)";

class AnimatedBoss : public Animators {
 protected:
  void SetUp() override {
    Animators::SetUp();
    Assets::AddText({{"m.tree", bossMachine}});
    SceneObject& owner = world.Place(
        "Owner +AnimatedDialog\n  Boss off +AnimatedDialog +Animator machine=m\n    Body +GlassPane\n");
    boss = owner.Child("Boss");
    machine = boss->Get<Animator>();
  }
  float BodyAlpha() const { return boss->Child("Body")->Get<GlassPane>()->alpha; }

  SceneObject* boss;  // inactive at first
  Animator* machine;
};

TEST_F(AnimatedBoss, KeepsParametersButNoTriggersThatAreSetWhileItIsInactive) {
  Log::Quiet(true);
  machine->Set("Stage", 2), machine->Set("Rate", 2), machine->SetTrigger("Hit");
  // Unknown names and wrong types change nothing.
  machine->Set("Nobody", 1), machine->Set("Stage", true), machine->Play("Nowhere");

  boss->SetActive(true);
  EXPECT_EQ(machine->Get<int>("Stage"), 2);
  EXPECT_EQ(machine->Get<float>("Rate"), 2);
  EXPECT_FALSE(machine->Get<bool>("Hit"));
}

// The trigger Hit leads from the state Idle to Hurt, unless the boss is Asleep. A Stage above 2 leads from
// every state to Dying.
TEST_F(AnimatedBoss, ChangesItsStateWhenAllConditionsOfATransitionAreMet) {
  machine->Set("Asleep", true);
  boss->SetActive(true);
  machine->SetTrigger("Hit");
  world.Play(0.1);
  EXPECT_EQ(machine->State().name, "Idle") << "a transition must wait for all its conditions";

  machine->Set("Asleep", false);
  world.Play(0.1);
  EXPECT_EQ(machine->State().name, "Hurt") << "a trigger must stay set until the other conditions are met";

  machine->Set("Stage", 3);
  world.Play(1);
  EXPECT_EQ(machine->State().name, "Dying");
  EXPECT_EQ(TakeLog(), "ouch, fallen") << "the animation of Dying must call Say for both, in order of time";
}

// The animation of the state Dying makes the boss's body invisible, and that of Idle makes it visible.
TEST_F(AnimatedBoss, DeactivatingItResetsItsMachineButNotWhatWasAnimated) {
  boss->SetActive(true);
  machine->Set("Stage", 3);  // leads to Dying
  world.Play(1);
  ASSERT_EQ(BodyAlpha(), 0);

  machine->SetEnabled(false);
  boss->SetActive(false);
  EXPECT_EQ(machine->State().name, "Idle") << "even a disabled animator must be reset";
  EXPECT_EQ(machine->Get<int>("Stage"), 1);
  EXPECT_EQ(BodyAlpha(), 0);

  boss->SetActive(true), machine->SetEnabled(true);
  EXPECT_EQ(BodyAlpha(), 1) << "the animation of Idle must have begun";
}

TEST_F(Animators, KeepLeavesAnimatedValuesInPlaceWhenTheObjectIsSwitchedOffAndOn) {
  auto& m = Machine(R"(+Machine keep
  bool Open no
  trigger Build
  state Idle
    to Building when=Build
  state Building clip=Build
  clip Build length=0.2
    Body scale 0=0 0.2=1
    Body alpha 0=0 0.2=1
)");
  GlassPane& body = *m.Object().Child("Body")->Get<GlassPane>();
  body.alpha = 0;
  m.SetTrigger("Build"), world.Play(1);
  EXPECT_EQ(body.alpha, 1);
  m.Object().SetActive(false), m.Object().SetActive(true), world.Play(1);
  EXPECT_EQ(m.State().name, "Idle") << "the machine must start again";
  EXPECT_EQ(body.alpha, 1) << "what was built must still stand";
}

/// Leads from A to B, to C and back to A. Each state logs its callbacks. A makes the object Body invisible,
/// and B and C make it visible.
const char* const threeLoggingStates = R"(+Machine
  bool Open no
  trigger Go
  trigger Blend
  state A clip=Low
    +LoggingState name=A
    to B when=Go
    to B when=Blend blend=0.2
  state B clip=High
    +LoggingState name=B
    to C exit=1
  state C clip=High tag=last
    +LoggingState name=C
    to A when=Go
  clip Low length=0.1
    Body alpha 0=0
  clip High length=0.5
    Body alpha 0=1
)";

// The trigger Go leads from the state A to B, and from C to A. B ends by itself, and C follows.
// C has the tag "last".
TEST_F(Animators, StateBehavioursAreToldWhenTheirStateBeginsAndEnds) {
  constexpr double frame = 1 / 60., clipLength = 0.5;  // seconds; B and C have clips of the same length
  auto& m = Machine(threeLoggingStates);
  EXPECT_EQ(TakeLog(), "A created, B created, C created");
  world.Step(frame);
  EXPECT_EQ(TakeLog(), "A entered");
  EXPECT_EQ(m.Behaviours<LoggingState>().size(), 3);
  m.SetTrigger("Go"), world.Step(frame);
  EXPECT_EQ(TakeLog(), "A left, B entered");

  world.Step(2);
  EXPECT_EQ(TakeLog(), "B past its end, B left, C entered, C past its end")
      << "a state must report its end even if one frame jumps past it";
  EXPECT_EQ(m.State().tag, "last");
  // C has begun when the clip of B ended.
  const double secondsSinceBBegan = frame + 2, secondsInC = secondsSinceBBegan - clipLength;
  EXPECT_NEAR(m.State().normalisedTime, secondsInC / clipLength, 1e-4);

  m.SetTrigger("Go"), world.Step(frame);
  EXPECT_EQ(TakeLog(), "C left, A entered");
  Destroy(&m.Object());
  EXPECT_EQ(TakeLog(), "A destroyed, B destroyed, C destroyed");
}

// The trigger Blend leads from the state A, where alpha is 0, to B, where it is 1. The blend takes 0.2 s. A
// logs "past its end" in each frame in which its clip, of 0.1 s, is over.
TEST_F(Animators, AStateIsLeftOnlyAfterTheBlendToTheNextOne) {
  auto& m = Machine(threeLoggingStates);
  const float& alpha = m.Object().Child("Body")->Get<GlassPane>()->alpha;
  world.Step();
  TakeLog();

  m.SetTrigger("Blend"), world.Step(0.05);
  EXPECT_EQ(TakeLog(), "B entered");
  EXPECT_NEAR(alpha, 0.05 / 0.2, 1e-3);
  world.Step(0.1);
  EXPECT_EQ(TakeLog(), "A past its end");
  EXPECT_NEAR(alpha, (0.05 + 0.1) / 0.2, 1e-3);
  world.Step(0.1);
  EXPECT_EQ(TakeLog(), "A past its end, A left");
  EXPECT_EQ(alpha, 1);
}

TEST_F(Animators, SubMachinesChooseTheirStateWheneverTheyAreEntered) {
  auto& m = Machine(R"(+Machine
  bool Open no
  int Face 0
  trigger Stop
  machine Idles
    +SetsFaceTo2WhenEntered
    enter One when=Face=1
    enter Two when=Face=2
    to Stopped when=Stop
    state Nothing
    state One
    state Two
  state Stopped
    to Idles exit=0.5
)");
  world.Step();
  EXPECT_EQ(m.State().name, "Two");

  m.Play("One"), world.Step();
  m.SetTrigger("Stop"), world.Step();
  EXPECT_EQ(m.State().name, "Stopped") << "a transition of the sub-machine must work from each of its states";
  world.Step(0.5);  // back to Idles
  EXPECT_EQ(m.State().name, "Two");
}

TEST_F(Animators, StatesCanStartInTheMiddleOfTheirClip) {
  auto& m = Machine(R"(+Machine
  bool Open no
  state First clip=OneSecond
    to Second exit=2.5
  state Second clip=OneSecond
    +SkipsFirstHalfOfItsState
  clip OneSecond length=1 loop=yes
    Body alpha 0=1
)");
  world.Step();
  world.Play(2.6, 0.1);  // First takes 2.5 s, which leaves 0.1 s for Second
  EXPECT_EQ(m.State().name, "Second");
  EXPECT_NEAR(m.State().normalisedTime, 0.5 + 0.1, 1e-3);

  m.Play("First", /*normalisedStart=*/0.25f), world.Step(0.25);
  EXPECT_EQ(m.State().name, "First");
  EXPECT_NEAR(m.State().normalisedTime, 0.25 + 0.25, 1e-4);
}

TEST_F(Animators, AStateThatIsLeftInItsFirstFrameStillSendsItsFirstEvents) {
  auto& m = Machine(R"(+Machine
  bool Open yes
  state A
    to B exit=0
  state B clip=Beep
    to C when=Open
  state C
  clip Beep length=1
    event 0 Say(beep)
    event 0.5 Say(never)
)");
  world.Step();
  EXPECT_EQ(m.State().name, "C") << "as Open is set, the first frame must pass through A and B";
  EXPECT_EQ(TakeLog(), "beep");
}

TEST_F(Animators, WarnOfTransitionsThatNeverEndButNotOfManyInARow) {
  struct Warnings : Tracked {
    std::string all;
    void Add(const LogLine& line) { all += line.text; }
  } warnings;
  Log::OnLine().Add(Listen<&Warnings::Add>(&warnings));
  std::string chain = "+Machine\n  bool Open yes\n";
  for (int i = 0; i < 15; ++i)
    chain += "  state S" + std::to_string(i) + "\n    to S" + std::to_string(i + 1) + " when=Open\n";
  auto& m = Machine(chain + "  state S15\n");
  world.Step();
  EXPECT_EQ(m.State().name, "S15");
  EXPECT_EQ(warnings.all, "");

  Machine(chain + "  state S15\n    to S0 when=Open\n");
  world.Step();
  EXPECT_THAT(warnings.all, testing::HasSubstr("endless loop of transitions"));
}

TEST_F(Animators, LoopsSendTheirEventsOnceARoundAndAreLeftOnlyAtTheEndOfARound) {
  auto& m = Machine(R"(+Machine
  bool Open no
  trigger Go
  state Idle clip=Breathe
    to Done when=Go exit=1
  state Done
  clip Breathe length=0.3 loop=yes
    event 0 Say(in)
    event 0.3 Say(out)
)");
  for (double frame : {1 / 60., 0.1, 0.3, 0.7}) {  // seconds per frame
    m.Object().SetActive(false), m.Object().SetActive(true);
    world.Step();
    constexpr int frames = 210;
    for (int i = 0; i < frames; ++i) world.Step(frame);
    const std::string log = TakeLog();  // "in, out, in, out, …"
    const double rounds = std::floor(frames * frame / 0.3 + 1e-6);
    EXPECT_NEAR(double(std::ranges::count(log, 'o')), rounds, 1) << frame << ": one \"out\" for each round";
    EXPECT_EQ(log.find("in, in"), log.npos) << frame;
    EXPECT_EQ(log.find("out, out"), log.npos) << frame;
  }

  m.Object().SetActive(false), m.Object().SetActive(true);
  world.Step(), world.Step(0.35), m.SetTrigger("Go");
  world.Step(0.2);  // still in the second round, which ends at 0.6 s
  EXPECT_EQ(m.State().name, "Idle") << "the transition must wait for the end of the loop";
  world.Step(0.1);
  EXPECT_EQ(m.State().name, "Done");
}

}  // namespace
}  // namespace Engine
