// Screens look up terms in their theme's category, and would show an empty label for a missing one. So ./dev
// pack checks that each theme has all the terms of the standard theme of its kind.
#include "engine/assets/bundle_file.h"
#include "engine/scene/content_check.h"
#include "engine/scene/scene_object.h"
#include "engine/text/terms.h"
#include "game/events/challenge/daily_challenges_theme_config.h"
#include "game/events/collection/collection_event_service.h"
#include "game/events/collection/themed_graphic.h"

namespace QIV {

namespace {

using Report = Engine::ContentCheck::Report;

constexpr std::string_view standardChallengeCategory = "DailyChallengesUFO";
constexpr std::string_view standardEventCategory = "CollectionEventDefault";

/// A theme has its own texts, which are terms in a category such as "CollectionEventDonut". Returns this
/// category; empty if `path` isn't a theme.
std::string TermCategoryOfTheme(std::string_view path) {
  constexpr std::string_view folder = "Configurations/ThemeConfigs/", suffix = "ThemeConfig";
  if (!path.starts_with(folder) || !path.ends_with(suffix)) return {};
  const std::string_view name = path.substr(folder.size(), path.size() - folder.size() - suffix.size());
  const bool isChallenge = name.find('/') != name.npos;  // their themes are in a folder of their own
  if (!isChallenge) return std::string(CollectionEventService::LOCALIZATION_PREFIX).append(name);
  const auto theme = Engine::Load<DailyChallengesThemeConfig>(path);
  return theme ? theme->LocalizationPrefix() : "";
}

void CheckTerm(const std::string& term, const std::string& where, const Report& report) {
  if (Engine::Terms::Get(term).empty()) report(where + ": there is no term \"" + term + '"');
}

/// Reports each term that the standard theme has, but this theme lacks. A term is a text that the game looks
/// up by its name, such as "DailyChallengesUFO/welcome_header".
bool CheckTermsOfTheme(const Engine::BundleEntry& file, const Report& report) {
  const std::string category = TermCategoryOfTheme(file.path);
  if (category.empty()) return false;
  const bool isCollectionEvent = category.starts_with(CollectionEventService::LOCALIZATION_PREFIX);
  const std::string_view standardCategory =
      isCollectionEvent ? standardEventCategory : standardChallengeCategory;
  for (const std::string& name : Engine::Terms::In(standardCategory))
    CheckTerm(category + '/' + name, std::string(file.source) + ":1", report);
  return false;  // if this were true, the packer wouldn't check the file's fields
}

void CheckTermsOfGraphics(Engine::SceneObject& root, const Report& report) {
  std::vector<Metagame::ThemedGraphic*> graphics;
  root.FindAllInSubtree(graphics, /*inactiveToo=*/true);
  for (const auto* graphic : graphics)
    if (!graphic->Term().empty())
      CheckTerm(std::string(standardEventCategory) + '/' + graphic->Term(), graphic->LogName(), report);
}

const Engine::ContentCheck termsOfThemeCheck(&CheckTermsOfTheme);
const Engine::ContentCheck termsOfGraphicsCheck(&CheckTermsOfGraphics);

}  // namespace

}  // namespace QIV
