// Checks that the languages a player may choose are exactly those in the table of texts.
#include <algorithm>

#include "engine/assets/bundle_file.h"
#include "engine/scene/content_check.h"
#include "engine/text/terms.h"
#include "game/player/records/backend_settings.h"

namespace QIV::Backend {

namespace {

/// Reports languages that players can choose but that have no texts, and languages with texts that they can't
/// choose. Always returns false, so that the packer also runs its usual checks on the file.
bool CheckLanguages(const Engine::BundleEntry& file, const Engine::ContentCheck::Report& report) {
  if (file.path != "Configurations/BackendSettings") return false;
  const auto settings = Engine::Load<BackendSettings>(file.path);
  if (!settings) return false;
  const std::vector<std::string>& textLanguages = Engine::Terms::Languages();
  for (const LanguageVO& language : settings->languages)
    if (!std::ranges::count(textLanguages, language.internalName))
      report(std::string(file.source) + ":1: Localization/terms.csv has no column \"" +
             language.internalName + '"');
  for (const std::string& name : textLanguages)
    if (!std::ranges::count(settings->languages, name, &LanguageVO::internalName))
      report(std::string(file.source) + ":1: players can't choose " + name +
             ": add a line for it below languages");
  return false;
}

const Engine::ContentCheck languagesCheck(&CheckLanguages);

}  // namespace

}  // namespace QIV::Backend
