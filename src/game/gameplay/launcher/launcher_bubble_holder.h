// The bubbles that wait on the launcher; the first is shot next.
#pragma once
#include <span>

#include "game/core/i_gameplay_component.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/gameplay/contracts/i_launcher.h"
#include "game/gameplay/contracts/i_rack.h"
#include "game/gameplay/launcher/launcher_bubble_slot.h"

namespace QIV::Gameplay::LauncherComponents {

/// Has two slots, and up to three more from boosts and special bubbles. After a shot, the remaining bubbles
/// move forward, and a new one comes from the hopper.
class LauncherBubbleHolder : public Vexo::SceneBehaviour, public IGameplayComponent {
 public:
  enum class States {
    Uninitialized,
    Idle,
    AfterDequeueDelay,  // waits for the turn to end
    Reloading,
    ChangingPositions,
    DequeuingAllForLevelEnd
  };
  static constexpr int basicBubbleSlotAmount = 2;
  static void Describe(Engine::Description<LauncherBubbleHolder>& d);

  EventList<> OnBubbleExchanged{2};  // by the player
  EventList<> OnBubblePlaced{2};     // also called if the hopper had no bubble for an empty slot

  void Inject(IHopperForLauncher& hopper, IGameplayService& gameplayService,
              const IAvailableBubblesOnRackCheck& rack);
  void Initialize();
  void Clear() override;
  void Update() override;

  States CurrentState() const { return currentState; }
  bool Initialized() const { return currentState != States::Uninitialized; }
  bool AllowInput();
  bool IsEmpty() const { return hopper->IsEmpty() && BubbleCount() == 0; }
  bool IsEmptyWithoutSpecialBubbles() const;
  bool CanRequestMoreBubbles() const { return hopper->IsEmpty() && IsEmptyWithoutSpecialBubbles(); }
  int BubbleCount() const;
  int FilledSlots() const;  // power-ups don't count
  bool ContainsPowerUp() const;
  bool ContainsSpecialPower() const;

  std::span<LauncherBubbleSlot> Slots() { return {slots.data(), UsedSlots()}; }
  std::span<const LauncherBubbleSlot> Slots() const { return {slots.data(), UsedSlots()}; }
  LauncherBubbleSlot& FirstSlot() { return slots.front(); }
  const LauncherBubbleSlot& FirstSlot() const { return slots.front(); }

  const ILaunchableBubble* WaitingBubbleAt(Engine::Vec3 point) const;
  /// Returns 0 if the bubble is in the first slot, or has left the launcher.
  std::size_t SlotIndexOf(const ILaunchableBubble* bubble) const;

  bool AllowSwapping = true;
  void ExchangeBubble(std::size_t slot = 1);
  void ChangeBubbles(bool reverse, std::size_t times = 1);
  ILaunchableBubble* Dequeue();
  void Refresh();
  void RefillSlots(int startingFromSlot = 0);
  void EnqueueInFront(ILaunchableBubble& bubble, bool shotOfThree, bool newSlotWasGranted);
  struct Immediately {
    bool refill = false, showVisuals = false;
  };
  void AddBubbleSlot(Immediately immediately);
  void RemoveSpecialBubbleSlot();
  void ShowAllSlots(bool show);
  void ShowOnlyFirstSlot();
  void DequeueAllBubblesForLevelEnd();
  void AddBubbleSlotAsPreGameBoost(ItemType type, int amount);

 private:
  std::size_t UsedSlots() const { return std::size_t(basicBubbleSlotAmount + extraSlots); }
  bool CurrentlyChangingPositions() { return exchangeDuration.Running() && launchDelay.Running(); }
  bool CurrentlyReloading() const;
  void FillFromSlotBehind(int slotNumber);
  void FillSlot(LauncherBubbleSlot& slot);
  void EndLaunchDelay();
  void ReplaceBubblesOfMissingColors();
  void CheckColorsAfterTurn(int /*turn*/) { ReplaceBubblesOfMissingColors(); }
  void RearrangeLayout(int slotAmount);
  Engine::Routine MoveBubblesToNewHolderPosition(int slotAmount, bool towardsAlternative);
  void UpdateSeenBubbles();
  void LoadAddedBubbles();
  void RefillAfterTurn();
  bool IsWaitingForCharger() const;
  void MoveBubblesTowardsSlots();
  void HideRemovedSlot();
  void RemoveBubbleForLevelEnd();

  std::vector<LauncherBubbleSlot> slots{5};
  Engine::Ref<Engine::SceneObject> hopperLocation;
  Vexo::DurationGamePlay exchangeDuration{0.25f};
  Engine::Curve exchangeAnimationCurve{{{0, 0}, {1, 1}}};
  float bubbleRearrangementSpeed = 1;  // at 1, the slots take a second to move to another layout

  IHopperForLauncher* hopper = nullptr;
  const IAvailableBubblesOnRackCheck* rack = nullptr;
  IGameplayService* gameplayService = nullptr;
  States currentState = States::Uninitialized;
  Vexo::DurationGamePlay launchDelay{0};
  std::vector<const ILaunchableBubble*> seenBubbles;  // the bubble that the player sees in each slot
  Vexo::DurationGamePlay timeToBeSeen{0.3f};          // how long bubbles must rest to count as seen
  int extraSlots = 0;                                 // from boosts and special bubbles
  int currentlyDisplayedAmountOfSlots = -1;
  bool initialized = false;
  bool specialPowerIsInHopper = false;  // its bubble had to make room for a power-up
  bool slotWasRemoved = false;          // but HideRemovedSlot hasn't been called yet
};

}  // namespace QIV::Gameplay::LauncherComponents
