/*
 * Checks how enum values become names and translations, using a small enum with a negative value
 * and a gap.
 */
#include "game/util/enum_service.h"

#include <gtest/gtest.h>

#include "engine/base/memory.h"
#include "engine/text/terms.h"

namespace Vexo::EnumService {

enum class Rarity { None = -1, Common, Mythic = 3 };
Engine::Enum<Rarity::None, Rarity::Mythic> Names(Rarity);

namespace {

TEST(EnumService, NamesValuesInThePlayersLanguage) {
  // A term's key is the enum's name, a slash and the value's name. None has no row here, so its
  // translation is empty although its name is known.
  Engine::Terms::Import(
      "Key,English,German\nRarity/Common,common,gewöhnlich\nRarity/Mythic,mythic,sagenhaft\n");
  Engine::Terms::SetLanguage("English", "en", false);
  EXPECT_EQ(ToTranslation(Rarity::Mythic), "mythic");
  Engine::Terms::SetLanguage("German", "de", false);
  // Counted after the language is set, so that only the three translations below are measured.
  const auto before = Engine::Memory::Allocations();
  EXPECT_EQ(ToTranslation(Rarity::Mythic), "sagenhaft");
  EXPECT_EQ(ToTranslation(Rarity::None), "") << "a value without a term must have no translation";
  EXPECT_EQ(ToTranslation(Rarity(7)), "") << "an unknown value must have no translation";
  EXPECT_EQ(Engine::Memory::Allocations(), before) << "a translation must allocate no memory";
  EXPECT_EQ(ToName(Rarity::None), "None");
  EXPECT_EQ(ToName(Rarity(7)), "");
}

}  // namespace
}  // namespace Vexo::EnumService
