#include "game/ui/animation/anim_parameter_setter.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/ui/rect.h"

namespace Vexo::Animation {
namespace {

struct EventRecorder : Engine::Behaviour {
  static void Describe(Engine::Description<EventRecorder>& d) {
    d.Base<Behaviour>().Operations<&EventRecorder::Ended, &EventRecorder::EndedWith>();
  }
  std::string calls;
  void Ended() { calls += "Ended "; }
  void EndedWith(bool value) { calls += value ? "EndedWith(true) " : "EndedWith(false) "; }
  std::string TakeCalls() { return std::exchange(calls, {}); }
};
ENGINE_REGISTER(EventRecorder);

TEST(AnimParameterSetter, PassesTriggersAndItsValueToTheAnimator) {
  Engine::TestWorld world({{"m.tree", R"(+Machine
  bool Happy yes
  bool IsRestarted no
  trigger Jump
  trigger Wave
  state Idle
    to Jumping when=Jump
  state Jumping
    to Waving when=Wave
  state Waving
)"}});
  auto& object = world.Place(
      "Pet off +EventRecorder +Animator machine=m\n"
      "  +AnimParameterSetter parameterName=Happy onAnimEnded=:Ended"
      " onAnimEndedDetailed=:EndedWith\n");
  auto& machine = *object.Get<Engine::Animator>();
  auto& setter = *object.Get<AnimParameterSetter>();
  for (int round = 0; round < 2; ++round) {  // in the second round, the animator starts again
    SCOPED_TRACE(round);
    object.SetActive(true);
    setter.SetTrigger("Jump");
    setter.SetTrigger("Wave");
    EXPECT_TRUE(machine.Get<bool>("IsRestarted"));
    EXPECT_TRUE(machine.Get<bool>("Happy")) << "yes is the machine's default, and no the component's";
    world.Step();
    EXPECT_FALSE(machine.Get<bool>("Happy"))
        << "the parameter must get the component's value, also after a restart of the animator";
    EXPECT_EQ(machine.State().name, "Waving");
    EXPECT_TRUE(machine.Get<bool>("IsRestarted"));
    world.Play(0.1);
    EXPECT_FALSE(machine.Get<bool>("IsRestarted")) << "it must be true only in the first frames";
    object.SetActive(false);
  }
  auto* recorder = object.Get<EventRecorder>();
  EXPECT_EQ(recorder->TakeCalls(), "");
  setter.AnimationEnded();
  EXPECT_EQ(recorder->TakeCalls(), "Ended EndedWith(false) ");
  setter.AnimationEndedForFadeIn();
  EXPECT_EQ(recorder->TakeCalls(), "EndedWith(true) ");
}

TEST(AnimParameterSetter, PutsItsOnlyChildIntoAHolderThatClipsCanMove) {
  Engine::TestWorld world({{"m.tree", "+Machine\n  bool Happy\n  state Idle\n"}});
  auto& badge = world.Place(R"(Badge size=200,100 +Animator machine=m
  +AnimParameterSetter parameterName=Happy hasRestartFeature=no CreateHolderForAnim=yes
  Icon size=10,10)");
  world.Play(0.1);
  ASSERT_TRUE(badge.Find("Content/Icon"));
  EXPECT_EQ(Engine::Rect::Of(*badge.Find("Content/Icon"))->Size(), Engine::Vec2(200, 100))
      << "the icon must get the size of the badge";
}

}  // namespace
}  // namespace Vexo::Animation
