// Pictures, materials, shaders and layers as they come out of a bundle.
#include <gtest/gtest.h>

#include "engine/animate/animation.h"
#include "engine/assets/bundle.h"
#include "engine/assets/packed_page.h"
#include "engine/render/camera.h"
#include "engine/render/sprite_renderer.h"
#include "engine/render/stage.h"
#include "engine/scene/builder.h"
#include "engine/scene/world.h"

namespace Engine {
namespace {

/// Adds a blue page of 8 x 8. Its upper right quarter is red: the visible part of a sprite of 10 x 10.
void AddPictures() {
  // The texels run row by row from the bottom: i % 8 is the column and i / 8 the row. So i = 36 is
  // column 4 of row 4, the lower left corner of the red quarter.
  std::vector<Rgba> texels(64, Rgba{0, 0, 255});
  for (int i = 0; i < 64; ++i)
    if (i % 8 >= 4 && i / 8 >= 4) texels[static_cast<std::size_t>(i)] = {255, 0, 0};
  PackedPage page;
  page.width = page.height = 8;
  page.pixels = std::as_bytes(std::span(texels));
  PackedSprite sprite{};
  // These four place the stored square in the page, from 4,4 to 8,8. `drawn` places the same
  // square in the whole picture, from 2,4 to 6,8, so 2 pixels are trimmed at the left and 4 at the
  // right.
  sprite.x = sprite.y = sprite.width = sprite.height = 4;
  sprite.size = {10, 10};
  sprite.drawn = {2, 4, 4, 4};
  sprite.pivot = {0, 0};
  sprite.pixelsPerUnit = 1;
  const auto packedPage = PackedPage::Write(page), table = PackedSprites::Write({{"ui/red", sprite}});
  BundleWriter writer;
  writer.Add(PackedPage::Path(PackedSprites::path, 0), "", AssetKind::Page, packedPage);
  writer.Add(PackedSprites::path, "", AssetKind::Sprites, table);
  Assets::Add("test", BundleFile::Open(writer.Pack()));
}

// Loads a material from the given texts and returns the message of its ContentError, "none" if it
// loads, or an empty string if the result is null without an error. The bundle is closed before
// returning, so that the next call can bring its own bad.tree.
std::string FaultOf(const std::map<std::string, std::string>& files, std::string_view path) {
  Bundle& bundle = Assets::AddText(files);
  std::string fault;
  try {
    if (!Load<Material>(path)) fault = "none";
  } catch (const ContentError& e) {
    fault = e.what();
  }
  bundle.Close();
  return fault;
}

TEST(RenderContent, ATrimmedSpriteIsDrawnAtItsPlaceInTheWholePicture) {
  // The picture ui/red has 10 x 10 pixels. Only the visible ones are stored: a red square of 4 x 4 at 2,4.
  OffscreenGraphics graphics(20, 20);
  AddPictures();
  // A half height of 10 shows 20 units on 20 pixels, so a unit is a pixel and the view starts at
  // 0,0. With its pivot in the lower left corner, the picture starts at 5,0, and the square covers
  // x 7 to 10 and y 4 to 7.
  for (const char* text :
       {"Eye pos=10,10,-10 +Camera halfHeight=10", "Red pos=5,0 +SpriteRenderer sprite=ui/red"})
    World::Current().Place(BuildTemplate(Tree("test.tree", text)));
  World::Current().RunUpdates();
  Stage::DrawFrame();
  const Bitmap picture = Graphics::ReadScreen();
  const Rgba red{255, 0, 0}, black{0, 0, 0};
  // Counting over the whole screen also finds a square that is stretched, which the single pixels
  // below could miss.
  int reds = 0;
  for (const Rgba pixel : picture.pixels) reds += pixel == red;
  EXPECT_EQ(reds, 4 * 4);
  EXPECT_EQ(picture.At(5 + 2, 4), red) << "the lower left pixel of the square";
  EXPECT_EQ(picture.At(10, 7), red) << "the upper right one";
  EXPECT_EQ(picture.At(6, 4), black);
}

TEST(RenderContent, MaterialsAreReadFromTextWithValuesForTheirShader) {
  AddPictures();
  Assets::AddText(
      {{"glow.tree", "+Material shader=fx/glow _Power=2 _Offset=1,2 solid=yes\n  _MainTex=ui/red\n"},
       {"fx/glow.glsl",
        "uniform sampler2D _MainTex;\nuniform float _Power;\nuniform vec2 _Offset;\nuniform vec4 _Color = "
        "1,0.5,0,1;\n"
        "vec4 Shade() { return MainTex(uv); }\n"}});
  const auto material = Load<Material>("glow");
  ASSERT_TRUE(material);
  EXPECT_TRUE(material->Solid());
  EXPECT_EQ(material->Number(Material::Id("_Power")), 2);
  EXPECT_EQ(material->Vector(Material::Id("_Offset")).y, 2);
  // The material's text gives no _Color, so this value is the default from the shader's
  // declaration.
  EXPECT_EQ(material->GetColour(Material::Id("_Color")), (Colour{1, 0.5f, 0, 1}));
  ASSERT_TRUE(material->FindPicture(Material::Id("_MainTex")));
  EXPECT_EQ(material->FindPicture(Material::Id("_MainTex"))->trimmed, (Box{0.5f, 0.5f, 0.5f, 0.5f}))
      << "ui/red is the upper right quarter of its page";

  // Names that the shader doesn't have are ignored.
  const int unknown = Material::Id("_NobodyHasThis");
  EXPECT_EQ(unknown, Material::Id("_NobodyHasThis"));
  material->Set(unknown, 5.f);
  EXPECT_FALSE(material->Has(unknown));
  EXPECT_EQ(material->Number(unknown), 0);

  const auto copy = material->Clone();
  copy->Set(Material::Id("_Power"), 7.f);
  EXPECT_EQ(material->Number(Material::Id("_Power")), 2) << "changing a copy must not change the original";

  EXPECT_EQ(FaultOf({{"bad.tree", "+Material\n  _Colour=#ffffff\n"}}, "bad"),
            "bad.tree:2: the shader has no uniform \"_Colour\"");
  EXPECT_EQ(
      FaultOf({{"bad.tree", "+Material shader=fx/bad\n"}, {"fx/bad.glsl", "\nuniform mat4 _M;"}}, "bad"),
      "fx/bad.glsl:2: expected a uniform with a name and the type float, int, vec2, vec3, vec4 or sampler2D");
}

TEST(RenderContent, ClipsAnimateTheSpriteAndMaterialValuesOfTheirOwnRendererOnly) {
  AddPictures();
  Assets::AddText(
      {{"glow.tree", "+Material shader=fx/glow _Power=2\n"},
       {"fx/glow.glsl", "uniform float _Power;\nvec4 Shade() { return vec4(_Power); }"},
       {"m.tree",
        "+Machine\n  state Lit clip=Light\n  clip Light\n    . sprite 0=ui/red\n    . _Power 0=5\n"}});
  // The renderer gets no sprite here, so the one found below can only come from the clip. Both
  // keys are at time 0, so a single step is enough to apply them.
  const char* text = "Lamp +Animator machine=m +SpriteRenderer materials=[glow]";
  auto& lamp = *World::Current().Place(BuildTemplate({"test.tree", text})).Get<SpriteRenderer>();
  Animation::Step();
  EXPECT_EQ(lamp.Sprite(), Load<Sprite>("ui/red"));
  const int power = Material::Id("_Power");
  EXPECT_EQ(lamp.GetMaterialValue(power).x, 5);
  EXPECT_EQ(lamp.GetMaterial()->Number(power), 2)
      << "the material, which others may use, must keep its value";
}

TEST(RenderContent, ShaderErrorsNameTheLineInTheShadersOwnText) {
  OffscreenGraphics graphics(8, 8);
  const Shader good("vec4 Shade() { return vec4(time); }"), bad("\nvec4 Shade() { return 1; }\n");
  EXPECT_EQ(good.CompileErrors(), "");
  EXPECT_NE(bad.CompileErrors().find("2"), std::string::npos) << bad.CompileErrors();
  Log::Quiet(true);
  EXPECT_EQ(bad.CompiledProgram(), nullptr);
  for (const char* name : {"sprite", "text", "line", "mesh", "tinted"})  // the engine's own shaders
    EXPECT_EQ(Shader::Find(name)->CompileErrors(), "") << name;
}

TEST(RenderContent, LayersHaveNamesAndSayWithWhichOthersTheyCollide) {
  ReadLayers(Tree("layers.tree",
                  "sorting=[Background Default Front]\nBubbles number=8 meets=[Walls]\nWalls number=9\nPets "
                  "number=10\n"));
  // The sorting layer Default has the id 0, and the others count from there.
  EXPECT_EQ(SortingLayers::Find("Background")->id, -1);
  EXPECT_EQ(SortingLayers::Find(1)->name, "Front");
  EXPECT_EQ(SortingLayers::Find("None"), nullptr);

  // A pair collides only if neither side rules it out. Bubbles name just Walls, so they keep bit 9
  // alone. Pets name nobody, but lose bit 8 because Bubbles leave them out, while Walls keep all
  // bits.
  const int bubbles = 8, walls = 9, pets = 10;
  EXPECT_EQ(Layers::Name(walls), "Walls");
  EXPECT_EQ(Layers::CollisionMask(bubbles), 1u << walls) << "bubbles meet only walls";
  EXPECT_EQ(Layers::CollisionMask(walls), ~0u) << "walls meet everything";
  EXPECT_EQ(Layers::CollisionMask(pets), ~(1u << bubbles)) << "pets meet everything but bubbles";
}

}  // namespace
}  // namespace Engine
