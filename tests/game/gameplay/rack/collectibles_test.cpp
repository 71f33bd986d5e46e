#include "game/gameplay/rack/collectibles.h"

#include "game/gameplay/bubbles/components/collectible_bubble.h"
#include "game/gameplay/played_level.h"

namespace QIV::Gameplay {
namespace {

/// Places collectibles, and returns the indices of their fields. Field 0 is the first one of the top row.
std::vector<int> PlaceAndGetFields(PlayedLevel& level, int count) {
  const Rack& rack = level.Service().Rack();
  const std::size_t placed = PlaceCollectibles(level.Service().Rack(), count, nullptr).size();
  std::vector<int> found;
  for (std::size_t i = 0; i < rack.Fields().size(); ++i)
    if (rack.Fields()[i]->CurrentBubbleType() == BubbleType::CollectibleBubble)
      found.push_back(static_cast<int>(i));
  EXPECT_EQ(found.size(), placed);
  return found;
}

// Blockers (B) are no plain bubbles.
TEST(Collectibles, ReplaceRandomPlainBubblesButNoneInTheFirstTenFields) {
  const std::string few = R"(
    1 1 2 2 3 3 4 4 1 1 2
     B . 1 . . . . . . B
    B . . . . . . . . . .)";
  const std::string many = R"(
    1 1 2 2 3 3 4 4 1 1 2
     2 3 4 1 2 3 4 1 2 3
    1 1 2 2 3 3 4 4 1 1 2
     2 3 4 1 2 3 4 1 2 3)";
  PlayedLevel level("def B BlockerBubble", few);
  EXPECT_EQ(PlaceAndGetFields(level, /*count=*/-1), std::vector<int>{})
      << "a negative number in an event's settings must count as 0";
  constexpr int endOfTopRow = 10, thirdOfSecondRow = 11 + 2;  // the top row has 11 fields
  EXPECT_EQ(PlaceAndGetFields(level, /*count=*/5), (std::vector{endOfTopRow, thirdOfSecondRow}))
      << "only these two plain bubbles can be replaced";

  const auto withSeed = [&](int seed) {
    level.Start("", many);
    Engine::Random::Gameplay().Seed(seed);
    return PlaceAndGetFields(level, 5);
  };
  // The seed decides which bubbles are replaced.
  const std::vector<int> first = withSeed(1);
  EXPECT_EQ(first.size(), 5u);
  EXPECT_NE(withSeed(2), first);
  EXPECT_EQ(withSeed(1), first);
}

// The rack is taller than the screen. In the intro, it scrolls into view.
TEST(Collectibles, DoNotMakeTheIntroOfTheLevelLongerOrShorter) {
  std::string tall;
  for (int row = 0; row < 16; ++row) tall += row % 2 ? "2 3 4 1 2 3 4 1 2 3\n" : "1 1 2 2 3 3 4 4 1 1 2\n";
  PlayedLevel level("", tall);
  int frames = 0;
  level.EachFrame = [&] { ++frames; };
  level.Start("", tall);
  const int framesWithoutCollectibles = std::exchange(frames, 0);
  EXPECT_GT(framesWithoutCollectibles, 30) << "there must be an intro";
  Rack& rack = level.Service().Rack();
  rack.OnInitialized().RegisterListener([&] { PlaceCollectibles(rack, /*count=*/5, /*skin=*/nullptr); });
  level.Start("", tall);
  EXPECT_NEAR(frames, framesWithoutCollectibles, 2);
}

// A collectible replaces a plain bubble, but none in the first ten fields. So only the blue one (2) can
// become one. Its field, column 1 of row 2, has the index 22.
TEST(Collectibles, PlayAnEffectWhenTheyLeaveTheRack) {
  PlayedLevel level("def B BlockerBubble", R"(
    1 1 2 2 3 3 4 4 1 1 B
     B . . . . . . . . B
    B 2 . . . . . . . . .)");
  ASSERT_EQ(PlaceAndGetFields(level, 1), std::vector{22});
  EXPECT_EQ(level.CountEffects(SpecialPFX::CollectionHazardHit), 0);
  level.Service().Rack().DestroyBubbleAtPositionIfPossible(1, 2);
  EXPECT_EQ(level.CountEffects(SpecialPFX::CollectionHazardHit), 1);
}

TEST(Collectibles, ShowTheirWordsOnlyOnceIfTheyAreFoundSideBySide) {
  PlayedLevel level("", R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 . . . . . . . . .
    2 . . . . . . . . . .)");
  const auto lantern = Engine::Template<CollectibleBubbleSkin>::Load("gameplay/CollectibleLantern");
  const auto showsWords = [&](Engine::Vec3 at) {
    auto* effect = level.Service().BubblePool().GetSpecialPFX(SpecialPFX::CollectionHazardHit, at);
    effect->Get<BubbleComponents::FoundCollectible>()->Show(*lantern);
    return effect->Object().Child("Words")->ActiveSelf();
  };
  EXPECT_TRUE(showsWords({0, 0, 0}));
  EXPECT_FALSE(showsWords({1, 0, 0})) << "these words would cover the first ones";
  EXPECT_TRUE(showsWords({0.5f, -0.87f, 0})) << "words in the next row cover no others";
}

// A collectible bubble shows the event's item, here a lantern. When the bubble is destroyed, an effect shows
// how the lantern flies away. Only the blue bubble (2) in row 2 can become a collectible: blockers (B) and
// the first ten fields never do.
TEST(Collectibles, PassTheirItemToAnEffectWhenTheBubbleIsDestroyed) {
  const std::string rack = R"(
    1 1 2 2 3 3 4 4 1 1 B
     B . . . . . . . . B
    B 2 . . . . . . . . .)";
  PlayedLevel level("def B BlockerBubble", rack);
  const auto lantern = Engine::Template<CollectibleBubbleSkin>::Load("gameplay/CollectibleLantern");
  const auto whoShowsLantern = [] {
    const auto* skin = Engine::World::Current().Find<CollectibleBubbleSkin>();
    if (!skin) return "nobody";
    using CollectibleBubble = BubbleComponents::BubbleComponentCollectibleBubble;
    return skin->Object().FindInSelfOrAncestors<CollectibleBubble>() ? "bubble" : "effect";
  };
  for (const char* round : {"new bubble and effect", "the same ones again, from their pools"}) {
    SCOPED_TRACE(round);
    ASSERT_EQ(PlaceCollectibles(level.Service().Rack(), /*count=*/1, &*lantern).size(), 1u);
    EXPECT_STREQ(whoShowsLantern(), "bubble");
    level.Service().Rack().DestroyBubbleAtPositionIfPossible(1, 2);
    EXPECT_STREQ(whoShowsLantern(), "effect");
    level.Start("def B BlockerBubble", rack);
  }
}

}  // namespace
}  // namespace QIV::Gameplay
