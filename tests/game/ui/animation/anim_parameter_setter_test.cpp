/*
 * Checks how a component hands a value, triggers and a restart flag to the Animator on its object,
 * and how it turns the end of a clip into events. Each test describes a small state machine and an
 * object as text and places them in a world of its own. Frames pass only through Step and Play, so
 * the checks before and after these calls tell what happens at activation and what happens in a
 * frame. Two tests start the same object twice, since a second start must behave like the first.
 */
#include "game/ui/animation/anim_parameter_setter.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/ui/rect.h"

namespace Vexo::Animation {
namespace {

struct EventRecorder : Engine::Behaviour {
  static void Describe(Engine::Description<EventRecorder>& d) {
    // The operations must be listed here so that the text of an object can bind events to them, as
    // in onAnimEnded=:Ended.
    d.Base<Behaviour>().Operations<&EventRecorder::Ended, &EventRecorder::EndedWith>();
  }
  std::string calls;
  void Ended() { calls += "Ended "; }
  void EndedWith(bool value) { calls += value ? "EndedWith(true) " : "EndedWith(false) "; }
  // Empties the record, so that each check sees only the calls since the one before.
  std::string TakeCalls() { return std::exchange(calls, {}); }
};
ENGINE_REGISTER(EventRecorder);

// Waving can only be reached through Jumping, so the final state proves that both triggers
// arrived. The machine starts with Happy as yes and the component has no, which shows whose value
// is in force.
TEST(AnimParameterSetter, PassesItsValueAndEarlierTriggersInTheFirstFrameAfterEachStart) {
  Engine::TestWorld world({{"m.tree", R"(+Machine
  bool Happy yes
  trigger Jump
  trigger Wave
  state Idle
    to Jumping when=Jump
  state Jumping
    to Waving when=Wave
  state Waving
)"}});
  // hasRestartFeature would need a parameter IsRestarted in the machine.
  auto& pet = world.Place(
      "Pet off +Animator machine=m\n"
      "  +AnimParameterSetter parameterName=Happy value=no hasRestartFeature=no\n");
  const auto& machine = *pet.Get<Engine::Animator>();
  auto& setter = *pet.Get<AnimParameterSetter>();
  for (const char* start : {"first start", "second start"}) {
    SCOPED_TRACE(start);
    pet.SetActive(true);
    setter.SetTrigger("Jump");
    setter.SetTrigger("Wave");
    EXPECT_TRUE(machine.Get<bool>("Happy")) << "until the first frame, the machine must keep its own value";

    world.Step();
    EXPECT_FALSE(machine.Get<bool>("Happy")) << "the machine must get the value of the AnimParameterSetter";
    EXPECT_EQ(machine.State().name, "Waving") << "both triggers must fire";
    // Without this, Happy would still be false at the second start, and the check before the first
    // frame would fail.
    pet.SetActive(false);  // the machine forgets the values that it was given
  }
}

// With hasRestartFeature, the component not only sets the parameter that it is given, which is Happy, but
// also one that is always called IsRestarted.
TEST(AnimParameterSetter, IsRestartedIsTrueOnlyInTheFirstFramesAfterEachStart) {
  // IsRestarted is no by default, so a true value can only come from the component.
  Engine::TestWorld world({{"m.tree", "+Machine\n  bool Happy\n  bool IsRestarted no\n  state Idle\n"}});
  auto& pet = world.Place(
      "Pet off +Animator machine=m\n"
      "  +AnimParameterSetter parameterName=Happy hasRestartFeature=yes\n");
  const auto& machine = *pet.Get<Engine::Animator>();
  for (const char* start : {"first start", "second start"}) {
    SCOPED_TRACE(start);
    pet.SetActive(true);
    // The flag must be set by the activation itself, before any frame, and must outlast the first
    // Step.
    EXPECT_TRUE(machine.Get<bool>("IsRestarted"));
    world.Step();
    EXPECT_TRUE(machine.Get<bool>("IsRestarted"));

    world.Play(0.1);
    EXPECT_FALSE(machine.Get<bool>("IsRestarted"));
    pet.SetActive(false);
  }
}

TEST(AnimParameterSetter, RaisesItsEventsWhenAClipReportsItsEnd) {
  Engine::TestWorld world({{"m.tree", "+Machine\n  bool Happy\n  bool IsRestarted no\n  state Idle\n"}});
  auto& pet = world.Place(
      "Pet +EventRecorder +Animator machine=m\n"
      "  +AnimParameterSetter parameterName=Happy value=no"
      " onAnimEnded=:Ended onAnimEndedDetailed=:EndedWith\n");
  auto& setter = *pet.Get<AnimParameterSetter>();
  auto& recorder = *pet.Get<EventRecorder>();
  world.Play(0.1);
  // Starting and playing alone must not raise an event.
  EXPECT_EQ(recorder.TakeCalls(), "");

  setter.AnimationEnded();
  EXPECT_EQ(recorder.TakeCalls(), "Ended EndedWith(false) ") << "the second event must pass the value";

  // The component's value is no, so the true can't come from it.
  setter.AnimationEndedForFadeIn();
  EXPECT_EQ(recorder.TakeCalls(), "EndedWith(true) ")
      << "the end of a fade-in must raise only the second event, and always with true";
}

TEST(AnimParameterSetter, PutsItsOnlyChildIntoAHolderThatClipsCanMove) {
  Engine::TestWorld world({{"m.tree", "+Machine\n  bool Happy\n  state Idle\n"}});
  auto& badge = world.Place(R"(Badge size=200,100 +Animator machine=m
  +AnimParameterSetter parameterName=Happy hasRestartFeature=no CreateHolderForAnim=yes
  Icon size=10,10)");
  // The holder, named Content, is inserted between Badge and Icon once the world runs.
  world.Play(0.1);
  // ASSERT ends the test here if the icon wasn't moved, because the next check dereferences the
  // result of the same search.
  ASSERT_TRUE(badge.Find("Content/Icon"));
  EXPECT_EQ(Engine::Rect::Of(*badge.Find("Content/Icon"))->Size(), Engine::Vec2(200, 100))
      << "the icon must get the size of the badge";
}

}  // namespace
}  // namespace Vexo::Animation
