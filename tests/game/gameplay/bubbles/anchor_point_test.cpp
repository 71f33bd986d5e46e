#include "game/gameplay/bubbles/components/anchor_point.h"

#include "game/debug/rack_judge.h"
#include "game/gameplay/played_level.h"
#include "game/gameplay/rack/hex_circle.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

TEST(AnchorPoint, HoldsWhatIsConnectedUntilItLeaves) {
  PlayedLevel level("def A ColoredAnchorColor1", R"(
    2 2 4 4 3 3 4 4 2 2 1
     . . . . 3 . . . . .
    . . . 2 A . . . . . .
     . . 4 . . . . . . .)");
  level.ShootColourTo(3, {5, 1});
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    2 2 4 4 . . 4 4 2 2 1
    . . . . . . . . . .
    . . . 2 A . . . . . .
    . . 4 . . . . . . .)"))
      << "the anchor must hold bubbles that are cut off from the top";
  level.ShootColourTo(2, {4, 3});
  level.ShootColourTo(1, {5, 2});
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    2 2 4 4 . . 4 4 2 2 1
    . . . . . . . . . .
    . . . 2 A 1 . . . . .
    . . 4 . 2 . . . . .)"))
      << "the anchor must also hold bubbles that are added later";
  level.ShootColourTo(1, {5, 3});  // pops the anchor, whose colour is 1
  EXPECT_EQ(level.DrawRack(), Rows("2 2 4 4 . . 4 4 2 2 1"))
      << "the bubbles that the anchor held must fall with it";
}

TEST(AnchorPoint, FallsWhenItHoldsNothingIfItsTemplateSetsDropIfAlone) {
  const std::string anchor =
      "Anchor from=gameplay/Bubble\n  +ColoredBubble\n"
      "  +BubbleComponentAnchorPoint dropIfAlone=yes\n";
  PlayedLevel level("def A ColoredAnchorColor1", R"(
    2 2 4 4 3 3 4 4 2 2 1
     . . . . 3 . . . . .
    . . . . A . . . . . .)",
                    {{"gameplay/bubbles/ColoredAnchorRandom.tree", anchor}});  // for anchors of all colours
  level.ShootColourTo(3,
                      {5, 1});  // pops the green bubbles (3), and with them the only neighbour of the anchor
  EXPECT_EQ(level.DrawRack(), Rows("2 2 4 4 . . 4 4 2 2 1"));
}

TEST(AnchorPoint, ShowsALinkToEachNeighbour) {
  PlayedLevel level("def A ColoredAnchorColor1", R"(
    2 2 4 4 3 3 4 4 2 2 1
     . . . . 3 . . . . .
    . . . 2 A . . . . . .)");
  const auto shownLinks = [&level] {
    const auto& anchor = level.Field(4, 2).CurrentBubble()->BubbleObject();
    std::string names;
    for (const auto& link : anchor.Child("Graphics")->Child("Links")->Children())
      if (link->ActiveSelf()) names += link->Name() + ' ';
    return names;
  };
  EXPECT_EQ(shownLinks(), "Left UpRight ");
  level.ShootColourTo(1, {5, 2});  // settles at the right of the anchor
  EXPECT_EQ(shownLinks(), "Left UpRight Right ");
  level.ShootColourTo(3, {5, 1});  // pops the green bubbles (3), one of them at the upper right of the anchor
  EXPECT_EQ(shownLinks(), "Left Right ");
}

/// Returns the fields that this blast should empty, with all fields of each big bubble that it reaches.
Debug::FieldSet Blasted(const Rack& rack, RackHexField& center, int radius) {
  std::set<const IBubble*> hit;
  for (RackHexField& field : HexCircle::Filled(center, radius))
    if (IBubble* bubble = field.CurrentBubble()) hit.insert(bubble->GetBubbleComponent<IBubble>());
  Debug::FieldSet fields;
  for (const RackHexField* field : rack.Fields())
    if (field->CurrentBubble() && hit.contains(field->CurrentBubble()->GetBubbleComponent<IBubble>()))
      fields.insert(field);
  return fields;
}

/// Counts each group, to check the sizes that the rack keeps up to date.
void ExpectRightGroupSizes(Rack& rack) {
  for (RackHexField* start : rack.Fields()) {
    if (!start->CurrentBubble()) continue;
    std::vector<const RackHexField*> group{start};
    for (std::size_t i = 0; i < group.size(); ++i)
      for (HexOrientation::Direction d : HexOrientation::AllDirections) {
        const RackHexField* next = group[i]->Neighbour(d);
        if (next && next->CurrentBubble() && std::find(group.begin(), group.end(), next) == group.end() &&
            rack.Clusters().CheckIfBubblesCouldFormACluster(group[i]->CurrentBubble(), next->CurrentBubble()))
          group.push_back(next);
      }
    const auto size =
        std::count_if(group.begin(), group.end(), [](auto* f) { return !f->CurrentBubble()->IsProxy(); });
    ASSERT_EQ(rack.Clusters().GetClusterSize(start->ClusterID()), size)
        << "column " << start->Column() << ", row " << start->Row();
  }
}

