// Pufflewick, from the icon on.
#include "engine/app/run.h"
#include "game/app/level_trial.h"

int main(int count, char** words) {
  QIV::LevelTrial trial;
  return Engine::Run({.name = "Pufflewick",
                      .firstScene = "PreBoot",
                      .options = {trial.Option()},
                      .isTrial = [&trial] { return trial.Wanted(); },
                      .beforeFirstScene = [&trial] { trial.Begin(); }},
                     count, words);
}
