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

using Tell = Engine::ContentCheck::Tell;

constexpr std::string_view standardChallenge = "DailyChallengesUFO", standardEvent = "CollectionEventDefault";

std::string CategoryOfTheme(std::string_view path) {
  constexpr std::string_view folder = "Configurations/ThemeConfigs/", end = "ThemeConfig";
  if (!path.starts_with(folder) || !path.ends_with(end)) return {};
  if (path.find('/', folder.size()) == path.npos)
    return std::string(CollectionEventService::LOCALIZATION_PREFIX)
        .append(path.substr(folder.size(), path.size() - folder.size() - end.size()));
  const auto challenge = Engine::Load<DailyChallengesThemeConfig>(path);
  return challenge ? challenge->LocalizationPrefix() : "";
}

bool CheckTermsOfTheme(const Engine::BundleEntry& file, const Tell& tell) {
  const std::string category = CategoryOfTheme(file.path);
  if (category.empty()) return false;
  const bool isEvent = category.starts_with(CollectionEventService::LOCALIZATION_PREFIX);
  for (const std::string& name : Engine::Terms::In(isEvent ? standardEvent : standardChallenge))
    if (const std::string term = category + '/' + name; Engine::Terms::Get(term).empty())
      tell(std::string(file.source) + ":1: there is no term \"" + term + '"');
  return false;  // if this were true, the packer wouldn't check the file's fields
}

void CheckTermsOfGraphics(Engine::SceneObject& root, const Tell& tell) {
  std::vector<Metagame::ThemedGraphic*> graphics;
  root.GetAllBelow(graphics, /*inactiveToo=*/true);
  for (const auto* graphic : graphics)
    if (const std::string term = std::string(standardEvent) + '/' + graphic->Term();
        !graphic->Term().empty() && Engine::Terms::Get(term).empty())
      tell(graphic->Where() + ": there is no term \"" + term + '"');
}

const Engine::ContentCheck termsOfThemeCheck(&CheckTermsOfTheme);
const Engine::ContentCheck termsOfGraphicsCheck(&CheckTermsOfGraphics);

}  // namespace

}  // namespace QIV