/// Returns a template for covers of this radius that hide no bubbles, so that none appear when a cover is
/// destroyed.
std::pair<const std::string, std::string> CoverWithoutHiddenBubbles(const std::string& radius) {
  return {"gameplay/bubbles/CoverBubbleR" + radius + "Random.tree", R"(Cover from=gameplay/Bubble
  +ColoredBubble graphics=Graphics
  +BubbleComponentBigBubble bubbleRadius=)" + radius + R"(
  Graphics
    +BubbleGraphics
      graphicsPerColor Random=. Red=. Blue=. Green=. Yellow=.
)"};
}

Debug::FieldSet OccupiedFields(const Rack& rack) {
  Debug::FieldSet fields;
  for (const RackHexField* field : rack.Fields())
    if (field->CurrentBubble()) fields.insert(field);
  return fields;
}

// Blows up random areas in 60 levels with anchors (A) and big bubbles (B to E). After each blast, a flood
// fill from the top row and the anchors (Debug::HeldFields) finds the bubbles that must stay. The rack must
// also know the right size of each group of matching bubbles.
TEST(AnchorPoint, OnlyBubblesThatNothingHoldsFallEvenAmongBigBubbles) {
  const std::string drawing = R"(
    ? ? ? ? ? ? ? ? ? ? ?
     ? ? ? ? ? ? ? ? ? ?
    ? . . ? . . . ? ? . ?
     . B . . . . . ? ? ?
    ? . . . . C . . ? ? ?
     ? ? ? . . . . ? ? ?
    ? ? A ? . . . ? D ? ?
     . D . ? ? ? ? . . ?
    . . . ? . . ? ? ? ? ?
     ? ? ? . E . ? A ? ?
    ? ? ? ? . . ? ? ? ? ?
     ? ? ? ? ? ? ? ? ? ?)";
  const std::string kinds =
      "def A ColoredAnchorRandom\n"
      "def B AnimalBubbleR2\n"
      "def C CoverBubbleR3Random\n"
      "def D TriangleBubblePointyTop\n"
      "def E CoverBubbleR2Random";
  PlayedLevel level(kinds, drawing, {CoverWithoutHiddenBubbles("2"), CoverWithoutHiddenBubbles("3")});
  Engine::Random random;
  for (int seed = 1; seed <= 60; ++seed) {
    random.Seed(seed);
    if (seed > 1) level.Start("seeds " + std::to_string(seed) + '\n' + kinds, drawing);
    Rack& rack = level.Service().Rack();
    for (int turn = 0; turn < 12 && !level.Over(); ++turn) {
      std::vector<RackHexField*> possibleCenters;
      for (RackHexField* field : rack.Fields())
        if (field->CurrentBubble() && field->Row() > 0) possibleCenters.push_back(field);
      if (possibleCenters.empty()) break;
      RackHexField& center =
          *possibleCenters[static_cast<std::size_t>(random.Int(0, static_cast<int>(possibleCenters.size())))];
      const int radius = random.Int(1, 3);
      const Debug::FieldSet expected = Debug::HeldFields(rack, Blasted(rack, center, radius));

      for (RackHexField& field : HexCircle::Filled(center, radius))
        field.DestroyBubble(/*triggerMatchedParticles=*/false);
      level.EndTurnWithoutShot();
      ASSERT_TRUE(OccupiedFields(rack) == expected) << "seed " << seed << ", turn " << turn << "\n"
                                                    << level.DrawRack();
      ASSERT_NO_FATAL_FAILURE(ExpectRightGroupSizes(rack)) << "seed " << seed << ", turn " << turn;
    }
  }
}

// Bubbles beside an anchor (A) play a splash when they leave it. The next level uses the same bubbles again.
TEST(AnchorPoint, ItsNeighboursPlayNoSplashInTheNextLevel) {
  PlayedLevel level("def A ColoredAnchorColor2", R"(
    1 1 1 1 1 1 1 1 1 1 1
     . . . . A 1 . . . .
    . . . . 1 1 . . . . .)");
  level.Start("", "1 1 1 1 1 1 1 1 1 1 2\n1 1 1 1 1 1 1 1 1 2\n1 1 1 1 1 1 1 1 1 1 2");
  int splashes = 0;
  level.EachFrame = [&] { splashes += level.CountEffects(SpecialPFX::AnchorBubbleSplashRemoval); };
  level.ShootColourAtAngle(1, 0);
  EXPECT_EQ(splashes, 0);
}

// The triangle (T) connects the anchor (N) with the bubbles below it.
TEST(AnchorPoint, HoldsBubblesThroughABigBubble) {
  PlayedLevel level("def N ColoredAnchorColor4\ndef T TriangleBubblePointyTop", R"(
      2 . . . . . . . . . .
       . . . . . . . . . .
      . . . . . N . . . . .
       . . . . 3 . . . . .
      . . . . . T . . . . .
       . . . . . . . . . .
      . . . . . 2 . . . . .
       . . . . 1 1 . . . .)");
  level.ShootColourTo(1, {5, 8});  // pops the lowest bubbles
  EXPECT_EQ(level.Field(5, 2).CurrentBubbleType(), BubbleType::ColoredAnchorColor4);
  EXPECT_EQ(level.Field(5, 6).CurrentBubbleType(), BubbleType::Color2)
      << "the bubble below the triangle must not fall";
}

}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
