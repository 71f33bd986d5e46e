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
constexpr float reachOfBubble = 1.1f;   // units: a touch this close to a bubble selects it
constexpr float reachToArrows = -0.8f;  // a touch this far below a bubble means the swap button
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
  if (!std::exchange(initialized, true))
    gameplayService->CurrentTurn().Get(
        this, Engine::Listen<&LauncherBubbleHolder::VerifyAndCleanBubblesAccordingToRack>(this));
  for (LauncherBubbleSlot& slot : slots) slot.Initialize();
  slots[0].ShowVisuals(true);
  slots[1].ShowVisuals(true);
}

void LauncherBubbleHolder::Clear() {
  AllowSwapping = true;
  currentState = States::Uninitialized;
  StopRoutines();
  launchDelay.Restart();
  // Includes unused slots, to reset their positions.
  for (LauncherBubbleSlot& slot : slots) slot.Clear();
  additionalSpecialBubbleSlot = 0;
  currentlyDisplayedAmountOfSlots = -1;
  seen.clear();
  specialPowerHasBeenOverriden = restartExchangeDurationOnReloading = false;
}

// ---- questions

bool LauncherBubbleHolder::AllowInput() {
  return currentState == States::Idle && !CurrentlyChangingPositions() && !CurrentlyReloading();
}

bool LauncherBubbleHolder::CurrentlyReloading() const {
  return !hopper->IsEmpty() && BubbleCount() < static_cast<int>(UsedSlots()) && !ContainsPowerUp();
}

template <class S, class F>
static int CountBubbles(const S& slots, F&& counts) {
  int count = 0;
  for (const LauncherBubbleSlot& slot : slots) count += slot.Bubble() && counts(slot.Bubble()->Type());
  return count;
}
int LauncherBubbleHolder::BubbleCount() const {
  return CountBubbles(Slots(), [](BubbleType) { return true; });
}
int LauncherBubbleHolder::FilledSlots() const {
  return CountBubbles(Slots(), [](BubbleType type) { return !IsPowerUp(type); });
}
bool LauncherBubbleHolder::IsEmptyWithoutSpecialBubbles() const { return !CountBubbles(Slots(), IsColored); }
bool LauncherBubbleHolder::ContainsPowerUp() const { return CountBubbles(slots, IsPowerUp); }
bool LauncherBubbleHolder::ContainsSpecialPower() const { return CountBubbles(slots, IsSpecialPower); }

// ---- touches

const ILaunchableBubble* LauncherBubbleHolder::WaitingBubbleAt(Engine::Vec3 point) const {
  const ILaunchableBubble* nearest = nullptr;
  float reach = reachOfBubble;
  for (std::size_t i = 1; i < UsedSlots(); ++i) {
    const Engine::Vec2 way(point - slots[i].TargetPosition());
    const ILaunchableBubble* bubble = i < seen.size() && seen[i] ? seen[i] : slots[i].Bubble();
    if (!bubble || way.y < reachToArrows || glm::length(way) >= reach) continue;
    nearest = bubble;
    reach = glm::length(way);
  }
  return nearest;
}

std::size_t LauncherBubbleHolder::SlotOf(const ILaunchableBubble* bubble) const {
  const auto used = Slots();
  const auto found = std::ranges::find(used, bubble, &LauncherBubbleSlot::Bubble);
  return found == used.end() ? 0 : static_cast<std::size_t>(found - used.begin());
}

void LauncherBubbleHolder::UpdateSeenBubbles() {
  if (currentState == States::Reloading || currentState == States::ChangingPositions)
    return timeToBeSeen.Restart();
  if (timeToBeSeen.Running()) return;
  seen.clear();
  for (const LauncherBubbleSlot& slot : Slots()) seen.push_back(slot.Bubble());
}

// ---- swapping and refilling

void LauncherBubbleHolder::ExchangeBubble(std::size_t slot) {
  const ITutorialsInLevel* tutorials = gameplayService->Tutorials();
  if (!AllowInput() || !AllowSwapping || (tutorials && tutorials->SwappingIsHeldBack())) return;
  ChangeBubbles(/*reverse=*/false, slot);
  OnBubbleExchanged.CallListeners();
}

