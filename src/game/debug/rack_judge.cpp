#include "game/debug/rack_judge.h"

#include "game/gameplay/bubbles/components/explosion.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/i_bubble.h"
#include "game/gameplay/contracts/i_bubble_component.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Debug {

using namespace Gameplay;

FieldSet HeldFields(const Rack& rack, const FieldSet& emptyFields) {
  FieldSet held;
  std::vector<const RackHexField*> fieldsToVisit;
  const auto hold = [&](const RackHexField* field) {
    if (!field || !field->CurrentBubble() || emptyFields.contains(field)) return;
    const bool isNew = held.insert(field).second;
    if (isNew) fieldsToVisit.push_back(field);
  };
  for (const RackHexField* field : rack.Fields()) {
    const IBubble* bubble = field->CurrentBubble();
    const bool isAnchor = bubble && bubble->GetBubbleComponent<IAnchorPoint>();
    if (field->Row() == 0 || isAnchor) hold(field);
  }
  // Each held bubble also holds its neighbours, but a ghost only holds other ghosts.
  while (!fieldsToVisit.empty()) {
    const RackHexField* field = fieldsToVisit.back();
    fieldsToVisit.pop_back();
    const bool isGhosting = field->CurrentBubbleStatus() == BubbleStatus::Ghosting;
    for (HexOrientation::Direction direction : HexOrientation::AllDirections) {
      const RackHexField* neighbour = field->Neighbour(direction);
      if (!neighbour) continue;
      const bool isNeighbourGhosting = neighbour->CurrentBubbleStatus() == BubbleStatus::Ghosting;
      if (!isGhosting || isNeighbourGhosting) hold(neighbour);
    }
  }
  return held;
}

bool AllBubblesAreHeld(const Rack& rack) {
  const FieldSet held = HeldFields(rack);
  const auto mustDrop = [&held](const RackHexField* field) {
    const BubbleType type = field->CurrentBubbleType();
    const bool isIgnored = BubbleTypeExtension::IsBarrier(type) || BubbleTypeExtension::IsBossBubble(type);
    return field->CurrentBubble() && !isIgnored && !held.contains(field);
  };
  return std::none_of(rack.Fields().begin(), rack.Fields().end(), mustDrop);
}

void DropJudge::Watch(const Rack& watched) {
  rack = &watched;
  for (RackHexField* field : watched.Fields())
    field->OnBubbleWasRemoved.RegisterListener(Engine::Listen<&DropJudge::CheckRemovedBubble>(this));
}

/// Counts a drop as wrong if the bubble is in the top row, or next to a bubble that could hold it.
/// See-through ghosts don't count, as they only hold each other.
void DropJudge::CheckRemovedBubble(RackHexField* field, IBubble* bubble) {
  if (!bubble || bubble->IsProxy() || bubble->CurrentState() != BubbleState::Dropping) return;
  const ExecutedTurnAction reasonForDrop = bubble->ReasonForBubbleBeingConvertedToEnergy();
  if (reasonForDrop == ExecutedTurnAction::DropByWinningGame) return;  // a won level drops all bubbles
  if (field->Row() > 0 && !field->HasNeighbourWithBubble()) return;    // nothing could hold it
  const FieldSet heldFields = HeldFields(*rack);
  const auto isHeldFrom = [&](HexOrientation::Direction direction) {
    const RackHexField* neighbour = field->Neighbour(direction);
    return heldFields.contains(neighbour) && neighbour->CurrentBubbleStatus() != BubbleStatus::Ghosting;
  };
  const bool shouldHaveStayed =
      field->Row() == 0 || std::ranges::any_of(HexOrientation::AllDirections, isHeldFrom);
  if (shouldHaveStayed) ++wrongDrops;
}

// ---- blasts

static void AddNewNeighbours(const RackHexField& field, std::vector<const RackHexField*>& fields) {
  for (HexOrientation::Direction direction : HexOrientation::AllDirections) {
    const RackHexField* neighbour = field.Neighbour(direction);
    if (neighbour && std::ranges::find(fields, neighbour) == fields.end()) fields.push_back(neighbour);
  }
}

/// Returns the fields that are less than `radius` steps from the centre.
static std::vector<const RackHexField*> FieldsWithin(const RackHexField& center, int radius) {
  std::vector<const RackHexField*> fields{&center};
  // Each step adds the neighbours of the fields that the previous step has added.
  std::size_t index = 0;
  for (int steps = 1; steps < radius; ++steps) {
    const std::size_t endOfPreviousStep = fields.size();
    for (; index < endOfPreviousStep; ++index) AddNewNeighbours(*fields[index], fields);
  }
  return fields;
}

/// Listens to one fireball or bomb.
struct BlastJudge::Blast : Engine::Tracked {
  int radius = 0;
  int* incompleteBlasts = nullptr;  // the judge's count

  /// Called when the blast has destroyed all that it should.
  void CheckFields(RackHexField* center) {
    const auto holdsSurvivor = [](const RackHexField* field) {
      const IBubble* bubble = field->CurrentBubble();
      return bubble && bubble->CurrentState() == BubbleState::Idle && !bubble->IsIndestructible();
    };
    if (std::ranges::any_of(FieldsWithin(*center, radius), holdsSurvivor)) ++*incompleteBlasts;
  }
};

BlastJudge::BlastJudge() = default;
BlastJudge::~BlastJudge() = default;

void BlastJudge::Watch(const Rack& rack, const IBubble* shot) {
  WatchBubble(shot);
  for (const RackHexField* field : rack.Fields()) WatchBubble(field->CurrentBubble());
}

/// If the bubble can explode, makes the judge check its next blast.
void BlastJudge::WatchBubble(const IBubble* bubble) {
  using FireBall = BubbleComponents::BubbleComponentFireBall;
  auto* fireball = bubble ? bubble->GetBubbleComponent<FireBall>() : nullptr;
  if (!fireball) return;
  std::unique_ptr<Blast>& blast = blasts[fireball];
  if (!blast) blast = std::make_unique<Blast>();
  blast->radius = fireball->GetImpactExtent();
  blast->incompleteBlasts = &incompleteBlasts;  // CheckFields adds to this count
  fireball->OnExploded().RegisterListener(Engine::Listen<&Blast::CheckFields>(blast.get()));
}

}  // namespace QIV::Debug
