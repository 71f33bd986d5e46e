// Materials and sorting layers of renderers, changed by name.
#include <gtest/gtest.h>

#include "engine/app/app.h"
#include "engine/app/test_world.h"
#include "engine/base/log.h"
#include "game/ui/rendering/material_property_setter.h"
#include "game/ui/rendering/scene_effects.h"
#include "game/ui/rendering/switch_sorting_layer.h"

namespace Vexo {
namespace {

// Collects the text of all log lines, one per line, so that a test can compare the whole log at
// once and notice unexpected messages too.
struct Lines : Engine::Tracked {
  std::string all;
  void Add(const Engine::LogLine& line) { all += line.text + '\n'; }
};

TEST(MaterialPropertySetter, ChangesACopyOfTheMaterialAndLogsPropertiesThatDoNotExist) {
  Engine::TestWorld world({{"glow.tree", "+Material shader=fx/glow _Power=2\n"},
                           {"fx/glow.glsl",
                            "uniform float _Power = 1;\nuniform vec4 _Tint = 1,1,1,1;\n"
                            "vec4 Shade() { return colour * _Tint * _Power; }\n"}});
  // The debug build and the listener are set up before the object is placed, because the missing
  // property is already logged during Place.
  Engine::App::SetDebugBuild(true);
  Engine::Log::Quiet(true);
  Lines lines;
  Engine::Log::OnLine().Add(Engine::Listen<&Lines::Add>(&lines));
  auto& object = world.Place(
      "Line +SpriteRenderer materials=glow\n  +MaterialPropertySetter renderer=.\n"
      "    propertiesByName Color=_Tint Int=_Missing Float=\"\"\n");
  // Only the name that the shader does not know is reported now. The empty name of the Float
  // property is reported later, when ApplyFloat needs it. The exchange empties the log for that
  // second check.
  EXPECT_EQ(std::exchange(lines.all, {}), "Int property name: _Missing does not exist\n");
  auto& setter = *object.Get<MaterialPropertySetter>();
  const auto& material = object.Get<Engine::SpriteRenderer>()->GetMaterial();
  setter.ApplyColor({1, 0, 0});
  EXPECT_EQ(material->GetColour(Engine::Material::Id("_Tint")), Engine::Colour({1, 0, 0}));
  EXPECT_EQ(Engine::Load<Engine::Material>("glow")->GetColour(Engine::Material::Id("_Tint")),
            Engine::Colour())
      << "other objects with this material must not change";
  setter.ApplyFloat(3);
  EXPECT_EQ(lines.all, "Float property has no name specified\n");
  // The material's tree sets 2 over the shader's default of 1. ApplyFloat(3) has no property to
  // write to, so the 2 must stay.
  EXPECT_EQ(material->Number(Engine::Material::Id("_Power")), 2);
  Engine::Log::Quiet(false);
}

TEST(SwitchSortingLayer, SwitchesAllRenderersBetweenTwoLayersAndFadesSprites) {
  Engine::TestWorld world;
  Engine::SortingLayers::Set({"Behind", "Default", "Front"});
  // "Default" is the second of the three names, so the layer before it counts as -1 and the one
  // after it as 1.
  constexpr int behind = -1, front = 1;  // counted from the layer "Default"
  // Both renderers sit on the same object as the switch, which refers to them with a dot. The
  // sprite is red, so a later check can tell whether fading changes more than its alpha.
  auto& object = world.Place(
      "Ghost +SpriteRenderer colour=#ff0000 +MeshRenderer\n"
      "  +SwitchSortingLayer spritesToSwitch=[.] meshesToSwitch=[.]"
      " mainSortingLayer=Front secondaraySortingLayer=Behind\n");
  auto& sprite = *object.Get<Engine::SpriteRenderer>();
  auto& mesh = *object.Get<Engine::MeshRenderer>();
  auto& layers = *object.Get<SwitchSortingLayer>();
  layers.SwitchToMainSortingLayer();
  EXPECT_EQ(sprite.SortingLayer(), front);
  EXPECT_EQ(mesh.SortingLayer(), front);
  layers.SwitchToSecondarySortingLayer();
  EXPECT_EQ(sprite.SortingLayer(), behind);
  EXPECT_EQ(mesh.SortingLayer(), behind);

  layers.ToggleSemiTransparency(/*enabled=*/true, /*fadedOutValue=*/0.25f, /*opaqueValue=*/1);
  EXPECT_EQ(sprite.GetColour(), Engine::Colour({1, 0, 0, 0.25f}));
  // The same two values are passed again, and only `enabled` chooses between them: 0.25 when it is
  // true, 1 when it is false.
  layers.ToggleSemiTransparency(/*enabled=*/false, /*fadedOutValue=*/0.25f, /*opaqueValue=*/1);
  EXPECT_EQ(sprite.GetColour(), Engine::Colour({1, 0, 0, 1}));
}

TEST(Billboard, TurnsItsFrontToTheCamera) {
  Engine::TestWorld world;
  const auto& camera = world.Place("Eye tag=MainCamera pos=0,0,-10 +Camera").GetTransform();
  // The sign starts turned by 130 degrees, so the test cannot pass unless the billboard really
  // turns it.
  const auto& sign = world.Place("Sign turn=0,130,0 +Billboard").GetTransform();
  world.Step();
  // The front of a picture is behind its forward direction. The camera sees it when both look the same way.
  EXPECT_NEAR(glm::distance(sign.Forward(), camera.Forward()), 0, 0.001f);
  // The forward direction alone would let the sign roll around it. Together with the up direction,
  // the whole rotation is fixed.
  EXPECT_NEAR(glm::distance(sign.Up(), camera.Up()), 0, 0.001f);
}

}  // namespace
}  // namespace Vexo
