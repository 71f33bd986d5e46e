#include "game/gameplay/bubbles/components/freezer.h"

#include "game/debug/rack_judge.h"
#include "game/gameplay/played_level.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

int CountFrozenBubbles(const PlayedLevel& level) {
  const auto& fields = level.Service().Rack().Fields();
  return static_cast<int>(std::count_if(fields.begin(), fields.end(), [](const RackHexField* field) {
    return field->CurrentBubbleStatus() == BubbleStatus::Frozen;
  }));
}

/// Expects that like neighbours share a cluster, and that each cluster knows its size.
void ExpectCorrectClusters(Rack& rack) {
  std::map<int, int> counted;
  for (const RackHexField* field : rack.Fields()) {
    if (!field->CurrentBubble()) continue;
    ++counted[field->ClusterID()];
    for (HexOrientation::Direction d : HexOrientation::AllDirections) {
      const RackHexField* other = field->Neighbour(d);
      if (!other || !other->CurrentBubble()) continue;
      const bool alike =
          field->CurrentBubbleStatus() == other->CurrentBubbleStatus() &&
          (field->CurrentBubbleStatus() == BubbleStatus::Frozen ||
           BubbleColorTypeConverter::EqualColors(field->CurrentBubbleType(), other->CurrentBubbleType()));
      EXPECT_TRUE(!alike || field->ClusterID() == other->ClusterID())
          << "equal neighbours in different clusters: " << field->Column() << ',' << field->Row() << " and "
          << other->Column() << ',' << other->Row();
    }
  }
  for (auto [id, size] : counted) EXPECT_EQ(rack.Clusters().GetClusterSize(id), size);
}

TEST(Freezer, FreezesOneMoreBubbleEachTurn) {
  PlayedLevel level("def F FreezerBubble", R"(
    2 2 4 4 1 1 3 3 2 2 1
     . . . . F . . . 1 .
    . . . . . . . . 4 . .)");
  EXPECT_EQ(CountFrozenBubbles(level), 0);
  level.ShootColourTo(3, {0, 1});
  EXPECT_EQ(CountFrozenBubbles(level), 1);
  level.ShootColourTo(1, {1, 1});
  EXPECT_EQ(CountFrozenBubbles(level), 2);
}

TEST(Freezer, AShotBesideTheIceDoesNotMatchButThawsAllOfIt) {
  int thawedBubbles = 0;
  PlayedLevel level("def F FreezerBubble", R"(
    2 2 4 4 1 1 3 3 2 2 1
     . . . . F . . . 1 .
    . . . . . . . . 4 . .)");
  // During two shots that settle far away, the freezer (F) freezes two bubbles.
  level.ShootColourTo(3, {0, 1});
  level.ShootColourTo(1, {1, 1});
  ASSERT_EQ(level.Field(4, 0).CurrentBubbleStatus(), BubbleStatus::Frozen);
  for (const RackHexField* field : level.Service().Rack().Fields()) {
    if (field->CurrentBubbleStatus() != BubbleStatus::Frozen) continue;
    auto& ice = *field->CurrentBubble()->GetBubbleComponent<BubbleComponentFrozenBubble>();
    EXPECT_EQ(ice.FreezerBubbleReference(),
              level.Field(4, 1).CurrentBubble()->GetBubbleComponent<BubbleComponentFreezer>());
    ice.OnRevealed.RegisterListener([&](BubbleComponentFrozenBubble*, int, IBubble*) { ++thawedBubbles; });
  }

  level.ShootColourTo(1, {3, 1});  // below a frozen bubble of the same colour
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    2 2 4 4 1 1 3 3 2 2 1
    3 1 . 1 F . . . 1 .
    . . . . . . . . 4 . .)"));
  EXPECT_EQ(thawedBubbles, 2);
  EXPECT_EQ(CountFrozenBubbles(level), 1) << "at the end of the turn, the freezer must freeze a bubble again";
}

// Usually, only a freezer freezes bubbles. A cluster is a group of equal neighbours, which can match. A
// bubble that freezes leaves its cluster and gets a new one.
TEST(FrozenBubble, OtherCodeCanFreezeAndThawIt) {
  PlayedLevel level("", R"(
    2 2 4 4 1 1 3 3 2 2 1
     . . . . . . . . 1 .
    . . . . . . . . 4 . .)");
  const auto settings = Engine::MakeAsset<BubbleComponentFreezerData>();
  IBubble& bubble = *level.Field(5, 0).CurrentBubble();
  auto& ice = *bubble.GetBubbleComponent<BubbleComponentFrozenBubble>();
  const int newCluster = ice.SetupComponent(/*visuals=*/{}, *settings);  // freezes the bubble
  EXPECT_EQ(level.Field(5, 0).ClusterID(), newCluster);
  ExpectCorrectClusters(level.Service().Rack());

  // The shot touches two bubbles of its colour, but one of them is frozen.
  level.ShootColourTo(1, {4, 1});
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    2 2 4 4 1 1 3 3 2 2 1
    . . . . 1 . . . 1 .
    . . . . . . . . 4 . .)"));

  bubble.SetStatus(BubbleStatus::Default);
  ice.Reveal();  // thaws the bubble
  EXPECT_FALSE(ice.IsFrozen());
  ExpectCorrectClusters(level.Service().Rack());
}

// A cluster is a group of equal neighbours, which can match. Frozen bubbles (by F) and oil (O) change the
// groups.
TEST(Freezer, KeepsTheClustersOfTheRackCorrect) {
  PlayedLevel level("def F FreezerBubble Freezer bubbleAmount=3\ndef O OilBubbleRandom", R"(
    1 1 2 2 3 3 4 4 1 1 2
     3 3 4 4 F 1 2 2 3 3
    4 O O 1 2 O O 3 4 4 1
     1 3 4 2 2 1 3 4 4 3
    2 1 F 3 1 1 4 1 2 3 4
     . . . . . . . . . .)");
  for (int i = 0; i < 40 && !level.Over(); ++i) {
    level.ShootSomewhere(/*number=*/i);
    EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack())) << i;
    ExpectCorrectClusters(level.Service().Rack());
  }
}

}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
