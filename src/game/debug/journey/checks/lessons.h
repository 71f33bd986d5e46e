#pragma once

namespace QIV::Debug {

/// Switches the check in lessons.cpp on. One per robot (see Robot::Memory).
struct LessonWatch {
  bool on = false;
};

}  // namespace QIV::Debug
