// The interfaces of the launcher and the hopper.
#pragma once
#include "game/core/i_gameplay_component.h"
#include "game/core/listeners/event_list.h"
#include "game/core/scene_behaviour.h"
#include "game/gameplay/contracts/bubble_information.h"
#include "game/util/math_extensions.h"

namespace QIV::Gameplay {

class BubbleData;
class ILaunchableBubble;

class ILauncher : public IGameplayComponent {
 public:
  virtual bool IsEmpty() const = 0;     // neither hopper nor slots hold a bubble
  virtual int FilledSlots() const = 0;  // power-ups don't count
  /// The player can only get more bubbles if the hopper is empty and no slot holds a coloured bubble.
  virtual bool CanGetMoreBubbles() const = 0;
  virtual EventList<>& OnLaunched() = 0;
  virtual bool ContainsSpecialBubble() const = 0;
  virtual EventList<>& OnLaunchedThreeBubbles() = 0;
  virtual EventList<BubbleInformation>& OnLaunchedWithInfo() = 0;
  virtual EventList<>& OnSacrifice() = 0;
  virtual bool ReadyForUsage() const = 0;
  /// Returns None if neither of the first two bubbles has a colour.
  virtual BubbleColor ColorOfNextShot() const = 0;
  virtual EventList<Engine::Vec2>& OnAimStarted() = 0;
  virtual EventList<Engine::Vec2>& OnAim() = 0;
  virtual EventList<Engine::Vec2>& OnAimCancelled() = 0;
  virtual EventList<Engine::Colour>& OnLineColorUpdated() = 0;
  virtual void EnableLauncher(bool enabled) = 0;
  /// Cancels the current aim: lifting the finger shoots nothing.
  virtual void UserInputCancel() = 0;
  /// What a shot with a linear impact destroys: the fields that its aim has highlighted, as (column, row).
  virtual const std::vector<IntVector2>& HexfieldsForLinearImpactWhichCouldBeHighlighted() const = 0;
};

class ILauncherForCharger {
 public:
  virtual ~ILauncherForCharger() = default;
  virtual bool AllowInput() const = 0;
  /// Gives the first bubble to the charge bar. Returns false if that isn't possible now.
  virtual bool AskForSacrifice() = 0;
  virtual Engine::SceneObject* FirstBubblePosition() const = 0;
};

/// Options for a special bubble that is loaded into the launcher's first slot.
struct SpecialBubbleOptions {
  bool shootThree = false;
  bool allowSwapping = false;
  bool showOnlyFirstSlot = false;
  bool addSlot = false;          // if false, the bubble in the last slot goes back to the hopper
  bool buttonWasTapped = false;  // the player has just tapped the power-up's button
};

class ILauncherForSpecialBubble {
 public:
  virtual ~ILauncherForSpecialBubble() = default;
  virtual EventList<>& OnLaunched() = 0;
  virtual EventList<>& OnBubbleExchanged() = 0;
  virtual void SpecialBubbleAbort() = 0;
  virtual void SpecialBubbleOverride(ILaunchableBubble* bubbleToBeShot, SpecialBubbleOptions options) = 0;
  virtual void ResumeNormalBehaviourAfterSpecialOverride() = 0;
  virtual void Refresh() = 0;  // refills empty slots
  virtual void RemoveLauncherSlotAfterSpecialBubbleLeftLauncher(ILaunchableBubble* bubble) = 0;
};

class ILauncherForUI {
 public:
  virtual ~ILauncherForUI() = default;
  virtual void ToggleLauncher() = 0;
  virtual void Refresh() = 0;
};

class IHopperForLauncher {
 public:
  virtual ~IHopperForLauncher() = default;
  virtual bool IsEmpty() const = 0;
  virtual BubbleData* GetNextBubbleData() = 0;  // null when the hopper is empty
  virtual void ReaddBubbleData(BubbleData* data) = 0;
  virtual BubbleData& MakeBubbleData(BubbleType type) = 0;  // valid until the level is over
  virtual void UpdateHopperCount() = 0;
  virtual BubbleType AssignRandomBubbleColorToBubbleType(BubbleType type) = 0;
  virtual void ReduceBubbleColorProbabilityToNothingDueToSacrifice(BubbleType type) = 0;
  virtual void CountDownHopperCountForLevelEnd() = 0;
};

/// Lets the rack change the colours of the first shots in a level, so that they can match something.
class IHopperInfoForRack : public IGameplayComponent {
 public:
  virtual int RemainingBubbles() const = 0;
  virtual int AmountOfInitialChangableBubbles() const = 0;
  virtual BubbleType GetInitalBubbleType(int index) const = 0;
  virtual void SetInitalBubbleType(int index, BubbleType type) = 0;
  virtual bool WasInitalBubbleRandom(int index) const = 0;
};

}  // namespace QIV::Gameplay
