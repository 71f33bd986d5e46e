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
}  // namespace

void ThemedGraphic::Describe(Engine::Description<ThemedGraphic>& d) {
  using T = ThemedGraphic;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&T::sprite, &T::colour, &T::edge, &T::hardColour, &T::hardEdge, &T::term>();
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

/// Applies the sprite and colours that `part` has for this graphic's screen. Where it has none, applies those
/// of the template.
void ThemedGraphic::Reskin(const Part& part, bool hardLevel) {
  if (!templateLook) templateLook = CurrentLook();
  const auto findColour = [&](const std::string& standardName, const std::string& hardLevelName,
                              Engine::Colour templateColour) {
    const std::string& name = hardLevel && !hardLevelName.empty() ? hardLevelName : standardName;
    return name.empty() ? templateColour : part.Colour(name).value_or(templateColour);
  };
  const auto themeSprite = sprite.empty() ? nullptr : part.Sprite(sprite);
  // A theme can also hide an image, by setting its sprite to nothing.
  const bool replacesSprite = themeSprite || part.OmitsSprite(sprite);
  ApplyLook({.sprite = replacesSprite ? themeSprite : templateLook->sprite,
             .colour = findColour(colour, hardColour, templateLook->colour),
             .edge = findColour(edge, hardEdge, templateLook->edge)});
  if (!term.empty())
    Get<Engine::Text>()->SetKey(CollectionEventService::Instance().LocalizationPrefix() + '/' + term);
}

ThemedGraphic::Look ThemedGraphic::CurrentLook() const {
  const auto* image = Get<Engine::Image>();
  const auto* text = Get<Engine::Text>();
  Engine::Require(image || text, "a ThemedGraphic needs an Image or a Text on the same object");
  return {.sprite = image ? image->Sprite() : nullptr,
          .colour = Get<Engine::Graphic>()->GetColour(),
          .edge = text ? text->Edge() : Engine::Colour()};
}

/// Changes only what the graphic takes from the theme: where the field `colour`, `edge` or `sprite` is
/// empty, the layout names no value of the theme.
void ThemedGraphic::ApplyLook(const Look& look) {
  if (!colour.empty()) Get<Engine::Graphic>()->SetColour(look.colour);
  if (auto* text = Get<Engine::Text>(); text && !edge.empty()) text->SetEdge(look.edge);
  if (auto* image = Get<Engine::Image>(); image && !sprite.empty()) {
    image->SetSprite(look.sprite);
    image->SetEnabled(image->HasSprite());
  }
}

}  // namespace QIV::Metagame
