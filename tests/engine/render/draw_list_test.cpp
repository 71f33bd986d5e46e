/*
 * Checks how quads and meshes become draw calls and then pixels. A Page begins a list whose view
 * is measured in pixels, the tests add coloured boxes to it, and Draw() finishes the list, paints
 * it and reads the screen back. Tests that look only at draw calls or allocations finish the list
 * themselves and make do without graphics, while those that paint first create an
 * OffscreenGraphics of the same size as the view. Beginning the list again drops its former quads,
 * so one Page serves for several pictures.
 */
#include "engine/render/draw_list.h"

#include <gtest/gtest.h>

#include <GLES3/gl3.h>

#include "engine/base/memory.h"
#include "engine/render/mesh.h"
#include "engine/render/painter.h"

namespace Engine {
namespace {

constexpr int width = 100, height = 200;

/// Draws in pixels, so that every number here can be found in the picture.
struct Page {
  DrawList list;
  Page() { Begin(); }
  void Begin() { list.Begin(View::InPixels(width, height), nullptr); }
  void Add(Box box, Colour colour, DrawItem look = {}, float z = 0) {
    AddQuad(box, Premultiplied(colour), look, z);
  }
  /// Adds the colour to what is behind it.
  void AddLight(Box box, Colour colour) { AddQuad(box, Premultiplied(colour, /*additive=*/1), {}, 0); }
  Bitmap Draw() {
    list.Finish();
    glClearColor(0, 0, 0, 1);
    // Without clearing all three buffers, depth and stencil values of an earlier picture could
    // still hide parts of this one.
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
    Paint(list);
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    return Graphics::ReadScreen();
  }

