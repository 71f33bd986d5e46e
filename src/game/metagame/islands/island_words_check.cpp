// Checks that there is a tutorial step for each text that somebody says on an island. Without a step, the
// text would never be shown.
#include "engine/assets/bundle_file.h"
#include "engine/scene/content_check.h"
#include "game/core/ids/ftue_step.h"

namespace QIV::Metagame {

namespace {

/// Reports each term "FTUEStep/<step>" in an island's texts for which the code has no such tutorial step.
/// FTUE, the first-time user experience, is the code's name for all tutorials.
/// A check returns true if it knows the file's whole format. This one looks only for these terms, so it
/// always returns false.
bool CheckTutorialStepTerms(const Engine::BundleEntry& file, const Engine::ContentCheck::Report& report) {
  constexpr std::string_view category = "\nFTUEStep/";
  if (!file.path.starts_with("Localization/islands/")) return false;
  const std::string_view terms = file.Text();
  for (std::size_t at = terms.find(category); at != terms.npos; at = terms.find(category, at + 1)) {
    const std::string_view key = terms.substr(at + category.size());
    const std::string_view step = key.substr(0, key.find(','));
    if (!Engine::NamesOf<FTUE::FTUEStep>::Value(step))
      // Names the island's file. The packer has made `file` from it, with the source
      // "<island's file> (terms).csv".
      report(std::string(file.source.substr(0, file.source.find(" ("))) + ":1: the term FTUEStep/" +
             std::string(step) + " has no step of that name in src/game/core/ids/ftue_step.h");
  }
  return false;
}

const Engine::ContentCheck tutorialStepTermsCheck(&CheckTutorialStepTerms);

}  // namespace

}  // namespace QIV::Metagame
