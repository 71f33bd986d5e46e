// A world for tests: no window, no files of a player, content from the test itself. It is a
// Simulation: its clocks follow the frames, and an HTTP request is answered in the next frame.
//
//   TestWorld world({{"ui/Popup.tree", "+Machine …"}});
//   auto& dialog = *world.Place("Dialog +Canvas +ConfirmUI …").Get<ConfirmUI>();
//   world.Play(0.3);
#pragma once
#include <initializer_list>
#include <string>

#include "engine/base/state.h"
#include "engine/scene/world.h"
#include "engine/system/simulation.h"

namespace Engine {

class TestWorld {
 public:
  /// `content` maps files' paths in a bundle to their texts.
  explicit TestWorld(std::initializer_list<std::pair<const std::string, std::string>> content = {});
  struct Options {
    std::string home = {};  // the profiles' folder, which a later world can reopen; "": a temporary folder
    std::string profile = "player";
    Simulation::Options simulation = {};
  };
  explicit TestWorld(const Options& options);
  /// Ends as a program does, with pause and OnQuit, unless it was killed.
  ~TestWorld();

  /// Simulates that the system kills the process: no listener is called, and all further writes fail.
  void Kill() { Simulation::Kill(); }

  /// Adds an object tree to the world. `tree` has the format of content files.
  SceneObject& Place(const std::string& tree);
  /// One whole frame.
  void Step(double seconds = 1 / 60.);
  /// Runs frames until `seconds` have passed.
  void Play(double seconds, double frameLength = 1 / 60.);

 private:
  State state;
};

}  // namespace Engine
