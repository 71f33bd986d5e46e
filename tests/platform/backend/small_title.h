// A title whose prices stay as they are when the game's own are tuned.
#pragma once
#include "platform/backend/title.h"

// Gives tests a small title as text in memory, keyed by path, with the short name that error
// messages show and the content that Title::Read parses. Each call returns a new value, so a test
// can change its copy without touching another's. The .tree texts end with a line break, so that
// rows can be appended. Positions and wording matter: title_test.cpp expects a mistake in Crumb's
// row at catalog.tree:9, so a row inserted above it would shift that number. Amounts count too:
// group_handlers_test.cpp expects 500 coins and 50 gems for new players, and 30 CI from an
// ItemPack.
inline Platform::Backend::TitleFiles SmallTitle() {
  return {{{"backend/catalog.tree", {"catalog.tree", R"(catalog name=Small
currency CO deposit=500 addableByClient=yes
currency GE deposit=50
currency EN deposit=5 perDay=48 max=5 addableByClient=yes
currency XP addableByClient=yes
stack Fireball price=GE:6 inventoryLimit=4 grantableByClient=yes marker=PowerUpFireball
bundle FireballBundle price=GE:15 gives=[Fireball:3]
bundle RefillLivesBundle price=GE:15 gives=[EN:5]
bundle Crumb price=CO:7 gives=[Fireball]
petXP Common=10 Uncommon=25 Rare=50 Mythic=100
bundle DailyGems tags=[DiamondShop DailyReset] gives=[GE:3]
product Gems40 price=RM:199 gives=[GE:40]
product PetOffer price=RM:499 gives=[CO:100 FireballBundle:2 Pet3] kept=yes
chest Chest gives=[CO:400 Fireball:2]
bundle FTUEReward gives=[GE:10] kept=yes
reward Prize gives=[GE:5 Fireball]
currency CI
bundle EventCoins gives=[CO:300]
bundle EventGems gives=[GE:60]
bundle ItemPack price=GE:1 gives=[CI:30]
)"}},
           {"backend/title_data.tree", {"title_data.tree", R"(pricesByRarity
  PetCosts
    - Rarity=0 Cost=149
    - Rarity=1 Cost=449
    - Rarity=2 Cost=599
    - Rarity=3 Cost=999
convertCoinsGemsTable
  Table
    - Coins=0 Gems=0
    - Coins=100 Gems=10
    - Coins=1000 Gems=50
    - Coins=10000 Gems=300
)"}},
           {"backend/offers.tree",
            {"offers.tree", "cycle days=7\nExclusivePetOffer PetOffer firstDay=1 days=3\n"}},
           {"backend/collection_events.tree",
            {"collection_events.tree",
             R"(weekly activated=yes firstDay=3 days=3 itemsPerLevel=5 maxFriendInvites=1
levels ids=[1 2]
reward EventCoins cost=100
pet cost=200 fallback=EventGems
theme Donut pet=Pet3
)"}},
           {"islands/rarities.json", {"rarities.json", R"({"islands":[]})"}},
           {"islands/talking_heads.json", {"talking_heads.json", R"({"Entries":[]})"}},
           {"Configurations/PetConfiguration.tree", {"pets.tree", R"(+PetConfiguration
  table unlockedAt=1 island=8
    Pet2 kind=Cat rarity=Common level=0
  table unlockedAt=12 island=2
    Pet1 kind=Goat rarity=Uncommon
    Pet3 kind=Dog rarity=Mythic
)"}}}};
}
