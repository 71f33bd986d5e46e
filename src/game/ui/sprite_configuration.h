// The pictures of items, currencies and players, for all screens.
#pragma once
#include "engine/render/sprite.h"
#include "game/core/ids/item_type.h"
#include "game/ui/pregame_view_theme_config.h"

/// Provides the pictures of the running event and of friends. Implemented in game/app.
class IPictureSource {
 public:
  virtual ~IPictureSource() = default;
  /// The item that players collect in the running event; null without an event.
  virtual Engine::Asset<Engine::Sprite> CollectionItemSprite() = 0;
  virtual Engine::Asset<Engine::Sprite> CollectionItemTexture() = 0;
  /// Null when there is none, or while it loads.
  virtual Engine::Asset<Engine::Sprite> ProfilePicture(std::string_view facebookId) = 0;
  /// The local player's ids; empty when there are none.
  virtual std::string OwnPlayFabId() = 0;
  virtual std::string OwnFacebookId() = 0;

  static void Set(IPictureSource* source);
  static IPictureSource* Get();
};

class SpriteConfiguration : public Engine::Resource {
 public:
  using Sprite = Engine::Asset<Engine::Sprite>;
  static void Describe(Engine::Description<SpriteConfiguration>& d);
  /// Loads the configuration on first use. If content has none, logs an error and returns an empty one.
  static Engine::Asset<SpriteConfiguration> Instance();

  /// Logs an error and returns null when the item has no picture.
  Sprite GetItemSprite(QIV::ItemType item, bool useAlternativeSprite = false) const;
  Sprite GetItemOutline(QIV::ItemType item) const;
  float GetItemSpriteScaleFactor(QIV::ItemType item) const;
  Sprite GetCurrencySprite(QIV::Currency currency) const;

  /// If the player has no profile picture, returns the default one or, without `useDefaultImage`, a pet.
  Sprite GetProfilePicture(std::string_view facebookId, std::string_view playFabId,
                           bool useDefaultImage) const;
  /// Returns the picture of a random pet. The same id always gets the same pet, unless the id is empty.
  Sprite GetRandomProfilePicture(std::string_view playFabId) const;

  const Sprite& RewardBackground() const { return rewardBackground; }
  const Sprite& PostGameBackground() const { return postGameBackground; }
  const Sprite& DefaultProfilePicture() const { return defaultProfilePicture; }
  /// The pre-game screen's theme, unless a daily challenge has its own.
  const QIV::DailyChallengePregameViewThemeConfig& Pregame() const { return pregame; }

 private:
  template <class T>
  using ByItem = std::vector<std::pair<QIV::ItemType, T>>;
  ByItem<Sprite> itemSpritePair, alternativeItemSpritePair, itemOutlinePair;
  ByItem<float> itemSpriteScaleFactorPair;
  std::vector<std::pair<QIV::Currency, Sprite>> currencyImagePair;
  std::vector<Sprite> randomPetThumbnails;  // add new ones at the end, as their indices are stored
  Sprite rewardBackground, postGameBackground, defaultProfilePicture;
  QIV::DailyChallengePregameViewThemeConfig pregame;
};

/// Pictures of items for a chest: a heap of coins, for instance, where SpriteConfiguration has a single coin.
class TextureConfiguration : public Engine::Resource {
 public:
  static void Describe(Engine::Description<TextureConfiguration>& d);
  /// Logs an error and returns null when the item has no picture.
  Engine::Asset<Engine::Sprite> GetItemTexture(QIV::ItemType item) const;

 private:
  std::vector<std::pair<QIV::ItemType, Engine::Asset<Engine::Sprite>>> itemTexturePair;
};
