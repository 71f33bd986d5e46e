#pragma once

namespace QIV::Debug {

/// Switches the check in lessons.cpp on. Kept per device (Robot::Memory).
struct LessonWatch {
  bool on = false;
};

}  // namespace QIV::Debug
