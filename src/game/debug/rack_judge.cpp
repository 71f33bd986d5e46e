#include "game/debug/rack_judge.h"

#include "game/gameplay/bubbles/components/explosion.h"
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

bool AllBubblesAreHeld(const Rack& rack) {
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

/// Counts a drop as wrong if the bubble is in the top row, or next to a bubble that could hold it.
/// See-through ghosts don't count, as they only hold each other.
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

// ---- blasts

struct BlastJudge::Blast : Engine::Tracked {
  int radius = 0;
  int* incomplete = nullptr;

  /// Called when the blast has destroyed all that it should.
  void Exploded(RackHexField* center) {
    std::vector<const RackHexField*> reached{center};
    for (std::size_t next = 0, steps = 1; steps < static_cast<std::size_t>(radius); ++steps)
      for (const std::size_t end = reached.size(); next < end; ++next)
        for (HexOrientation::Direction d : HexOrientation::AllDirections)
          if (const RackHexField* field = reached[next]->Neighbour(d);
              field && std::ranges::find(reached, field) == reached.end())
            reached.push_back(field);
    *incomplete += std::ranges::any_of(reached, [](const RackHexField* field) {
      const IBubble* bubble = field->CurrentBubble();
      return bubble && bubble->CurrentState() == BubbleState::Idle && !bubble->IsIndestructible();
    });
  }
};

BlastJudge::BlastJudge() = default;
BlastJudge::~BlastJudge() = default;

void BlastJudge::Watch(const Rack& rack, const IBubble* shot) {
  Watch(shot);
  for (const RackHexField* field : rack.Fields()) Watch(field->CurrentBubble());
}

void BlastJudge::Watch(const IBubble* bubble) {
  using FireBall = BubbleComponents::BubbleComponentFireBall;
  auto* fireball = bubble ? bubble->GetBubbleComponent<FireBall>() : nullptr;
  if (!fireball) return;
  std::unique_ptr<Blast>& blast = blasts[fireball];
  if (!blast) blast = std::make_unique<Blast>();
  blast->radius = fireball->GetImpactExtent();
  blast->incomplete = &incompleteBlasts;
  fireball->OnExploded().RegisterListener(Engine::Listen<&Blast::Exploded>(blast.get()));
}

}  // namespace QIV::Debug
