// The events of a level that tutorials react to.
#pragma once
#include <cstdint>

#include "engine/describe/names.h"

namespace Vexo::FTUE {

/// A level that is won sends the first six, in this order.
enum class LevelEvent : std::int32_t {
  PreGameScreenOpened = 0,
  LevelStarted = 1,
  LevelWinAboutToBeSaved = 2,
  LevelWonPostGameScreen = 3,
  LevelWonPostGameBanner = 4,
  LevelWonBackInMetagame = 5,
  LevelLostPostGameScreen = 6,
  LevelRestartedToPreGameScreen = 7,
  LevelQuit = 8,
  PreGameScreenClosedWithoutStartingLevel = 9,
};
Engine::Enum<LevelEvent::PreGameScreenOpened, LevelEvent::PreGameScreenClosedWithoutStartingLevel> Names(
    LevelEvent);

}  // namespace Vexo::FTUE
