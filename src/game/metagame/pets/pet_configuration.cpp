#include "game/metagame/pets/pet_configuration.h"

#include "engine/assets/bundle_file.h"
#include "engine/scene/content_check.h"
#include "game/player/islands/all_island_data.h"

namespace QIV {

ENGINE_REGISTER(PetConfiguration);

namespace {
constexpr std::string_view petModelFolder = "pets/models/";  // where the packer puts each pet's template

struct PetTableLine {
  static void Describe(Engine::Description<PetTableLine>& d) {
    d.Fields<&PetTableLine::unlockedAt, &PetTableLine::island>();
  }
  int unlockedAt = 0, island = 0;
};

struct PetEntryLine {
  static void Describe(Engine::Description<PetEntryLine>& d) {
    using Line = PetEntryLine;
    d.Fields<&Line::name, &Line::kind, &Line::rarity, &Line::level, &Line::prices, &Line::hasModel>();
  }
  std::string name;
  PetAnimalType kind = PetAnimalType::None;
  PetConfiguration::PetRarity rarity = PetConfiguration::PetRarity::Common;
  int level = 0;
  std::vector<Backend::Data::PetData::CurrencyValuePair> prices;
  bool hasModel = true;
};

/// Converts a name such as "Pet12". Fails if there is no such pet.
PetConfiguration::PetId ReadPetId(std::string_view name, const Engine::ReadContext& context) {
  using PetId = PetConfiguration::PetId;
  const PetId id = ItemTypeStringExtension::ToPetId(name);
  if (id != PetId::None) return id;
  const bool isPetNumber = name.starts_with("Pet") && name.size() > 3 &&
                           name.find_first_not_of("0123456789", 3) == std::string_view::npos;
  context.Fail(isPetNumber ? std::string(name) + " is above `count` in src/game/core/ids/pet_id.h"
                           : "expected a pet such as Pet12, got \"" + std::string(name) + '"');
}

/// Reads a line of a table, without the default price of the pet's rarity.
PetConfiguration::PetConfig ReadPet(const Engine::Tree::Line& line, const PetTableLine& table,
                                    const Engine::ReadContext& context) {
  PetEntryLine pet;
  pet.level = table.unlockedAt;  // unless the pet's own line says otherwise
  Engine::ReadFields(&pet, Engine::ClassOf<PetEntryLine>(), line.pairs, line.children, context);
  Engine::Template<Engine::SceneObject> model;
  if (pet.hasModel)
    model = Engine::Template<Engine::SceneObject>::Load(std::string(petModelFolder).append(line.head));
  return {.name = pet.name,
          .graphicsTemplate = model,
          .rarity = pet.rarity,
          .animalType = pet.kind,
          .unlockLevel = pet.level,
          .prices = std::move(pet.prices),
          .islandId = table.island};
}

/// Checks that each pet has the same name in `file`, which designers edit, as in terms.csv.
void CheckPetNames(const PetConfiguration& pets, const Engine::BundleEntry& file,
                   const Engine::ContentCheck::Report& report) {
  for (const auto& [id, pet] : pets.Config()) {
    const std::string key(Backend::Data::PetData::PetIdNames::Name(id));
    const std::string& name = Backend::Data::PetData::PetIdExtension::ToTranslation(id);
    if (pet.name == name) continue;
    const std::string_view linesAbovePet = file.Text().substr(0, file.Text().find("\n    " + key + ' '));
    const auto lineNumber = std::ranges::count(linesAbovePet, '\n') + 2;
    report(std::string(file.source) + ':' + std::to_string(lineNumber) + ": " + key +
           (name.empty() ? " has no name: add the term PetId/" + key + " to terms.csv"
                         : " needs name=" + name + ", as in terms.csv"));
  }
}

/// Checks that each island has exactly one place for each of its pets that isn't Mythic.
void CheckPetPlaces(const PetConfiguration& pets, const Backend::AllIslandData& allIslands,
                    const Engine::BundleEntry& file, const Engine::ContentCheck::Report& report) {
  for (const auto& island : allIslands.islands) {
    const auto petsForSale = std::ranges::count_if(pets.Config(), [&](const auto& pet) {
      return pet.Value.islandId == island->Id() && pet.Value.rarity != PetConfiguration::PetRarity::Mythic;
    });
    if (petsForSale != island->TotalSpawnPoints())
      report(std::string(file.source) + ":1: island=" + std::to_string(island->Id()) + " has " +
             std::to_string(petsForSale) + " pets that are not Mythic, but " +
             std::to_string(island->TotalSpawnPoints()) +
             " places for pets (the \"pet at=\" lines in its text, counted in pets=)");
  }
}

/// Checks the names and places of all pets. Returns false if this has checked nothing: `file` isn't the table
/// of pets, or the islands that it belongs to are missing.
bool CheckPetTable(const Engine::BundleEntry& file, const Engine::ContentCheck::Report& report) {
  if (file.path != PetConfiguration::path) return false;
  const auto pets = Engine::Load<PetConfiguration>(file.path);
  const auto islands = Engine::Load<Backend::AllIslandData>("islands/All");
  if (!pets || !islands) return false;
  CheckPetNames(*pets, file, report);
  CheckPetPlaces(*pets, *islands, file, report);
  return true;
}
const Engine::ContentCheck petTableCheck(&CheckPetTable);
}  // namespace

void PetConfiguration::PetScaling::Describe(Engine::Description<PetScaling>& d) {
  d.Fields<&PetScaling::ingameScale, &PetScaling::shopScale, &PetScaling::petListScale,
           &PetScaling::islandScale>();
}

void PetConfiguration::Describe(Engine::Description<PetConfiguration>& d) {
  d.Base<Resource>()
      .Fields<&PetConfiguration::defaultPetSprite, &PetConfiguration::defaultPricesByRarity,
              &PetConfiguration::scaling>();
}

const PetConfiguration::PetConfig& PetConfiguration::GetPetConfig(PetId id) const {
  static const PetConfig empty;
  const PetConfig* found = Find(id);
  return found ? *found : empty;
}

const PetConfiguration::PetConfig* PetConfiguration::Find(PetId id) const {
  for (const auto& entry : config)
    if (entry.Key == id) return &entry.Value;
  return nullptr;
}

/// Reads the lines "table", which list the pets, with ReadTable. All other lines are fields of this class.
void PetConfiguration::ReadLine(const Engine::Tree::Line& line, const Engine::ReadContext& context) {
  Engine::Tree::Line lineWithoutTables{line.number, line.head, line.pairs, /*children=*/{}};
  for (const auto& child : line.children)
    if (child.head != "table") lineWithoutTables.children.push_back(child);
  Resource::ReadLine(lineWithoutTables, context);
  for (const auto& child : line.children)
    if (child.head == "table") ReadTable(child, context.tree);
}

/// Adds the pets of one island that are offered from the same level on.
void PetConfiguration::ReadTable(const Engine::Tree::Line& line, const Engine::Tree& tree) {
  PetTableLine table;
  // Only reads the fields in the table's own line. The lines below it are pets.
  Engine::ReadFields(&table, Engine::ClassOf<PetTableLine>(), line.pairs, /*lines=*/{}, {tree, line.number});
  for (const auto& petLine : line.children) {
    const Engine::ReadContext context{tree, petLine.number};
    const PetId id = ReadPetId(petLine.head, context);
    PetConfig pet = ReadPet(petLine, table, context);
    const auto* defaultPrice = defaultPricesByRarity.Find(pet.rarity);
    if (pet.prices.empty() && defaultPrice) pet.prices.push_back(*defaultPrice);
    config.push_back({id, std::move(pet)});
  }
}

}  // namespace QIV