void LauncherBubbleHolder::ChangeBubbles(bool reverse, std::size_t times) {
  if (currentState == States::ChangingPositions) return;
  if (currentState != States::AfterDequeueDelay) currentState = States::ChangingPositions;
  struct Held {
    ILaunchableBubble* bubble;
    bool shotOfThree;
  };
  // Each slot takes its neighbour's bubble, and the last slot takes the first one's.
  const std::span<LauncherBubbleSlot> used = Slots();
  const std::size_t last = used.size() - 1;
  auto at = [&](std::size_t i) -> LauncherBubbleSlot& { return used[reverse ? last - i : i]; };
  for (; times > 0; --times) {
    const Held first{at(0).Bubble(), at(0).IsShotOfThree()};
    for (std::size_t i = 0; i < last; ++i) at(i).Take(at(i + 1).Bubble(), at(i + 1).IsShotOfThree());
    at(last).Take(first.bubble, first.shotOfThree);
  }
}

ILaunchableBubble* LauncherBubbleHolder::Dequeue() {
  ILaunchableBubble* bubble = FirstSlot().Bubble();
  FirstSlot().Take(nullptr, false);
  launchDelay.SetDurationLength(0);
  launchDelay.Restart();
  currentState = States::AfterDequeueDelay;
  return bubble;
}

void LauncherBubbleHolder::Refresh() {
  RefillSlots(0);
  currentState = States::AfterDequeueDelay;
}

/// Moves bubbles forward into empty slots and adds new ones at the back. Then replaces bubbles whose colour
/// has left the rack.
void LauncherBubbleHolder::RefillSlots(int startingFromSlot) {
  if (currentState != States::DequeuingAllForLevelEnd) currentState = States::Reloading;
  if (ContainsPowerUp() && !FirstSlot().IsEmpty()) return;  // refills later, when the first slot is empty
  const auto i = static_cast<std::size_t>(startingFromSlot);
  if (i + 1 == UsedSlots()) {
    FillSlot(slots[i]);
  } else if (i < UsedSlots()) {
    RefillSlots(startingFromSlot + 1);
    if (slots[i].IsEmpty()) {
      slots[i].Take(slots[i + 1].Bubble(), slots[i + 1].IsShotOfThree());
      slots[i + 1].Take(nullptr, false);
      RefillSlots(startingFromSlot + 1);
    }
  }
  VerifyAndCleanBubblesAccordingToRack(0);
}

void LauncherBubbleHolder::FillSlot(LauncherBubbleSlot& slot) {
  if (currentState == States::DequeuingAllForLevelEnd || !slot.IsEmpty()) return;
  if (BubbleData* data = hopper->GetNextBubbleData()) {
    const Engine::Vec3 from = hopperLocation ? hopperLocation->GetTransform().Position() : Engine::Vec3(0);
    slot.SetBubble(gameplayService->BubblePool().GetBubble(data, from).bubble);
    if (slot.Bubble()) slot.Bubble()->PlacedOnLauncher();
  }
  OnBubblePlaced.CallListeners();
}

void LauncherBubbleHolder::VerifyAndCleanBubblesAccordingToRack(int) {
  if (currentState == States::DequeuingAllForLevelEnd) return;
  for (LauncherBubbleSlot& slot : Slots()) {
    ILaunchableBubble* old = slot.Bubble();
    if (!old || rack->BubbleColorStillAvailable(old->Type())) continue;
    const BubbleType type = hopper->AssignRandomBubbleColorToBubbleType(old->Type());
    if (type == BubbleType::None) continue;
    const Engine::Vec3 place = old->BubbleObject().GetTransform().Position();
    ILaunchableBubble* bubble =
        gameplayService->BubblePool().GetBubble(&hopper->MakeBubbleData(type), place).bubble;
    if (!bubble) continue;
    old->Despawn();
    std::ranges::replace(seen, old, bubble);
    slot.SetBubble(bubble);
    bubble->PlacedOnLauncher();
    slot.HandleBubbleReplace();
  }
}

// ---- special bubbles and their slots

void LauncherBubbleHolder::EnqueueInFront(ILaunchableBubble& bubble, bool shotOfThree,
                                          bool newSlotWasGranted) {
  if (newSlotWasGranted) {
    Slots().back().Take(&bubble, shotOfThree);
    bubble.PlacedOnLauncher();
    ChangeBubbles(/*reverse=*/true);
    return;
  }
  if (!FirstSlot().IsEmpty()) ChangeBubbles(/*reverse=*/true);
  ILaunchableBubble* old = FirstSlot().Bubble();
  FirstSlot().Take(&bubble, shotOfThree);
  bubble.PlacedOnLauncher();
  launchDelay.SetDurationLength(bubble.LaunchDelay());
  launchDelay.Restart();
  if (old) {
    hopper->ReaddBubbleData(old->GetData());
    specialPowerHasBeenOverriden |= IsSpecialPower(old->Type());
    old->Despawn();
  } else {
    currentState = States::ChangingPositions;
  }
}

