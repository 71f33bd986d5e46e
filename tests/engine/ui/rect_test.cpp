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
/// Compares the left, bottom, width and height of an object below `root`, in canvas units.
#define EXPECT_BOX(root, path, ...) \
  EXPECT_EQ(ToText(BoxOnCanvas(root, path)), ToText(Box{__VA_ARGS__})) << path

constexpr const char* shopLayout = R"(Shop at=fill +Canvas
  Headline at=top pos=0,-60 size=680,80
  List inset=0,200,0,180
    Half at=left size=400,fill
  Bar size=fill,160 at=bottom
    Close at=topright pos=-20,-20 size=100,100
      Cross size=50,50
)";

TEST(Rect, TheLayoutFitsScreensOfAllSizes) {
  SceneObject& shop = Put(shopLayout);
  // A canvas is at least 1080 wide and 1920 high, and larger in one direction on screens of another shape.
  struct {
    int width, height;
    Vec2 canvasSize;
  } screens[] = {{1080, 1920, {1080, 1920}}, {720, 1560, {1080, 2340}}, {1536, 2048, {1440, 1920}}};
  for (auto& s : screens) {
    SCOPED_TRACE(std::to_string(s.width) + " x " + std::to_string(s.height));
    Screen::SetSize(s.width, s.height);
    const float w = s.canvasSize.x, h = s.canvasSize.y;
    EXPECT_BOX(shop, ".", 0, 0, w, h);
    EXPECT_BOX(shop, "Headline", w / 2 - 340, h - 140, 680, 80);  // in the middle, 60 below the top
    EXPECT_BOX(shop, "List", 0, 180, w, h - 380);             // all but 180 at the bottom and 200 at the top
    EXPECT_BOX(shop, "List/Half", 0, 180, 400, h - 380);      // at the left of the list
    EXPECT_BOX(shop, "Bar", 0, 0, w, 160);                    // the whole width at the bottom
    EXPECT_BOX(shop, "Bar/Close", w - 120, 40, 100, 100);     // 20 from the upper right corner of the bar
    EXPECT_BOX(shop, "Bar/Close/Cross", w - 95, 65, 50, 50);  // in the middle of Close
  }
}

TEST(Rect, ACanvasStaysInFrontOfItsCameraWhereverThatLooks) {
  SceneObject& eye = World::Current().Make("Eye");
  Camera& camera = eye.Add<Camera>();
  SceneObject& shop = Put(shopLayout);
  shop.Get<Canvas>()->SetCamera(&camera);
  for (const float fieldOfView : {0.f, 60.f}) {  // 0: without perspective
    camera.SetFieldOfView(fieldOfView);
    // The camera looks from another place in another direction each time.
    eye.GetTransform().SetPosition({3, 4, fieldOfView});
    eye.GetTransform().SetAngles({20, 200, fieldOfView});
    EXPECT_BOX(shop, "Bar/Close", 960, 40, 100, 100);  // as without a camera
    EXPECT_NEAR(camera.WorldToScreen(shop.GetTransform().Position()).z, 10, 1e-3)
        << "a canvas must be 10 in front of its camera unless content says otherwise";
    EXPECT_TRUE(Rect::Of(*shop.Find("Bar/Close"))->Contains({1010, 90}, &camera));
    EXPECT_FALSE(Rect::Of(*shop.Find("Bar/Close"))->Contains({950, 90}, &camera));
    for (const Vec2 edge : {Vec2(0, 500), Vec2(1080, 500), Vec2(500, 0), Vec2(500, 1920)})
      EXPECT_TRUE(Rect::Of(shop)->Contains(edge, &camera)) << edge.x << ", " << edge.y;
  }
}

TEST(Rect, ChangesByCodeMoveARectAndItsChildrenAtOnce) {
  SceneObject& shop = Put(shopLayout);
  SceneObject& close = *shop.Find("Bar/Close");
  Rect& rect = *Rect::Of(close);
  // Close is at -20,-20 from the upper right corner of the bar, with its own upper right corner. Changing
  // anchors or pivot keeps that anchored position, and the size, so the box moves.
  rect.SetAnchors({0, 0}, {0, 0});
  EXPECT_EQ(rect.AnchoredPosition(), Vec2(-20, -20));
  EXPECT_BOX(shop, "Bar/Close", -120, -120, 100, 100);
  rect.SetPivot({0, 0});
  EXPECT_BOX(shop, "Bar/Close", -20, -20, 100, 100);
  rect.SetAnchors({0, 0}, {0.5f, 1});  // the left half of the bar, which is 1080 x 160
  rect.SetOffsets({0, 0}, {0, 0});
  EXPECT_BOX(shop, "Bar/Close", 0, 0, 540, 160);
  rect.SetSize({100, 100});
  EXPECT_BOX(shop, "Bar/Close", 0, 0, 100, 100);
  rect.SetAnchoredPosition({7, 8});
  EXPECT_BOX(shop, "Bar/Close/Cross", 32, 33, 50, 50);  // still in the middle of Close
  Rect& bar = *Rect::Of(*shop.Find("Bar"));
  bar.SetAnchors({0, 0.5f}, {1, 0.5f});  // moves Cross, too, though nobody asks for the bar's box
  EXPECT_BOX(shop, "Bar/Close/Cross", 32, 993, 50, 50);
  bar.SetAnchors({0, 0}, {1, 0});

  // World positions are screen pixels here.
  close.GetTransform().SetPosition({300, 400, 0});
  EXPECT_BOX(shop, "Bar/Close", 300, 400, 100, 100);
  EXPECT_NEAR(rect.AnchoredPosition().x, 300, 0.01f);
  rect.SetAnchors({0, 0}, {0, 0});
  rect.SetSize({100, 100});
  close.GetTransform().SetPosition({300, 400, 0});
  close.SetParent(shop.Find("List"));  // keeps the place on the screen
  EXPECT_BOX(shop, "List/Close", 300, 400, 100, 100);
  close.GetTransform().SetLocalScale(2);
  EXPECT_BOX(shop, "List/Close/Cross", 350, 450, 100, 100);  // twice as large, and twice as far from 300,400
}

