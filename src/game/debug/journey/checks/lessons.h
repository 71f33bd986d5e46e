#pragma once

namespace QIV::Debug {

/// Switches the check in lessons.cpp on for one robot (see Robot::Memory).
struct LessonWatch {
  bool on = false;
};

}  // namespace QIV::Debug
