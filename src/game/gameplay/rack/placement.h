// Finds the field where a shot settles.
#pragma once
#include "engine/base/math.h"

namespace QIV::Gameplay {

class Rack;
class RackHexField;

/// Returns the neighbour of `hitField` on the side that the shot has touched. In a crowded corner, this field
/// may be null or occupied.
RackHexField* FieldBesideHit(const RackHexField& hitField, Engine::Vec3 position,
                             Engine::Vec2 flightDirection);
/// Returns the nearest free field of the top row, or an occupied field if the row is full.
RackHexField* FieldInTopRow(const Rack& rack, Engine::Vec3 position);
/// Returns the field where a shot settles. This is the result of FieldBesideHit, or of FieldInTopRow if
/// `hitField` is null. If that field isn't free, returns the nearest free field in the top row or beside a
/// bubble. Returns null if the rack is full.
RackHexField* FieldForShot(const Rack& rack, Engine::Vec3 position, const RackHexField* hitField,
                           Engine::Vec2 flightDirection);

}  // namespace QIV::Gameplay
