// Pufflewick, from the icon on.
#include "engine/app/run.h"
#include "game/metagame/level_flow/level_play.h"

int main(int count, char** words) {
  return Engine::Run({.name = "Pufflewick",
                      .firstScene = "PreBoot",
                      .options = {{"--level", "NUMBER", "starts with this level",
                                   [](auto& number) { QIV::LevelPlay::BeginWith(std::stoi(number)); }}}},
                     count, words);
}
