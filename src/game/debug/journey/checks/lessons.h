#pragma once

namespace QIV::Debug {

/// Kept per device (Robot::Memory).
struct LessonWatch {
  bool on = false;
};

}  // namespace QIV::Debug
