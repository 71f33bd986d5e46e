/*
 * Writes a numbered list of the packed icons into the Text on its object and keeps rewriting it.
 * Each update gathers the names from the bundles again, so icons of a bundle that was loaded later
 * appear too.
 */
#include "game/ui/widgets/text_icon_evaluator.h"

#include "engine/assets/bundle.h"
#include "engine/assets/packed_sprites.h"
#include "engine/ui/text.h"
#include "game/util/string_builder.h"

ENGINE_REGISTER(TextIconEvaluator);

namespace {
constexpr std::string_view OUTPUT_TEMPLATE = "<sprite name=\"{0}\"> (ID:{1}, Name:{2})";
constexpr std::string_view iconFolder = "icons/";
constexpr float secondsBetweenUpdates = 0.1f;

/// Returns the names of the icons in all loaded bundles, without their folder.
std::vector<std::string_view> IconNames() {
  // The entries are views, not copies, so they are meant for use at once. Positions run on from
  // one bundle to the next, so an icon's ID depends on which bundles are loaded.
  std::vector<std::string_view> names;
  for (const auto& bundle : Engine::Assets::Bundles())
    if (const auto* table = bundle->File().Find(Engine::PackedSprites::path, Engine::AssetKind::Sprites)) {
      const Engine::PackedSprites sprites(table->data);
      for (const Engine::PackedSprite& sprite : sprites.All())
        if (const std::string_view name = sprites.Name(sprite); name.starts_with(iconFolder))
          names.push_back(name.substr(iconFolder.size()));
    }
  return names;
}
}  // namespace

void TextIconEvaluator::Describe(Engine::Description<TextIconEvaluator>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Needs<Engine::Text>()
      .Fields<&TextIconEvaluator::start, &TextIconEvaluator::end>();
}

void TextIconEvaluator::UpdateTextfield() {
  const std::vector<std::string_view> names = IconNames();
  Vexo::GCFree::Strings::StringBuilder lines(256);
  // The range is cut to what exists: -3 to 50 with 20 icons lists 0 to 19. With the default `end`
  // of 0, the list is empty.
  for (int i = std::max(start, 0); i < std::min(end, int(names.size())); ++i)
    lines.AppendFormat(OUTPUT_TEMPLATE, names[i], i, names[i]).Append('\n');
  lines.Draw(*Get<Engine::Text>());
}

void TextIconEvaluator::Started() {
  UpdateTextfield();
  CallLater(Engine::Listen<&TextIconEvaluator::UpdateTextfield>(this), secondsBetweenUpdates,
            secondsBetweenUpdates);
}
