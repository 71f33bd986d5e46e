// The pets, by number.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

namespace QIV::Backend::Data::PetData {

/// None is 0, the others are called Pet1 to Pet176 and have these numbers.
enum class PetId : std::int32_t { None };

/// What Engine::Enum is for others, without 176 lines.
class PetIdNames {
 public:
  static constexpr int count = 176;
  /// Empty for a number that no pet has.
  static std::string_view Name(PetId id);
  static std::optional<PetId> Value(std::string_view name);
  /// None is the first.
  static std::span<const PetId> Values();
};
PetIdNames Names(PetId);

}  // namespace QIV::Backend::Data::PetData
