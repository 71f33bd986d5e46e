#include "game/debug/rack_judge.h"

#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/i_bubble.h"
#include "game/gameplay/contracts/i_bubble_component.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Debug {

using namespace Gameplay;

FieldSet HeldFields(const Rack& rack, const FieldSet& without) {
  FieldSet held;
  std::vector<const RackHexField*> open;
  auto reach = [&](const RackHexField* field) {
    if (field && field->CurrentBubble() && !without.contains(field) && held.insert(field).second)
      open.push_back(field);
  };
  for (const RackHexField* field : rack.Fields())
    if (field->Row() == 0 ||
        (field->CurrentBubble() && field->CurrentBubble()->GetBubbleComponent<IAnchorPoint>()))
      reach(field);
  while (!open.empty()) {
    const RackHexField* field = open.back();
    open.pop_back();
    const bool ghost = field->CurrentBubbleStatus() == BubbleStatus::Ghosting;
    for (HexOrientation::Direction d : HexOrientation::AllDirections)
      if (const RackHexField* next = field->Neighbour(d);
          next && (!ghost || next->CurrentBubbleStatus() == BubbleStatus::Ghosting))
        reach(next);
  }
  return held;
}

bool HangsAsItShould(const Rack& rack) {
  const FieldSet held = HeldFields(rack);
  return std::all_of(rack.Fields().begin(), rack.Fields().end(), [&held](const RackHexField* field) {
    const BubbleType type = field->CurrentBubbleType();
    return !field->CurrentBubble() || held.contains(field) || BubbleTypeExtension::IsBarrier(type) ||
           BubbleTypeExtension::IsBossBubble(type);
  });
}

void DropJudge::Watch(const Rack& watched) {
  rack = &watched;
  for (RackHexField* field : watched.Fields())
    field->OnBubbleWasRemoved.RegisterListener(Engine::Listen<&DropJudge::BubbleRemoved>(this));
}

/// Of a group that drops wrongly, at least one bubble leaves the top row or a neighbour that holds it.
void DropJudge::BubbleRemoved(RackHexField* field, IBubble* bubble) {
  if (!bubble || bubble->IsProxy() || bubble->CurrentState() != BubbleState::Dropping) return;
  if (bubble->ReasonForBubbleBeingConvertedToEnergy() == ExecutedTurnAction::DropByWinningGame) return;
  if (field->Row() > 0 && !field->HasNeighbourWithBubble()) return;
  const FieldSet held = HeldFields(*rack);
  const auto holds = [&](HexOrientation::Direction d) {
    const RackHexField* next = field->Neighbour(d);
    return held.contains(next) && next->CurrentBubbleStatus() != BubbleStatus::Ghosting;
  };
  wrongDrops += field->Row() == 0 || std::ranges::any_of(HexOrientation::AllDirections, holds);
}

}  // namespace QIV::Debug
