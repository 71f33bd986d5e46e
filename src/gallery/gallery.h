// Shows one page at a time. A page is a file in content/gallery/pages/. The gallery's own behaviours, which
// pages use besides the engine's, are in source files beside this one.
#pragma once
#include "engine/ui/text.h"

namespace Gallery {

/// The options from the command line.
struct Plan {
  static Plan& Current();
  std::string page, shots;
  bool all = false;
};

class Gallery : public Engine::Behaviour {
 public:
  static void Describe(Engine::Description<Gallery>& d);

  /// The names of the pages, sorted.
  static std::vector<std::string> Pages();
  /// Ignores case. Returns false when there is no such page.
  bool Open(std::string_view name);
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
  Engine::Ref<Engine::SceneObject> shown;
};

}  // namespace Gallery
