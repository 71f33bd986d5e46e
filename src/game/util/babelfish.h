// The languages that a device asks for, and all the names under which a text in them may be filed.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/behaviour.h"

/// One tag of a device, such as "zh-Hant_TW", in its parts.
class BabelfishLanguage {
 public:
  std::string code, script, region;

  /// Nothing for a tag without a language.
  static std::optional<BabelfishLanguage> FromString(std::string_view tag);
  /// Chinese alone is written in two scripts; the region tells which.
  void DeduceScript();

  std::string Serialize() const;
  std::string ToString() const { return code.empty() ? "Unknown" : Serialize(); }
  /// The most exact one first: zh-Hans_CN, zh-CHS_CN, zh-Hans, zh-CHS, zh_CN, zh.
  std::vector<std::string> GetAllSerializations() const;
  void AddAllSerializations(std::vector<std::string>& result) const;

 private:
  void AssignChunk(std::string_view chunk);
};

/// Names the languages to fall back on when the device's own are not there. The first one of a scene counts.
class Babelfish : public Engine::Behaviour {
 public:
  static void Describe(Engine::Description<Babelfish>& d);

  static void AddFallbackLanguage(std::string_view tag);
  /// The device's first, then those to fall back on.
  static std::vector<BabelfishLanguage> GetAllLanguages();
  static std::vector<std::string> GetAllSerializations();
  /// As the device writes them, with commas between.
  static std::string GetLanguagesSerialized();

 protected:
  void Started() override;

 private:
  std::vector<std::string> fallbackLanguages;
};
