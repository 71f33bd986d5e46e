// The gallery shows one page at a time. Each page is a file in content/gallery/pages/. Behaviours that only
// these pages use are in the other source files of this folder.
#pragma once
#include "engine/ui/text.h"

namespace Gallery {

/// The options from the command line.
struct Options {
  static Options& Current();
  std::string page;         // starts with this page
  std::string shotsFolder;  // the folder for pictures of the pages
  bool showsAll = false;    // shows every page for a moment, then ends
};

class Gallery : public Engine::Behaviour {
 public:
  static void Describe(Engine::Description<Gallery>& d);

  /// The names of the pages, sorted.
  static std::vector<std::string> PageNames();
  /// Ignores case. Returns false when there is no such page.
  bool Open(std::string_view name);
  /// Shows the next page or, with -1, the previous one.
  void Turn(int by);

  void Started() override;
  void Update() override;

 private:
  void Show(std::size_t page);
  Engine::Routine ShowAll();

  Engine::Ref<Engine::SceneObject> frame;
  Engine::Ref<Engine::Text> title;
  std::vector<std::string> pages;
  std::size_t current = 0;
  Engine::Ref<Engine::SceneObject> pageObject;
};

}  // namespace Gallery
