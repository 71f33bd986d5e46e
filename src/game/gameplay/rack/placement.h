// Where a shot settles.
#pragma once
#include "engine/base/math.h"

namespace QIV::Gameplay {

class Rack;
class RackHexField;

/// After a touch of a bubble on the rack: beside it, towards where the shot came from. In a crowded corner
/// the answer may be missing or occupied.
RackHexField* FieldBesideHit(const RackHexField& hit, Engine::Vec3 position, Engine::Vec2 flight);
/// After a touch of the top: the nearest free field of the first row. Occupied when that row is full.
RackHexField* FieldInTopRow(const Rack& rack, Engine::Vec3 position);
/// Either of them, and where they find no room the nearest free field that touches a bubble or the top. None
/// on a full rack. Without a hit field the shot touched the top.
RackHexField* FieldForShot(const Rack& rack, Engine::Vec3 position, const RackHexField* hit,
                           Engine::Vec2 flight);

}  // namespace QIV::Gameplay
