/*
 * Checks with a small Graphic of its own that a graphic keeps the texture of its quads alive and
 * calls Build() again only after a change.
 */
#include "engine/ui/graphic.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/render/graphics.h"

namespace Engine {
namespace {

/// Like a text, it doesn't keep the texture that it draws with loaded.
struct Stamp : Graphic {
  static void Describe(Description<Stamp>& d) { d.Base<Graphic>(); }
  Ref<Texture> page;
  int built = 0;
  void Build(const Box& area) override {
    const auto texture = MakeAsset<Texture>(Bitmap(2, 2));
    // The local asset is released when Build() returns, so this reference stays valid only if the
    // graphic itself holds the texture.
    page = texture.Get();
    AddQuad(GetMaterial().Get(), texture.Get(), area, {0, 0, 1, 1}, {});
    ++built;
  }
  float PreferredLength(int) override { return 0; }
};
ENGINE_REGISTER(Stamp);

TEST(Graphic, KeepsItsTextureLoadedAndIsRebuiltOnlyAfterAChange) {
  TestWorld world;
  const OffscreenGraphics graphics(50, 50);
  world.Place("Eye +Camera");
  auto& stamp = *world.Place("Screen at=fill +Canvas\n  Stamp at=fill +Stamp\n").Child("Stamp")->Get<Stamp>();
  world.Step();
  EXPECT_EQ(stamp.built, 1);
  ASSERT_TRUE(stamp.page) << "the graphic must keep the texture that Build() has used";
  const Rgba white;
  // The stamp fills the 50 x 50 screen, so its middle pixel shows the texture.
  EXPECT_EQ(Graphics::ReadScreen().At(25, 25), white);
  stamp.SetMaterial(MakeAsset<Material>(Shader::Find("line")));
  world.Step();
  EXPECT_EQ(stamp.built, 2) << "a new material must rebuild the graphic";
  // Nothing has changed since the last step, so the count must stay at 2.
  world.Step();
  EXPECT_EQ(stamp.built, 2);
}

}  // namespace
}  // namespace Engine
