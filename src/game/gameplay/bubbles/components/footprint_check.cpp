// The size of a bubble is set in its template, and repeated in GetFootprint for code that only knows the
// type, such as the checks of levels. ./dev pack refuses a template that differs.
#include "engine/scene/content_check.h"
#include "game/gameplay/bubbles/components/big_bubble.h"
#include "game/gameplay/contracts/bubble_type_extension.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

/// Reports a bubble's template whose size differs from the one that GetFootprint knows for this type of
/// bubble.
void CheckFootprint(Engine::SceneObject& root, const Engine::ContentCheck::Report& reportProblem) {
  const auto* bubble = root.Get<IBubble>();
  // Templates have the name of their BubbleType.
  const auto type = Engine::NamesOf<BubbleType>::Value(root.Name());
  if (!bubble || !type) return;
  const HexFieldHighlightTypes footprint = BubbleTypeExtension::GetFootprint(*type);
  const std::string name(Engine::NamesOf<HexFieldHighlightTypes>::Name(footprint));
  if (bubble->HighlightType() != footprint)
    reportProblem(root.LogName() + ": highlightType must be " + name + " for this kind of bubble");
  const int radius = footprint == HexFieldHighlightTypes::R2   ? 2
                     : footprint == HexFieldHighlightTypes::R3 ? 3
                                                               : 1;
  if (const auto* big = root.Get<BubbleComponentBigBubble>(); big && big->Radius() != radius)
    reportProblem(root.LogName() + ": bubbleRadius must be " + std::to_string(radius) +
                  " for this kind of bubble");
}

const Engine::ContentCheck footprintCheck(&CheckFootprint);

}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
