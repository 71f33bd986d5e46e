// An independent check of which bubbles the rack holds.
#pragma once
#include <set>

namespace QIV::Gameplay {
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

}  // namespace QIV::Debug
