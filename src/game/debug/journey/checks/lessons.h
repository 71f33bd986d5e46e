#pragma once

namespace QIV::Debug {

/// A Robot::Memory.
struct LessonWatch {
  bool on = false;
};

}  // namespace QIV::Debug
