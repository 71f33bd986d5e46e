#include "game/events/collection/themed_graphic.h"

#include "engine/ui/text.h"
#include "game/events/collection/collection_event_service.h"

namespace QIV::Metagame {

ENGINE_REGISTER(ThemedGraphic);

namespace {
std::vector<ThemedGraphic*> ThemedGraphicsOf(Engine::SceneObject& root) {
  std::vector<ThemedGraphic*> all;
  root.FindAllInSubtree(all, /*inactiveToo=*/true);
  return all;
}

/// Returns the theme's colour with this name or, if the theme has none, the template's colour.
Engine::Colour ChooseColour(const EventThemePart& part, const std::string& name,
                            Engine::Colour templateColour) {
  return name.empty() ? templateColour : part.Colour(name).value_or(templateColour);
}
}  // namespace

void ThemedGraphic::Describe(Engine::Description<ThemedGraphic>& d) {
  using T = ThemedGraphic;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&T::sprite, &T::colour, &T::material, &T::hardColour, &T::hardMaterial, &T::term>();
}

Engine::Asset<CollectionEventThemeConfig> ThemedGraphic::ActiveTheme() {
  Engine::Asset<CollectionEventThemeConfig> theme;
  CollectionEventService::Instance().TryGetActiveEventThemeConfig(theme);
  return theme;
}

void ThemedGraphic::ReskinAll(Engine::SceneObject& root, const Part& part, bool hardLevel) {
  for (ThemedGraphic* graphic : ThemedGraphicsOf(root)) graphic->Reskin(part, hardLevel);
}

void ThemedGraphic::RestoreAll(Engine::SceneObject& root) {
  for (ThemedGraphic* graphic : ThemedGraphicsOf(root)) {
    if (!graphic->templateLook) continue;
    graphic->ApplyLook(*graphic->templateLook);
    graphic->templateLook.reset();
  }
}

/// Applies the sprite, the colours and the text that the theme has for this graphic. `part` is the theme's
/// part for the graphic's screen. Where the theme has no sprite or colour, applies that of the template.
void ThemedGraphic::Reskin(const Part& part, bool hardLevel) {
  if (!templateLook) templateLook = CurrentLook();
  const std::string& colourName = hardLevel && !hardColour.empty() ? hardColour : colour;
  // Layouts call the colour of a text's edge its material.
  const std::string& edgeName = hardLevel && !hardMaterial.empty() ? hardMaterial : material;
  ApplyLook({.sprite = ChooseSprite(part),
             .colour = ChooseColour(part, colourName, templateLook->colour),
             .edge = ChooseColour(part, edgeName, templateLook->edge)});
  if (!term.empty())
    Get<Engine::Text>()->SetKey(CollectionEventService::Instance().LocalizationPrefix() + '/' + term);
}

/// Returns the theme's sprite or, if the theme has none, the template's. Returns null if the theme hides the
/// image.
Engine::Asset<Engine::Sprite> ThemedGraphic::ChooseSprite(const Part& part) const {
  if (sprite.empty()) return templateLook->sprite;
  if (part.OmitsSprite(sprite)) return nullptr;
  const auto themeSprite = part.Sprite(sprite);
  return themeSprite ? themeSprite : templateLook->sprite;
}

ThemedGraphic::Look ThemedGraphic::CurrentLook() const {
  const auto* image = Get<Engine::Image>();
  const auto* text = Get<Engine::Text>();
  Engine::Require(image || text, "a ThemedGraphic needs an Image or a Text on the same object");
  return {.sprite = image ? image->Sprite() : nullptr,
          .colour = Get<Engine::Graphic>()->GetColour(),
          .edge = text ? text->Edge() : Engine::Colour()};
}

/// Changes only what the theme sets for this graphic.
void ThemedGraphic::ApplyLook(const Look& look) {
  // Each field names a value in the theme. It is empty if the graphic keeps its own value.
  const bool hasThemeColour = !colour.empty();
  const bool hasThemeEdge = !material.empty();  // layouts call the colour of a text's edge its material
  const bool hasThemeSprite = !sprite.empty();
  if (hasThemeColour) Get<Engine::Graphic>()->SetColour(look.colour);
  if (auto* text = Get<Engine::Text>(); text && hasThemeEdge) text->SetEdge(look.edge);
  if (auto* image = Get<Engine::Image>(); image && hasThemeSprite) {
    image->SetSprite(look.sprite);
    image->SetEnabled(image->HasSprite());
  }
}

}  // namespace QIV::Metagame
