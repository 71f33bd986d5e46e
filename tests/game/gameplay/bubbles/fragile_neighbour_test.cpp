#include "game/gameplay/bubbles/components/fragile_neighbour.h"

#include "game/debug/rack_judge.h"
#include "game/gameplay/bubbles/components/spikes.h"
#include "game/gameplay/played_level.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

constexpr int red = 1, blue = 2, green = 3;

struct ShotAndRack {
  int colour;
  PlayedLevel::Place to;
  std::string after;
};
struct Case {
  const char *name, *definition, *before;
  std::vector<ShotAndRack> shots;
};

/// Expects that each shot leaves the rack that stands beside it.
void PlayCases(const std::vector<Case>& cases) {
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    PlayedLevel level(c.definition, c.before);
    for (const ShotAndRack& shot : c.shots) {
      level.ShootColourTo(shot.colour, shot.to);
      EXPECT_EQ(level.DrawRack(), Rows(shot.after));
      EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
    }
  }
}

// WoodBubbleLevel2 (W) has a health of 2. Each case lists the shots, and the rack after each of them.
TEST(FragileNeighbour, BreaksWhenAsManyShotsAsItHasHealthHaveSettledBesideIt) {
  PlayCases({{"broken by a match and a miss, and the bubble that hangs on it falls",
              "def W WoodBubbleLevel2",
              R"(
        2 2 4 4 1 2 3 3 2 2 1
         . . . . W . . . . .
        . . . . . 4 . . . . .)",
              {{green, {5, 1}, R"(
        2 2 4 4 1 2 . . 2 2 1
        . . . . W . . . . .
        . . . . . 4 . . . . .)"},
               {blue, {3, 1}, "2 2 4 4 1 2 . . 2 2 1\n. . . 2 . . . . . ."}}}});
}

TEST(FragileNeighbour, ShowsTheGraphicsOfItsRemainingHealth) {
  PlayedLevel level("def W WoodBubbleLevel4", R"(
    2 2 4 4 1 2 3 3 2 2 1
     . . . . W . . . . .
    . . . . . 4 . . . . .)");
  constexpr PlayedLevel::Place leftOfWood{3, 1}, rightOfWood{5, 1}, belowWood{4, 2};
  const auto* wood = level.Field(4, 1).CurrentBubble()->GetBubbleComponent<BubbleComponentFragileNeighbour>();
  const auto shownGraphics = [&] {
    std::vector<std::string> names;
    for (const auto& graphics : wood->Object().Find("Graphics/Figure/Body")->Children())
      if (graphics->ActiveSelf()) names.push_back(graphics->Name());
    return names;
  };
  using Names = std::vector<std::string>;
  EXPECT_EQ(wood->CurrentHealth(), 4);
  EXPECT_EQ(shownGraphics(), Names{"RopedTwice"});
  level.ShootColourTo(2, leftOfWood);
  EXPECT_EQ(wood->CurrentHealth(), 3);
  EXPECT_EQ(shownGraphics(), Names{"Roped"});
  level.ShootColourTo(1, rightOfWood);
  EXPECT_EQ(wood->CurrentHealth(), 2);
  EXPECT_EQ(shownGraphics(), Names{"Whole"});
  level.ShootColourTo(3, belowWood);
  EXPECT_EQ(wood->CurrentHealth(), 1);
  EXPECT_EQ(shownGraphics(), Names{"Cracked"});
}

// Each case lists the shots, and the rack after each of them. SpikeBubble (S) has thorns, BadBubble (B) is
// hungry. The green shot at the right matches the two green bubbles (3) of the top row.
TEST(Spikes, DestroyShotsThatSettleBesideThemWithoutAMatch) {
  const std::string end = "\n. . . . . . . . 4 . .";
  const std::string spikesRemain = "2 2 4 4 1 2 3 3 2 2 1\n. . . . S . . . 1 ." + end;
  const std::string hungryRemains = "2 2 4 4 1 2 3 3 2 2 1\n. . . . B . . . 1 ." + end;
  const std::string hungryHasBurst = "2 2 4 4 1 2 3 3 2 2 1\n. . . . . . . . 1 ." + end;
  const std::string bothRemain = "2 2 4 4 1 2 3 3 2 2 1\n. . . B . B . . 1 ." + end;
  const std::string oneRemains = "2 2 4 4 1 2 3 3 2 2 1\n. . . . . B . . 1 ." + end;
  const std::string greenOnesPopped = "2 2 4 4 1 2 . . 2 2 1\n. . . . S . . . 1 ." + end;
  constexpr PlayedLevel::Place left{3, 1}, right{5, 1}, below{4, 2}, between{4, 1};
  PlayCases({{"thorns burst the shot, unless it has matched",
              "def S SpikeBubble",
              R"(
        2 2 4 4 1 2 3 3 2 2 1
         . . . . S . . . 1 .
        . . . . . . . . 4 . .)",
              {{blue, left, spikesRemain}, {red, below, spikesRemain}, {green, right, greenOnesPopped}}},
             {"a hungry bubble bursts after eating two shots",
              "def B BadBubble",
              R"(
        2 2 4 4 1 2 3 3 2 2 1
         . . . . B . . . 1 .
        . . . . . . . . 4 . .)",
              {{blue, left, hungryRemains}, {red, below, hungryHasBurst}}},
             {"of two hungry bubbles, only one gets the shot between them",
              "def B BadBubble",
              R"(
        2 2 4 4 1 2 3 3 2 2 1
         . . . B . B . . 1 .
        . . . . . . . . 4 . .)",
              {{green, between, bothRemain}, {green, between, oneRemains}}}});
}

