// The place of what a line builds, and of its copies.
#pragma once
#include "pack/model/line.h"

namespace Pack::Model {

/// The words that Placement and Copies read.
inline constexpr std::string_view placingWords = "at turn tilt lean size ring row along count scatter mirror";

/// Returns the transform for at, turn (about y), tilt (about x), lean (about z) and size.
Mat4 Placement(const Line& line);

/// Returns the place of each copy, or a single one for a plain line. With `mirror`, the second half is
/// mirrored.
std::vector<Mat4> Copies(const Line& line);

Mat4 Turned(float degrees, Vec3 axis);
Mat4 Moved(Vec3 way);

}  // namespace Pack::Model
