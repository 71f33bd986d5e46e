#include "game/events/challenge/themed_part.h"

#include "engine/animate/animator.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"

namespace QIV::DailyChallenge {

ENGINE_REGISTER(ThemedPart);

namespace {
constexpr std::string_view openChestState = "Open";
}

void ThemedPart::Describe(Engine::Description<ThemedPart>& d) {
  d.Base<Vexo::SceneBehaviour>().Fields<&ThemedPart::part>();
}

void ThemedPart::DressAllBelow(const Engine::SceneObject& root, const ThemeConfig& theme) {
  std::vector<ThemedPart*> parts;
  root.GetAllBelow(parts, /*inactiveToo=*/true);
  for (ThemedPart* each : parts) each->Dress(theme);
}

void ThemedPart::Dress(const ThemeConfig& theme) {
  const auto& look = theme.Pregame();
  const auto show = [this](const Engine::Asset<Engine::Sprite>& sprite) {
    if (auto* image = Get<Engine::Image>(); image && sprite) image->SetSprite(sprite);
  };
  switch (part) {
    case Part::Panel: return show(look.background);
    case Part::Ribbon: return show(look.headerBannerSprite);
    case Part::CloseButton: return show(look.closeButton);
    case Part::Scenery: return show(theme.Scenery());
    case Part::SignPost: return show(theme.MetagameSignPostButtonSprite());
    case Part::Headline:
      if (auto* text = Get<Engine::Text>()) {
        text->SetColour(look.headerLevelTextColor);
        if (look.headerLevelTextEdge.a > 0) text->SetEdge(look.headerLevelTextEdge);
      }
      return;
    case Part::Decoration: Spawn(look.backgroundDecorationTemplate); return;
    case Part::Threat: Spawn(theme.SceneryThreatTemplate()); return;
    case Part::OpenChest:
      if (Engine::SceneObject* chest = Spawn(theme.ChestTemplate()))
        if (auto* animator = chest->Get<Engine::Animator>()) animator->Play(openChestState);
      return;
  }
}

Engine::SceneObject* ThemedPart::Spawn(const ThemeConfig::ObjectTemplate& original) {
  return original ? &original.Instantiate({.parent = &Object()}) : nullptr;
}

}  // namespace QIV::DailyChallenge
