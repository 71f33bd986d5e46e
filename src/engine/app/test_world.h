// A world for tests: no window, no files of a player, content from the test itself.
//
//   TestWorld world({{"ui/Popup.tree", "+Machine …"}});
//   auto& dialog = *world.Place("Dialog +Canvas +ConfirmUI …").Get<ConfirmUI>();
//   world.Play(0.3);
#pragma once
#include <initializer_list>
#include <string>

#include "engine/base/state.h"
#include "engine/scene/world.h"

namespace Engine {

class TestWorld {
 public:
  /// Files by their paths in a bundle.
  explicit TestWorld(std::initializer_list<std::pair<const std::string, std::string>> content = {});
  /// Ends as a program does, with OnQuit.
  ~TestWorld();

  /// One object with all below it, live.
  SceneObject& Place(const std::string& tree);
  /// One whole frame.
  void Step(double seconds = 1 / 60.);
  /// As many as the time takes.
  void Play(double seconds, double frame = 1 / 60.);

 private:
  State state;
};

}  // namespace Engine