 private:
  void AddQuad(Box box, Rgba premultiplied, const DrawItem& look, float z) {
    Vertex* v = list.AddQuads(look, 1);
    // Bit 0 of i chooses right over left and bit 1 top over bottom, so the corners come as lower
    // left, lower right, upper left, upper right.
    for (int i = 0; i < 4; ++i)
      v[i] = {{i & 1 ? box.Right() : box.left, i & 2 ? box.Top() : box.bottom, z},
              {float(i & 1), float(i >> 1)},
              premultiplied};
  }
};

TEST(DrawList, JoinsQuadsOfTheSameTextureUnlessThatChangesThePicture) {
  Page page;
  Texture a(Bitmap(2, 2)), b(Bitmap(2, 2));
  // Ten buttons with a label each take two draw calls, though images and labels alternate.
  for (int i = 0; i < 10; ++i) {
    // Label 0 spans y 4 to 10 and button 1 starts at 20, so no button touches another's label. All
    // images can therefore be drawn before all labels without changing the picture.
    page.Add({0, float(i) * 20, 80, 13}, {}, {.texture = &a});
    page.Add({10, float(i) * 20 + 4, 50, 6}, {}, {.texture = &b});
  }
  page.list.Finish();
  EXPECT_EQ(page.list.Calls().size(), 2u);
  EXPECT_EQ(page.list.Calls()[0].indexCount, 60u) << "ten quads of two triangles";

  page.Begin();  // each picture covers the one before
  // The six quads share one place, so drawing them out of turn could change which one ends up on
  // top. None may be joined.
  for (int i = 0; i < 6; ++i) page.Add({0, 0, 50, 50}, {}, {.texture = i % 2 ? &a : &b});
  page.list.Finish();
  EXPECT_EQ(page.list.Calls().size(), 6u);

  page.Begin();  // what lies outside the picture costs nothing
  page.Add({width + 1, 0, 50, 50}, {});
  page.list.Finish();
  EXPECT_EQ(page.list.Calls().size(), 0u);
}

TEST(DrawList, AllocatesNothingOnceItHasRoom) {
  Page page;
  auto picture = [&] {
    page.Begin();
    const Cropping crop = Cropping::Around({5, 5, 30, 300}, Mat4(1));
    // Every third quad is cropped, and those with i above 200 lie outside the picture, so both
    // paths are covered. The first picture makes room, and the second must reuse it.
    for (int i = 0; i < 300; ++i)
      page.Add({float(i % 10) * 9, float(i), 12, 12}, {}, {.crop = i % 3 ? nullptr : &crop});
    page.list.Finish();
  };
  picture();
  const auto before = Memory::Allocations();
  picture();
  EXPECT_EQ(Memory::Allocations(), before);
}

TEST(Painter, SortsByLayerThenOrderThenDistanceThenHierarchy) {
  // In the first three cases, a lower rule speaks for the other quad: order 900 must not beat the
  // higher layer, nor distance 3 the higher order.
  struct {
    const char* rule;
    Sorting onTop, below;
  } cases[] = {
      {"the higher layer is on top", {.layer = 1, .order = -5}, {.layer = 0, .order = 900}},
      {"in a layer, the higher order is on top", {.order = 1, .distance = 90}, {.order = 0, .distance = 3}},
      {"in an order, what is nearer is on top",
       {.distance = 3, .hierarchyIndex = 1},
       {.distance = 3.5f, .hierarchyIndex = 7}},
      {"at nearly the same distance, what is later in the hierarchy is on top",
       {.distance = 3, .hierarchyIndex = 7},
       {.distance = 3.0001f, .hierarchyIndex = 1}},
  };
  OffscreenGraphics graphics(width, height);
  Page page;
  const Colour red{1, 0, 0}, green{0, 1, 0};
  const Box square{0, 0, 100, 100};
  for (auto& c : cases) {
    page.Begin();
    // The quad that belongs on top is added first, so the order of adding alone would leave red on
    // top.
    page.Add(square, green, {.sorting = c.onTop});
    page.Add(square, red, {.sorting = c.below});
    EXPECT_EQ(page.Draw().At(5, 5), ToBytes(green)) << c.rule;
  }
}

TEST(Painter, BlendsTransparentColoursAndAddsLight) {
  OffscreenGraphics graphics(width, height);
  Page page;
  const Colour red{1, 0, 0}, green{0, 1, 0}, blue{0, 0, 1};
  page.Add({0, 0, 100, 100}, green);
  // Half opacity is about 128 of 255, so green keeps 255 - 128 = 127 and blue gives 128. The light
  // then adds 128 red and leaves the rest.
  page.Add({0, 0, 100, 100}, blue.WithAlpha(0.5f));
  page.AddLight({0, 0, 50, 50}, red.WithAlpha(0.5f));
  const Bitmap picture = page.Draw();

  const Rgba withoutLight = picture.At(60, 60), withLight = picture.At(5, 5);
  EXPECT_NEAR(withoutLight.g, 127, 1) << "blue at half opacity must hide half of the green";
  EXPECT_NEAR(withoutLight.b, 128, 1);
  EXPECT_NEAR(withLight.r, 128, 1);
  EXPECT_NEAR(withLight.g, 127, 1) << "light must not hide what is behind it";
}

TEST(Painter, AModelCoversItsOwnScreenButNotTheNextOne) {
  OffscreenGraphics graphics(width, height);
  Page page;
  const Colour red{1, 0, 0}, green{0, 1, 0}, black{0, 0, 0};
  Material solid(Shader::Find("mesh"));
  solid.SetSolid(true);
  Mesh mesh;
  const Vec3 corners[] = {{40, 0, -5}, {60, 0, -5}, {40, 200, -5}, {60, 200, -5}};
  const int triangles[] = {0, 2, 1, 2, 3, 1};
  mesh.SetVertices(corners);
  mesh.SetTriangles(triangles);
  // The model is added before its screen and covers it by depth: its z of -5 is nearer than 0. The
  // next screen has a higher order and is nearer still.
  page.list.AddMesh({.material = &solid}, mesh, 0, Mat4(1), red);
  page.Add({0, 0, 100, 200}, green);  // the model's own screen
  const Box upperHalf{0, 100, 100, 100};
  // The next screen is nearer than the model.
  page.Add(upperHalf, black, {.sorting = {.order = 10}}, /*z=*/-10);

  const Bitmap picture = page.Draw();
  EXPECT_EQ(picture.At(5, 5), ToBytes(green)) << "the screen must show beside the model";
  EXPECT_EQ(picture.At(50, 50), ToBytes(red)) << "the model must cover its own screen";
  EXPECT_EQ(picture.At(50, 150), ToBytes(black)) << "the next screen must cover the model";
}

// Hole::Cut makes a quad a hole, which isn't drawn itself. The quads with Hole::LeaveOpen and the same number
// leave it open.
TEST(Painter, AHoleInAPanelShowsWhatIsBelow) {
  OffscreenGraphics graphics(width, height);
  Page page;
  const Colour green{0, 1, 0}, black{0, 0, 0}, white;
  const Box below{0, 0, 100, 200}, panel{0, 100, 100, 100}, holeInPanel{10, 150, 20, 20},
      leftEdge{0, 100, 15, 100};
  const std::uint8_t hole = page.list.NewHole();
  const Sorting above{.order = 10};
  page.Add(below, green);
  // At equal sorting, quads are drawn in the order of adding, so the hole must come before the
  // panel that leaves it open. It is white so that it would show if it were drawn.
  page.Add(holeInPanel, white, {.sorting = above, .hole = Hole::Cut, .holeNumber = hole});
  page.Add(panel, black, {.sorting = above, .hole = Hole::LeaveOpen, .holeNumber = hole});
  page.Add(leftEdge, white, {.sorting = above});  // covers a part of the hole

  const Bitmap picture = page.Draw();
  EXPECT_EQ(picture.At(50, 150), ToBytes(black)) << "the panel must show beside its hole";
  EXPECT_EQ(picture.At(20, 160), ToBytes(green)) << "the hole must show what is below the panel";
  EXPECT_EQ(picture.At(12, 160), ToBytes(white)) << "the hole must not cut a quad without its number";
}

TEST(Painter, CropsAndRepeatsPictures) {
  OffscreenGraphics graphics(width, height);
  Page page;
  const Cropping crop = Cropping::Around({10, 10, 30, 30}, Mat4(1));
  page.Add({0, 0, 100, 20}, {}, {.crop = &crop});  // white, and visible only from 10,10 to 40,40
  Bitmap picture = page.Draw();
  EXPECT_EQ(picture.At(11, 11), Rgba{});
  EXPECT_EQ(picture.At(39, 19), Rgba{});
  EXPECT_EQ(picture.At(41, 15), (Rgba{0, 0, 0}));
  EXPECT_EQ(picture.At(15, 8), (Rgba{0, 0, 0}));

  // Tiles the right half of a texture twice. That half is red, then green.
  Bitmap bands(8, 1, {0, 0, 255});
  // Texels 0 to 3 stay blue, so that blue would show if the tiling left the right half.
  for (int x = 4; x < 8; ++x) bands.At(x, 0) = x < 6 ? Rgba{255, 0, 0} : Rgba{0, 255, 0};
  const auto texture = MakeAsset<Texture>(bands);
  Material line(Shader::Find("line"));
  line.SetPicture(Material::Id("_MainTex"), {texture, {0.5f, 0, 0.5f, 1}, {0.5f, 0, 0.5f, 1}});
  // Two repetitions on 100 pixels take 50 each: red from 0 to 25, green to 50, red to 75, green to
  // 100.
  line.SetTiling(Material::Id("_MainTex"), {2, 1}, {0, 0});
  page.Begin();
  page.Add({0, 0, 100, 100}, {}, {.material = &line});
  picture = page.Draw();
  for (const int x : {10, 60}) EXPECT_EQ(picture.At(x, 50), (Rgba{255, 0, 0})) << x;
  for (const int x : {40, 90}) EXPECT_EQ(picture.At(x, 50), (Rgba{0, 255, 0})) << x;
}

}  // namespace
}  // namespace Engine
