// The small widgets: grids, rows of pictures, and what hides parts of a screen.
#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/ui/control.h"
#include "game/ui/widgets/grid_creators.h"
#include "game/ui/widgets/images.h"
#include "game/ui/widgets/scalable_sprite.h"
#include "game/ui/widgets/ui_marketing_hider.h"
#include "game/ui/widgets/ui_on_enabled_event.h"

namespace Vexo {
namespace {

using Engine::Colour, Engine::Rect, Engine::Scrollbar, Engine::Vec2;

std::string Children(int count, const std::string& words) {
  std::string text;
  for (int i = 0; i < count; ++i) text += "    E" + std::to_string(i) + ' ' + words + '\n';
  return text;
}

// The list shows 3 x 2 elements of 100 x 100. Eight elements need three rows, or four columns of two.
TEST(GridCreators, ArrangesElementsInLinesThatAScrollbarMoves) {
  const struct {
    const char* name;
    bool vertical;  // scrolls up and down
    int count;      // of the elements
    Vec2 fourth;    // the position of the fourth element, which is in the second line
    float barSize;  // the fraction of the list that is visible
    Vec2 atTheEnd;  // the list's position when the scrollbar is at its end
  } cases[] = {{"fits", true, 5, {0, -100}, 1, {0, 0}},
               {"rows", true, 8, {0, -100}, 2 / 3.f, {0, 100}},
               {"columns", false, 8, {100, -100}, 3 / 4.f, {-100, 0}}};
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    Engine::TestWorld world;
    auto& page = world.Place("Page size=1000,1000\n  Content size=300,200\n" +
                             Children(c.count, "size=100,100") + "  Down +Scrollbar\n  Right +Scrollbar\n");
    Rect& content = *Rect::Of(*page.Child("Content"));
    auto* down = page.Child("Down")->Get<Scrollbar>();
    auto* right = page.Child("Right")->Get<Scrollbar>();
    std::vector<Rect*> elements;
    for (auto& child : content.Object().Children()) elements.push_back(Rect::Of(*child));
    Scrollbar* const bar = c.vertical ? down : right;
    for (int round = 0; round < 2; ++round) {  // the second time, the list is scrolled
      CanvasUI::GridCreators::RepositionGrid(content, elements, down, right, c.vertical);
      EXPECT_EQ(elements[0]->AnchoredPosition(), Vec2(0));
      EXPECT_EQ(elements[3]->AnchoredPosition(), c.fourth);
      EXPECT_EQ(content.AnchoredPosition(), Vec2(0));
      EXPECT_NEAR(bar->Size(), c.barSize, 0.001f);
      bar->Set(1);
      EXPECT_NEAR(content.AnchoredPosition().x, c.atTheEnd.x, 0.01f);
      EXPECT_NEAR(content.AnchoredPosition().y, c.atTheEnd.y, 0.01f);
    }
    // Without scrollbars it must not crash.
    CanvasUI::GridCreators::RepositionGrid(content, elements, nullptr, nullptr, c.vertical);
  }
}

TEST(GridLayoutGroupAdjuster, FillsTheWidthBySpacingOrByTheSizeOfItsCells) {
  // The page is 300 wide. The grid has cells of 80 x 40 with a spacing of 10 and 5.
  constexpr float spacingOfThree = (300 - 3 * 80) / 2, widthOfTwo = (300 - 10) / 2;
  const struct {
    const char* settings;
    Vec2 cell, spacing;
  } cases[] = {{"elementAmountX=3", {80, 40}, {10, 5}},
               {"elementAmountX=3 useFullWidthBySpacing=yes", {80, 40}, {spacingOfThree, 5}},
               {"useFullWidthBySpacing=yes", {80, 40}, {10, 5}},
               {"elementAmountX=2 useFullWidthBySize=yes", {widthOfTwo, 40}, {10, 5}},
               {"elementAmountX=2 useFullWidthBySize=yes keepSizeRatio=yes",
                {widthOfTwo, widthOfTwo * 40 / 80},
                {10, 5}}};
  for (auto& c : cases) {
    SCOPED_TRACE(c.settings);
    Engine::TestWorld world;
    auto& page = world.Place(
        "Page size=300,300\n  Shelf at=fill +Grid cell=80,40 spacing=10,5 "
        "+GridLayoutGroupAdjuster targetRectTransform=.. " +
        std::string(c.settings) + '\n');
    world.Step();
    const auto& grid = *page.Child("Shelf")->Get<Engine::Grid>();
    EXPECT_EQ(grid.Cell(), c.cell);
    EXPECT_EQ(grid.Spacing(), c.spacing);
  }
}

TEST(Images, ASpriteGoesIntoTheFirstFreeImageOfTheRow) {
  Engine::TestWorld world;
  auto picture = [] {
    return Engine::MakeAsset<Engine::Sprite>(Engine::MakeAsset<Engine::Texture>(Engine::Bitmap(4, 4)));
  };
  auto& object =
      world.Place("Row +Row spacing=12 +Images images=[A B]\n  A size=10,10 +Image\n  B size=10,10 +Image\n");
  auto& images = *object.Get<Images>();
  auto* a = object.Child("A")->Get<Engine::Image>();
  auto* b = object.Child("B")->Get<Engine::Image>();
  EXPECT_EQ(images.GetFreeImage(), a);
  EXPECT_EQ(object.Get<Engine::Row>()->Spacing(), 0) << "a single image needs no spacing";
  a->SetSprite(picture());
  EXPECT_EQ(images.GetFreeImage(), b);
  EXPECT_EQ(object.Get<Engine::Row>()->Spacing(), 12);
  b->SetSprite(picture());
  EXPECT_EQ(images.GetFreeImage(), a) << "without a free image, the first one must be reused";
  images.Add("no such sprite", /*amount=*/2);
  EXPECT_TRUE(a->HasSprite()) << "an unknown sprite must leave the images as they are";
  images.Clear();
  EXPECT_FALSE(a->HasSprite() || b->HasSprite());
}

struct Tuner : Engine::Behaviour {
  static void Describe(Engine::Description<Tuner>& d) { d.Base<Behaviour>().Operations<&Tuner::SwitchOn>(); }
  void SwitchOn(Engine::Ref<Engine::Toggle> toggle) { toggle->Set(true); }
};
ENGINE_REGISTER(Tuner);

TEST(UIOnEnabledEvent, CallsItsEventWithTheControlEachTimeItIsActivated) {
  Engine::TestWorld world;
  // Tuner's SwitchOn turns on the toggle that the event passes to it.
  auto& object = world.Place("Music size=9,9 +Tuner +Toggle +UIOnEnabledToggle onEnabledEvent=:SwitchOn\n");
  auto& toggle = *object.Get<Engine::Toggle>();
  EXPECT_TRUE(toggle.Value());
  toggle.Set(false);
  object.SetActive(false), object.SetActive(true);
  EXPECT_TRUE(toggle.Value());
}

// For advertisements, a developer switches from one hiding level to the next: NoHiding, HideCheatButtons,
// HideClutter, and again from the start.
TEST(UIMarketingHider, HidesItsImageAtTheLevelThatContentSets) {
  using Hider = UI::UIMarketingHider;
  using Level = Hider::HidingLevel;
  Engine::TestWorld world;
  auto& object = world.Place(
      "Coins size=10,10 off +Image colour=#ff0000 +UIMarketingHider levelAtWhichToHide=HideClutter\n");
  auto& image = *object.Get<Engine::Image>();
  constexpr Colour red{1, 0, 0, 1}, hidden{0, 0, 0, 0};
  const auto switchToNextLevel = [] { Hider::ToggleUIForMarketing(); };

  Hider::HideUIForMarketing(Level::HideClutter);
  object.SetActive(true);
  EXPECT_EQ(image.GetColour(), hidden) << "an image that appears at this level must be hidden, too";

  switchToNextLevel();
  EXPECT_EQ(image.GetColour(), red) << "at NoHiding, it must be visible";

  switchToNextLevel();
  EXPECT_EQ(Hider::CurrentHidingLevel().Value(), Level::HideCheatButtons);
  EXPECT_EQ(image.GetColour(), red) << "it is no cheat button";

  object.SetActive(false), object.SetActive(true);
  switchToNextLevel();
  EXPECT_EQ(image.GetColour(), hidden) << "it must still know its level after it was off";
}

}  // namespace
}  // namespace Vexo
