// The game's entry point and command line.
#include "engine/app/run.h"
#include "game/app/level_trial.h"
#include "platform/addresses.h"

int main(int count, char** words) {
  QIV::LevelTrial trial;
  std::string backend;
  const auto begin = [&] {
    if (!backend.empty()) Platform::Addresses::UseServer(backend);
    trial.Begin();
  };
  return Engine::Run(
      {.name = "Pufflewick",
       .icon = "start/icon",
       .firstScene = "PreBoot",
       .options = {trial.Option(),
                   Engine::Takes("--backend", "ADDRESS", "of ./dev backend, in place of the embedded servers",
                                 backend)},
       .isTrial = [&trial] { return trial.Wanted(); },
       .beforeFirstScene = begin},
      count, words);
}
