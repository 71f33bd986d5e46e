// The gallery: shows what the engine can do, page by page. The left and right arrow keys turn the pages.
#include "engine/app/run.h"
#include "gallery/gallery.h"

int main(int count, char** words) {
  using Gallery::Plan;
  std::vector<const char*> all(words, words + count);
  const auto given = [&](std::string_view option) {
    return std::find(all.begin(), all.end(), option) != all.end();
  };
  if (given("--shots") && !given("--offscreen")) all.push_back("--offscreen");
  return Engine::Run(
      {.name = "Gallery",
       .icon = "start/icon",
       .firstScene = "Gallery",
       .bundle = "gallery",
       .debug = true,
       .options = {{"--page", "NAME", "starts with this page",
                    [](auto& name) { Plan::Current().page = name; }},
                   {"--all", "", "shows every page for a moment, then ends",
                    [](auto&) { Plan::Current().all = true; }},
                   {"--shots", "FOLDER", "saves a picture of each page that it shows. Opens no window",
                    [](auto& folder) { Plan::Current().shots = folder; }}}},
      static_cast<int>(all.size()), all.data());
}
