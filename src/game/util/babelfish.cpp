/*
 * Turns the device's locale and a list of fallback tags into language tags in order of preference.
 * GetAllLanguages() splits the locale at commas and parses each piece with FromString();
 * GetAllSerializations() then deduces missing Chinese scripts and lists the tags of each language.
 * The fallback tags are engine state shared by all instances: Started() puts the first instance's
 * tags in front, and AddFallbackLanguage() appends.
 */
#include "game/util/babelfish.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/base/state.h"
#include "engine/system/device.h"

ENGINE_REGISTER(Babelfish);

namespace {

struct Fallbacks {
  std::vector<std::string> tags;
  bool hasContentTags = false;  // whether an instance of Babelfish has added its own
};

bool IsUpper(char c) { return c >= 'A' && c <= 'Z'; }
bool IsLower(char c) { return c >= 'a' && c <= 'z'; }
bool AllAre(std::string_view text, bool (*kind)(char)) { return std::all_of(text.begin(), text.end(), kind); }

/// Calls `each` with what stands between the separators.
template <class F>
void Split(std::string_view text, std::string_view separators, F&& each) {
  // Two separators in a row, or one at either end, give an empty piece. The piece after the last
  // separator is passed on below.
  for (std::size_t end; (end = text.find_first_of(separators)) != text.npos; text.remove_prefix(end + 1))
    each(text.substr(0, end));
  each(text);
}

std::string_view Trimmed(std::string_view text) {
  // If there are only spaces, min() turns npos into the full size and everything is removed. In
  // the next line npos + 1 then wraps to 0, which gives an empty result.
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  return text.substr(0, text.find_last_not_of(' ') + 1);
}

}  // namespace

std::optional<BabelfishLanguage> BabelfishLanguage::FromString(std::string_view tag) {
  BabelfishLanguage language;
  Split(tag, "_-", [&](std::string_view chunk) { language.AssignChunk(chunk); });
  if (language.code.empty()) return {};
  return language;
}

/// Recognises from its letters whether a part of a tag is the language ("zh"), the script ("Hant", or its
/// older name "CHT") or the region ("TW"). A region may be a number, as in "es-419", the Spanish of Latin
/// America.
void BabelfishLanguage::AssignChunk(std::string_view chunk) {
  // The order of the cases matters: CHT and CHS are three capitals and would pass as regions if
  // that case came first. "419" counts as a region because it has no small letters. A piece that
  // fits no case is ignored.
  const bool isShort = chunk.size() == 2 || chunk.size() == 3;
  if (isShort && AllAre(chunk, IsLower))
    code = chunk;
  else if (chunk == "CHT")
    script = "Hant";
  else if (chunk == "CHS")
    script = "Hans";
  else if (isShort && AllAre(chunk, [](char c) { return !IsLower(c); }))
    region = chunk;
  else if (chunk.size() == 4 && IsUpper(chunk[0]) && AllAre(chunk.substr(1), IsLower))
    script = chunk;
}

void BabelfishLanguage::DeduceScript() {
  // A script given in the tag wins over the region.
  if (code != "zh" || !script.empty()) return;
  // "zh" without a region becomes Hans, too.
  script = region == "TW" || region == "HK" || region == "MO" ? "Hant" : "Hans";
}

std::string BabelfishLanguage::Serialize() const {
  if (code.empty()) return {};
  return code + (script.empty() ? "" : '-' + script) + (region.empty() ? "" : '_' + region);
}

std::vector<std::string> BabelfishLanguage::GetAllSerializations() const {
  std::vector<std::string> result;
  AddAllSerializations(result);
  return result;
}

void BabelfishLanguage::AddAllSerializations(std::vector<std::string>& result) const {
  if (code.empty()) return;
  // Other scripts have no older name, so "sr-Latn_RS" gives four tags: sr-Latn_RS, sr-Latn, sr_RS,
  // sr.
  const char* oldScriptName = script == "Hans" ? "-CHS" : script == "Hant" ? "-CHT" : nullptr;
  // `regionSuffix` brings its own underscore, or is empty for the tags without a region.
  const auto addTagsWithScript = [&](const std::string& regionSuffix) {
    result.push_back(code + '-' + script + regionSuffix);
    if (oldScriptName) result.push_back(code + oldScriptName + regionSuffix);
  };
  if (!script.empty()) {
    if (!region.empty()) addTagsWithScript('_' + region);
    addTagsWithScript("");
  }
  if (!region.empty()) result.push_back(code + '_' + region);
  result.push_back(code);
}

void Babelfish::Describe(Engine::Description<Babelfish>& d) {
  d.Base<Engine::Behaviour>().Fields<&Babelfish::fallbackLanguages>();
}

void Babelfish::Started() {
  Fallbacks& fallbacks = Engine::State::Get<Fallbacks>();
  // Without this flag, each further instance would insert its tags again.
  if (fallbacks.hasContentTags) return;
  fallbacks.hasContentTags = true;
  // Inserted at the front, so these tags come before those from AddFallbackLanguage(), even if
  // that was called earlier.
  fallbacks.tags.insert(fallbacks.tags.begin(), fallbackLanguages.begin(), fallbackLanguages.end());
}

void Babelfish::AddFallbackLanguage(std::string_view tag) {
  Engine::State::Get<Fallbacks>().tags.emplace_back(tag);
}

std::string Babelfish::GetLanguagesSerialized() { return Engine::Device::Locale(); }

std::vector<BabelfishLanguage> Babelfish::GetAllLanguages() {
  std::vector<BabelfishLanguage> languages;
  const auto add = [&](std::string_view tag) {
    // Tags without a language are skipped. Duplicates stay, so a fallback that equals the device's
    // language appears twice.
    if (auto language = BabelfishLanguage::FromString(Trimmed(tag))) languages.push_back(*language);
  };
  if (const std::string device = GetLanguagesSerialized(); !device.empty()) {
    Engine::Log::Info("Detected device language(s): " + device);
    Split(device, ",", add);
  }
  for (const std::string& tag : Engine::State::Get<Fallbacks>().tags) add(tag);
  return languages;
}

// Returns all tags of the device's language, then those of the fallback languages.
std::vector<std::string> Babelfish::GetAllSerializations() {
  std::vector<std::string> all;
  for (BabelfishLanguage& language : GetAllLanguages()) {
    // Must come before the tags are listed: "zh_TW" then also yields zh-Hant_TW, zh-CHT_TW,
    // zh-Hant and zh-CHT, not just zh_TW and zh.
    language.DeduceScript();
    language.AddAllSerializations(all);
  }
  return all;
}
