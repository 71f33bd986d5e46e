// A world for tests: no window, no files of a player, content from the test itself. It is a
// Simulation: its clocks follow the frames, and a request is answered in the next one.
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
  /// Files by their paths in a bundle.
  explicit TestWorld(std::initializer_list<std::pair<const std::string, std::string>> content = {});
  struct Options {
    std::string home = {};  // of the profiles, for a later world to go on from; empty: a temporary one
    std::string profile = "player";
    Simulation::Options simulation = {};
  };
  explicit TestWorld(const Options& options);
  /// Ends as a program does, with pause and OnQuit, unless it was killed.
  ~TestWorld();

  /// As the system ends a process: no listener is called, and no write succeeds any more.
  void Kill() { Simulation::Kill(); }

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
