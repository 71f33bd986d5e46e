// Checks drops and blasts, independently of the rack's own code.
#pragma once
#include <map>
#include <memory>
#include <set>

#include "engine/base/tracked.h"

namespace QIV::Gameplay {
class IBubble;
class Rack;
class RackHexField;
namespace BubbleComponents {
class BubbleComponentFireBall;
}
}  // namespace QIV::Gameplay

namespace QIV::Debug {

using FieldSet = std::set<const Gameplay::RackHexField*>;

/// Returns the fields whose bubbles don't drop, as they are connected with the top row or with an anchor
/// bubble. Counts `emptyFields` as empty. Ghosts that bubbles can pass through ("ghosting") only hold each
/// other.
FieldSet HeldFields(const Gameplay::Rack& rack, const FieldSet& emptyFields = {});
/// Whether each bubble is connected with the top row or with an anchor bubble, so that none must drop.
/// Ignores barriers and bosses.
bool AllBubblesAreHeld(const Gameplay::Rack& rack);

/// Counts the bubbles that the rack drops by mistake, although they are still held (see HeldFields).
class DropJudge : public Engine::Tracked {
 public:
  /// Call this before each turn, since the rack may have new rows.
  void Watch(const Gameplay::Rack& rack);
  int WrongDrops() const { return wrongDrops; }

 private:
  void CheckRemovedBubble(Gameplay::RackHexField* field, Gameplay::IBubble* bubble);

  const Gameplay::Rack* rack = nullptr;
  int wrongDrops = 0;
};

/// Counts the blasts of fireballs and bombs that fail to destroy an unprotected bubble within their radius.
class BlastJudge {
 public:
  BlastJudge();
  ~BlastJudge();
  /// Call this before each turn, with the bubble that will be shot.
  void Watch(const Gameplay::Rack& rack, const Gameplay::IBubble* shot);
  int IncompleteBlasts() const { return incompleteBlasts; }

 private:
  struct Blast;
  void WatchBubble(const Gameplay::IBubble* bubble);

  std::map<const Gameplay::BubbleComponents::BubbleComponentFireBall*, std::unique_ptr<Blast>> blasts;
  int incompleteBlasts = 0;
};

}  // namespace QIV::Debug
