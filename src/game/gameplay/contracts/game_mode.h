// GameMode is a level's objective. GameplayMode is the kind of level: standard, daily challenge or collection
// event.
#pragma once
#include <cstdint>

#include "engine/describe/names.h"

namespace QIV::Gameplay {

enum class GameMode : std::int32_t { ClearTopRow = 0, RescueAnimals = 1, BeatTheBoss = 2 };
Engine::Enum<GameMode::ClearTopRow, GameMode::BeatTheBoss> Names(GameMode);

enum class GameplayMode : std::int32_t { Standard = 0, DailyChallenge = 1, CollectionEvent = 2 };
Engine::Enum<GameplayMode::Standard, GameplayMode::CollectionEvent> Names(GameplayMode);

}  // namespace QIV::Gameplay