// A hungry bubble (B) slowly swallows a shot that settles beside it. This costs it one of its two hit points.
TEST(FragileNeighbour, AHungryBubbleLosesHealthOnlyAfterItHasSwallowedTheShot) {
  PlayedLevel level("def B BadBubble", R"(
    2 2 4 4 1 2 3 3 2 2 1
     . . . . B . . . 1 .
    . . . . . . . . 4 . .)");
  const IBubble& hungry = *level.Field(4, 1).CurrentBubble();
  const auto& health = *hungry.GetBubbleComponent<BubbleComponentFragileNeighbour>();
  int framesOfSwallowing = 0;
  level.EachFrame = [&] {
    const bool isSwallowing = hungry.GetBubbleComponent<BubbleComponentSpikes>()->IsDelayingSuicide();
    if (!isSwallowing) return;
    ++framesOfSwallowing;
    EXPECT_EQ(health.CurrentHealth(), 2);
  };
  level.ShootColourTo(2, {3, 1});  // settles at the left of the hungry bubble
  EXPECT_GT(framesOfSwallowing, 5);
  EXPECT_EQ(health.CurrentHealth(), 1);
}

/// Delays its bubble's end for a frame when a neighbour lands, and then saves it if `spares`.
class BubbleComponentPatron : public BubbleComponent<BubbleComponentData>, public ISuicideDelayingComponent {
 public:
  static void Describe(Engine::Description<BubbleComponentPatron>& d) { d.Base<BubbleComponent>(); }
  bool IsDelayingSuicide() const override { return busy; }
  DelayEnded& OnSuicideDelayNoLongerNeeded() override { return ended; }
  bool spares = true;

 private:
  void Initialize() override {
    bubble->OnNotificationAfterBubbleWasPlacedInNeighbourHood().RegisterListener(
        Engine::Listen<&BubbleComponentPatron::NeighbourPlaced>(this));
  }
  void NeighbourPlaced(RackHexField* own, RackHexField*) {
    busy = true;
    own->HitByEffectBubble([this] {
      busy = false;
      ended.CallListeners(!spares, bubble->ParentHexField(), this);
      return true;
    });
  }
  bool busy = false;
  DelayEnded ended{1};
};
ENGINE_REGISTER(BubbleComponentPatron);

// Each shot that settles beside the wood (W) costs it a hit point, and it has only one. But it also has a
// BubbleComponentPatron, which saves it from destruction while `spares` is true.
TEST(FragileNeighbour, SurvivesTheLastHitIfAnotherComponentPreventsItsDestruction) {
  // suicideDelayingComponents=[.] names the components that may save the wood: those of the same object.
  PlayedLevel level("def W WoodBubbleLevel1", R"(
    1 1 2 2 3 3 4 4 1 1 2
     . . . . W . . . 3 .
    . . . . . . . . 4 . .)",
                    {{"gameplay/bubbles/WoodBubbleLevel1.tree", R"(Wood from=gameplay/Bubble
  +Bubble
  +BubbleComponentFragileNeighbour maxHealth=1 suicideDelayingComponents=[.]
  +BubbleComponentPatron
)"}});
  constexpr PlayedLevel::Place leftOfWood{3, 1}, rightOfWood{5, 1};
  auto* wood = level.Field(4, 1).CurrentBubble();
  level.ShootColourTo(red, rightOfWood);
  EXPECT_EQ(level.Field(4, 1).CurrentBubble(), wood) << "the wood must still be there";
  EXPECT_EQ(wood->GetBubbleComponent<BubbleComponentFragileNeighbour>()->CurrentHealth(), 0);

  wood->GetBubbleComponent<BubbleComponentPatron>()->spares = false;
  level.ShootColourTo(red, leftOfWood);
  EXPECT_FALSE(level.Field(4, 1).CurrentBubble());
}

TEST(FragileNeighbour, TheTurnWaitsForTheAnimationOfTheLastHit) {
  PlayedLevel level(
      "def W WoodBubbleLevel1", "1 1 2 2 3 3 4 4 1 1 2\n. . . . W . . . . 2\n. . . . . . . . . . 2",
      {{"gameplay/bubbles/WoodBubbleLevel1.tree",
        "Wood from=gameplay/Bubble\n  +Bubble\n  +BubbleComponentFragileNeighbour maxHealth=1\n"}});
  // Seconds from the end of the bubble to the end of the turn, when CurrentTurn() becomes 1
  double waited = 0;
  level.EachFrame = [&] {
    if (!level.Field(4, 1).CurrentBubble() && level.Service().CurrentTurn() == 0) waited += level.frame;
  };
  level.ShootColourTo(1, {5, 1});
  constexpr double animationLength = 1, breaksAfter = 0.3;  // seconds after the hit, by default
  EXPECT_NEAR(waited, animationLength - breaksAfter, 0.1);
}

}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
