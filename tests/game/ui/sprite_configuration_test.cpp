#include "game/ui/sprite_configuration.h"

#include <gtest/gtest.h>

#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "engine/base/log.h"
#include "engine/system/settings.h"

namespace {

using Engine::Load, Engine::Sprite, QIV::ItemType;

class SpriteLookup : public testing::Test, public Engine::Tracked, public IPictureSource {
 protected:
  SpriteLookup() {
    Engine::OpenContent();
    pictures = Load<SpriteConfiguration>("Pictures");
    IPictureSource::Set(this);
  }
  Engine::Asset<Sprite> CollectionItemSprite() override { return spriteOfEvent; }
  Engine::Asset<Sprite> CollectionItemTexture() override { return spriteOfEvent; }
  Engine::Asset<Sprite> ProfilePicture(std::string_view id) override {
    return id == "42" ? Load<Sprite>("icons/life") : nullptr;
  }
  std::string OwnPlayFabId() override { return "me"; }
  std::string OwnFacebookId() override { return "42"; }

  Engine::TestWorld world{
      {{"Pictures.tree",
        "+SpriteConfiguration defaultProfilePicture=icons/gem randomPetThumbnails=[pets/cat pets/bear]\n"
        "  itemSpritePair Coins=icons/coin Lives=icons/life CI=icons/coin\n"
        "  alternativeItemSpritePair Coins=icons/gem\n"}}};
  Engine::Asset<SpriteConfiguration> pictures;
  Engine::Asset<Sprite> spriteOfEvent;
};

TEST_F(SpriteLookup, AnItemsSpriteIsThatOfTheEventElseTheAlternativeElseThePlainOne) {
  Engine::Log::Quiet(true);
  EXPECT_EQ(pictures->GetItemSprite(ItemType::Coins), Load<Sprite>("icons/coin"));
  EXPECT_EQ(pictures->GetItemSprite(ItemType::Coins, /*useAlternativeSprite=*/true),
            Load<Sprite>("icons/gem"));
  EXPECT_EQ(pictures->GetItemSprite(ItemType::Lives, true), Load<Sprite>("icons/life"))
      << "lives have no alternative sprite";
  EXPECT_FALSE(pictures->GetItemSprite(ItemType::XP)) << "XP has no sprite";

  // CI is the item that a collection event collects. Without an event it has a plain sprite.
  EXPECT_EQ(pictures->GetItemSprite(ItemType::CI), Load<Sprite>("icons/coin"));
  // Its texture comes only from the event.
  EXPECT_FALSE(TextureConfiguration().GetItemTexture(ItemType::CI));
  spriteOfEvent = Load<Sprite>("icons/gem");
  EXPECT_EQ(pictures->GetItemSprite(ItemType::CI), spriteOfEvent);
  EXPECT_EQ(TextureConfiguration().GetItemTexture(ItemType::CI), spriteOfEvent);
}

TEST_F(SpriteLookup, APlayerHasAProfilePictureTheDefaultOneOrAlwaysTheSamePet) {
  // Of the two players "me" and "other", only "me" has a profile picture: icons/life. The default one is
  // icons/gem.
  EXPECT_EQ(pictures->GetProfilePicture(/*facebookId=*/"", "me", /*useDefaultImage=*/true),
            Load<Sprite>("icons/life"));
  EXPECT_EQ(pictures->GetProfilePicture("", "other", true), Load<Sprite>("icons/gem"));
  // The settings keep the position of the player's pet in a list of two pets.
  Engine::Settings::SetInt("other", 1);
  EXPECT_EQ(pictures->GetProfilePicture("", "other", false), Load<Sprite>("pets/bear"));
  Engine::Settings::SetInt("other", 9);  // from when the list was longer
  const auto drawn = pictures->GetProfilePicture("", "other", false);
  EXPECT_LT(Engine::Settings::Int("other", 9), 2) << "a position beyond the list must be replaced";
  for (int i = 0; i < 20; ++i) EXPECT_EQ(pictures->GetProfilePicture("", "other", false), drawn);
}

}  // namespace
