// Where every program on this engine begins:
//   int main(int count, char** words) {
//     return Engine::Run({.name = "Pufflewick", .firstScene = "PreBoot"}, count, words);
//   }
#pragma once
#include "engine/app/command_line.h"

namespace Engine {

struct Program {
  std::string name;       // also names the players' data folder
  std::string icon = {};  // of the window: the path of a sprite that has a texture of its own
  std::string firstScene;
  std::string bundle = {};           // another bundle to open, besides "game"
  bool isDeveloperTool = false;      // --debug is always on, and F5 only reloads `firstScene`
  std::vector<Option> options = {};  // besides those that all programs have
  /// Returns whether this run is a trial, which turns on --debug and saves nothing. Called after reading the
  /// options.
  std::function<bool()> isTrial = {};
  /// Called when the content is open. An exception ends the program and prints its text.
  std::function<void()> beforeFirstScene = {};
  /// Called before each frame. For example, this lets a robot play the game. If set, the program runs as a
  /// Simulation.
  std::function<void()> beforeFrame = {};
};

/// Runs the program to its end and returns the exit code.
int Run(const Program& program, int argumentCount, const char* const* arguments);

}  // namespace Engine
