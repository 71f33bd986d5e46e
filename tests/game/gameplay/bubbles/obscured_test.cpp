#include "game/gameplay/bubbles/components/obscured.h"

#include "engine/audio/audio.h"
#include "engine/render/sprite_renderer.h"
#include "game/debug/rack_judge.h"
#include "game/gameplay/played_level.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

using States = BubbleComponentObscured::States;

const BubbleComponentObscured& OilAt(const PlayedLevel& level, int column, int row) {
  return *level.Field(column, row).CurrentBubble()->GetBubbleComponent<BubbleComponentObscured>();
}

/// Draws the rack like PlayedLevel::DrawRack, but with a small letter for each bubble of the top row whose
/// oil has cleared, and a "?" where it is clearing.
std::string DrawRackWithClearOil(PlayedLevel& level) {
  std::string drawing = level.DrawRack();
  for (int column = 0; column < 11; ++column) {
    char& letter = drawing[2 * static_cast<std::size_t>(column)];
    if (!std::isalpha(letter)) continue;
    const States state = OilAt(level, column, 0).CurrentState();
    if (state == States::Revealed)
      letter = static_cast<char>(std::tolower(letter));
    else if (state != States::Initialized)
      letter = '?';
  }
  return drawing;
}

// A and C hide colours 1 and 3 under oil. When the oil has cleared, they are drawn as a and c.
TEST(Oil, ClearsWhenAShotSettlesOrMatchesBesideIt) {
  const struct {
    const char* name;
    int colour;
    PlayedLevel::Place to;
    const char* after;
  } cases[] = {{"a shot settles beside the first A",
                2,
                {4, 1},
                R"(
                2 2 4 4 1 a A C 2 C 1
                . . . . 2 . . . 1 .
                . . . . . . . . 4 . .)"},
               {"a shot matches both A, which are beside a C",
                1,
                {4, 1},
                R"(
                2 2 4 4 . . . c 2 C 1
                . . . . . . . . 1 .
                . . . . . . . . 4 . .)"},
               {"a shot settles far away",
                1,
                {1, 1},
                R"(
                2 2 4 4 1 A A C 2 C 1
                . 1 . . . . . . 1 .
                . . . . . . . . 4 . .)"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    PlayedLevel level("def A OilBubbleColor1\ndef C OilBubbleColor3", R"(
                2 2 4 4 1 A A C 2 C 1
                 . . . . . . . . 1 .
                . . . . . . . . 4 . .)");
    level.ShootColourTo(c.colour, c.to);
    EXPECT_EQ(DrawRackWithClearOil(level), Rows(c.after));
    EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
  }
}

TEST(Oil, ClearsFirstOnMatchedBubblesThenBesideThemAndThenTheMatchPops) {
  PlayedLevel level("def A OilBubbleColor1\ndef C OilBubbleColor3", R"(
    2 2 4 4 1 A A C 2 2 1
     . . . . . . . . 1 .
    . . . . . . . . 4 . .)");
  const BubbleComponentObscured *matched = &OilAt(level, 5, 0), *beside = &OilAt(level, 7, 0);
  IBubble* plain = level.Field(4, 0).CurrentBubble();
  int frame = 0;
  // The frame in which each of these happens first
  int matchedBeginsToClear = 0, besideBeginsToClear = 0, besideIsClear = 0, pops = 0;
  level.EachFrame = [&] {
    ++frame;
    auto noteFirstFrame = [frame](int& first, bool happens) {
      if (happens && !first) first = frame;
    };
    noteFirstFrame(matchedBeginsToClear, matched->CurrentState() == States::Revealing);
    noteFirstFrame(besideBeginsToClear, beside->CurrentState() == States::Revealing);
    noteFirstFrame(besideIsClear, beside->CurrentState() == States::Revealed);
    noteFirstFrame(pops, plain->CurrentState() == BubbleState::Destroyed);
  };
  level.ShootColourTo(1, {3, 1});
  // DrawRack draws the bubble C in the same way with and without its oil.
  EXPECT_EQ(level.DrawRack(), Rows("2 2 4 4 . . . C 2 2 1\n. . . . . . . . 1 .\n. . . . . . . . 4 . ."));
  EXPECT_GT(matchedBeginsToClear, 0);
  EXPECT_GT(besideBeginsToClear, matchedBeginsToClear);
  EXPECT_NEAR(besideIsClear - besideBeginsToClear, 18, 1) << "clearing must take 0.3 seconds";
  EXPECT_GE(pops, besideIsClear);
}

