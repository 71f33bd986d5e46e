#include "engine/render/camera.h"

#include <gtest/gtest.h>

#include "engine/render/draw_list.h"
#include "engine/render/screen.h"
#include "engine/render/stage.h"
#include "engine/scene/world.h"

namespace Engine {
namespace {

void ExpectNear(Vec3 got, Vec3 wanted, float by = 0.01f) {
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(got[i], wanted[i], by) << "component " << i;
}

Camera& MakeCamera(Vec3 position, Vec3 angles = {0, 0, 0}) {
  SceneObject& object = World::Current().Make("Camera");
  object.GetTransform().SetPosition(position);
  object.GetTransform().SetAngles(angles);
  return object.Add<Camera>();
}

TEST(Camera, ProjectsWithoutAWindow) {
  Camera& flat = MakeCamera({0, 0, -10});
  flat.SetHalfHeight(9.6f);
  // The screen is 1080 x 1920, so 100 pixels are one unit. The z of a result is the distance from the camera.
  ExpectNear(flat.WorldToScreen({0, 0, 0}), {540, 960, 10});
  ExpectNear(flat.WorldToScreen({5.4f, -9.6f, 5}), {1080, 0, 15});
  ExpectNear(flat.WorldToViewport({-2.7f, 4.8f, 0}), {0.25f, 0.75f, 10});

  Camera& deep = MakeCamera({0, 0, -10}, {0, 90, 0});  // looks along +x
  deep.SetFieldOfView(90);  // at a distance of 10, it sees 10 up and down, and 10 * 1080 / 1920 to each side
  ExpectNear(deep.WorldToScreen({10, 0, -10}), {540, 960, 10});
  ExpectNear(deep.WorldToScreen({10, 10, -10}), {540, 1920, 10});
  ExpectNear(deep.WorldToScreen({10, 0, -10 - 5.625f}), {1080, 960, 10});
  const Ray ray = deep.RayThrough({1080, 1920});
  ExpectNear(ray.direction, glm::normalize(Vec3(1, 1, -0.5625f)));

  for (Camera* camera : {&flat, &deep})
    for (const Vec3 point : {Vec3(3, 700, 2), Vec3(1000, -50, 30)})
      ExpectNear(camera->WorldToScreen(camera->ScreenToWorld(point)), point, 0.1f);
}

TEST(Camera, TheMainOneIsTheActiveOneWithTheTag) {
  Camera &first = MakeCamera({}), &second = MakeCamera({});
  EXPECT_EQ(Camera::Main(), nullptr);
  first.Object().SetTag(Camera::mainTag);
  EXPECT_EQ(Camera::Main(), &first);
  second.Object().SetTag(Camera::mainTag);
  first.Object().SetActive(false);
  EXPECT_EQ(Camera::Main(), &second);
  second.SetEnabled(false);
  EXPECT_EQ(Camera::Main(), nullptr);
}

struct Plate : Drawable {
  static void Describe(Description<Plate>& d) { d.Base<Drawable>(); }
  Colour colour;
  float size = 100;
  bool overlay = false;
  bool SeenBy(const Camera* camera) const override { return overlay ? !camera : Drawable::SeenBy(camera); }
  void Draw(DrawList& list) override {
    const Vec3 at = GetTransform().Position();
    Vertex* v = list.AddQuads(
        {.sorting = {.distance = list.View().Distance(at), .hierarchyIndex = Object().HierarchyIndex()}}, 1);
    for (int i = 0; i < 4; ++i)
      v[i] = {at + Vec3(i & 1 ? size : -size, i & 2 ? size : -size, 0), {}, Premultiplied(colour)};
  }
};
Plate& MakePlate(Colour colour, float size, Vec3 at = {0, 0, 0}) {
  SceneObject& object = World::Current().Make("Plate");
  object.GetTransform().SetPosition(at);
  Plate& plate = object.Add<Plate>();
  plate.colour = colour, plate.size = size;
  return plate;
}

// The screen has 100 x 100 pixels, and the cameras show 10 units of the world on it. So the red plate, which
// reaches 2 units from the middle, covers the pixels from 30 to 70, and the green one those from 20 to 80.
// The overlay is placed in pixels, and covers the lower left corner up to 15.
TEST(Stage, DrawsCamerasByDepthAndThenTheOverlay) {
  OffscreenGraphics graphics(100, 100);
  const Colour red{1, 0, 0}, green{0, 1, 0}, blue{0, 0, 1};
  Camera &above = MakeCamera({0, 0, -10}), &below = MakeCamera({0, 0, -10});
  above.SetDepth(1);  // drawn after `below`
  above.SetClears(Camera::Clear::Depth);
  above.SetShownLayers({1u << 5});
  below.SetClears(Camera::Clear::ColourAndDepth, blue);
  below.SetShownLayers({1u});
  MakePlate(red, /*size=*/2).Object().SetLayer(5);
  MakePlate(green, /*size=*/3);
  Plate& overlay = MakePlate(/*white*/ {}, /*size=*/10, {5, 5, 0});
  overlay.overlay = true;
  auto picture = [] {
    Stage::DrawFrame();
    return Graphics::ReadScreen();
  };
  EXPECT_EQ(picture().At(50, 50), ToBytes(blue)) << "objects must not be drawn before they have started";
  World::Current().RunUpdates();
  const Bitmap seen = picture();
  EXPECT_EQ(seen.At(50, 50), ToBytes(red))
      << "the red plate must cover the green one, as its camera is drawn later";
  EXPECT_EQ(seen.At(50, 75), ToBytes(green)) << "the green plate must show above the red one";
  EXPECT_EQ(seen.At(50, 95), ToBytes(blue)) << "the lower camera's background must show beside the plates";
  EXPECT_EQ(seen.At(5, 5), Rgba{}) << "the white overlay must cover the cameras";

  // Render() draws at once into the camera's target, without the overlay and the other camera.
  RenderTarget target(50, 100);
  above.SetTarget(&target);
  above.Render();
  constexpr int margin = 10;  // pixels to the left of the target, which are read, too
  const Bitmap read = target.Read(-margin, 0, margin + 50, 100);
  EXPECT_EQ(read.At(margin + 25, 50), ToBytes(red)) << "the red plate is in the middle of the target";
  EXPECT_EQ(read.At(margin + 2, 2), (Rgba{0, 0, 0}))
      << "neither the overlay nor the other camera's blue may be drawn";
  EXPECT_EQ(read.At(margin - 8, 50), (Rgba{0, 0, 0})) << "pixels outside the target must be black";
}

TEST(RenderTarget, KeepsNoSparesOfAnOldWindowSize) {
  // At the end of this line, the borrowed target is given back, and is kept for the next borrower.
  const Ref<RenderTarget> spare = RenderTarget::Borrow(1080, 1920).get();
  EXPECT_TRUE(spare);
  Screen::SetSize(1081, 1920);
  EXPECT_FALSE(spare);
}

}  // namespace
}  // namespace Engine
