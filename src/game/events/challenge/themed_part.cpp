/*
 * Gives a shared layout the look of a theme. ApplyThemeToAllBelow collects the parts under a root,
 * and each part then changes its own object: it swaps a sprite, colours a text or adds a child
 * from a template. Where the theme has no sprite or template, the layout stays as it is.
 */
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

void ThemedPart::ApplyThemeToAllBelow(const Engine::SceneObject& root, const ThemeConfig& theme) {
  std::vector<ThemedPart*> parts;
  // The list is complete before the first part is applied, so parts inside children that AddChild
  // creates aren't visited. Inactive objects are included so that they already have the theme when
  // they are shown later.
  root.FindAllInSubtree(parts, /*inactiveToo=*/true);
  for (ThemedPart* themedPart : parts) themedPart->ApplyTheme(theme);
}

void ThemedPart::ApplyTheme(const ThemeConfig& theme) {
  const auto& popupTheme = theme.Pregame();  // all popups look like the one before a level
  const auto setSprite = [this](const Engine::Asset<Engine::Sprite>& sprite) {
    if (auto* image = Get<Engine::Image>(); image && sprite) image->SetSprite(sprite);
  };
  switch (part) {
    case Part::Panel: return setSprite(popupTheme.background);
    case Part::Ribbon: return setSprite(popupTheme.headerBannerSprite);
    case Part::CloseButton: return setSprite(popupTheme.closeButton);
    case Part::Scenery: return setSprite(theme.Scenery());
    case Part::SignPost: return setSprite(theme.MetagameSignPostButtonSprite());
    case Part::Headline:
      if (auto* text = Get<Engine::Text>()) {
        text->SetColour(popupTheme.headerLevelTextColor);
        // An edge colour with an alpha of 0 counts as not set, and the text keeps the edge from
        // its layout.
        if (popupTheme.headerLevelTextEdge.a > 0) text->SetEdge(popupTheme.headerLevelTextEdge);
      }
      return;
    case Part::Decoration: AddChild(popupTheme.backgroundDecorationTemplate); return;
    case Part::Threat: AddChild(theme.SceneryThreatTemplate()); return;
    case Part::OpenChest:
      // Both the chest and its Animator are optional. Without an Animator, the chest is still
      // added, but no state is played.
      if (Engine::SceneObject* chest = AddChild(theme.ChestTemplate()))
        if (auto* animator = chest->Get<Engine::Animator>()) animator->Play(openChestState);
      return;
  }
}

Engine::SceneObject* ThemedPart::AddChild(const ThemeConfig::ObjectTemplate& childTemplate) {
  return childTemplate ? &childTemplate.Instantiate({.parent = &Object()}) : nullptr;
}

}  // namespace QIV::DailyChallenge