// The oil bubbles (O) hide colour 1. A fireball destroys the right one, and a shot matches the left one.
TEST(Oil, PlaysThePopSoundOnlyForAMatchAndOnlyOnce) {
  PlayedLevel level("def O OilBubbleColor1", R"(
    O 1 1 4 4 3 3 O 3 2 2
     . . . . . . . . . 4
    . . . . . . . . . . 4)");
  Vexo::ServiceLocator::GetAudioService()->EnableSFX(true);
  auto countPopSounds = [] {
    return std::ranges::count_if(Engine::Audio::Fired(),
                                 [](auto name) { return name.starts_with("BubblePop"); });
  };
  level.ShootSpecialTo(BubbleType::PowerupFireBall, {7, 1});
  EXPECT_EQ(level.Field(7, 0).CurrentBubble(), nullptr);
  EXPECT_EQ(countPopSounds(), 0) << "a fireball destroys without a pop";
  level.ShootColourTo(1, {1, 1});
  EXPECT_EQ(level.Field(0, 0).CurrentBubble(), nullptr);
  EXPECT_EQ(countPopSounds(), 1) << "a match has a single sound, however many bubbles pop";
}

// The oil (A) has a clip that calls OnAnimationFinished after half a second. Without this call, clearing
// would take 20 seconds (durationForClearing).
TEST(Oil, IsClearAsSoonAsItsAnimationCallsOnAnimationFinished) {
  const std::string animation = R"(+Machine
  trigger Obscured
  trigger Clear
  state Covered
    to Clearing when=Clear
  state Clearing clip=Clearing
  clip Clearing
    event 0.5 ..:OnAnimationFinished
)";
  const std::string oil = R"(OilBubbleRandom from=gameplay/bubbles/RandomColor
  +BubbleComponentObscured obscuredLayerAnimator=Graphics durationForClearing=20
  Graphics +Animator machine=test/Oil
)";
  PlayedLevel level("def A OilBubbleColor1", R"(
    2 2 4 4 1 A A 3 2 2 1
     . . . . . . . . 1 .
    . . . . . . . . 4 . .)",
                    {{"test/Oil.tree", animation}, {"gameplay/bubbles/OilBubbleRandom.tree", oil}});
  const BubbleComponentObscured& firstOil = OilAt(level, 5, 0);
  double secondsOfClearing = 0;
  level.EachFrame = [&] {
    if (firstOil.CurrentState() == States::Revealing) secondsOfClearing += level.frame;
  };
  level.ShootColourTo(2, {4, 1});  // settles below the first oil
  EXPECT_NEAR(secondsOfClearing, 0.5, 0.05);
  EXPECT_EQ(firstOil.CurrentState(), States::Revealed);
}

// A shot that settles beside oil (A) clears it. The oil is first WaitingForReveal, and Revealed at the end.
TEST(Oil, CanClearInTheNextLevelAfterALevelIsLeftWhileItClears) {
  const char* definition = "def A OilBubbleColor1";
  const char* rack = R"(
    2 2 4 4 1 A A 3 2 2 1
     . . . . . . . . 1 .
    . . . . . . . . 4 . .)";
  PlayedLevel level(definition, rack);
  bool hasLeftLevel = false;
  level.EachFrame = [&] {
    if (hasLeftLevel || OilAt(level, 5, 0).CurrentState() != States::WaitingForReveal) return;
    hasLeftLevel = true;
    level.Service().Clear();  // leaves the level
    level.Start(definition, rack);
  };
  level.ShootColourTo(2, {4, 1});
  EXPECT_TRUE(hasLeftLevel);
  level.ShootColourTo(2, {4, 1});  // the same shot, in the next level
  EXPECT_EQ(OilAt(level, 5, 0).CurrentState(), States::Revealed);
  const auto* film = OilAt(level, 5, 0).Object().Find("Graphics/Oil/Film")->Get<Engine::SpriteRenderer>();
  EXPECT_EQ(film->GetColour().a, 0) << "the oil must be invisible after clearing";
}

TEST(Oil, StopsListeningToABigNeighbourWhenTheLevelIsCleared) {
  PlayedLevel level("def O OilBubbleColor1\ndef C CoverBubbleR2Color2", R"(
    1 1 2 2 3 3 4 4 1 1 2
     . . 3 O . . . . . .
    . . . . . . . . . . .
     . . . C . . . . . .
    . . . . . . . . . . .)");
  auto& listeners = level.Field(3, 3).CurrentBubble()->OnPreparingForMatching();
  level.Service().Clear();
  EXPECT_EQ(listeners.ListenerCount(), 1) << "only the bubble's own component may still listen";
}

}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
