// A language stands in the table of texts and among those that a player may choose. With the texts alone
// nobody could choose it, and without them the choice would do nothing.
#include <algorithm>

#include "engine/assets/bundle_file.h"
#include "engine/scene/content_check.h"
#include "engine/text/terms.h"
#include "game/player/records/backend_settings.h"

namespace QIV::Backend {

namespace {

bool CheckLanguages(const Engine::BundleEntry& file, const Engine::ContentCheck::Tell& tell) {
  if (file.path != "Configurations/BackendSettings") return false;
  const auto settings = Engine::Load<BackendSettings>(file.path);
  if (!settings) return false;
  const std::vector<std::string>& spoken = Engine::Terms::Languages();
  for (const LanguageVO& language : settings->languages)
    if (!std::ranges::count(spoken, language.internalName))
      tell(std::string(file.source) + ":1: Localization/terms.csv has no column \"" + language.internalName +
           '"');
  for (const std::string& name : spoken)
    if (!std::ranges::count(settings->languages, name, &LanguageVO::internalName))
      tell(std::string(file.source) + ":1: nobody can choose " + name +
           ", which lacks a line below languages");
  return false;  // its fields are judged as those of other settings
}

const Engine::ContentCheck languagesCheck(&CheckLanguages);

}  // namespace

}  // namespace QIV::Backend
