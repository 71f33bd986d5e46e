// The graphics of a coloured bubble: an object for each colour, of which one is shown.
#pragma once
#include "game/collections/dictionary.h"
#include "game/core/pools/pool.h"
#include "game/gameplay/contracts/bubble_type.h"

namespace QIV::Gameplay {

class BubbleGraphics : public Vexo::PoolSystem::ScenePoolItem, public Vexo::PoolSystem::IPoolable {
 public:
  using Graphics = Vexo::GCFree::Dictionary<BubbleColor, Engine::Ref<Engine::SceneObject>>;
  static void Describe(Engine::Description<BubbleGraphics>& d);

  const Graphics& GraphicsPerColor() const { return graphicsPerColor; }
  const std::vector<BubbleColor>& LevelEditorColors() const { return levelEditorColors; }
  /// Shows nothing if `color` is None. Throws if the colour has no graphics.
  void Show(BubbleColor color, bool show = true);
  void Hide();

  void Spawned() override {}
  void Despawned() override { Hide(); }

 private:
  Graphics graphicsPerColor;
  bool autoResetScale = false;
  std::vector<BubbleColor> levelEditorColors;  // for a level editor; the game doesn't use them
};

/// Shows a bubble's graphics without a bubble, in a fixed or a random colour.
class BubbleColorResolver : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<BubbleColorResolver>& d) {
    d.Base<Vexo::SceneBehaviour>()
        .FieldsFromSameObject<&BubbleColorResolver::bubbleGraphics>()
        .Fields<&BubbleColorResolver::color, &BubbleColorResolver::randomColor>();
  }
  void Created() override { Show(); }
  void Show();

 private:
  Engine::Ref<BubbleGraphics> bubbleGraphics;
  BubbleColor color = BubbleColor::None;
  bool randomColor = true;
};

}  // namespace QIV::Gameplay
