// Finds the field where a shot settles.
#pragma once
#include "engine/base/math.h"

namespace QIV::Gameplay {

class Rack;
class RackHexField;

/// Returns the field on the side of `hit` that the shot has touched. In a crowded corner, this field may be
/// null or occupied.
RackHexField* FieldBesideHit(const RackHexField& hit, Engine::Vec3 position, Engine::Vec2 flight);
/// Returns the nearest free field of the top row, or an occupied one when the row is full.
RackHexField* FieldInTopRow(const Rack& rack, Engine::Vec3 position);
/// Calls FieldBesideHit, or FieldInTopRow when `hit` is null. If that field isn't free, returns the nearest
/// free one in the top row or beside a bubble; null on a full rack.
RackHexField* FieldForShot(const Rack& rack, Engine::Vec3 position, const RackHexField* hit,
                           Engine::Vec2 flight);

}  // namespace QIV::Gameplay
