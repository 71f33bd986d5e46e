// What lies over what when screens, models, effects and popups share one picture.
#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/assets/packed_mesh.h"
#include "engine/render/blur.h"
#include "engine/render/camera.h"
#include "engine/render/debug_lines.h"
#include "engine/render/mesh_renderer.h"
#include "engine/ui/canvas.h"

namespace Engine {
namespace {

constexpr Rgba red{255, 0, 0}, green{0, 255, 0}, blue{0, 0, 255}, black{0, 0, 0}, white{},
    yellow{255, 255, 0};

/// Adds a red column of 4 by 20 to the object.
void AddRedColumn(SceneObject& object) {
  const Vec3 corners[] = {{-2, -10, 0}, {2, -10, 0}, {-2, 10, 0}, {2, 10, 0}};
  const int triangles[] = {0, 2, 1, 2, 3, 1};
  auto mesh = MakeAsset<Mesh>();
  mesh->SetVertices(corners);
  mesh->SetTriangles(triangles);
  auto material = MakeAsset<Material>(Shader::Find("mesh"));
  material->SetSolid(true);
  auto& renderer = object.Add<MeshRenderer>();
  renderer.SetMesh(mesh);
  renderer.SetMaterial(material);
  renderer.SetColour({1, 0, 0});
}

/// The names tell the colours in the picture, which has a tenth of the usual size: a pixel is ten canvas
/// units, or a tenth of a world unit.
class Screens : public testing::Test {
 protected:
  TestWorld world;
  OffscreenGraphics graphics{108, 192};
  SceneObject& game = world.Place(
      "Game\n"
      "  Eye +Camera halfHeight=9.6 farthest=200 +SmoothEdges +Blur enabled=no\n"
      "  GreenScreen at=fill +Canvas camera=../Eye distance=100\n"
      "    Ground at=fill +Image colour=#00ff00\n"
      "  RedModel pos=0,0,80\n"
      "  BlackPopup off at=fill +Canvas camera=../Eye distance=60 order=20\n"
      "    Dark at=bottom size=fill,1280 +Image colour=#000000 mark=Backdrop\n"
      "    Hole at=left size=200,200 +Image mark=CutOut\n"
      "  WhiteEffect off pos=3,-5,50\n"
      "    +ParticleSystem speed=0 size=4 life=100 order=25\n"
      "      bursts\n"
      "        - least=1\n"
      "  BluePopup off at=fill +Canvas camera=../Eye distance=40 order=30\n"
      "    Sheet at=bottom size=fill,400 +Image colour=#0000ff\n"
      "  YellowOverlay at=fill +Canvas\n"
      "    Corner at=topleft size=100,100 +Image colour=#ffff00\n");
};

TEST_F(Screens, PopupsCoverTheScreensModelsAndEffectsBelowThem) {
  AddRedColumn(*game.Child("RedModel"));
  for (const char* name : {"BlackPopup", "WhiteEffect", "BluePopup"}) game.Child(name)->SetActive(true);
  world.Step();
  const Bitmap seen = Graphics::ReadScreen();
  // The picture is 108 x 192. The red model covers a column from x = 34 to 73. The black popup covers the
  // lower two thirds of the picture, and the blue one the lowest 40 rows.
  EXPECT_EQ(seen.At(90, 170), green) << "the green screen must be seen beside the model, above the popups";
  EXPECT_EQ(seen.At(54, 170), red) << "the model must cover its own screen";
  EXPECT_EQ(seen.At(54, 100), black) << "the next screen must cover the model";
  EXPECT_EQ(seen.At(10, 96), green) << "the hole in the black popup must show the green screen below";
  EXPECT_EQ(seen.At(84, 55), white) << "the effect must be drawn between the two popups";
  EXPECT_EQ(seen.At(84, 35), blue) << "the nearest popup must cover the effect";
  EXPECT_EQ(seen.At(4, 187), yellow) << "a canvas without a camera must cover everything";
}

TEST_F(Screens, ModelsHaveSmoothEdges) {
  SceneObject& model = *game.Child("RedModel");
  AddRedColumn(model);
  model.GetTransform().SetAngles({0, 0, 20});
  world.Step();
  const Bitmap seen = Graphics::ReadScreen();
  const auto mixed = std::ranges::count_if(seen.pixels, [](Rgba p) { return p.r > 40 && p.r < 215; });
  EXPECT_GT(mixed, 100) << "the edges, which cross 350 pixels, must be smooth";
  EXPECT_EQ(seen.At(108 / 2, 192 / 2), red)
      << "the column's middle, in the middle of the picture, must be red";
}

TEST_F(Screens, AScreenThatHidesTheWorldSkipsItsModels) {
  AddRedColumn(*game.Child("RedModel"));  // belongs to the world, in front of a green screen
  AddRedColumn(*world.Place("Pet tag=OnScreen pos=3,0,70\n  Body\n").Child("Body"));
  SceneObject& popup = *game.Child("BluePopup");
  popup.SetActive(true);
  popup.Get<Canvas>()->SetHidesWorld(true);
  world.Step();
  // The popup's blue picture is lower down. At x = 40 is only the world's model, and at 84 only the pet.
  const Bitmap seen = Graphics::ReadScreen();
  EXPECT_EQ(seen.At(40, 96), green) << "a model in the hidden world must not be drawn";
  EXPECT_EQ(seen.At(84, 96), red) << "a model that belongs to a screen must be drawn";

  popup.SetActive(false);
  world.Step();
  EXPECT_EQ(Graphics::ReadScreen().At(40, 96), red)
      << "once the popup has gone, the world must be drawn again";
}

TEST_F(Screens, ACamerasPictureIsBlurredOnlyWhileItsBlurIsEnabled) {
  AddRedColumn(*game.Child("RedModel"));
  world.Step();
  auto& camera = *game.Child("Eye")->Get<Camera>();

  // Take a blurred picture, as a popup does for its background.
  camera.Get<Blur>()->SetEnabled(true);
  RenderTarget target(108, 192);
  camera.SetTarget(&target);
  camera.Render();
  camera.SetTarget(nullptr);
  camera.Get<Blur>()->SetEnabled(false);

  // The model is a red column from x = 34 to 73. In the upper left corner, at 4,187, a yellow canvas without
  // a camera covers the screen.
  const Bitmap blurred = target.Read(0, 0, 108, 192);
  EXPECT_EQ(blurred.At(4, 96), green) << "far from the model, the screen is green";
  EXPECT_NEAR(blurred.At(74, 96).r, 127, 30) << "the model's edge must be blurred";
  EXPECT_NEAR(blurred.At(74, 96).g, 127, 30);
  EXPECT_EQ(blurred.At(4, 187), green) << "the blurred picture must not include canvases without a camera";
  world.Step();
  EXPECT_EQ(Graphics::ReadScreen().At(73, 96), red) << "without blur, the model's edge must be sharp again";
}

/// Counts the warnings about models in the log.
struct ModelReports : Tracked {
  ModelReports() {
    DebugLines::Show(true);
    Log::Quiet(true);
    Log::OnLine().Add(Listen<&ModelReports::Read>(this));
  }
  void Read(const LogLine& line) { count += line.text.find("Model") != std::string::npos; }
  int count = 0;
};

// A model that is nearer to the camera than a screen hides the screen's buttons. That is a mistake in the
// game's content, so debug builds log a warning.
TEST_F(Screens, AModelInFrontOfAScreenIsReportedOnce) {
  const ModelReports reports;
  AddRedColumn(*game.Child("RedModel"));  // the object stands in front of the green screen
  world.Step(), world.Step(), world.Step();
  EXPECT_EQ(reports.count, 1) << "the warning must come once, not in every frame";
}

TEST_F(Screens, LitModelsStayBehindScreensHoweverNearTheyAre) {
  const ModelVertex corners[] = {
      {.at = {-1, -1, 0}}, {.at = {1, -1, 0}}, {.at = {-1, 1, 0}}, {.at = {1, 1, 0}}};
  const PackedTone palette[1] = {};
  const std::uint16_t triangles[] = {0, 2, 1, 2, 3, 1};
  PackedMesh square{};
  square.least = {-1, -1, 0};
  square.greatest = {1, 1, 0};
  square.palette = palette;
  square.vertices = corners;
  square.indexBytes = std::as_bytes(std::span(triangles));
  const std::vector<std::byte> mesh = PackedMesh::Write(square);
  BundleWriter writer;
  writer.Add("square", "", AssetKind::Mesh, mesh);
  Assets::Add("models", BundleFile::Open(writer.Pack()));

  // The square is at 5 in front of the camera, and the green screen at 10.
  game.SetActive(false);
  SceneObject& island = world.Place(
      "Island\n"
      "  Eye +Camera fieldOfView=50 nearest=0.5 farthest=200\n"
      "  Screen at=fill +Canvas camera=../Eye distance=10\n"
      "    Ground at=fill +Image colour=#00ff00\n"
      "  Model pos=0,0,5 +MeshRenderer mesh=square\n");
  auto material = MakeAsset<Material>(Shader::Find("model"));
  material->SetSolid(true);
  island.Child("Model")->Get<MeshRenderer>()->SetMaterial(material);
  const ModelReports reports;
  for (const bool lit : {true, false}) {
    material->Set(Material::Id("_Lit"), lit ? 1.f : 0.f);
    world.Step(), world.Step();
    EXPECT_EQ(Graphics::ReadScreen().At(54, 96) == green, lit) << "only a lit model may be behind the screen";
    EXPECT_EQ(reports.count, lit ? 0 : 1) << "a model that covers a screen must be reported";
  }
}

}  // namespace
}  // namespace Engine
