#include "game/gameplay/bubbles/bubble_graphics.h"

#include "engine/base/random.h"

namespace QIV::Gameplay {

ENGINE_REGISTER(BubbleGraphics, BubbleColorResolver);

void BubbleGraphics::Show(BubbleColor color, bool show) {
  Hide();
  if (color == BubbleColor::None || !show) return;
  for (auto& [own, graphic] : graphicsPerColor) {
    if (own != color || !graphic) continue;
    if (autoResetScale) graphic->GetTransform().SetLocalScale(1);
    graphic->SetActive(true);
    return;
  }
  throw std::logic_error("Couldn't find the graphics for the given BubbleColor '" +
                         std::string(Engine::NamesOf<BubbleColor>::Name(color)) + "'");
}

void BubbleGraphics::Hide() {
  for (auto& [color, graphic] : graphicsPerColor) {
    if (!graphic) continue;
    graphic->SetActive(false);
    if (autoResetScale) graphic->GetTransform().SetLocalScale(1);
  }
}

void BubbleColorResolver::Show() {
  const auto& all = bubbleGraphics->GraphicsPerColor();
  const auto any = static_cast<std::size_t>(Engine::Random::Looks().Int(0, static_cast<int>(all.size())));
  bubbleGraphics->Show(randomColor && !all.empty() ? all[any].first : color);
}

}  // namespace QIV::Gameplay
