// A full rack and a long aim line, for gallery pages that show a level.
#include "engine/render/sprite_renderer.h"
#include "engine/scene/world.h"
#include "engine/ui/text.h"

namespace Gallery {

using namespace Engine;

namespace {
constexpr float columnSpacing = 98 / 80.f, rowSpacing = 85 / 80.f;  // in level units

class FullRack : public Behaviour {
 public:
  static void Describe(Description<FullRack>& d) {
    d.Base<Behaviour>()
        .Fields<&FullRack::bubbles, &FullRack::covers, &FullRack::rows, &FullRack::columns,
                &FullRack::scores>();
  }
  void Created() override {
    for (int row = 0, number = 0; row < rows; ++row)
      for (int column = 0; column < columns - row % 2; ++column, ++number) MakeCell(row, column, number);
  }

 private:
  /// Makes a bubble. Some bubbles also get a cover, or a text with a score.
  void MakeCell(int row, int column, int number) {
    SceneObject& cell = World::Current().Make("Field", &Object());
    cell.GetTransform().SetLocalPosition(
        {(float(column) + float(row % 2) / 2 - float(columns - 1) / 2) * columnSpacing,
         -float(row) * rowSpacing, 0});
    cell.GetTransform().SetLocalScale(1);
    Show(cell,
         bubbles[static_cast<std::size_t>((row / 2 + column / 2 * 3) % static_cast<int>(bubbles.size()))]);
    if (number % 2 == 1)
      Show(World::Current().Make("Cover", &cell), covers[static_cast<std::size_t>(row) % covers.size()]);
    if (number % 9 != 5 || scores-- <= 0) return;  // every ninth bubble gets a score, until none is left
    auto& text = World::Current().Make("Score", &cell).Add<Text>();
    text.Set("+" + std::to_string(number * 10));
    text.SetSize(0.6f);
    text.SetEdge(Colour::Hex(0x1b1038));
    text.SetOrder(1);
  }
  static void Show(SceneObject& object, const Asset<Sprite>& sprite) {
    object.GetTransform().SetLocalScale(1);
    object.Add<SpriteRenderer>().SetSprite(sprite);
  }

  std::vector<Asset<Sprite>> bubbles, covers;
  int rows = 9, columns = 11;
  int scores = 0;  // how many texts with a score are still to be shown
};

/// An aim line that bounces off the wall. Its dots get smaller along the way.
class AimDots : public Behaviour {
 public:
  static void Describe(Description<AimDots>& d) {
    d.Base<Behaviour>().Fields<&AimDots::glow, &AimDots::core, &AimDots::count>();
  }
  void Created() override {
    constexpr float wallX = 6.1f, shrinkPerDot = 0.02f;
    Vec2 at(0.35f, 0), step(0.47f, 0.4f);
    for (int i = 0; i < count; ++i, at += step) {
      if (at.x > wallX) step.x = -step.x;
      SceneObject& dot = World::Current().Make("Dot", &Object());
      dot.GetTransform().SetLocalPosition(Vec3(at, 0));
      dot.GetTransform().SetLocalScale(1 - float(i) * shrinkPerDot);
      for (const auto& [sprite, colour] :
           {std::pair(glow, Colour{}), std::pair(core, Colour::Hex(0xffd0cb))}) {
        SceneObject& part = World::Current().Make("Part", &dot);
        part.GetTransform().SetLocalPosition({0, 0, 0});
        part.GetTransform().SetLocalScale(1);
        auto& renderer = part.Add<SpriteRenderer>();
        renderer.SetSprite(sprite);
        renderer.SetColour(colour);
        renderer.SetOrder(3);
      }
    }
  }

 private:
  Asset<Sprite> glow, core;
  int count = 20;
};
ENGINE_REGISTER(FullRack, AimDots);
}  // namespace

}  // namespace Gallery
