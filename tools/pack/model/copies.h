// Where a line stands, and where its copies do.
#pragma once
#include "pack/model/line.h"

namespace Pack::Model {

/// The words that these two read.
inline constexpr std::string_view placingWords = "at turn tilt lean size ring row along count scatter mirror";

/// at, turn (about y), tilt (about x), lean (about z) and size.
Mat4 Placement(const Line& line);

/// One for a plain line. With `mirror` the second half are the mirrored ones.
std::vector<Mat4> Copies(const Line& line);

Mat4 Turned(float degrees, Vec3 axis);
Mat4 Moved(Vec3 way);

}  // namespace Pack::Model
