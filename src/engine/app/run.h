// Where every program on this engine begins:
//   int main(int count, char** words) {
//     return Engine::Run({.name = "Pufflewick", .firstScene = "PreBoot"}, count, words);
//   }
#pragma once
#include "engine/app/command_line.h"

namespace Engine {

struct Program {
  std::string name;  // also that of the players' data folders
  std::string firstScene;
  std::string bundle = {};           // its own, besides "game"
  bool debug = false;                // a debug build even without --debug
  std::vector<Option> options = {};  // besides those that all programs have
  /// Asked when the options are read. A trial has the tools for developers, and opens no profile.
  std::function<bool()> isTrial = {};
  /// When the content is open. What it throws ends the program, with its text.
  std::function<void()> beforeFirstScene = {};
  /// For a robot that is watched. With one, the program is a Simulation in a window too.
  std::function<void()> beforeFrame = {};
};

/// Ends with the program; returns its exit code.
int Run(const Program& program, int count, const char* const* words);

}  // namespace Engine
