/*
 * Gives a collectible bubble one skin after another and checks that a single copy of the latest
 * remains, and that it follows when the bubble changes its sorting layer.
 */
#include "game/gameplay/bubbles/components/collectible_bubble.h"

#include "game/gameplay/played_level.h"
#include "game/ui/rendering/switch_sorting_layer.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

TEST(CollectibleBubble, ShowsOnlyItsLatestSkinWhichChangesItsSortingLayerWithIt) {
  PlayedLevel level("", R"(
    2 2 4 4 3 3 2 4 2 2 1
     . . . . 1 . . . . .
    . . . . 1 . . . . . .)");
  BubbleData data(BubbleType::CollectibleBubble);
  IBubble& bubble = *level.Service().BubblePool().GetBubble(&data).bubble;
  auto& collectible = *bubble.GetBubbleComponent<BubbleComponentCollectibleBubble>();
  const auto lantern = Engine::Template<CollectibleBubbleSkin>::Load("gameplay/CollectibleLantern");
  CollectibleBubbleSkin& other = lantern.Instantiate();
  // Both skins come from the same template, so the name is what tells which one is left.
  other.Object().SetName("Other");
  collectible.Init(*lantern);
  collectible.Init(other);  // the skin of the next event
  collectible.Init(other);  // the same again must not add a copy
  std::vector<CollectibleBubbleSkin*> skins;
  bubble.BubbleObject().FindAllInSubtree(skins, true);
  // Stops the test on a wrong count, as the lines below need the first element.
  ASSERT_EQ(skins.size(), 1u);
  EXPECT_EQ(skins[0]->Object().Name(), "Other");

  // Falling bubbles are drawn in another layer.
  auto& picture = *skins[0]->Get<Engine::SpriteRenderer>();
  const auto inRack = picture.SortingLayer();
  // The skin was added after the bubble was made, so the bubble's switch must also reach renderers
  // that came later.
  bubble.BubbleObject().FindInSubtree<Vexo::SwitchSortingLayer>(true)->SwitchToSecondarySortingLayer();
  EXPECT_NE(picture.SortingLayer(), inRack);
}

}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
