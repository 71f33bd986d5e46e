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
                   Engine::MakeOption("--backend", "ADDRESS",
                                      "uses the backend that ./dev backend runs at this address", backend)},
       .isTrial = [&trial] { return trial.Wanted(); },
       .beforeFirstScene = begin},
      count, words);
}
