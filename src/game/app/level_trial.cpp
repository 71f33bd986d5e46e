#include "game/app/level_trial.h"

#include <limits>

#include "engine/system/settings.h"
#include "game/app/pre_bootstrap.h"
#include "game/events/live_events.h"
#include "game/gameplay/level/level_data.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/tutorial/game_ftue_service.h"

namespace QIV {

Engine::Option LevelTrial::Option() {
  return {"--level", "NUMBER", "starts this level with the developers' tools, and saves nothing",
          [this](const std::string& number) {
            // MakeOption() makes an option of its own. Only its `apply` is used here: it parses the number.
            Engine::MakeOption("", "", "", level.emplace()).apply(number);
          }};
}

void LevelTrial::Begin() const {
  if (!level) return;
  if (!Engine::Load<Gameplay::LevelData>("Levels/" + std::to_string(*level)))
    throw std::runtime_error("There is no level " + std::to_string(*level) +
                             " in content/commons_leveldata/Levels.");
  Engine::Settings::SetInt(PreBootstrap::PLAYER_PREFS_KEY_ACCEPTED_TERMS_OF_SERVICE_VERSION,
                           std::numeric_limits<std::int32_t>::max());  // skips the terms of service
  FTUE::FTUEService::SwitchOff();
  LiveEvents::Instance().SwitchChallengesOff();
  LevelPlay::BeginWith(*level);
}

}  // namespace QIV
