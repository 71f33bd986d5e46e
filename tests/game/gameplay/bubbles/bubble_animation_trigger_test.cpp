/*
 * Checks how clips are drawn by weight, and how a figure in a played level reacts to requests for
 * animations. The level tests replace the template of the wheel with a figure whose trigger maps
 * events to clips. A test gets the requester component on that bubble and calls the listeners of
 * its OnNeedsAnimation, then plays the world and looks at which clip of the skeleton is enabled.
 * The last test also follows the rack, which must not be ready for the next move while a spawner's
 * animation runs.
 */
#include "game/gameplay/bubbles/visuals/bubble_animation_trigger.h"

#include "game/gameplay/bubbles/components/bubble_component.h"
#include "game/gameplay/played_level.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay {
namespace {

TEST(BubbleAnimationTrigger, DrawsOnlyLoopingClipsAndByTheirWeights) {
  const auto clip = [](const char* name, bool loop, int weight) {
    AnimationSettings settings;
    settings.name = name, settings.loop = loop, settings.weighting = weight;
    return settings;
  };
  const std::vector clips{clip("a", /*loop=*/true, /*weight=*/3), clip("once", /*loop=*/false, /*weight=*/5),
                          clip("b", /*loop=*/true, /*weight=*/1)};
  // The clip that does not loop adds nothing, so its weight of 5 is missing from the sum.
  EXPECT_EQ(BubbleAnimationTrigger::GetSummedPropability(clips), 3 + 1);
  std::string drawn;  // for each value that a random number below the sum can have
  // Each clip owns as many targets as its weight: 0, 1 and 2 give "a", and 3 gives "b". The clip
  // between them in the list must not shift these ranges.
  for (int target = 0; target < 4; ++target)
    drawn += BubbleAnimationTrigger::GetElementWithThatProbability(clips, target)->name;
  EXPECT_EQ(drawn, "aaab");
  // With no looping clip in the list there is nothing to draw, and the result must say so instead
  // of falling back on the other clip.
  EXPECT_FALSE(
      BubbleAnimationTrigger::GetElementWithThatProbability({clip("once", /*loop=*/false, /*weight=*/5)}, 0));
}

/// Lets a test request animations.
class BubbleComponentAnimationRequester : public BubbleComponents::BubbleComponent<BubbleComponentData> {
 public:
  static void Describe(Engine::Description<BubbleComponentAnimationRequester>& d) {
    d.Base<BubbleComponent>();
  }

