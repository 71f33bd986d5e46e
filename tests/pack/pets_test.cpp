// The pet generator, with the game's own parts and two pets.
#include "pack/pets/pets.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "pack/read_file.h"

namespace Pack {
namespace {

const std::string bothAreCatsOfOneIsland =
    "+PetConfiguration\n  table island=8\n    Pet1 kind=Cat rarity=Common\n    Pet2 kind=Cat rarity=Rare\n";

// Builds the content in memory, but reads the parts from content/models/pets, so the tests must
// run in the project's main folder. The looks must be added last, because PlanPets gets the last
// source. The content is gone when this returns, so the jobs must not depend on it.
std::vector<Job> PlanTwoPets(const std::string& looks, const std::string& table = bothAreCatsOfOneIsland) {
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
  const std::string pet1 = "Pet1 head=ball body=plush eyes=round ears=pointed fur=grey\n";
  const std::string pet2 = "Pet2 head=egg body=pear eyes=wide ears=folded";
  // Each case breaks one rule. In the first, only the head counts as different, as colours don't.
  // In the second, eyes, ears and coat differ, which is enough for the rule of three, but head and
  // body are equal.
  const struct {
    std::string secondLine;  // of looks.pets. The first line is `pet1`
    std::string mistake, table = bothAreCatsOfOneIsland;
  } cases[] = {
      {"Pet2 head=egg body=plush eyes=round ears=pointed fur=ginger",  // only head and colour differ
       "looks.pets:2: Pet2 and Pet1 must differ in at least three of these: head, body, eyes, ears, coat"},
      {"Pet2 head=ball body=plush eyes=wide ears=folded coat=tabby",
       "looks.pets:2: Pet2 and Pet1 are from the same island, so they need different heads or bodies"},
      {pet2 + " coat=tartan",
       "looks.pets:2: unknown coat \"tartan\"; the choices are in content/models/pets/body.parts:"},
      {pet2 + " fur=mauve", "looks.pets:2: unknown colour \"mauve\""},
      {pet2 + " fur=second second=fur", "looks.pets:2: the colour fur refers to itself"},
      {pet2 + " eers=round", "looks.pets:2: unknown keyword \"eers\" for Pet2"},
      {"Pet2 head=egg eyes=wide ears=folded", "looks.pets:2: Pet2 needs body="},
      {"", "table.tree:4: Pet2 has no line in looks.pets"},
      {pet2, "table.tree:5: duplicate pet Pet1",
       bothAreCatsOfOneIsland + "    Pet1 kind=Dog rarity=Common\n"}};
  // Looks only for a part of the message, since some go on, for example with the list of choices.
  for (const auto& c : cases)
    EXPECT_THAT([&] { PlanTwoPets(pet1 + c.secondLine, c.table); },
                testing::ThrowsMessage<std::exception>(testing::HasSubstr(c.mistake)));
}

// Such a pet has fewer triangles than its model could have.
TEST(PetModels, APetNeedsOnlyFourParts) {
  const auto jobs = PlanTwoPets(
      "Pet1 head=ball body=plush eyes=round ears=pointed\n"
      "Pet2 head=egg body=pear eyes=wide ears=folded");
  Product pet1;
  // Planning alone only checks the words. Making the pet shows that the model can be built without
  // coat, colours and extras.
  EXPECT_NO_THROW(jobs[1].make(pet1));
}

TEST(PetModels, OnlyThePetThatHasChangedIsMadeAgain) {
  const std::string pets =
      "Pet1 head=ball body=plush eyes=round ears=pointed\n"
      "Pet2 head=egg body=pear eyes=wide ears=folded";
  // The jobs [1] and [2] make the two pets. The key of a job changes with everything that it uses.
  const auto before = PlanTwoPets(pets);
  // The text ends without a line break, so each change lands in the line of Pet2.
  for (const char* changeOfPet2 : {" fur=onyx", " paw=star", " hat=toadstool"}) {
    SCOPED_TRACE(changeOfPet2);
    // The empty line in front moves both pets down by one. A key that contained the line number
    // would make Pet1 again for nothing.
    const auto after = PlanTwoPets("\n" + pets + changeOfPet2);
    EXPECT_EQ(before[1].key, after[1].key) << "the first pet has only moved to another line";
    EXPECT_NE(before[2].key, after[2].key);
  }
}

}  // namespace
}  // namespace Pack