TEST(Rect, CopiesKeepTheLayoutOfTheirOriginal) {
  // The layout has a Headline at the top, and a bar with the button Close, which shows a Cross.
  const auto built = BuildTemplate({"test.tree", shopLayout});
  SceneObject& original = *built;
  EXPECT_EQ(Rect::Of(*original.Find("Headline"))->Size(), Vec2(680, 80))
      << "Size() must also work in a template";
  EXPECT_EQ(Rect::Of(*original.Find("Headline"))->Object().Layer(), Layers::Number("UI"));

  Rect::Of(*original.Find("Headline"))->SetAnchors({0, 0}, {0, 0});  // now relative to the lower left corner
  SceneObject& shop = Instantiate(original);
  // left, bottom, width and height on the canvas
  EXPECT_BOX(shop, "Headline", -340, -140, 680, 80);     // its upper edge has its middle at 0,-60
  EXPECT_BOX(shop, "Bar/Close/Cross", 985, 65, 50, 50);  // as in the original, near the lower right corner

  SceneObject& star =
      Instantiate(*shop.Find("Bar/Close"), {.parent = shop.Find("List"), .position = Vec3(300, 400, 0)});
  EXPECT_EQ(star.GetTransform().Position(), Vec3(300, 400, 0));
  SceneObject& withoutRect = World::Current().Make("Plain", shop.Find("List"));
  EXPECT_EQ(Rect::Of(Instantiate(star, {.parent = &withoutRect}))->GetCanvas(), shop.Get<Canvas>())
      << "a rect must find its canvas past a parent without a rect";
}

TEST(Arrangement, RowsColumnsAndGridsPlaceTheirChildrenAndGrowWithThem) {
  SceneObject& shop = Put(R"(Shop at=fill +Canvas
  Content at=top size=1000,0 +Grid cell=320,400 spacing=20,20
    Back at=fill
    A
    B
    C
    D
  Tabs at=bottom size=fill,180 +Row spacing=20
    One size=100,100
    Two size=200,fill
    Off off size=900,900
  Menu at=left size=0,0 +Column spacing=10
    One size=100,100
    Two size=300,50 at=left
)");
  // A grid of 1000 has room for three columns of 320, so D begins a second row. Back isn't placed in a cell.
  EXPECT_BOX(shop, "Content", 40, 1100, 1000, 820);
  EXPECT_BOX(shop, "Content/Back", 40, 1100, 1000, 820);
  EXPECT_BOX(shop, "Content/A", 40, 1520, 320, 400);
  EXPECT_BOX(shop, "Content/C", 720, 1520, 320, 400);
  EXPECT_BOX(shop, "Content/D", 40, 1100, 320, 400);
  // A row puts its active children side by side, in its middle.
  EXPECT_BOX(shop, "Tabs/One", 380, 40, 100, 100);
  EXPECT_BOX(shop, "Tabs/Two", 500, 0, 200, 180);
  // A column without a size becomes as wide as its widest child, and as high as all of them.
  EXPECT_BOX(shop, "Menu", 0, 880, 300, 160);
  EXPECT_BOX(shop, "Menu/One", 100, 940, 100, 100);
  EXPECT_BOX(shop, "Menu/Two", 0, 880, 300, 50);

  // changes by code
  shop.Find("Content")->Get<Grid>()->SetCell({490, 100});  // two columns
  EXPECT_BOX(shop, "Content/D", 550, 1700, 490, 100);
  Destroy(shop.Find("Content/A"));  // B moves up to the first place
  EXPECT_BOX(shop, "Content/B", 40, 1820, 490, 100);
  shop.Find("Content/B")->BringToFront();  // which also makes it the last in the grid
  EXPECT_BOX(shop, "Content/B", 40, 1700, 490, 100);
  shop.Find("Tabs/Off")->SetActive(true);  // makes the row wider than the screen
  EXPECT_BOX(shop, "Tabs/One", -80, 40, 100, 100);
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
  SceneObject& shop = Put(shopLayout);
  SceneObject& cross = *shop.Find("Bar/Close/Cross");
  cross.GetTransform().Position();
  const auto before = Memory::Allocations();
  for (int i = 0; i < 100; ++i) {
    Rect::Of(*cross.Parent())->SetAnchoredPosition({float(i), 0});
    Rect::Of(*cross.Parent())->SetSize({float(i), 10});
    cross.GetTransform().Position();
  }
  EXPECT_EQ(Memory::Allocations(), before);
}

}  // namespace
}  // namespace Engine
