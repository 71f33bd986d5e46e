#include "game/tutorial/ui_arrow_holder.h"

#include "game/core/service_locator.h"
#include "game/tutorial/ftue_service.h"
#include "game/tutorial/toasters.h"

namespace Vexo::FTUE {

ENGINE_REGISTER(UIArrowHolder);

namespace {
// Seconds from disabling a holder to removing its arrow. An object can't lose children while it is being
// disabled.
constexpr float delayOfRemoval = 0.1f;

/// Puts the object exactly where its new parent is, and on the same layer.
void MoveIntoParent(Engine::SceneObject& object, Engine::SceneObject& parent) {
  object.SetParent(&parent, /*keepWorld=*/false);
  object.GetTransform().SetLocalPosition({0, 0, 0});
  object.GetTransform().SetLocalAngles({0, 0, 0});
  object.GetTransform().SetLocalScale(1);
  object.SetLayerInSubtree(parent.Layer());
}
}  // namespace

void UIArrowHolder::Describe(Engine::Description<UIArrowHolder>& d) {
  using T = UIArrowHolder;
  d.Base<SceneBehaviour>()
      .Fields<&T::id, &T::targetButton, &T::parentUIContainer, &T::areaToMask, &T::arrowSide>();
}

void UIArrowHolder::SetID(ArrowID value) {
  if (value == id || HoldsAnArrow()) return;
  FTUEService* service = ActiveAndEnabled() ? ServiceLocator::GetFTUEService() : nullptr;
  if (service) service->DeregisterFTUEArrowHolder(*this);
  id = value;
  if (service) service->RegisterFTUEArrowHolder(*this);
}

UIMask* UIArrowHolder::AreaToMask() const {
  return areaToMask ? areaToMask.Get() : assignedArrow ? assignedArrow->Spot() : nullptr;
}

UIContainer* UIArrowHolder::ParentUIContainer() const {
  return parentUIContainer ? parentUIContainer.Get() : Object().FindInSelfOrAncestors<UIContainer>();
}

bool UIArrowHolder::UIPositionIsOnCoveredButton(const Input::IInputInformation& info) const {
  if (!assignedArrow || !currentCoverButton || !targetButton) return false;
  return std::ranges::any_of(info.InputRaycastResults(), [this](const Engine::UIHit& hit) {
    return hit.object.Get() == &targetButton->Object() || hit.object.Get() == &currentCoverButton->Object();
  });
}

void UIArrowHolder::SpawnArrow(UIArrowPool& arrowPool, UICoverButtonPool& coverButtonPool) {
  using Engine::Listen;
  DespawnArrowImmediately();
  UIArrow& arrow = arrowPool.Spawn(&Object());
  MoveIntoParent(arrow.Object(), Object());
  Engine::Rect::Of(arrow.Object())->SetOffsets({0, 0}, {0, 0});
  arrow.SetSide(arrowSide);
  arrow.OnDespawned().RegisterListener(Listen<&UIArrowHolder::ArrowDespawned>(this, &arrow));
  assignedArrow = &arrow;
  if (UIContainer* screen = ParentUIContainer())
    screen->OnPopupOpenedOnTop.RegisterListener(
        Listen<&UIArrowHolder::PopupOpenedOnTopOfParentUIContainer>(this));
  // The cover receives the taps, so that the tutorial's step can end before the target is clicked.
  if (targetButton) CoverTargetButton(coverButtonPool);
}

// Lays a cover button over the target button. A tap on the cover removes the arrow. The tutorial's step then
// clicks the target itself.
void UIArrowHolder::CoverTargetButton(UICoverButtonPool& coverButtonPool) {
  currentCoverButton = &coverButtonPool.Spawn(&Object());
  MoveIntoParent(currentCoverButton->Object(), Object());
  currentCoverButton->OnClick.RegisterListener(Engine::Listen<&UIArrowHolder::DespawnArrow>(this));
  currentCoverButton->Inject(*targetButton);
}

// Also called when the player taps the cover button.
void UIArrowHolder::DespawnArrow() {
  if (!HoldsAnArrow()) return;
  OnArrowDespawning.CallListeners(id, targetButton.Get());
  if (assignedArrow) assignedArrow->AnimateOut();
}

void UIArrowHolder::DespawnArrowImmediately() {
  CancelDelayedCalls();
  ReleaseCoverButton();
  // Cleared before the arrow calls ArrowDespawned, which would otherwise call OnArrowDespawned.
  UIArrow* arrow = std::exchange(assignedArrow, nullptr).Get();
  if (arrow) arrow->Despawn();
}

void UIArrowHolder::Enabled() {
  if (FTUEService* service = ServiceLocator::GetFTUEService()) service->RegisterFTUEArrowHolder(*this);
}

void UIArrowHolder::Disabled() {
  if (FTUEService* service = ServiceLocator::GetFTUEService()) service->DeregisterFTUEArrowHolder(*this);
  if (!assignedArrow) return;
  CallLater(Engine::Listen<&UIArrowHolder::DespawnArrowImmediately>(this), delayOfRemoval);
  OnArrowHolderDeactivated.CallListeners(id, targetButton.Get());
}

// The arrow is destroyed with the holder. But the cover button may have become a child of the toaster, so it
// must be released here.
void UIArrowHolder::Destroyed() {
  if (currentCoverButton && !currentCoverButton->Object().IsDescendantOf(Object())) ReleaseCoverButton();
}

void UIArrowHolder::ArrowDespawned(UIArrow* arrow) {
  if (arrow != assignedArrow.Get()) return;
  assignedArrow = nullptr;
  ReleaseCoverButton();
  OnArrowDespawned.CallListeners(id);
}

void UIArrowHolder::ReleaseCoverButton() {
  UICoverButton* coverButton = std::exchange(currentCoverButton, nullptr).Get();
  if (coverButton) coverButton->Despawn();
}

// Hides the arrow while a popup covers it. Toasters belong to the tutorial, so the arrow stays visible.
void UIArrowHolder::PopupOpenedOnTopOfParentUIContainer(UIContainer*, UIContainer* popup) {
  if (!HoldsAnArrow() || dynamic_cast<SimpleToaster*>(popup)) return;
  assignedArrow->Object().SetActive(false);
  popup->OnClosed.RegisterListener(Engine::Listen<&UIArrowHolder::PopupOpenedOnTopClosed>(this));
}

void UIArrowHolder::PopupOpenedOnTopClosed(UIContainer*) {
  if (HoldsAnArrow()) assignedArrow->Object().SetActive(true);
}

}  // namespace Vexo::FTUE
