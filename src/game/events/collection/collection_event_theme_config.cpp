#include "game/events/collection/collection_event_theme_config.h"

#include "engine/assets/bundle.h"
#include "engine/base/log.h"
#include "engine/base/state.h"

namespace com::kvib::qiv::data {

ENGINE_REGISTER(CollectionEventThemeConfig);

namespace {
struct LoadedEventTheme {
  Engine::Asset<CollectionEventThemeConfig> config;
  CollectionEventThemeConfig::ThemeId id = CollectionEventThemeConfig::ThemeId::None;
  EventList<CollectionEventThemeConfig::ThemeId> onEventIdChanged{1};
};
}  // namespace

void EventGeneralThemeConfig::Describe(Engine::Description<EventGeneralThemeConfig>& d) {
  using G = EventGeneralThemeConfig;
  d.Fields<&G::MetagameButtonIcon, &G::MetagameButtonColor, &G::CollectibleTexture>();
}

void EventGameplayThemeConfig::Describe(Engine::Description<EventGameplayThemeConfig>& d) {
  d.Fields<&EventGameplayThemeConfig::HazardBubbleSkin>();
}

void EventRewardThemeConfig::Describe(Engine::Description<EventRewardThemeConfig>& d) {
  d.Base<EventThemePart>().Fields<&EventRewardThemeConfig::RewardBackgroundImageType>();
}

void CollectionEventDynamicUIThemeConfig::Describe(
    Engine::Description<CollectionEventDynamicUIThemeConfig>& d) {
  d.Fields<&CollectionEventDynamicUIThemeConfig::DynamicUIElements>();
}

Engine::Template<Engine::SceneObject> CollectionEventDynamicUIThemeConfig::GetDynamicUIElementById(
    DynamicUIElementId id) const {
  for (const auto& [elementId, element] : DynamicUIElements)
    if (elementId == id) return element;
  return {};
}

void CollectionEventThemeConfig::Describe(Engine::Description<CollectionEventThemeConfig>& d) {
  using C = CollectionEventThemeConfig;
  d.Base<Resource>()
      .Key<&C::defaults>("sheet")
      .Fields<&C::general, &C::ftueScreen, &C::welcomeScreen, &C::informationScreen, &C::diamondShopScreen,
              &C::gameplay, &C::reward, &C::postgame, &C::mainScreen, &C::contributors, &C::pregame,
              &C::dynamicUI>();
}

void CollectionEventThemeConfig::AfterRead() {
  AddDefaultsToScreens();
  if (!general.MetagameButtonIcon)  // by default, the thing that players collect
    general.MetagameButtonIcon = Engine::Load<Engine::Sprite>(defaults.pictures + "/find");
  if (!general.CollectibleTexture) general.CollectibleTexture = general.MetagameButtonIcon;
  Engine::ControlColours& buttonColours = general.MetagameButtonColor;
  const bool hasNoButtonColours = buttonColours == Engine::ControlColours();
  if (hasNoButtonColours) {
    buttonColours.normal = buttonColours.highlighted = defaults.frame;
    buttonColours.pressed = buttonColours.pressed * defaults.frame;  // a darker tone of the frame
  }
  AddDefaultSkin();
  AddDefaultDecorations();
}

/// Unless the theme names a skin for the bubbles that players collect, loads it from the theme's folder.
void CollectionEventThemeConfig::AddDefaultSkin() {
  using SkinTemplate = Engine::Template<QIV::Gameplay::CollectibleBubbleSkin>;
  SkinTemplate& skin = gameplay.HazardBubbleSkin;  // these bubbles are no hazard, despite the name
  if (!skin) skin = SkinTemplate::Load(defaults.pictures + "/Skin");
}

/// Adds the decorations in the theme's folder, for those that the theme doesn't name itself.
void CollectionEventThemeConfig::AddDefaultDecorations() {
  struct Decoration {
    DynamicUIElementId id;
    const char* fileName;
  };
  constexpr Decoration decorations[] = {{DynamicUIElementId::PCE_BackgroundDetails_v01, "/SceneLife"},
                                        {DynamicUIElementId::PCE_BackgroundDetails_v02, "/Vessel"},
                                        {DynamicUIElementId::PCE_BackgroundDetails_v03, "/Foot"}};
  // The theme's own elements are in the list already. GetDynamicUIElementById returns the first one with an
  // id, so it prefers them to these.
  for (const auto& [id, fileName] : decorations)
    if (auto decoration = Engine::Template<Engine::SceneObject>::Load(defaults.pictures + fileName))
      dynamicUI.DynamicUIElements.emplace_back(id, std::move(decoration));
}

Engine::Asset<CollectionEventThemeConfig> CollectionEventThemeConfig::GetConfigById(ThemeId id) {
  auto& loaded = Engine::State::Get<LoadedEventTheme>();
  if (loaded.config && loaded.id == id) return loaded.config;

  // Load the new config before unloading the old one, so that shared assets stay loaded.
  const std::string name(Engine::NamesOf<ThemeId>::Name(id));
  const auto config =
      Engine::Load<CollectionEventThemeConfig>("Configurations/ThemeConfigs/" + name + "ThemeConfig");
  const auto oldConfig = loaded.config;
  loaded.config = config;
  loaded.id = config ? id : ThemeId::None;
  if (config) loaded.onEventIdChanged.CallListeners(id);
  Engine::Assets::Unload(oldConfig.Get());
  if (!config) Engine::Log::Error("No event configuration file found for the given ID '" + name + '\'');
  return config;
}

bool CollectionEventThemeConfig::TryGetConfigById(ThemeId id,
                                                  Engine::Asset<CollectionEventThemeConfig>& config) {
  config = GetConfigById(id);
  return bool(config);
}

EventList<CollectionEventThemeConfig::ThemeId>& CollectionEventThemeConfig::OnEventIdChanged() {
  return Engine::State::Get<LoadedEventTheme>().onEventIdChanged;
}

}  // namespace com::kvib::qiv::data
