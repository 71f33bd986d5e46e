// The game's entry point and command line.
#include "engine/app/run.h"
#include "game/app/level_trial.h"
#include "platform/addresses.h"

// Binds the command-line options to two local variables and gives the engine a callback that
// applies them before the first scene.
int main(int count, char** arguments) {
  QIV::LevelTrial levelTrial;  // the option --level, which plays a single level
  std::string backendAddress;
  // Captures by reference, so it reads backendAddress when it is called; at this line the string
  // is still empty.
  const auto applyOptions = [&] {
    if (!backendAddress.empty()) Platform::Addresses::UseServer(backendAddress);
    levelTrial.Begin();
  };
  return Engine::Run(
      {.name = "Pufflewick",
       .icon = "start/icon",
       .firstScene = "PreBoot",
       .options = {levelTrial.Option(),
                   Engine::MakeOption("--backend", "ADDRESS",
                                      "uses the backend that ./dev backend runs at this address",
                                      backendAddress)},
       .isTrial = [&levelTrial] { return levelTrial.IsRequested(); },
       .beforeFirstScene = applyOptions},
      count, arguments);
}
