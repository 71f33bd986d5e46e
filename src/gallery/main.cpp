// The gallery: shows what the engine can do, page by page. The left and right arrow keys turn the pages.
#include "engine/app/run.h"
#include "gallery/gallery.h"

int main(int count, char** givenArguments) {
  using Gallery::Options;
  std::vector<const char*> arguments(givenArguments, givenArguments + count);
  const auto isGiven = [&](std::string_view option) {
    return std::find(arguments.begin(), arguments.end(), option) != arguments.end();
  };
  // Saving pictures needs no window.
  if (isGiven("--shots") && !isGiven("--offscreen")) arguments.push_back("--offscreen");
  return Engine::Run(
      {.name = "Gallery",
       .icon = "start/icon",
       .firstScene = "Gallery",
       .bundle = "gallery",
       .isDeveloperTool = true,
       .options = {{"--page", "NAME", "starts with this page",
                    [](auto& name) { Options::Current().page = name; }},
                   {"--all", "", "shows every page for a moment, then ends",
                    [](auto&) { Options::Current().showsAll = true; }},
                   {"--shots", "FOLDER", "saves a picture of each page that it shows. Opens no window",
                    [](auto& folder) { Options::Current().shotsFolder = folder; }}}},
      static_cast<int>(arguments.size()), arguments.data());
}
