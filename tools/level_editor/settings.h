// Settings for a graphical level editor. There is no such editor, so only tests use these settings.
#pragma once
#include <map>

#include "engine/render/sprite.h"
#include "engine/scene/template.h"
#include "game/collections/dictionary.h"
#include "game/gameplay/bubbles/colored_bubble.h"
#include "game/gameplay/level/level_data.h"
#include "level_editor/component_data.h"

namespace QIV::LevelEditorNew {

using Gameplay::BubbleColor;
using Gameplay::BubbleType;

struct EnumRangeBubbleType {
  static void Describe(Engine::Description<EnumRangeBubbleType>& d) {
    d.Fields<&EnumRangeBubbleType::min, &EnumRangeBubbleType::max>();
  }
  /// The types from `min` up to `max`; `min` alone when `max` lies below it.
  std::vector<BubbleType> GetRange() const;
  /// Returns 0 if the ranges are equal, 1 if both ends of `other` are higher, and -1 otherwise.
  int CompareTo(const EnumRangeBubbleType& other) const;

  BubbleType min{}, max{};
};

struct BubbleComponentDataHolder {
  static void Describe(Engine::Description<BubbleComponentDataHolder>& d) {
    d.Fields<&BubbleComponentDataHolder::data>();
  }
  Gameplay::BubbleComponentDataList data;
};

struct LevelDataHolder {
  static void Describe(Engine::Description<LevelDataHolder>& d) { d.Fields<&LevelDataHolder::data>(); }
  std::vector<Engine::Asset<Gameplay::LevelData>> data;
};

struct ObjectGroup {
  static void Describe(Engine::Description<ObjectGroup>& d) { d.Fields<&ObjectGroup::assets>(); }
  std::vector<Engine::Ref<Engine::SceneObject>> assets;
};

template <class K, class V>
struct KeyAndValue {
  static void Describe(Engine::Description<KeyAndValue>& d) {
    d.template Fields<&KeyAndValue::Key, &KeyAndValue::Value>();
  }
  K Key{};
  V Value{};
};

class LevelEditorNameConfig : public Engine::Resource {
 public:
  static void Describe(Engine::Description<LevelEditorNameConfig>& d) {
    d.Base<Resource>().Fields<&LevelEditorNameConfig::pairs>();
  }
  /// Sets `type` to the first type whose name contains `entry`, ignoring case. If there is no such type, sets
  /// it to None and returns false.
  bool TryGetBubbleTypeFromDictionaryValue(std::string_view entry, BubbleType& type) const;

  Vexo::GCFree::Dictionary<BubbleType, std::string> pairs;
};

}  // namespace QIV::LevelEditorNew

namespace QIV::LevelEditor {
using LevelEditorNew::EnumRangeBubbleType;
}

class LevelEditorSpriteConfig : public Engine::Resource {
 public:
  struct SpriteBubbleColorPair {
    static void Describe(Engine::Description<SpriteBubbleColorPair>& d) {
      d.Fields<&SpriteBubbleColorPair::color, &SpriteBubbleColorPair::image>();
    }
    QIV::Gameplay::BubbleColor color = QIV::Gameplay::BubbleColor::Random;
    Engine::Asset<Engine::Sprite> image;
  };
  using BubbleyTypeSprite = QIV::LevelEditorNew::KeyAndValue<QIV::LevelEditorNew::EnumRangeBubbleType,
                                                             std::vector<SpriteBubbleColorPair>>;
  static void Describe(Engine::Description<LevelEditorSpriteConfig>& d) {
    d.Base<Resource>().Fields<&LevelEditorSpriteConfig::levelEditorBubbleSprites>();
  }

  /// Each range of bubble types has a list of sprites. Resizes each list to the number of types in its range,
  /// but to ten at most.
  void Validate();

  std::vector<BubbleyTypeSprite> levelEditorBubbleSprites;

 protected:
  void AfterRead() override { Validate(); }
};

class LevelEditorBubbleVisuals : public Vexo::SceneBehaviour {
 public:
  using Textures = std::map<QIV::Gameplay::BubbleType,
                            std::map<QIV::Gameplay::BubbleColor, Engine::Asset<Engine::Texture>>>;
  static void Describe(Engine::Description<LevelEditorBubbleVisuals>& d) { d.Base<Vexo::SceneBehaviour>(); }

  static Textures& textures();
  /// Null when none is cached.
  static Engine::Asset<Engine::Texture> GetTexture(QIV::Gameplay::BubbleType type,
                                                   QIV::Gameplay::BubbleColor color);
};

namespace QIV::LevelEditorNew {

class LevelEditorSerializationObject : public Engine::Resource {
 public:
  using EnumRangeBubbleComponentPair = KeyAndValue<EnumRangeBubbleType, BubbleComponentDataHolder>;
  static void Describe(Engine::Description<LevelEditorSerializationObject>& d);

  Engine::Asset<LevelEditorNameConfig> nameConfig;
  /// The levels that use each setting.
  std::vector<KeyAndValue<Engine::Asset<BubbleComponentData>, LevelDataHolder>> bubbleComponentDataDictionary;
  std::vector<Engine::Colour> selectionColor;  // one for each entry of bubbleComponentDataDictionary
  std::vector<EnumRangeBubbleComponentPair> defaultDictionary;
  Engine::Asset<LevelEditorSpriteConfig> spriteConfig;
  std::vector<KeyAndValue<std::string, ObjectGroup>> categories;
  int maxCategoryLength = 10;
  float selectionSize = 0.6f, indicatorSize = 0.1f;
  bool freePaintMode = false;
  int screenShotWidth = 512, screenShotHeight = 512;
  float previewImageSizeMultiplier = 1;
  bool useUndo = false;
  Engine::Vec2 assetBrowserScrollPosition{0, 0};
  std::string categoryTextfieldContent;
  float hopperScrollSpeed = 1;
  Engine::Template<Gameplay::ColoredBubble> coloredBubbleReference, etherealBubbleReference;
  int currentCategory = 0;
  bool showObjectOverviewInterface = false;
  float objectOverviewInterfaceTransparency = 1;
  bool showHopperInterface = false;
  float hopperInterfaceTransparency = 1;
  int hopperElementAmount = 15;
};

}  // namespace QIV::LevelEditorNew
