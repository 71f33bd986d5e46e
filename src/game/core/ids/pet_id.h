// The ids and names of the pets.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace QIV::Backend::Data::PetData {

/// None is 0, the others are called Pet1 to Pet176 and have these numbers.
enum class PetId : std::int32_t { None };

/// Replaces Engine::Enum, which would need 176 enumerators.
class PetIdNames {
 public:
  static constexpr int count = 176;
  /// Empty for a number that no pet has.
  static std::string_view Name(PetId id);
  static std::optional<PetId> Value(std::string_view name);
  /// All ids, starting with None.
  static std::span<const PetId> Values();
};
PetIdNames Names(PetId);

/// The item class of pets in the catalog. A pet's item id is its name, such as "Pet12".
inline constexpr std::string_view petItemClass = "PurchasablePet";

namespace PetIdExtension {
/// The pet's name in the player's language; empty for a number that no pet has.
const std::string& ToTranslation(PetId id);
/// For example "Pet12Bundle".
std::string ToPlayfabBundleId(PetId id);
}  // namespace PetIdExtension

}  // namespace QIV::Backend::Data::PetData
