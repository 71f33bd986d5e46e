/*
 * Keeps a screen's particles, sprite and canvas at a fixed distance from the screen's own sorting
 * order. Started() finds the container and registers Setup() with its opening event, so the order
 * is computed anew at each opening.
 */
#include "game/ui/widgets/relative_ui_sorting_order.h"

namespace Vexo::UI {

ENGINE_REGISTER(RelativeUISortingOrder);

void RelativeUISortingOrder::Describe(Engine::Description<RelativeUISortingOrder>& d) {
  d.Base<SceneBehaviour>()
      .Fields<&RelativeUISortingOrder::parentContainer, &RelativeUISortingOrder::sortingOrderOffset,
              &RelativeUISortingOrder::particles, &RelativeUISortingOrder::subCanvas,
              &RelativeUISortingOrder::spriteRenderer>();
}

void RelativeUISortingOrder::Started() {
  // A container set in the fields wins over the search through the ancestors.
  if (!parentContainer) parentContainer = Object().FindInSelfOrAncestors<UIContainer>();
  if (parentContainer)
    parentContainer->RegisterListenerToOnOpening(Engine::Listen<&RelativeUISortingOrder::Setup>(this));
}

void RelativeUISortingOrder::Setup(UIContainer* parent) {
  parentContainer = parent;
  // With the screen at 10 and an offset of -1, each part gets 9.
  const int order = parent->SortingOrder() + sortingOrderOffset;
  if (particles) particles->SetOrder(order);
  if (spriteRenderer) spriteRenderer->SetOrder(order);
  if (!subCanvas) return;
  subCanvas->SetSortsItself(true);
  subCanvas->SetOrder(order);
}

}  // namespace Vexo::UI
