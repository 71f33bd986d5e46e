#include "game/gameplay/launcher/launcher_bubble_holder.h"

#include "game/core/ids/item_type.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/i_gameplay_ui.h"
#include "game/gameplay/contracts/i_tutorials_in_level.h"

namespace QIV::Gameplay::LauncherComponents {

using namespace BubbleTypeExtension;
ENGINE_REGISTER(LauncherBubbleHolder);

namespace {
// In world units, from the middle of a waiting bubble. A touch further below it means the swap button.
constexpr float maxTouchDistance = 1.1f, lowestTouchOfBubble = -0.8f;
}  // namespace

void LauncherBubbleHolder::Describe(Engine::Description<LauncherBubbleHolder>& d) {
  using L = LauncherBubbleHolder;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&L::slots, &L::hopperLocation, &L::exchangeDuration, &L::exchangeAnimationCurve,
              &L::bubbleRearrangementSpeed>();
}

void LauncherBubbleHolder::Inject(IHopperForLauncher& levelHopper, IGameplayService& service,
                                  const IAvailableBubblesOnRackCheck& levelRack) {
  Engine::Require(slots.size() >= basicBubbleSlotAmount, "a launcher needs at least two slots");
  hopper = &levelHopper;
  gameplayService = &service;
  rack = &levelRack;
  for (LauncherBubbleSlot& slot : slots) slot.Inject(exchangeDuration, exchangeAnimationCurve);
}

void LauncherBubbleHolder::Initialize() {
  if (!initialized) {
    initialized = true;
    gameplayService->CurrentTurn().Subscribe(
        this, Engine::Listen<&LauncherBubbleHolder::CheckColorsAfterTurn>(this));
  }
  for (LauncherBubbleSlot& slot : slots) slot.Initialize();
  // The other slots stay hidden until a boost or a special bubble needs them.
  for (LauncherBubbleSlot& slot : Slots().first(basicBubbleSlotAmount)) slot.ShowVisuals(true);
}

void LauncherBubbleHolder::Clear() {
  AllowSwapping = true;
  currentState = States::Uninitialized;
  StopRoutines();
  EndLaunchDelay();
  // Includes unused slots, to reset their positions.
  for (LauncherBubbleSlot& slot : slots) slot.Clear();
  extraSlots = 0;
  currentlyDisplayedAmountOfSlots = -1;  // no layout yet
  seenBubbles.clear();
  specialPowerIsInHopper = slotWasRemoved = false;
}

// ---- questions

bool LauncherBubbleHolder::AllowInput() {
  return currentState == States::Idle && !CurrentlyChangingPositions() && !CurrentlyReloading();
}

/// Whether slots are still waiting for bubbles from the hopper. While a power-up is loaded, they stay empty.
bool LauncherBubbleHolder::CurrentlyReloading() const {
  return !hopper->IsEmpty() && BubbleCount() < static_cast<int>(UsedSlots()) && !ContainsPowerUp();
}

template <class Slots, class Condition>
static int CountBubbles(const Slots& slots, Condition&& isCounted) {
  int count = 0;
  for (const LauncherBubbleSlot& slot : slots)
    if (slot.Bubble() && isCounted(slot.Bubble()->Type())) ++count;
  return count;
}
int LauncherBubbleHolder::BubbleCount() const {
  return CountBubbles(Slots(), [](BubbleType) { return true; });
}
int LauncherBubbleHolder::FilledSlots() const {
  return CountBubbles(Slots(), [](BubbleType type) { return !IsPowerUp(type); });
}
bool LauncherBubbleHolder::IsEmptyWithoutSpecialBubbles() const {
  return CountBubbles(Slots(), IsColored) == 0;
}
bool LauncherBubbleHolder::ContainsPowerUp() const { return CountBubbles(slots, IsPowerUp) > 0; }
bool LauncherBubbleHolder::ContainsSpecialPower() const { return CountBubbles(slots, IsSpecialPower) > 0; }

// ---- touches

/// Returns the waiting bubble at `point`, or null. Just after the bubbles have moved, returns the bubble that
/// the player saw there before.
const ILaunchableBubble* LauncherBubbleHolder::WaitingBubbleAt(Engine::Vec3 point) const {
  const ILaunchableBubble* nearest = nullptr;
  float nearestDistance = maxTouchDistance;
  for (std::size_t i = 1; i < UsedSlots(); ++i) {
    const bool wasSeen = i < seenBubbles.size() && seenBubbles[i];
    const ILaunchableBubble* bubble = wasSeen ? seenBubbles[i] : slots[i].Bubble();
    const Engine::Vec2 fromSlot(point - slots[i].TargetPosition());
    const float distance = glm::length(fromSlot);
    const bool isOnSwapButton = fromSlot.y < lowestTouchOfBubble;  // this button is below the bubbles
    if (!bubble || isOnSwapButton || distance >= nearestDistance) continue;
    nearest = bubble;
    nearestDistance = distance;
  }
  return nearest;
}

std::size_t LauncherBubbleHolder::SlotIndexOf(const ILaunchableBubble* bubble) const {
  const auto usedSlots = Slots();
  const auto found = std::ranges::find(usedSlots, bubble, &LauncherBubbleSlot::Bubble);
  return found == usedSlots.end() ? 0 : static_cast<std::size_t>(found - usedSlots.begin());
}

/// The player needs a moment to see which bubbles are where. Until then, keeps those from before the last
/// move.
void LauncherBubbleHolder::UpdateSeenBubbles() {
  if (currentState == States::Reloading || currentState == States::ChangingPositions)
    return timeToBeSeen.Restart();
  if (timeToBeSeen.Running()) return;
  seenBubbles.clear();
  for (const LauncherBubbleSlot& slot : Slots()) seenBubbles.push_back(slot.Bubble());
}

// ---- swapping and refilling

/// Rotates the bubbles until the one in this slot is first.
void LauncherBubbleHolder::ExchangeBubble(std::size_t slot) {
  const ITutorialsInLevel* tutorials = gameplayService->Tutorials();
  const bool tutorialForbidsSwap = tutorials && tutorials->SwappingIsHeldBack();
  if (!AllowInput() || !AllowSwapping || tutorialForbidsSwap) return;
  ChangeBubbles(/*reverse=*/false, /*times=*/slot);
  OnBubbleExchanged.CallListeners();
}

static void SwapBubbles(LauncherBubbleSlot& a, LauncherBubbleSlot& b) {
  ILaunchableBubble* bubbleOfA = a.Bubble();
  const bool isShotOfThree = a.IsShotOfThree();
  a.CopyBubbleOf(b);
  b.Hold(bubbleOfA, isShotOfThree);
}
static void MoveFirstBubbleToBack(std::span<LauncherBubbleSlot> slots) {
  for (std::size_t i = 1; i < slots.size(); ++i) SwapBubbles(slots[i - 1], slots[i]);
}
static void MoveLastBubbleToFront(std::span<LauncherBubbleSlot> slots) {
  for (std::size_t i = slots.size() - 1; i > 0; --i) SwapBubbles(slots[i - 1], slots[i]);
}

/// Rotates the bubbles by `times` slots towards the front, or towards the back if `reverse`.
void LauncherBubbleHolder::ChangeBubbles(bool reverse, std::size_t times) {
  if (currentState == States::ChangingPositions) return;
  // After a shot, the state stays, so that the slots are still refilled when the turn is over.
  if (currentState != States::AfterDequeueDelay) currentState = States::ChangingPositions;
  for (std::size_t i = 0; i < times; ++i) {
    if (reverse)
      MoveLastBubbleToFront(Slots());
    else
      MoveFirstBubbleToBack(Slots());
  }
}

/// Takes the first bubble out. The others move up when the turn is over.
ILaunchableBubble* LauncherBubbleHolder::Dequeue() {
  ILaunchableBubble* bubble = FirstSlot().Bubble();
  FirstSlot().MakeEmpty();
  EndLaunchDelay();
  currentState = States::AfterDequeueDelay;
  return bubble;
}

/// EnqueueInFront sets this delay for a special bubble.
void LauncherBubbleHolder::EndLaunchDelay() {
  launchDelay.SetDurationLength(0);
  launchDelay.Restart();
}

static void MoveBubble(LauncherBubbleSlot& from, LauncherBubbleSlot& to) {
  to.CopyBubbleOf(from);
  from.MakeEmpty();
}

/// Loads bubbles that the hopper has got since it was empty.
void LauncherBubbleHolder::Refresh() {
  RefillSlots();
  currentState = States::AfterDequeueDelay;
}

/// Fills the empty slots from `startingFromSlot` on. Each of them takes the bubble of the slot behind it, and
/// the last one gets a new bubble from the hopper.
void LauncherBubbleHolder::RefillSlots(int startingFromSlot) {
  if (currentState != States::DequeuingAllForLevelEnd) currentState = States::Reloading;
  // A loaded power-up hides the other slots. They are refilled when it has left the first slot.
  const bool powerUpIsLoaded = ContainsPowerUp() && !FirstSlot().IsEmpty();
  if (powerUpIsLoaded) return;
  const int lastSlot = static_cast<int>(UsedSlots()) - 1;
  if (startingFromSlot == lastSlot)
    FillSlot(Slots().back());  // from the hopper
  else if (startingFromSlot >= 0 && startingFromSlot < lastSlot)
    FillFromSlotBehind(startingFromSlot);
  ReplaceBubblesOfMissingColors();
}

/// Also fills the slots behind this one.
void LauncherBubbleHolder::FillFromSlotBehind(int slotNumber) {
  RefillSlots(slotNumber + 1);  // first, so that the slot behind has a bubble to give
  LauncherBubbleSlot& slot = slots[static_cast<std::size_t>(slotNumber)];
  if (!slot.IsEmpty()) return;
  MoveBubble(/*from=*/slots[static_cast<std::size_t>(slotNumber) + 1], /*to=*/slot);
  RefillSlots(slotNumber + 1);  // again, because the slot behind has given its bubble away
}

/// Does nothing if the slot has a bubble.
void LauncherBubbleHolder::FillSlot(LauncherBubbleSlot& slot) {
  if (currentState == States::DequeuingAllForLevelEnd || !slot.IsEmpty()) return;
  if (BubbleData* data = hopper->GetNextBubbleData()) {
    if (IsSpecialPower(data->BubbleType())) specialPowerIsInHopper = false;
    const Engine::Vec3 hopperPosition =
        hopperLocation ? hopperLocation->GetTransform().Position() : Engine::Vec3(0);
    slot.SetBubble(gameplayService->BubblePool().GetBubble(data, hopperPosition).bubble);
    if (slot.Bubble()) slot.Bubble()->PlacedOnLauncher();
  }
  // Also called if the hopper was empty, because a warning about the last bubbles depends on it.
  OnBubblePlaced.CallListeners();
}

/// Replaces bubbles on the launcher if no bubble on the rack has their colour any more.
void LauncherBubbleHolder::ReplaceBubblesOfMissingColors() {
  if (currentState == States::DequeuingAllForLevelEnd) return;
  for (LauncherBubbleSlot& slot : Slots()) {
    ILaunchableBubble* oldBubble = slot.Bubble();
    if (!oldBubble || rack->BubbleColorStillAvailable(oldBubble->Type())) continue;
    const BubbleType type = hopper->AssignRandomBubbleColorToBubbleType(oldBubble->Type());
    if (type == BubbleType::None) continue;
    const Engine::Vec3 position = oldBubble->BubbleObject().GetTransform().Position();
    ILaunchableBubble* replacement =
        gameplayService->BubblePool().GetBubble(&hopper->MakeBubbleData(type), position).bubble;
    if (!replacement) continue;
    oldBubble->Despawn();
    std::ranges::replace(seenBubbles, oldBubble, replacement);  // a tap must not find the old bubble
    slot.SetBubble(replacement);
    replacement->PlacedOnLauncher();
    slot.HandleBubbleReplace();  // gives the new bubble its full size at once
  }
}

// ---- special bubbles and their slots

/// Puts a special bubble in front, and the others move back. Without a new slot, the last of them returns to
/// the hopper.
void LauncherBubbleHolder::EnqueueInFront(ILaunchableBubble& bubble, bool shotOfThree,
                                          bool newSlotWasGranted) {
  if (newSlotWasGranted) {
    Slots().back().Hold(&bubble, shotOfThree);
    bubble.PlacedOnLauncher();
    ChangeBubbles(/*reverse=*/true);
    return;
  }
  if (!FirstSlot().IsEmpty()) ChangeBubbles(/*reverse=*/true);
  ILaunchableBubble* formerlyLast = FirstSlot().Bubble();  // ChangeBubbles has moved it to the front
  FirstSlot().Hold(&bubble, shotOfThree);
  bubble.PlacedOnLauncher();
  launchDelay.SetDurationLength(bubble.LaunchDelay());
  launchDelay.Restart();
  if (formerlyLast) {
    hopper->ReaddBubbleData(formerlyLast->GetData());
    specialPowerIsInHopper |= IsSpecialPower(formerlyLast->Type());
    formerlyLast->Despawn();
  } else {
    currentState = States::ChangingPositions;  // lets the special bubble glide to its slot
  }
}

void LauncherBubbleHolder::AddBubbleSlotAsPreGameBoost(ItemType type, int) {
  if (type == ItemType::AdditionalLauncherSlot) AddBubbleSlot({.showVisuals = true});
}

void LauncherBubbleHolder::AddBubbleSlot(Immediately immediately) {
  if (UsedSlots() == slots.size()) return;
  ++extraSlots;
  if (immediately.showVisuals) Slots().back().ShowVisuals(true);
  if (immediately.refill) RefillSlots();
  RearrangeLayout(static_cast<int>(UsedSlots()));
}

/// Called when a special bubble has been shot, which had brought its own slot. Removes the last slot.
void LauncherBubbleHolder::RemoveSpecialBubbleSlot() {
  if (extraSlots < 1) return;
  LauncherBubbleSlot& lastSlot = Slots().back();
  if (lastSlot.IsEmpty()) {
    lastSlot.ShowVisuals(false);
  } else {
    // The last bubble needs another slot. The shot has left the first one empty, so all bubbles move one
    // slot forward.
    ChangeBubbles(/*reverse=*/false);
  }
  --extraSlots;
  slotWasRemoved = true;  // when the bubbles glide forward after the turn, HideRemovedSlot is called
}

void LauncherBubbleHolder::ShowAllSlots(bool show) {
  for (LauncherBubbleSlot& slot : Slots()) slot.ShowVisuals(show);
}

void LauncherBubbleHolder::ShowOnlyFirstSlot() {
  for (LauncherBubbleSlot& slot : Slots().subspan(1)) slot.ShowVisuals(false);
}

/// Moves the slots if their layout changes. Two and three slots have the same layout, four have another one.
void LauncherBubbleHolder::RearrangeLayout(int slotAmount) {
  const bool isWide = currentlyDisplayedAmountOfSlots == 4;
  const bool becomesWide = slotAmount == 4 && !isWide;
  const bool becomesNarrow = slotAmount < 4 && isWide;
  // MoveBubblesToNewHolderPosition sets currentlyDisplayedAmountOfSlots at its end.
  if (becomesWide || becomesNarrow)
    StartRoutine(MoveBubblesToNewHolderPosition(slotAmount, /*towardsAlternative=*/becomesWide));
  else if (slotAmount < 4)
    currentlyDisplayedAmountOfSlots = slotAmount;
}

Engine::Routine LauncherBubbleHolder::MoveBubblesToNewHolderPosition(int slotAmount,
                                                                     bool towardsAlternative) {
  for (float progress = 0; progress < 1; co_await Engine::NextFrame()) {
    progress = std::min(1.f, progress + Vexo::Time::DeltaTime() * bubbleRearrangementSpeed);
    for (LauncherBubbleSlot& slot : Slots().subspan(1))
      slot.PlaceBetweenLayouts(progress, towardsAlternative);
  }
  currentlyDisplayedAmountOfSlots = slotAmount;
}

// ---- frame by frame

void LauncherBubbleHolder::Update() {
  UpdateSeenBubbles();
  switch (currentState) {
    case States::Uninitialized: break;
    case States::Idle: LoadAddedBubbles(); break;
    case States::AfterDequeueDelay: RefillAfterTurn(); break;
    case States::Reloading:
    case States::ChangingPositions: MoveBubblesTowardsSlots(); break;
    case States::DequeuingAllForLevelEnd: RemoveBubbleForLevelEnd(); break;
  }
}

/// Called in each frame while the bubbles rest. Some slots stay empty when the hopper is. Fills them as soon
/// as it has new bubbles. If even the first slot is empty, Refresh does this.
void LauncherBubbleHolder::LoadAddedBubbles() {
  const bool hasSlotsToFill = CurrentlyReloading();
  if (hasSlotsToFill && !FirstSlot().IsEmpty()) RefillSlots();
}

/// Called in each frame after a shot. Refills the slots when the turn is over.
void LauncherBubbleHolder::RefillAfterTurn() {
  const IRackEvents* rackEvents = gameplayService->RackEvents();
  const bool isTurnOver = !rackEvents || rackEvents->IsReadyForNextMove();
  if (!isTurnOver || IsWaitingForCharger()) return;
  RefillSlots();
}

/// Whether the charge bar is still moving, or is full and about to load its special bubble. Nothing else is
/// loaded before that.
bool LauncherBubbleHolder::IsWaitingForCharger() const {
  const IGameplayUI* ui = gameplayService->UI();
  const ICharger* charger = ui ? ui->Charger() : nullptr;
  if (!charger) return false;
  const bool hasLoadedSpecialBubble = ContainsSpecialPower() || specialPowerIsInHopper;
  if (charger->Charged() && !hasLoadedSpecialBubble) return true;
  // A player who gives up a bubble to charge the bar gets the next bubble at once.
  if (charger->SacrificeWasMade()) return false;
  return !charger->IsFinishedCharging();
}

/// Called in each frame while bubbles glide to their slots. The player may shoot when they have arrived.
void LauncherBubbleHolder::MoveBubblesTowardsSlots() {
  if (slotWasRemoved) HideRemovedSlot();
  for (std::size_t i = 0; i < UsedSlots(); ++i) {
    // The last bubbles don't fill all slots. So a swap can leave an empty slot in front of a bubble.
    const bool isGapAfterSwap = currentState == States::ChangingPositions && slots[i].IsEmpty();
    if (isGapAfterSwap) RefillSlots(/*startingFromSlot=*/static_cast<int>(i));
    slots[i].Update();  // moves its bubble
  }
  const bool haveArrived = !exchangeDuration.Running() && !launchDelay.Running();
  if (haveArrived) currentState = States::Idle;
}

/// Called when the other bubbles begin to glide forward, after RemoveSpecialBubbleSlot.
void LauncherBubbleHolder::HideRemovedSlot() {
  slotWasRemoved = false;
  for (LauncherBubbleSlot& unused : std::span(slots).subspan(UsedSlots())) unused.ShowVisuals(false);
  exchangeDuration.Restart();  // gives the bubbles time to glide to their slots
  RearrangeLayout(static_cast<int>(UsedSlots()));
}

// ---- a won level

/// Removes the first bubble now. Update removes the others.
void LauncherBubbleHolder::DequeueAllBubblesForLevelEnd() {
  if (BubbleCount() > 0) {
    if (FirstSlot().IsEmpty()) RefillSlots();
    if (ILaunchableBubble* bubble = Dequeue()) bubble->Despawn();
  }
  currentState = States::DequeuingAllForLevelEnd;
}

/// Called in each frame after a won level, until no bubble is left.
void LauncherBubbleHolder::RemoveBubbleForLevelEnd() {
  RefillSlots();
  for (LauncherBubbleSlot& slot : Slots()) slot.Update();
  if (BubbleCount() == 0) return;
  if (ILaunchableBubble* bubble = Dequeue()) bubble->Despawn();
  currentState = States::DequeuingAllForLevelEnd;
}

}  // namespace QIV::Gameplay::LauncherComponents
