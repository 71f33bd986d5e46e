// The pet generator, with the game's own parts and two pets.
#include "pack/pets/pets.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "pack/read_file.h"

namespace Pack {
namespace {

const std::string twoCats =
    "+PetConfiguration\n  table island=8\n    Pet1 kind=Cat rarity=Common\n    Pet2 kind=Cat rarity=Rare\n";
const std::string firstCat = "Pet1 head=ball body=plush eyes=round ears=pointed fur=grey\n";
const std::string secondCat = "Pet2 head=egg body=pear eyes=wide ears=folded";

std::vector<Job> PlanTwoPets(const std::string& looks, const std::string& table = twoCats) {
  Content content;
  Bundle& game = content.bundles.emplace_back();
  game.sources.push_back({"Configurations/PetConfiguration", "table.tree", table, {}});
  for (const auto& file : std::filesystem::directory_iterator("content/models/pets"))
    if (file.path().extension() == ".parts")
      game.sources.push_back({"", file.path(), ReadFile(file.path()), {}});
  game.sources.push_back({"pets/looks", "looks.pets", looks, {}});
  return PlanPets(game.sources.back(), content);
}

TEST(PetModels, MistakesAreToldWithFileAndLine) {
  // The first pet is always Pet1, a grey cat. The table of pets says that both are cats of the same island.
  const struct {
    std::string secondPet, mistake, table = twoCats;
  } cases[] = {
      {"Pet2 head=egg body=plush eyes=round ears=pointed fur=ginger",
       "looks.pets:2: Pet2 and Pet1 must differ in at least three"},
      {"Pet2 head=ball body=plush eyes=wide ears=folded coat=tabby",
       "looks.pets:2: Pet2 and Pet1 are from the same island"},
      {secondCat + " coat=tartan",
       "looks.pets:2: unknown coat \"tartan\"; the choices are in content/models/pets/body.parts:"},
      {secondCat + " fur=mauve", "looks.pets:2: unknown colour \"mauve\""},
      {secondCat + " fur=second", "looks.pets:2: the colour fur refers to itself"},
      {secondCat + " eers=round", "looks.pets:2: unknown keyword \"eers\" for Pet2"},
      {"Pet2 head=egg eyes=wide ears=folded", "looks.pets:2: Pet2 needs body="},
      {"", "table.tree:4: Pet2 has no line in looks.pets"},
      {secondCat, "table.tree:5: duplicate pet Pet1", twoCats + "    Pet1 kind=Dog rarity=Common\n"}};
  for (const auto& c : cases)
    EXPECT_THAT([&] { PlanTwoPets(firstCat + c.secondPet, c.table); },
                testing::ThrowsMessage<std::exception>(testing::HasSubstr(c.mistake)));
}

TEST(PetModels, OnlyThePetThatHasChangedIsMadeAgain) {
  // The jobs [1] and [2] make the two pets. The key of a job changes with everything that it uses.
  const auto before = PlanTwoPets(firstCat + secondCat);
  for (const char* change : {" fur=onyx", " paw=star", " hat=toadstool"}) {
    const auto after = PlanTwoPets("\n" + firstCat + secondCat + change);
    EXPECT_EQ(before[1].key, after[1].key) << change << ": the first pet has only moved to another line";
    EXPECT_NE(before[2].key, after[2].key) << change;
  }
}

}  // namespace
}  // namespace Pack
