// The JSON of a request, which can't be trusted.
#pragma once
#include <cstddef>
#include <nlohmann/json.hpp>
#include <string>
#include <string_view>
#include <vector>

#include "engine/describe/value_type.h"

namespace Platform::Backend {

using Engine::Json;

/// Parses the body of a request. Throws Refusal unless it is a JSON object of limited size and depth.
Json ParseRequest(std::string_view body);

/// Reads the members of a JSON object, where null counts as absent. Throws Refusal for a member that is out
/// of range, of the wrong type, or absent but required.
class Arguments {
 public:
  static constexpr std::size_t maxIdLength = 128;
  struct Range {
    int min, max;
  };

  /// Keeps a reference to the object.
  explicit Arguments(const Json& object) : object(object) {}

  bool Has(const char* key) const { return Find(key) != nullptr; }
  /// Throws Refusal if the text is missing, empty or too long.
  const std::string& Text(const char* key, std::size_t maxLength = maxIdLength) const;
  /// Returns an empty text if the key is absent.
  std::string OptionalText(const char* key) const;
  int Int(const char* key, Range range) const;
  /// Returns false if the key is absent.
  bool Flag(const char* key) const;
  /// Texts and Object return an empty result if the key is absent.
  std::vector<std::string> Texts(const char* key, std::size_t maxCount) const;
  Arguments Object(const char* key) const;

  const Json& Members() const { return object; }

 private:
  const Json* Find(const char* key) const;
  const Json& object;
};

}  // namespace Platform::Backend
