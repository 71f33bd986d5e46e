// The look of a collection event: one asset for each theme, with a part for each place that shows the event.
#pragma once
#include "engine/scene/template.h"
#include "engine/ui/control.h"
#include "engine/ui/image.h"
#include "game/core/listeners/event_list.h"
#include "game/events/collection/collection_event_theme_id.h"
#include "game/events/collection/event_theme_part.h"
#include "game/gameplay/bubbles/visuals/bubble_animation_skin_setter.h"

namespace com::kvib::qiv::data {

struct EventGeneralThemeConfig {
  static void Describe(Engine::Description<EventGeneralThemeConfig>& d);
  Engine::Asset<Engine::Sprite> MetagameButtonIcon;  // also the icon of the collected item
  Engine::ControlColours MetagameButtonColor;
  Engine::Asset<Engine::Sprite> CollectibleTexture;
};

struct EventGameplayThemeConfig {
  static void Describe(Engine::Description<EventGameplayThemeConfig>& d);
  Engine::Template<QIV::Gameplay::CollectibleBubbleSkin> HazardBubbleSkin;  // of the collectible bubbles
};

struct EventRewardThemeConfig : EventThemePart {
  static void Describe(Engine::Description<EventRewardThemeConfig>& d);
  Engine::Image::Type RewardBackgroundImageType = Engine::Image::Type::Sliced;
};

enum class DynamicUIElementId : std::int32_t {
  None,
  PCE_BackgroundDetails_v01,  // what moves in the theme's scene
  PCE_BackgroundDetails_v02,  // the container that fills with items
  PCE_BackgroundDetails_v03,  // decoration at the foot of a panel
};
Engine::Enum<DynamicUIElementId::None, DynamicUIElementId::PCE_BackgroundDetails_v03> Names(
    DynamicUIElementId);

struct CollectionEventDynamicUIThemeConfig {
  using DynamicUIElementsMap = std::pair<DynamicUIElementId, Engine::Template<Engine::SceneObject>>;
  static void Describe(Engine::Description<CollectionEventDynamicUIThemeConfig>& d);
  /// Empty when the theme has no element with this id.
  Engine::Template<Engine::SceneObject> GetDynamicUIElementById(DynamicUIElementId id) const;
  std::vector<DynamicUIElementsMap> DynamicUIElements;
};

/// The look of a collection event, with one part for each screen. The tables in event_theme_tables.cpp list
/// the sprites, colours and text materials of each part, with their defaults.
class CollectionEventThemeConfig : public Engine::Resource {
 public:
  using ThemeId = QIV::Metagame::CollectionEventThemeId;
  static void Describe(Engine::Description<CollectionEventThemeConfig>& d);

  /// Null, with an error in the log, when the theme has no asset. Only one theme stays loaded at a time.
  static Engine::Asset<CollectionEventThemeConfig> GetConfigById(ThemeId id);
  static bool TryGetConfigById(ThemeId id, Engine::Asset<CollectionEventThemeConfig>& config);
  /// Called after a theme's asset has been loaded.
  static EventList<ThemeId>& OnEventIdChanged();

  const EventGeneralThemeConfig& General() const { return general; }
  const EventThemePart& FTUEScreen() const { return ftueScreen; }
  const EventThemePart& WelcomeScreen() const { return welcomeScreen; }
  const EventThemePart& InformationScreen() const { return informationScreen; }
  const EventThemePart& DiamondShopScreen() const { return diamondShopScreen; }
  const EventGameplayThemeConfig& Gameplay() const { return gameplay; }
  const EventRewardThemeConfig& Reward() const { return reward; }
  const EventThemePart& Postgame() const { return postgame; }
  const EventThemePart& MainScreen() const { return mainScreen; }
  const EventThemePart& Contributors() const { return contributors; }
  const EventThemePart& Pregame() const { return pregame; }
  const CollectionEventDynamicUIThemeConfig& DynamicUI() const { return dynamicUI; }

 protected:
  void AfterRead() override;

 private:
  void AddDefaultsToScreens();
  void AddDefaultSkin();
  void AddDefaultDecorations();

  EventThemeDefaults defaults;
  EventGeneralThemeConfig general;
  EventGameplayThemeConfig gameplay;
  EventRewardThemeConfig reward;
  EventThemePart ftueScreen, welcomeScreen, informationScreen, diamondShopScreen, postgame, mainScreen,
      contributors, pregame;
  CollectionEventDynamicUIThemeConfig dynamicUI;
};

}  // namespace com::kvib::qiv::data

namespace QIV {
using com::kvib::qiv::data::CollectionEventThemeConfig;
using com::kvib::qiv::data::DynamicUIElementId;
}  // namespace QIV
