// The part of FTUEService that shows arrows. A UIArrowHolder is a place that an arrow can point at.
#include "game/tutorial/ftue_service.h"

namespace Vexo::FTUE {

// If a screen has rebuilt the button that an arrow points at, the arrow moves to the new holder.
void FTUEService::RegisterFTUEArrowHolder(UIArrowHolder& holder) {
  if (holder.ID() == ArrowID::None) return;
  currentlyAvailableFTUEArrowHolders.Set(holder.ID(), &holder);
  UIArrowHolder* oldHolder = HolderOfShownArrow(holder.ID());
  if (!oldHolder || oldHolder == &holder || !oldHolder->HoldsAnArrow()) return;
  oldHolder->DespawnArrowImmediately();
  SpawnFTUEArrow(holder);
}

// Does nothing if a newer holder has taken over the id, for example on the next screen.
void FTUEService::DeregisterFTUEArrowHolder(UIArrowHolder& holder) {
  const auto* registered = currentlyAvailableFTUEArrowHolders.Find(holder.ID());
  if (registered && registered->Get() == &holder) currentlyAvailableFTUEArrowHolders.Remove(holder.ID());
}

UIArrowHolder* FTUEService::ArrowHolder(ArrowID arrowID) const {
  Engine::Ref<UIArrowHolder> holder;
  currentlyAvailableFTUEArrowHolders.TryGetValue(arrowID, holder);
  return holder && holder->ActiveAndEnabled() ? holder.Get() : nullptr;
}

void FTUEService::SetArrowActivate(ArrowID arrowID, bool state, bool despawnImmediatly) {
  if (!state) return HideArrow(arrowID, despawnImmediatly);
  UIArrowHolder* holder = ArrowHolder(arrowID);
  if (holder) SpawnFTUEArrow(*holder);
}

// Lets the arrow disappear with an animation, or immediately. In the second case, OnArrowDespawned isn't
// called.
void FTUEService::HideArrow(ArrowID arrowID, bool immediately) {
  UIArrowHolder* holder = HolderOfShownArrow(arrowID);
  if (!holder) return;
  if (immediately) {
    currentlyActiveFTUEArrowIDs.Remove(arrowID);
    holder->DespawnArrowImmediately();
  } else {
    holder->DespawnArrow();
  }
}

// Returns false as soon as the arrow begins to disappear.
bool FTUEService::IsArrowActiveAndDisplayed(ArrowID arrowID) const {
  const UIArrowHolder* holder = HolderOfShownArrow(arrowID);
  return holder && holder->HoldsAnArrow();
}

// Shows an arrow at the holder, and passes the holder's events on to the listeners of this service.
void FTUEService::SpawnFTUEArrow(UIArrowHolder& holder) {
  // When the holder calls its list, this calls the service's list of the same name.
  holder.OnArrowDespawning.RegisterListener(OnArrowDespawning.CachedAction_CallListeners());
  holder.OnArrowDespawned.RegisterListener(Engine::Listen<&FTUEService::ArrowGotDespawned>(this));
  holder.OnArrowHolderDeactivated.RegisterListener(
      Engine::Listen<&FTUEService::ArrowHolderGotDeactivated>(this));
  currentlyActiveFTUEArrowIDs.Set(holder.ID(), &holder);
  holder.SpawnArrow(*ftueArrowPool, *ftueCoverButtonPool);
  OnArrowSpawned.CallListeners(holder.ID(), &holder);
}

UIArrowHolder* FTUEService::HolderOfShownArrow(ArrowID arrowID) const {
  Engine::Ref<UIArrowHolder> holder;
  currentlyActiveFTUEArrowIDs.TryGetValue(arrowID, holder);
  return holder.Get();
}

void FTUEService::ArrowGotDespawned(ArrowID arrowID) {
  if (currentlyActiveFTUEArrowIDs.Remove(arrowID)) OnArrowDespawned.CallListeners(arrowID);
}

void FTUEService::ArrowHolderGotDeactivated(ArrowID arrowID, Engine::Button* button) {
  if (currentlyActiveFTUEArrowIDs.Remove(arrowID)) OnArrowDeactivated.CallListeners(arrowID, button);
}

}  // namespace Vexo::FTUE
