/*
 * Looks up the pictures of items, currencies and players in tables of pairs, with the registered
 * IPictureSource asked first for what changes while the game runs: the event's item and profile
 * pictures. Each getter also works without a source and then uses what the configuration itself
 * holds. A missing item sprite or texture is logged, whereas a missing outline or currency picture
 * is returned as null silently. A player without a profile picture gets the default one or a pet,
 * whose index is stored on the device under the player's id.
 */
#include "game/ui/sprite_configuration.h"

#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/base/state.h"
#include "engine/system/settings.h"

using Engine::Asset;
using QIV::ItemType;

ENGINE_REGISTER(SpriteConfiguration, TextureConfiguration);

namespace {
/// Returns null when the table lacks the key.
template <class K, class V>
const V* Find(const std::vector<std::pair<K, V>>& table, K key) {
  // Searches from the front, so if a key occurs twice, the first entry wins. The result points
  // into the table and is valid only until the table changes.
  const auto found =
      std::find_if(table.begin(), table.end(), [key](auto& pair) { return pair.first == key; });
  return found == table.end() ? nullptr : &found->second;
}
template <class K, class V>
V FindOr(const std::vector<std::pair<K, V>>& table, K key, V otherwise = {}) {
  // `otherwise` replaces only a missing entry. An entry that holds a null sprite is returned as it
  // is.
  const V* found = Find(table, key);
  return found ? *found : otherwise;
}
void LogMissing(std::string_view caller, ItemType item) {
  Engine::Log::Error(std::string(caller) + ": no icon defined for item '" +
                     std::string(Engine::NamesOf<ItemType>::Name(item)) + '\'');
}
struct Source {
  Engine::Ref<IPictureSource> source;
};
}  // namespace

// Replaces the previous source. After Set(nullptr), Get returns null, which the getters below
// check for.
void IPictureSource::Set(IPictureSource* source) { Engine::State::Get<Source>().source = source; }
IPictureSource* IPictureSource::Get() { return Engine::State::Get<Source>().source.Get(); }

void SpriteConfiguration::Describe(Engine::Description<SpriteConfiguration>& d) {
  d.Base<Resource>()
      .Fields<&SpriteConfiguration::itemSpritePair, &SpriteConfiguration::alternativeItemSpritePair,
              &SpriteConfiguration::itemOutlinePair, &SpriteConfiguration::itemSpriteScaleFactorPair,
              &SpriteConfiguration::randomPetThumbnails, &SpriteConfiguration::rewardBackground,
              &SpriteConfiguration::postGameBackground, &SpriteConfiguration::defaultProfilePicture,
              &SpriteConfiguration::currencyImagePair, &SpriteConfiguration::pregame>();
}

Asset<SpriteConfiguration> SpriteConfiguration::Instance() {
  // The fallback below isn't stored here, so while loading fails, each call tries again and logs
  // again.
  if (auto loaded = Engine::Load<SpriteConfiguration>("Configurations/SpriteConfigs/SpriteConfig"))
    return loaded;
  Engine::Log::Error("No sprite configuration file found.");
  return Engine::MakeAsset<SpriteConfiguration>();  // screens still work without pictures
}

SpriteConfiguration::Sprite SpriteConfiguration::GetItemSprite(ItemType item,
                                                               bool useAlternativeSprite) const {
  Sprite sprite;
  IPictureSource* source = IPictureSource::Get();
  if (source && item == ItemType::CI) sprite = source->CollectionItemSprite();  // of the running event
  // Each step runs only if the one before found nothing. An item without an alternative sprite
  // therefore gets its normal one, and an error is logged only when all sources have failed.
  if (!sprite && useAlternativeSprite) sprite = FindOr(alternativeItemSpritePair, item);
  if (!sprite) sprite = FindOr(itemSpritePair, item);
  if (!sprite) LogMissing("SpriteConfiguration.GetItemSprite", item);
  return sprite;
}

SpriteConfiguration::Sprite SpriteConfiguration::GetItemOutline(ItemType item) const {
  return FindOr(itemOutlinePair, item);
}
float SpriteConfiguration::GetItemSpriteScaleFactor(ItemType item) const {
  // Items without an entry keep their size, as a factor of 1 changes nothing.
  return FindOr(itemSpriteScaleFactorPair, item, 1.f);
}
SpriteConfiguration::Sprite SpriteConfiguration::GetCurrencySprite(QIV::Currency currency) const {
  return FindOr(currencyImagePair, currency);
}

SpriteConfiguration::Sprite SpriteConfiguration::GetProfilePicture(std::string_view facebookId,
                                                                   std::string_view playFabId,
                                                                   bool useDefaultImage) const {
  if (IPictureSource* source = IPictureSource::Get()) {
    // Callers may leave out the Facebook id of the local player, who is then recognised by the
    // PlayFab id. A Facebook id that is passed in is used unchanged.
    const bool isLocalPlayer = facebookId.empty() && playFabId == source->OwnPlayFabId();
    const std::string id = isLocalPlayer ? source->OwnFacebookId() : std::string(facebookId);
    // Null can also mean that the picture is still loading. The caller then gets the fallback
    // below and must ask again later to show the real picture.
    if (Sprite picture = source->ProfilePicture(id)) return picture;
  }
  return useDefaultImage ? defaultProfilePicture : GetRandomProfilePicture(playFabId);
}

// The device's settings remember each player's pet.
SpriteConfiguration::Sprite SpriteConfiguration::GetRandomProfilePicture(std::string_view playFabId) const {
  // Without pets there is no valid index to draw, so nothing is stored either.
  if (randomPetThumbnails.empty()) return defaultProfilePicture;
  const int count = static_cast<int>(randomPetThumbnails.size());
  constexpr int notDrawnYet = -1;
  std::int64_t index = playFabId.empty() ? notDrawnYet : Engine::Settings::Int(playFabId, notDrawnYet);
  // One check covers three cases: no id, no stored index (both -1), and an index that no longer
  // fits the list. With 5 pets, a stored 7 is drawn anew, while a stored 4 is kept.
  if (index < 0 || index >= count) {
    index = Engine::Random::Visuals().Int(0, count);
    // The id itself is the key in the settings. Storing a redrawn index also replaces one that was
    // out of range.
    if (!playFabId.empty()) Engine::Settings::SetInt(playFabId, index);
  }
  return randomPetThumbnails[static_cast<std::size_t>(index)];
}

void TextureConfiguration::Describe(Engine::Description<TextureConfiguration>& d) {
  d.Base<Resource>().Fields<&TextureConfiguration::itemTexturePair>();
}

Asset<Engine::Sprite> TextureConfiguration::GetItemTexture(ItemType item) const {
  if (item == ItemType::CI) {  // the running event decides what this item looks like
    IPictureSource* source = IPictureSource::Get();
    // Unlike GetItemSprite, this doesn't fall back to the table for the event's item: without a
    // source or a texture, it logs the error and returns null.
    if (auto texture = source ? source->CollectionItemTexture() : nullptr) return texture;
  } else if (const auto* texture = Find(itemTexturePair, item)) {
    return *texture;
  }
  LogMissing("TextureConfiguration.GetItemTexture", item);
  return {};
}
