// An independent check of which bubbles the rack holds.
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

/// Whatever a flood fill reaches from the top row and from anchor bubbles. Fields in `without` count as
/// empty, ghosts hold ghosts alone.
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

/// Counts the blasts of fireballs and bombs that spare a bubble in reach which nothing protects.
class BlastJudge {
 public:
  BlastJudge();
  ~BlastJudge();
  /// Before each turn, with the bubble that will be shot.
  void Watch(const Gameplay::Rack& rack, const Gameplay::IBubble* shot);
  int SparingBlasts() const { return sparingBlasts; }

 private:
  struct Blast;
  void Watch(const Gameplay::IBubble* bubble);

  std::map<const Gameplay::BubbleComponents::BubbleComponentFireBall*, std::unique_ptr<Blast>> blasts;
  int sparingBlasts = 0;
};

}  // namespace QIV::Debug
