/*
 * Implements the lookups and checks behind the editor's settings. A range of bubble types can be
 * listed, compared or, in Validate(), used to size the list of sprites stored with it. A text
 * finds a bubble type by its name, and a type and colour find a cached texture; a failed search
 * gives None or null.
 */
#include "level_editor/settings.h"

#include "engine/base/state.h"
#include "game/util/string_extension.h"

ENGINE_REGISTER(LevelEditorSpriteConfig, LevelEditorBubbleVisuals);

void LevelEditorSpriteConfig::Validate() {
  constexpr int maxSprites = 10;
  for (auto& [range, sprites] : levelEditorBubbleSprites) {
    // Both ends count: values 3 to 5 give 3 sprites. If `max` lies below `min`, the count is zero
    // or negative, and the list is emptied.
    const int count = static_cast<int>(range.max) - static_cast<int>(range.min) + 1;
    sprites.resize(static_cast<std::size_t>(std::clamp(count, 0, maxSprites)));
  }
}

LevelEditorBubbleVisuals::Textures& LevelEditorBubbleVisuals::textures() {
  return Engine::State::Get<Textures>();
}

Engine::Asset<Engine::Texture> LevelEditorBubbleVisuals::GetTexture(QIV::Gameplay::BubbleType type,
                                                                    QIV::Gameplay::BubbleColor color) {
  // Adds an empty map for a type without textures, while find() below adds nothing.
  const auto& ofType = textures()[type];
  const auto found = ofType.find(color);
  return found == ofType.end() ? nullptr : found->second;
}

namespace QIV::LevelEditorNew {

ENGINE_REGISTER(LevelEditorNameConfig, LevelEditorSerializationObject);

std::vector<BubbleType> EnumRangeBubbleType::GetRange() const {
  std::vector<BubbleType> range;
  bool isInRange = false;
  for (const BubbleType type : Engine::NamesOf<BubbleType>::Values()) {
    // Starts at `min`, which is taken without a look at `max`, and stops at the first value above
    // `max`.
    isInRange = type == min || (isInRange && type <= max);
    if (isInRange) range.push_back(type);
  }
  return range;
}

// As in CompareTo() for component data, the lower side gives 1: the range 1 to 3 compared to 2 to
// 5 gives 1, and the reverse gives -1.
int EnumRangeBubbleType::CompareTo(const EnumRangeBubbleType& other) const {
  if (min == other.min && max == other.max) return 0;
  return other.min > min && other.max > max ? 1 : -1;
}

bool LevelEditorNameConfig::TryGetBubbleTypeFromDictionaryValue(std::string_view entry,
                                                                BubbleType& type) const {
  using Vexo::StringExtension::ToLower;
  type = BubbleType::None;
  for (const auto& [candidate, displayName] : pairs) {
    // An empty entry is part of each name, so it chooses the first pair.
    if (ToLower(displayName).find(ToLower(entry)) == std::string::npos) continue;
    type = candidate;
    return true;
  }
  return false;
}

void LevelEditorSerializationObject::Describe(Engine::Description<LevelEditorSerializationObject>& d) {
  using S = LevelEditorSerializationObject;
  d.Base<Resource>()
      .Fields<&S::nameConfig, &S::bubbleComponentDataDictionary, &S::selectionColor, &S::defaultDictionary,
              &S::spriteConfig, &S::categories, &S::maxCategoryLength, &S::selectionSize, &S::indicatorSize,
              &S::freePaintMode, &S::screenShotWidth, &S::screenShotHeight, &S::previewImageSizeMultiplier,
              &S::useUndo, &S::assetBrowserScrollPosition, &S::categoryTextfieldContent,
              &S::hopperScrollSpeed, &S::coloredBubbleReference, &S::etherealBubbleReference,
              &S::currentCategory, &S::showObjectOverviewInterface, &S::objectOverviewInterfaceTransparency,
              &S::showHopperInterface, &S::hopperInterfaceTransparency, &S::hopperElementAmount>();
}

}  // namespace QIV::LevelEditorNew
