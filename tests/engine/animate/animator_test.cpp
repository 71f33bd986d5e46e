// State machines, which open and close every screen.
#include "engine/animate/stage.h"
#include "engine/base/memory.h"

namespace Engine {
namespace {

std::string said;

struct GlassPane : Behaviour {
  static void Describe(Description<GlassPane>& d) { d.Base<Behaviour>().Fields<&GlassPane::alpha>(); }
  float alpha = 1;
};
/// Comes before the Animator on its object, as in most screens.
struct TalkingScreen : Behaviour {
  static void Describe(Description<TalkingScreen>& d) {
    d.Base<Behaviour>().Operations<&TalkingScreen::OnAnimationEnded, &TalkingScreen::Say>();
  }
  enum { Nothing, Hide, Kill } then = Nothing;
  void Enabled() override {
    if (auto* machine = Get<Animator>()) machine->Set("Open", true);
  }
  void OnAnimationEnded() {
    said += Get<Animator>()->Get<bool>("Open") ? "opened " : "closed ";
    if (then == Hide) Object().SetActive(false);
    if (then == Kill) Destroy(&Object());
  }
  void Say(const std::string& what) { said += what + ' '; }
};
struct TellingState : StateBehaviour {
  static void Describe(Description<TellingState>& d) {
    d.Base<StateBehaviour>().Fields<&TellingState::mark>();
  }
  std::string mark;
  void Note(char what) { said += mark + what + ' '; }
  void Created(Animator&) override { Note('m'); }
  void Enter(Animator&, const AnimatorState&) override { Note('e'); }
  void Update(Animator&, const AnimatorState& state) override {
    if (state.normalisedTime >= 1) Note('1');
  }
  void Exit(Animator&, const AnimatorState&) override { Note('x'); }
  void Destroyed() override { Note('g'); }
};
struct DiceState : StateBehaviour {
  static void Describe(Description<DiceState>& d) { d.Base<StateBehaviour>(); }
  void EnterMachine(Animator& animator) override { animator.Set("Face", 2); }
};
struct LateState : StateBehaviour {
  static void Describe(Description<LateState>& d) { d.Base<StateBehaviour>(); }
  void Enter(Animator& animator, const AnimatorState& state) override { animator.Play(state.name, 0.5f); }
};
ENGINE_REGISTER(GlassPane, TalkingScreen, TellingState, DiceState, LateState);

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
)";

class Animators : public AnimationStage {
 protected:
  void SetUp() override { said.clear(); }
  std::string Said() { return std::exchange(said, {}); }
  /// Makes an object with a child "Body", animated by this machine.
  Animator& Machine(const std::string& text) {
    Assets::AddText({{"m.tree", text}});
    return *world.Place("Boss +TalkingScreen +Animator machine=m\n  Body +GlassPane\n").Get<Animator>();
  }
};

TEST_F(Animators, ScreensOpenAndCloseAtAnySpeed) {
  Assets::AddText({{"ui/Popup.tree", popup}});
  const auto screen = Template("Screen off +TalkingScreen +Animator machine=ui/Popup\n  Panel +GlassPane\n");
  for (double frame : {1 / 60., 0.1, 2.}) {
    SCOPED_TRACE(frame);
    SceneObject& o = Instantiate(*screen);
    SceneObject& panel = *o.Child("Panel");
    auto& machine = *o.Get<Animator>();
    auto& dialog = *o.Get<TalkingScreen>();
    const float& alpha = panel.Get<GlassPane>()->alpha;
    EXPECT_FALSE(machine.Ready());
    o.SetActive(true);
    EXPECT_EQ(alpha, 0) << "the dialog must be invisible before its first pose";
    world.Step(frame);
    EXPECT_EQ(alpha, 0) << "the first frame must show the start of the animation";
    EXPECT_EQ(machine.State().name, "Showing");
    world.Play(2, frame);
    EXPECT_EQ(Said(), "opened ");
    EXPECT_EQ(alpha, 1);
    EXPECT_EQ(panel.GetTransform().LocalScale(), Vec3(1));

    machine.SetTrigger("Shake"), machine.SetTrigger("Shake");
    world.Step(frame), world.Play(2, frame);
    EXPECT_EQ(machine.State().name, "Showing") << "a transition must use up its trigger";
    EXPECT_EQ(Said(), "opened ");

    dialog.then = TalkingScreen::Hide;
    machine.Set("Open", false);
    EXPECT_FALSE(machine.Get<bool>("Open"));
    world.Play(2, frame);
    EXPECT_EQ(Said(), "closed ");
    EXPECT_FALSE(o.Active());
    EXPECT_EQ(machine.State().name, "Hidden");

    dialog.then = TalkingScreen::Nothing;
    o.SetActive(true);
    EXPECT_EQ(alpha, 0) << "a reopened dialog must start invisible again";
    EXPECT_TRUE(machine.Get<bool>("Open"))
        << "a parameter that was set before the animator woke must be kept";
    world.Step(frame), world.Play(2, frame);
    EXPECT_EQ(Said(), "opened ");
    machine.SetEnabled(false), machine.SetEnabled(true);
    EXPECT_EQ(machine.State().name, "Showing") << "disabling only the animator must keep its state";

    dialog.then = TalkingScreen::Kill;
    machine.Set("Open", false);
    world.Play(2, frame);
    EXPECT_EQ(Said(), "closed ");
  }
}

TEST_F(Animators, AHundredRunWithoutAllocations) {
  Assets::AddText({{"ui/Popup.tree", popup}});
  const auto screen = Template("Screen +TalkingScreen +Animator machine=ui/Popup\n  Panel +GlassPane\n");
  std::vector<Animator*> all;
  for (int i = 0; i < 100; ++i) all.push_back(Instantiate(*screen).Get<Animator>());
  const ParameterId open = Animator::Id("Open");
  auto run = [&](int frames) {
    for (int f = 0; f < frames; ++f) {
      if (f % 30 == 0)
        for (auto* machine : all) machine->Set(open, f % 60 == 0);
      if (f % 50 == 0) all[0]->Object().SetActive(f % 100 != 0);
      world.Step();
    }
  };
  said.reserve(1 << 16);
  run(120);
  const auto before = Memory::Allocations();
  run(600);
  EXPECT_EQ(Memory::Allocations(), before);
}

TEST_F(Animators, ParametersHoldWhenTheyWakeAndTriggersAreLost) {
  Log::Quiet(true);
  Assets::AddText({{"m.tree", R"(+Machine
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
)"}});
  SceneObject& owner = world.Place(
      "Owner +TalkingScreen\n  Boss off +TalkingScreen +Animator machine=m\n    Body +GlassPane\n");
  SceneObject& boss = *owner.Child("Boss");
  auto& m = *boss.Get<Animator>();
  m.Set("Stage", 2), m.Set("Asleep", true), m.SetTrigger("Hit"), m.Set("Rate", 2);
  m.Set("Nobody", 1), m.Set("Stage", true), m.Play("Nowhere");
  boss.SetActive(true);
  EXPECT_EQ(m.Get<int>("Stage"), 2);
  EXPECT_EQ(m.Get<float>("Rate"), 2);
  EXPECT_FALSE(m.Get<bool>("Hit"));
  m.SetTrigger("Hit");
  world.Play(0.1);
  EXPECT_EQ(m.State().name, "Idle") << "a transition must wait for all its conditions";
  m.Set("Asleep", false);
  world.Play(0.1);
  EXPECT_EQ(m.State().name, "Hurt") << "a trigger must stay set until the other conditions are met";
  m.Set("Stage", 3);
  world.Play(1);
  EXPECT_EQ(m.State().name, "Dying");
  EXPECT_EQ(Said(), "ouch fallen ");
  EXPECT_EQ(boss.Child("Body")->Get<GlassPane>()->alpha, 0);
  m.SetEnabled(false);
  boss.SetActive(false);
  EXPECT_EQ(m.State().name, "Idle") << "deactivating the object must also reset a disabled animator";
  EXPECT_EQ(m.Get<int>("Stage"), 1);
  EXPECT_EQ(boss.Child("Body")->Get<GlassPane>()->alpha, 0)
      << "deactivating must not undo what the clips have changed";
  boss.SetActive(true), m.SetEnabled(true);
  EXPECT_EQ(boss.Child("Body")->Get<GlassPane>()->alpha, 1);
}

TEST_F(Animators, WhatWasBuiltStillStandsWhereTheMachineKeepsIt) {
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
  EXPECT_EQ(m.State().name, "Idle");
  EXPECT_EQ(body.alpha, 1);
}

TEST_F(Animators, StateBehavioursHearOfEveryPlay) {
  auto& m = Machine(R"(+Machine
  bool Open no
  trigger Go
  trigger Mix
  state A clip=Low
    +TellingState mark=a
    to B when=Go
    to B when=Mix blend=0.2
  state B clip=High
    +TellingState mark=b
    to C exit=1
  state C clip=High tag=last
    +TellingState mark=c
    to A when=Go
  clip Low length=0.1
    Body alpha 0=0
  clip High length=0.5
    Body alpha 0=1
)");
  EXPECT_EQ(Said(), "am bm cm ");
  world.Step();
  EXPECT_EQ(Said(), "ae ");
  EXPECT_EQ(m.Behaviours<TellingState>().size(), 3);
  m.SetTrigger("Go"), world.Step();
  EXPECT_EQ(Said(), "ax be ");
  world.Step(2);
  EXPECT_EQ(Said(), "b1 bx ce c1 ") << "a state must report its end even if one frame jumps past it";
  EXPECT_EQ(m.State().tag, "last");
  EXPECT_NEAR(m.State().normalisedTime, (2 - 0.5 + 1 / 60.) / 0.5, 1e-4);

  m.SetTrigger("Go"), world.Step(), m.SetTrigger("Mix"), world.Step(0.05);
  EXPECT_EQ(Said(), "cx ae be ") << "the old state must not exit before the blend has ended";
  const float& alpha = m.Object().Child("Body")->Get<GlassPane>()->alpha;
  EXPECT_NEAR(alpha, 0.25, 1e-3);
  world.Step(0.1);
  EXPECT_EQ(Said(), "a1 ");
  EXPECT_NEAR(alpha, 0.75, 1e-3);
  world.Step(0.1);
  EXPECT_EQ(Said(), "a1 ax ");
  EXPECT_EQ(alpha, 1);
  Destroy(&m.Object());
  EXPECT_EQ(Said(), "ag bg cg ");
}

TEST_F(Animators, SubMachinesChooseTheirState) {
  auto& m = Machine(R"(+Machine
  bool Open no
  int Face 0
  trigger Stop
  machine Idles
    +DiceState
    enter One when=Face=1
    enter Two when=Face=2
    to Stopped when=Stop
    state Nothing clip=Still
    state One clip=Still
    state Two clip=Still
      to Three exit=2.5
    state Three clip=Still
      +LateState
  state Stopped
    to Idles exit=0.5
  clip Still length=1 loop=yes
    Body alpha 0=1
)");
  world.Step();
  EXPECT_EQ(m.State().name, "Two");
  world.Play(2.6, 0.1);
  EXPECT_EQ(m.State().name, "Three");
  EXPECT_NEAR(m.State().normalisedTime, 0.6, 1e-3)
      << "a behaviour's Enter must be able to move the start of the state";
  m.SetTrigger("Stop"), world.Step(0.1);
  EXPECT_EQ(m.State().name, "Stopped") << "a transition of the sub-machine must work from each of its states";
  world.Step(0.5);
  EXPECT_EQ(m.State().name, "Two");
  m.Play("One", 0.25f), world.Step(0.25);
  EXPECT_EQ(m.State().name, "One");
  EXPECT_NEAR(m.State().normalisedTime, 0.5, 1e-4);
}

TEST_F(Animators, StatesThatAreLeftAtOnceHaveBegun) {
  auto& m = Machine(R"(+Machine
  bool Open no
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
  EXPECT_EQ(m.State().name, "C");
  EXPECT_EQ(Said(), "beep ");
}

TEST_F(Animators, LoopsCallTheirEventsOnceARoundAndLeaveAtItsEnd) {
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
  for (double frame : {1 / 60., 0.1, 0.3, 0.7}) {
    m.Object().SetActive(false), m.Object().SetActive(true);
    world.Step();
    for (int i = 0; i < 210; ++i) world.Step(frame);
    const std::string all = Said();
    const auto rounds = static_cast<std::size_t>(std::floor(210 * frame / 0.3 + 1e-6));
    EXPECT_NEAR(double(std::count(all.begin(), all.end(), 'o')), double(rounds), 1) << frame;
    EXPECT_EQ(all.find("in in"), all.npos) << frame;
    EXPECT_EQ(all.find("out out"), all.npos) << frame;
  }
  m.Object().SetActive(false), m.Object().SetActive(true);
  world.Step(), world.Step(0.35), m.SetTrigger("Go"), world.Step(0.2);
  EXPECT_EQ(m.State().name, "Idle") << "the transition must wait for the end of the loop";
  world.Step(0.1);
  EXPECT_EQ(m.State().name, "Done");
}

}  // namespace
}  // namespace Engine
