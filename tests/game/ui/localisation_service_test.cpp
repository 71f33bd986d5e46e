/*
 * Tests how the localisation service translates an enumeration's value: its type and name form the
 * key of a term, and the arguments replace the numbered placeholders in it.
 */
#include "game/ui/localisation_service.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/text/terms.h"
#include "game/core/ids/item_type.h"
#include "game/core/service_locator.h"

namespace Vexo {
namespace {

TEST(LocalisationService, ReplacesThePlaceholdersInTheTermOfAnEnumerationsValue) {
  Engine::TestWorld world;
  Engine::Terms::Import("Key,English\nItemType/Coins,{0} coins for {1}\n");
  world.Place("A +LocalisationService");
  world.Step();
  const ILocalisationService* service = ServiceLocator::GetLocalizationService();
  ASSERT_TRUE(service);
  // The translation has 17 characters, one more than the number given here.
  GCFree::Strings::StringBuilder text(16);
  EXPECT_EQ(service->Translate(QIV::ItemType::Coins, text, 3, std::string_view("Tilly")),
            "3 coins for Tilly");
}

}  // namespace
}  // namespace Vexo
