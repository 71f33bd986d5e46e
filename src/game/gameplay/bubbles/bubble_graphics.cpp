/*
 * Switches a bubble's colour objects so that at most one stays active, and lets a resolver pick a
 * fixed or random colour as soon as it is created.
 */
#include "game/gameplay/bubbles/bubble_graphics.h"

#include "engine/base/random.h"

namespace QIV::Gameplay {

void BubbleGraphics::Describe(Engine::Description<BubbleGraphics>& d) {
  d.Base<ScenePoolItem>()
      .Fields<&BubbleGraphics::graphicsPerColor, &BubbleGraphics::autoResetScale,
              &BubbleGraphics::levelEditorColors>();
}

ENGINE_REGISTER(BubbleGraphics, BubbleColorResolver);

void BubbleGraphics::Show(BubbleColor color, bool show) {
  // Runs before the checks, so None, `show` == false and the exception below all leave every
  // graphic hidden.
  Hide();
  if (color == BubbleColor::None || !show) return;
  const auto* graphic = graphicsPerColor.Find(color);
  if (!graphic || !*graphic)
    throw std::logic_error("Couldn't find the graphics for the given BubbleColor '" +
                           std::string(Engine::NamesOf<BubbleColor>::Name(color)) + "'");
  if (autoResetScale) (*graphic)->GetTransform().SetLocalScale(1);
  (*graphic)->SetActive(true);
}

void BubbleGraphics::Hide() {
  for (const auto& graphic : graphicsPerColor.Values()) {
    // An entry may have a colour but no object; it is skipped here, whereas Show throws for it.
    if (!graphic) continue;
    graphic->SetActive(false);
    if (autoResetScale) graphic->GetTransform().SetLocalScale(1);
  }
}

void BubbleColorResolver::Show() {
  const auto& graphics = bubbleGraphics->GraphicsPerColor();
  // The upper bound is exclusive: with 3 colours the index is 0, 1 or 2.
  const int randomIndex = Engine::Random::Visuals().Int(0, graphics.Count());
  // An empty dictionary falls back to `color`, which then throws unless it is None.
  bubbleGraphics->Show(randomColor && graphics.Count() > 0 ? graphics.GetKeyAtIndex(randomIndex) : color);
}

}  // namespace QIV::Gameplay
