// The languages that a device prefers, and their language tags.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/behaviour.h"

/// A device's language tag, such as "zh-Hant_TW", split into its parts.
class BabelfishLanguage {
 public:
  std::string code, script, region;

  /// Returns nothing for a tag without a language.
  static std::optional<BabelfishLanguage> FromString(std::string_view tag);
  /// If the language is Chinese and `script` is empty, derives it from the region: Hant (traditional) or Hans
  /// (simplified).
  void DeduceScript();

  std::string Serialize() const;
  std::string ToString() const { return code.empty() ? "Unknown" : Serialize(); }
  std::vector<std::string> GetAllSerializations() const;
  /// Adds all tags for this language, the most exact tag first: zh-Hans_CN, zh-CHS_CN, zh-Hans, zh-CHS,
  /// zh_CN, zh.
  void AddAllSerializations(std::vector<std::string>& result) const;

 private:
  void AssignChunk(std::string_view chunk);
};

/// Lists the languages to use when the device's own are not available. Only the first instance counts.
class Babelfish : public Engine::Behaviour {
 public:
  static void Describe(Engine::Description<Babelfish>& d);

  static void AddFallbackLanguage(std::string_view tag);
  /// Returns the device's language, then the fallback languages.
  static std::vector<BabelfishLanguage> GetAllLanguages();
  static std::vector<std::string> GetAllSerializations();
  /// Returns the device's language, such as "de_DE".
  static std::string GetLanguagesSerialized();

 protected:
  void Started() override;

 private:
  std::vector<std::string> fallbackLanguages;
};
