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
  bool debug = false;                // has the tools for developers without being asked
  std::vector<Option> options = {};  // besides those that all programs have
};

/// Ends with the program; returns its exit code.
int Run(const Program& program, int count, const char* const* words);

}  // namespace Engine
