// Layout: where a screen's parts lie on displays of all sizes.
#include "engine/ui/rect.h"

#include <gtest/gtest.h>

#include "engine/base/memory.h"
#include "engine/render/screen.h"
#include "engine/scene/builder.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"
#include "engine/ui/arrangement.h"
#include "engine/ui/canvas.h"

namespace Engine {
namespace {

SceneObject& Put(const char* text) { return World::Current().Place(BuildTemplate({"test.tree", text})); }

/// Returns the object's box in canvas units, from the lower left corner of the canvas.
Box BoxOnCanvas(SceneObject& root, std::string_view path) {
  SceneObject* object = root.Find(path);
  if (!object) throw std::logic_error("no object " + std::string(path));
  Canvas& canvas = *root.Get<Canvas>();
  const Box area = Rect::Of(*object)->Area();
  const Transform& transform = object->GetTransform();
  auto on = [&](float x, float y) {
    Vec3 world = transform.PointToWorld({x, y, 0});
    if (Camera* camera = canvas.GetCamera()) world = camera->WorldToScreen(world);
    return Vec2(world) / canvas.PixelsPerUnit();
  };
  const Vec2 a = on(area.left, area.bottom), b = on(area.Right(), area.Top());
  return {a.x, a.y, b.x - a.x, b.y - a.y};
}

std::string ToText(const Box& b) {
  std::string text;
  for (const float part : {b.left, b.bottom, b.width, b.height})
    text += std::to_string(std::lround(part)) + ' ';
  return text;
}
using LowerLeft = Vec2;
using Size = Vec2;
/// Compares the place of an object below `root`, in canvas units.
#define EXPECT_BOX(root, path, lowerLeft, size) \
  EXPECT_EQ(ToText(BoxOnCanvas(root, path)), ToText({lowerLeft.x, lowerLeft.y, size.x, size.y})) << path

TEST(Rect, TheLayoutFitsScreensOfAllSizes) {
  SceneObject& shop = Put(R"(Shop at=fill +Canvas
  Headline at=top pos=0,-60 size=680,80
  List inset=0,200,0,180
    Half at=left size=400,fill
  Bar at=bottom size=fill,160
    Close at=topright pos=-20,-20 size=100,100
      Cross size=50,50
)");
  // A canvas is at least 1080 wide and 1920 high, and larger in one direction on screens of another shape.
  struct {
    int width, height;
    Vec2 canvasSize;
  } screens[] = {{1080, 1920, {1080, 1920}}, {720, 1560, {1080, 2340}}, {1536, 2048, {1440, 1920}}};
  for (auto& s : screens) {
    SCOPED_TRACE(std::to_string(s.width) + " x " + std::to_string(s.height));
    Screen::SetSize(s.width, s.height);
    const float width = s.canvasSize.x, height = s.canvasSize.y;
    EXPECT_BOX(shop, ".", LowerLeft(0, 0), Size(width, height));
    EXPECT_BOX(shop, "Headline", LowerLeft(width / 2 - 340, height - 60 - 80), Size(680, 80));
    EXPECT_BOX(shop, "List", LowerLeft(0, 180), Size(width, height - 180 - 200));
    EXPECT_BOX(shop, "List/Half", LowerLeft(0, 180), Size(400, height - 180 - 200));
    EXPECT_BOX(shop, "Bar", LowerLeft(0, 0), Size(width, 160));
    EXPECT_BOX(shop, "Bar/Close", LowerLeft(width - 20 - 100, 160 - 20 - 100), Size(100, 100));
    // in the middle of Close
    EXPECT_BOX(shop, "Bar/Close/Cross", LowerLeft(width - 20 - 75, 160 - 20 - 75), Size(50, 50));
  }
}

TEST(Rect, ACanvasStaysInFrontOfItsCameraWhereverThatLooks) {
  SceneObject& eye = World::Current().Make("Eye");
  Camera& camera = eye.Add<Camera>();
  SceneObject& page = Put("Page at=fill +Canvas\n  Button at=bottomleft pos=900,40 size=100,100\n");
  Rect& button = *Rect::Of(*page.Child("Button"));
  page.Get<Canvas>()->SetCamera(&camera);
  for (const float fieldOfView : {0.f, 60.f}) {  // 0: without perspective
    camera.SetFieldOfView(fieldOfView);
    // The camera looks from another place in another direction each time.
    eye.GetTransform().SetPosition({3, 4, fieldOfView});
    eye.GetTransform().SetAngles({20, 200, fieldOfView});
    EXPECT_BOX(page, "Button", LowerLeft(900, 40), Size(100, 100));  // as without a camera
    EXPECT_NEAR(camera.WorldToScreen(page.GetTransform().Position()).z, 10, 1e-3)
        << "a canvas must be 10 in front of its camera unless content says otherwise";
    EXPECT_TRUE(button.Contains({910, 90}, &camera));
    EXPECT_FALSE(button.Contains({890, 90}, &camera));
    for (const Vec2 edge : {Vec2(0, 500), Vec2(1080, 500), Vec2(500, 0), Vec2(500, 1920)})
      EXPECT_TRUE(Rect::Of(page)->Contains(edge, &camera)) << edge.x << ", " << edge.y;
  }
}

// Anchors mark a part of the parent, as fractions of its size. Offsets are the distances of the rect's
// corners from that part. The pivot is the point of the rect that AnchoredPosition places.
TEST(Rect, ChangesByCodeMoveARectAndItsChildrenAtOnce) {
  SceneObject& page = Put(R"(Page at=fill +Canvas
  Bar at=bottom size=fill,160
    Button at=topright pos=-20,-20 size=100,100
      Icon size=50,50
)");
  Rect &bar = *Rect::Of(*page.Find("Bar")), &button = *Rect::Of(*page.Find("Bar/Button"));

  // The pivot, at first the button's upper right corner, stays at -20,-20 from the anchor.
  button.SetAnchors({0, 0}, {0, 0});  // the bar's lower left corner
  EXPECT_EQ(button.AnchoredPosition(), Vec2(-20, -20));
  EXPECT_BOX(page, "Bar/Button", LowerLeft(-20 - 100, -20 - 100), Size(100, 100));
  button.SetPivot({0, 0});
  EXPECT_BOX(page, "Bar/Button", LowerLeft(-20, -20), Size(100, 100));

  button.SetAnchors({0, 0}, {0.5f, 1});  // the left half of the bar, which is 1080 x 160
  button.SetOffsets({0, 0}, {0, 0});
  EXPECT_BOX(page, "Bar/Button", LowerLeft(0, 0), Size(540, 160));
  button.SetSize({100, 100});
  EXPECT_BOX(page, "Bar/Button", LowerLeft(0, 0), Size(100, 100));

  // The icon, in the middle of the button, moves with the button and with the bar.
  button.SetAnchoredPosition({7, 8});
  EXPECT_BOX(page, "Bar/Button/Icon", LowerLeft(7 + 25, 8 + 25), Size(50, 50));
  bar.SetAnchors({0, 0.5f}, {1, 0.5f});  // half of the page's height, which is 1920
  EXPECT_BOX(page, "Bar/Button/Icon", LowerLeft(7 + 25, 960 + 8 + 25), Size(50, 50));

  // Without a camera, world positions are pixels of the screen.
  button.Object().GetTransform().SetPosition({300, 400, 0});
  EXPECT_BOX(page, "Bar/Button", LowerLeft(300, 400), Size(100, 100));
  EXPECT_NEAR(button.AnchoredPosition().x, 300, 0.01f);
}

TEST(Rect, KeepsItsPlaceOnTheScreenWhenItGetsAnotherParent) {
  SceneObject& page = Put(R"(Page at=fill +Canvas
  Bar at=bottom size=fill,160
    Button at=bottomleft pos=300,40 size=100,100
      Icon size=50,50
  List inset=0,200,0,180
)");
  SceneObject& button = *page.Find("Bar/Button");
  button.SetParent(page.Find("List"));
  EXPECT_BOX(page, "List/Button", LowerLeft(300, 40), Size(100, 100));

  button.GetTransform().SetLocalScale(2);  // the lower left corner stays in place
  EXPECT_BOX(page, "List/Button/Icon", LowerLeft(300 + 2 * 25, 40 + 2 * 25), Size(2 * 50, 2 * 50));
}

TEST(Rect, CopiesKeepTheLayoutOfTheirOriginal) {
  const auto original = BuildTemplate({"test.tree", R"(Shop at=fill +Canvas
  Headline at=top pos=0,-60 size=680,80
  Bar at=bottom size=fill,160
    Close at=topright pos=-20,-20 size=100,100
)"});
  Rect& headline = *Rect::Of(*original->Find("Headline"));
  EXPECT_EQ(headline.Size(), Vec2(680, 80)) << "Size() must also work in a template";
  EXPECT_EQ(headline.Object().Layer(), Layers::Number("UI"))
      << "in a template, too, a rect must be on the layer UI";
  headline.SetAnchors({0, 0}, {0, 0});  // the middle of its upper edge is now 60 below the lower left corner

  SceneObject& shop = Instantiate(*original);
  constexpr float screenWidth = 1080;
  EXPECT_BOX(shop, "Headline", LowerLeft(-680 / 2, -60 - 80), Size(680, 80));
  EXPECT_BOX(shop, "Bar/Close", LowerLeft(screenWidth - 20 - 100, 160 - 20 - 100), Size(100, 100));
}

TEST(Rect, ACopyCanBeMadeAtAWorldPosition) {
  SceneObject& page = Put(R"(Page at=fill +Canvas
  Bar at=bottom size=fill,160
    Close at=topright pos=-20,-20 size=100,100
)");
  const Vec3 position(300, 400, 0);
  const SceneObject& copy = Instantiate(*page.Find("Bar/Close"), {.parent = &page, .position = position});
  EXPECT_EQ(copy.GetTransform().Position(), position);
}

TEST(Rect, FindsItsCanvasPastAParentWithoutARect) {
  SceneObject& page = Put("Page at=fill +Canvas\n  Star size=100,100\n");
  SceneObject& withoutRect = World::Current().Make("Plain", &page);
  const SceneObject& star = Instantiate(*page.Child("Star"), {.parent = &withoutRect});
  EXPECT_EQ(Rect::Of(star)->GetCanvas(), page.Get<Canvas>());
}

TEST(Arrangement, AGridFillsItsRowsAndGrowsDownwards) {
  SceneObject& page = Put(R"(Page at=fill +Canvas
  Grid at=top size=1000,0 +Grid cell=320,400 spacing=20,20
    Background at=fill
    A
    B
    C
    D
)");
  // The page is 1080 x 1920, and the grid is in its middle. A row has room for three cells, so D begins a
  // second row.
  constexpr float left = 40, top = 1920;
  EXPECT_BOX(page, "Grid", LowerLeft(left, top - 820), Size(1000, 400 + 20 + 400));
  EXPECT_BOX(page, "Grid/Background", LowerLeft(left, top - 820), Size(1000, 820));  // not in a cell
  EXPECT_BOX(page, "Grid/A", LowerLeft(left, top - 400), Size(320, 400));
  EXPECT_BOX(page, "Grid/C", LowerLeft(left + 2 * (320 + 20), top - 400), Size(320, 400));
  EXPECT_BOX(page, "Grid/D", LowerLeft(left, top - 820), Size(320, 400));

  page.Find("Grid")->Get<Grid>()->SetCell({490, 100});  // now a row has room for two cells
  EXPECT_BOX(page, "Grid/D", LowerLeft(left + 490 + 20, top - 220), Size(490, 100));
  Destroy(page.Find("Grid/A"));  // B moves up to the first place
  EXPECT_BOX(page, "Grid/B", LowerLeft(left, top - 100), Size(490, 100));
  page.Find("Grid/B")->BringToFront();  // makes it the last of three
  EXPECT_BOX(page, "Grid/B", LowerLeft(left, top - 220), Size(490, 100));
}

TEST(Arrangement, ARowPutsItsActiveChildrenSideBySideInItsMiddle) {
  SceneObject& page = Put(R"(Page at=fill +Canvas
  Row at=bottom size=fill,180 +Row spacing=20
    A size=100,100
    B size=200,fill
    Off off size=900,900
)");
  constexpr float middle = 1080 / 2;
  constexpr float width = 100 + 20 + 200;
  EXPECT_BOX(page, "Row/A", LowerLeft(middle - width / 2, 40), Size(100, 100));
  EXPECT_BOX(page, "Row/B", LowerLeft(middle + width / 2 - 200, 0), Size(200, 180));

  page.Find("Row/Off")->SetActive(true);  // makes the row wider than the screen
  constexpr float newWidth = width + 20 + 900;
  EXPECT_BOX(page, "Row/A", LowerLeft(middle - newWidth / 2, 40), Size(100, 100));
}

TEST(Arrangement, AColumnWithoutASizeGrowsWithItsChildren) {
  SceneObject& page = Put(R"(Page at=fill +Canvas
  Column at=bottomleft size=0,0 +Column spacing=10
    Narrow size=100,100
    Wide size=300,50 at=left
)");
  EXPECT_BOX(page, "Column", LowerLeft(0, 0), Size(300, 100 + 10 + 50));
  EXPECT_BOX(page, "Column/Narrow", LowerLeft(100, 50 + 10), Size(100, 100));  // in the middle of 300
  EXPECT_BOX(page, "Column/Wide", LowerLeft(0, 0), Size(300, 50));
}

TEST(Rect, ReportsMistakesWithTheirLine) {
  struct {
    const char *text, *says;
  } cases[] = {{"A at=middle",
                "test.tree:1: expected fill, or a position such as centre, top or topleft, got \"middle\""},
               {"A\n  B size=10", "test.tree:2: expected 2 values separated by commas"},
               {"A\n  B size=10,wide", "test.tree:2: expected a number, got \"wide\""}};
  for (auto& c : cases) {
    try {
      Put(c.text);
      ADD_FAILURE() << "accepted despite a mistake: " << c.text;
    } catch (const ContentError& e) {
      EXPECT_EQ(std::string(e.what()), c.says);
    }
  }
}

TEST(Rect, MovingARectAndReadingItsPositionAllocatesNothing) {
  SceneObject& page = Put("Page at=fill +Canvas\n  Button size=100,100\n    Icon size=50,50\n");
  Rect& button = *Rect::Of(*page.Find("Button"));
  const Transform& icon = page.Find("Button/Icon")->GetTransform();
  icon.Position();
  const auto before = Memory::Allocations();
  for (int i = 0; i < 100; ++i) {
    button.SetAnchoredPosition({float(i), 0});
    button.SetSize({float(i), 10});
    icon.Position();
  }
  EXPECT_EQ(Memory::Allocations(), before);
}

}  // namespace
}  // namespace Engine
