// The pictures of items, currencies and players, for all screens.
#pragma once
#include "engine/render/sprite.h"
#include "game/core/ids/item_type.h"
#include "game/ui/pregame_view_theme_config.h"

/// Gives the pictures of the running event and of friends. Implemented on a higher floor.
class IPictureSource {
 public:
  virtual ~IPictureSource() = default;
  /// What the running collection event collects; none without an event.
  virtual Engine::Asset<Engine::Sprite> CollectionItemSprite() = 0;
  virtual Engine::Asset<Engine::Sprite> CollectionItemTexture() = 0;
  /// None when it is not there, or not yet.
  virtual Engine::Asset<Engine::Sprite> ProfilePicture(std::string_view facebookId) = 0;
  /// Of the player here; empty when there is none.
  virtual std::string OwnPlayFabId() = 0;
  virtual std::string OwnFacebookId() = 0;

  static void Set(IPictureSource* source);
  static IPictureSource* Get();
};

class SpriteConfiguration : public Engine::Resource {
 public:
  using Sprite = Engine::Asset<Engine::Sprite>;
  static void Describe(Engine::Description<SpriteConfiguration>& d);
  /// Loaded when it is first needed. An empty one, with an error in the log, when content has none.
  static Engine::Asset<SpriteConfiguration> Instance();

  /// None, with an error in the log, when the item has no picture.
  Sprite GetItemSprite(QIV::ItemType item, bool useAlternativeSprite = false) const;
  Sprite GetItemOutline(QIV::ItemType item) const;
  float GetItemSpriteScaleFactor(QIV::ItemType item) const;
  Sprite GetCurrencySprite(QIV::Currency currency) const;

  /// The player's own face, else the standard picture or a pet that stays the same for this player.
  Sprite GetProfilePicture(std::string_view facebookId, std::string_view playFabId,
                           bool useDefaultImage) const;
  /// Without an id it is another one each time.
  Sprite GetRandomProfilePicture(std::string_view playFabId) const;

  const Sprite& RewardBackground() const { return rewardBackground; }
  const Sprite& PostGameBackground() const { return postGameBackground; }
  const Sprite& DefaultProfilePicture() const { return defaultProfilePicture; }
  /// When no challenge dresses the screen before a level.
  const QIV::DailyChallengePregameViewThemeConfig& Pregame() const { return pregame; }

 private:
  template <class T>
  using ByItem = std::vector<std::pair<QIV::ItemType, T>>;
  ByItem<Sprite> itemSpritePair, alternativeItemSpritePair, itemOutlinePair;
  ByItem<float> itemSpriteScaleFactorPair;
  std::vector<std::pair<QIV::Currency, Sprite>> currencyImagePair;
  std::vector<Sprite> randomPetThumbnails;  // players keep a number: new ones go to the end
  Sprite rewardBackground, postGameBackground, defaultProfilePicture;
  QIV::DailyChallengePregameViewThemeConfig pregame;
};

/// Items as things that lie in a chest: a heap of coins where SpriteConfiguration has one.
class TextureConfiguration : public Engine::Resource {
 public:
  static void Describe(Engine::Description<TextureConfiguration>& d);
  /// None, with an error in the log, when the item has none.
  Engine::Asset<Engine::Sprite> GetItemTexture(QIV::ItemType item) const;

 private:
  std::vector<std::pair<QIV::ItemType, Engine::Asset<Engine::Sprite>>> itemTexturePair;
};
