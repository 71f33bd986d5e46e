// The counters of a turn.
#pragma once
#include <cstdint>

#include "game/gameplay/contracts/bubble_type.h"

namespace QIV::Gameplay {

class ILaunchableBubble;

/// Why bubbles leave the rack. Bubbles that fall because of a Match, a Destroy or WonGame have the
/// corresponding Drop reason.
enum class ExecutedTurnAction : std::int32_t {
  None = 0,
  Match = 1,
  Destroy = 2,
  WonGame = 3,
  DropByDestruction = 4,
  DropByWinningGame = 5,
  DropByMatch = 6,
};
Engine::Enum<ExecutedTurnAction::None, ExecutedTurnAction::DropByMatch> Names(ExecutedTurnAction);

/// What has happened in this turn so far.
struct TurnVariables {
  int turn = 0;               // equal to the level's turn counter
  int matchedClusterID = -1;  // of the last match in this turn
  int bubblesInFlight = 0;    // launched, neither placed nor despawned
  int bubblesLerping = 0;     // placed, still gliding into their fields
  int bubblesResolving = 0;   // settled, still to be checked for a match
  int bubblesMatched = 0;     // including defeated bosses
  int bubblesDropped = 0;
  int bubblesDestroyed = 0;
  int numberOfBouncesByTheBubble = 0;  // of the shot that last hit the rack
  ILaunchableBubble* flying[3] = {};   // the bubbles of the current shot

  ExecutedTurnAction CurrentExecutedTurnAction() const {
    return bubblesMatched > 0     ? ExecutedTurnAction::Match
           : bubblesDestroyed > 0 ? ExecutedTurnAction::Destroy
                                  : ExecutedTurnAction::None;
  }
  bool ShotMissed() const { return bubblesMatched == 0 && bubblesDropped == 0 && bubblesDestroyed == 0; }
  ILaunchableBubble* GetFlyingBubble(int i) const { return i >= 0 && i < 3 ? flying[i] : nullptr; }
};

/// How a bubble came into its field. Known only while its neighbours are told of the arrival.
enum class SpawningState : std::int32_t {
  Placed = 0,     // a shot that settled
  Relocated = 1,  // moved from another field by a wheel
  Spawned = 2,    // created in this field, for example by a spawner
};

}  // namespace QIV::Gameplay