 private:
  // Nothing to set up: the tests call the listeners of the inherited OnNeedsAnimation themselves.
  void Initialize() override {}
};
// The templates below add this component by its name.
ENGINE_REGISTER(BubbleComponentAnimationRequester);

/// Templates that turn a wheel into a figure with two states. In each of them, it repeats another clip.
const std::map<std::string, std::string> solidOrTransparentFigure = {
    {"test/Clips.tree", "+SkeletonClips\n  clip stand length=0.4\n  clip float length=0.4\n"},
    {"gameplay/bubbles/Wheel.tree", R"(Wheel from=gameplay/Bubble
  +Bubble
  +BubbleComponentAnimationRequester
  Graphics
    new Figure +Skeleton clips=test/Clips
      +BubbleAnimationTrigger animator=.
        pairs
          - initialEvent=OnGhostMaterializes
            animations
              - name=stand loop=yes weighting=1 minTimeInBetweenLoops=0.2 maxTimeInBetweenLoops=0.2
          - initialEvent=OnGhostDematerializes
            animations
              - name=float loop=yes weighting=1 minTimeInBetweenLoops=0.2 maxTimeInBetweenLoops=0.2
)"}};

TEST(BubbleAnimationTrigger, RepeatsTheClipOfAStateOnlyUntilTheStateChanges) {
  PlayedLevel level("def F Wheel", "1 1 2 2 3 3 4 4 1 1 2\n1 1 F 2 3 3 4 4 1 1\n. . . . 3 . . . . . .",
                    solidOrTransparentFigure);
  // These references stay in use for all three states, which works because the test never starts
  // another level.
  IBubble& bubble = *level.Field(2, 1).CurrentBubble();
  const auto& figure = *bubble.GetBubbleComponentInChildren<Engine::Skeleton>();
  auto& onNeedsAnimation = bubble.GetBubbleComponent<BubbleComponentAnimationRequester>()->OnNeedsAnimation;
  const struct {
    AnimationRequest request;
    const char* clip;
  } states[] = {{{.event = BubbleEvent::OnGhostMaterializes, .skipTransition = true}, "stand"},
                {{.event = BubbleEvent::OnGhostDematerializes}, "float"},
                {{.event = BubbleEvent::OnGhostMaterializes}, "stand"}};
  // The list ends with the state it began with, so the figure changes in both directions. A clip
  // lasts 0.4 seconds and the pause before its repeat 0.2, so a repeat is due about every 0.6
  // seconds.
  for (const auto& state : states) {
    onNeedsAnimation.CallListeners(state.request);
    level.world.Play(0.1);
    for (int frame = 0; frame < 60; ++frame) {
      // Checked in every frame, because a repeat left over from the previous state could start the
      // old clip at any moment, and a single look at the end could miss it.
      ASSERT_TRUE(figure.State(state.clip).enabled) << state.clip << ", frame " << frame;
      level.world.Step();
    }
  }
}

/// Templates that turn a wheel into a figure, which sleeps when idle. When a spawner would spawn bubbles, the
/// figure spits for half a second.
const std::map<std::string, std::string> sleepingAndSpittingFigure = {
    {"test/Clips.tree",
     "+SkeletonClips\n  clip sleep length=0.4\n  clip spit length=0.5\n  clip yawn length=0.2\n"},
    {"gameplay/bubbles/Wheel.tree", R"(Wheel from=gameplay/Bubble
  +Bubble
  +BubbleComponentAnimationRequester
  Graphics
    new Figure +Skeleton clips=test/Clips
      +BubbleAnimationTrigger animator=.
        pairs
          - initialEvent=OnSpawn isIdle=yes
            animations
              - name=sleep loop=yes weighting=1 minTimeInBetweenLoops=0.2 maxTimeInBetweenLoops=0.2
              - name=yawn loop=yes weighting=0
          - initialEvent=OnSpawnerSpawns
            animations
              - name=spit
)"}};

// The figure (F) sleeps while it is idle. When it acts as a spawner, it spits for half a second.
TEST(BubbleAnimationTrigger, HoldsTheNextShotUntilTheAnimationOfASpawnerHasEnded) {
  constexpr const char* definition = "def F Wheel";
  constexpr const char* drawing = R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 1 F 2 3 3 4 4 1 1
    . . . . 3 . . . . . .)";
  PlayedLevel level(definition, drawing, sleepingAndSpittingFigure);
  const Rack& rack = level.Service().Rack();
  // The first pass lets the animation end, the second leaves the level in the middle of it, and
  // the third shows that the level after such an exit still works from start to end.
  for (const bool leavesLevelDuringAnimation : {false, true, false}) {
    SCOPED_TRACE(leavesLevelDuringAnimation);
    // Looked up again in each pass, since the level was started anew at the end of the previous
    // one.
    IBubble& bubble = *level.Field(2, 1).CurrentBubble();
    const auto& figure = *bubble.GetBubbleComponentInChildren<Engine::Skeleton>();
    level.world.Play(0.1);
    // The template lists two idle clips, but "yawn" has weight 0. The sum is 1, so the only target
    // is 0, which belongs to "sleep".
    EXPECT_TRUE(figure.State("sleep").enabled);
    EXPECT_TRUE(rack.IsReadyForNextMove());

    bubble.GetBubbleComponent<BubbleComponentAnimationRequester>()->OnNeedsAnimation.CallListeners(
        {BubbleEvent::OnSpawnerSpawns});
    // No time has passed since the request, so the rack must be held from the call itself and not
    // from the next frame.
    EXPECT_FALSE(rack.IsReadyForNextMove());
    level.world.Play(0.3);
    EXPECT_TRUE(figure.State("spit").enabled);
    // The clip lasts 0.5 seconds, so 0.2 are still to come.
    EXPECT_FALSE(rack.IsReadyForNextMove());

    if (!leavesLevelDuringAnimation) {
      // Brings the time since the request to 0.6 seconds, just past the end of the clip.
      level.world.Play(0.3);
      EXPECT_TRUE(rack.IsReadyForNextMove());
      level.world.Play(0.1);
      EXPECT_TRUE(figure.State("sleep").enabled) << "the figure must return to its idle animation";
    }
    // In the second pass, this interrupts the clip after 0.3 of its 0.5 seconds, so its normal end
    // never comes to release the rack.
    level.Start(definition, drawing);
    EXPECT_FALSE(RunningAnimations::Any()) << "the next level must not wait for an animation of this one";
  }
}

}  // namespace
}  // namespace QIV::Gameplay
