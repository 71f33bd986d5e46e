// What the rack remembers of the running turn.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "game/collections/fast_list_of_uniques.h"
#include "game/gameplay/contracts/bubble_information.h"
#include "game/gameplay/contracts/score_information.h"
#include "game/gameplay/contracts/turn.h"

namespace QIV::Gameplay {

class IBubble;
class RackHexField;

enum class RackState {
  Initializing,
  Idle,
  WaitingForBubblesToHitTheRack,
  WaitingForNewBubbleToLerpIntoPosition,
  EffectsPending,
  ResolvingTurn,
  ResolvingBubbleComponents,
  RemainingBubblesAreDropping
};
Engine::Enum<RackState::Initializing, RackState::RemainingBubblesAreDropping> Names(RackState);

/// Rack::Clear resets all members. Members that must be reset at each turn belong in `variables`.
struct RunningTurn {
  RunningTurn();  // reserves memory for a large match

  /// Called when a bubble hits the rack, because its match has a sound of its own.
  void ForgetLastMatchSound() { matchHasBegun = postponeSound = false; }
  /// What the turn waits for, in words.
  std::string DescribeWaits() const;

  RackState state = RackState::Idle;
  TurnVariables variables;
  int resolutionStepNumber = 0;  // counts up through the whole level

  // ---- the shot
  struct LerpingBubble {
    IBubble* bubble;
    RackHexField* field;
  };
  std::vector<LerpingBubble> placedBubbles;  // until they are checked for a match
  Engine::Vec3 positionOfLastHit{0};
  BubbleType typeOfLastHit = BubbleType::None;  // of the bubble that the last shot hit
  bool matchHasBegun = false;                   // set by the first matched bubble that waits to pop
  bool postponeSound = false;  // if true, the sound of the match plays at the end of the turn

  // ---- waits
  std::vector<std::function<bool()>> pendingEffectsFinishedChecks;
  int matchedBubblesToPop = 0;      // that are still on the screen
  int resolveComponentsIndex = -1;  // index of the field whose components act
  int fallingBubbles = 0;           // can be more than 0 after the end of the turn, until the rack scrolls
  int bubblesStillDropping = 0;     // after a won level
  bool isPausingInput = false, scrollIsDue = false;

  // ---- the next drop pass; fields by their index
  bool bubblesAboutToDropNeedARecheckFirst = false;
  Vexo::GCFree::FastListOfUniques<int> fieldsToCheckBeforeDropping, ghostingFieldsToCheck,
      fieldsToCheckAfterDropping;

  // ---- for listeners
  std::vector<BubbleInformation> matchedBubblesInformation;
  std::vector<UIScoreInformation> currentScoreInformation;
};

}  // namespace QIV::Gameplay
