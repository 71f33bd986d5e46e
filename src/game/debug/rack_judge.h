// An independent check of which bubbles the rack holds.
#pragma once
#include <set>

#include "engine/base/tracked.h"

namespace QIV::Gameplay {
class IBubble;
class Rack;
class RackHexField;
}  // namespace QIV::Gameplay

namespace QIV::Debug {

using FieldSet = std::set<const Gameplay::RackHexField*>;

/// Whatever a flood fill reaches from the top row and from anchor bubbles. Fields in `without` count as
/// empty, ghosts hold nobody but ghosts.
FieldSet HeldFields(const Gameplay::Rack& rack, const FieldSet& without = {});
/// Only barriers and bosses may float.
bool HangsAsItShould(const Gameplay::Rack& rack);

/// Counts the bubbles that drop although the flood fill holds them.
class DropJudge : public Engine::Tracked {
 public:
  /// Before each turn, since the rack may have got new rows.
  void Watch(const Gameplay::Rack& rack);
  int WrongDrops() const { return wrongDrops; }

 private:
  void BubbleRemoved(Gameplay::RackHexField* field, Gameplay::IBubble* bubble);

  const Gameplay::Rack* rack = nullptr;
  int wrongDrops = 0;
};

}  // namespace QIV::Debug
