/*
 * Builds the names and ids of all pets once, in a table where a pet's number is also its index.
 * Name lookup is therefore direct, while the reverse lookup searches the names.
 */
#include "game/core/ids/pet_id.h"

#include <algorithm>
#include <string>

#include "game/util/enum_service.h"

namespace QIV::Backend::Data::PetData {

namespace {
struct PetIdTable {
  PetIdTable() {
    names[0] = "None";
    for (std::size_t i = 0; i < names.size(); ++i) {
      // Index 0 keeps "None"; index 12 becomes "Pet12".
      if (i > 0) names[i] = "Pet" + std::to_string(i);
      values[i] = static_cast<PetId>(i);
    }
  }
  std::array<std::string, PetIdNames::count + 1> names;
  std::array<PetId, PetIdNames::count + 1> values;
};
// Built on first use and kept until the program ends, so the views and spans handed out stay
// valid.
const PetIdTable& AllPetIds() {
  static const PetIdTable table;
  return table;
}
}  // namespace

std::string_view PetIdNames::Name(PetId id) {
  const auto number = static_cast<int>(id);
  // With count 176, both 0 and 176 are valid, while -1 and 177 give an empty view.
  return number >= 0 && number <= count ? AllPetIds().names[static_cast<std::size_t>(number)]
                                        : std::string_view();
}

std::optional<PetId> PetIdNames::Value(std::string_view name) {
  const auto& names = AllPetIds().names;
  const auto found = std::find(names.begin(), names.end(), name);
  if (found == names.end()) return {};
  return static_cast<PetId>(found - names.begin());
}

std::span<const PetId> PetIdNames::Values() { return AllPetIds().values; }

const std::string& PetIdExtension::ToTranslation(PetId id) { return Vexo::EnumService::ToTranslation(id); }
std::string PetIdExtension::ToPlayfabBundleId(PetId id) {
  return std::string(PetIdNames::Name(id)) + "Bundle";
}

}  // namespace QIV::Backend::Data::PetData