void LauncherBubbleHolder::AddBubbleSlotAsPreGameBoost(ItemType type, int) {
  if (type == ItemType::AdditionalLauncherSlot) AddBubbleSlot({.showVisuals = true});
}

void LauncherBubbleHolder::AddBubbleSlot(Immediately immediately) {
  if (UsedSlots() == slots.size()) return;
  ++additionalSpecialBubbleSlot;
  if (immediately.showVisuals) Slots().back().ShowVisuals(true);
  if (immediately.refill) RefillSlots(0);
  RearrangeLayout(static_cast<int>(UsedSlots()));
}

void LauncherBubbleHolder::RemoveSpecialBubbleSlot() {
  if (additionalSpecialBubbleSlot < 1) return;
  if (Slots().back().IsEmpty())
    Slots().back().ShowVisuals(false);
  else
    ChangeBubbles(/*reverse=*/false);  // MoveBubbles hides the slot later
  --additionalSpecialBubbleSlot;
  restartExchangeDurationOnReloading = true;  // lets the bubbles glide to their new slots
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
  if (slotAmount < 4 && !isWide)
    currentlyDisplayedAmountOfSlots = slotAmount;
  else if (slotAmount < 4 || (slotAmount == 4 && !isWide))
    StartRoutine(MoveBubblesToNewHolderPosition(slotAmount, slotAmount == 4));
}

Engine::Routine LauncherBubbleHolder::MoveBubblesToNewHolderPosition(int slotAmount,
                                                                     bool towardsAlternative) {
  for (float part = 0; part < 1; co_await Engine::NextFrame()) {
    part = std::min(1.f, part + Vexo::Time::DeltaTime() * bubbleRearrangementSpeed);
    for (LauncherBubbleSlot& slot : Slots().subspan(1)) slot.PlaceBetween(part, towardsAlternative);
  }
  currentlyDisplayedAmountOfSlots = slotAmount;
}

// ---- frame by frame

void LauncherBubbleHolder::Update() {
  UpdateSeenBubbles();
  if (currentState == States::AfterDequeueDelay)
    WaitForEndOfTurn();
  else if (currentState == States::Reloading || currentState == States::ChangingPositions)
    MoveBubbles();
  else if (currentState == States::DequeuingAllForLevelEnd)
    EmptyForLevelEnd();
  else if (currentState == States::Idle && !FirstSlot().IsEmpty() && CurrentlyReloading())
    RefillSlots(0);  // the hopper was empty, but has got bubbles since
}

void LauncherBubbleHolder::WaitForEndOfTurn() {
  const IRackEvents* events = gameplayService->RackEvents();
  if (events && !events->IsReadyForNextMove()) return;
  const IGameplayUI* ui = gameplayService->UI();
  const ICharger* charger = ui ? ui->Charger() : nullptr;
  if (charger && !charger->SacrificeWasMade() && !charger->IsFinishedCharging()) return;
  // A full charge bar is about to load its special bubble: nothing else is loaded or shot before that.
  if (charger && charger->Charged() && !ContainsSpecialPower() && !specialPowerHasBeenOverriden) return;
  specialPowerHasBeenOverriden = false;
  RefillSlots(0);
}

void LauncherBubbleHolder::MoveBubbles() {
  if (std::exchange(restartExchangeDurationOnReloading, false)) {
    for (LauncherBubbleSlot& unused : std::span(slots).subspan(UsedSlots())) unused.ShowVisuals(false);
    exchangeDuration.Restart();
    RearrangeLayout(static_cast<int>(UsedSlots()));
  }
  for (std::size_t i = 0; i < UsedSlots(); ++i) {
    if (currentState == States::ChangingPositions && slots[i].IsEmpty()) RefillSlots(static_cast<int>(i));
    slots[i].Update();
  }
  if (!exchangeDuration.Running() && !launchDelay.Running()) currentState = States::Idle;
}

// ---- a won level

void LauncherBubbleHolder::DequeueAllBubblesForLevelEnd() {
  if (BubbleCount() > 0) {
    if (FirstSlot().IsEmpty()) RefillSlots(0);
    if (ILaunchableBubble* bubble = Dequeue()) bubble->Despawn();
  }
  currentState = States::DequeuingAllForLevelEnd;
}

/// One bubble leaves in each frame.
void LauncherBubbleHolder::EmptyForLevelEnd() {
  RefillSlots(0);
  for (LauncherBubbleSlot& slot : Slots()) slot.Update();
  if (BubbleCount() == 0) return;
  if (ILaunchableBubble* bubble = Dequeue()) bubble->Despawn();
  currentState = States::DequeuingAllForLevelEnd;
}

}  // namespace QIV::Gameplay::LauncherComponents
