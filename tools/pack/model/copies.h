// Reads a line of a model's text: where to place things, and how many copies to make.
#pragma once
#include "pack/model/line.h"

namespace Pack::Model {

/// The keywords that Placement() and Copies() read.
inline constexpr std::string_view placingWords = "at turn tilt lean size ring row along count scatter mirror";

/// Returns the transform that the line sets with `at`, `turn` (about y), `tilt` (about x), `lean` (about z)
/// and `size`.
Mat4 Placement(const TextLine& line);

/// Returns a transform for each copy, or a single transform if the line asks for no copies. With `mirror`,
/// the second half is mirrored.
std::vector<Mat4> Copies(const TextLine& line);
/// Whether one of the line's copies is a mirror image. The bones of the other side move such copies.
bool IsMirrored(const TextLine& line, std::size_t copy, std::size_t copyCount);

Mat4 Rotation(float degrees, Vec3 axis);
Mat4 Translation(Vec3 offset);

}  // namespace Pack::Model
