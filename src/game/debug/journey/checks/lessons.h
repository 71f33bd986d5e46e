#pragma once

namespace QIV::Debug {

/// Switches on the check in lessons.cpp. Stored for each robot (see Robot::Memory).
struct LessonWatch {
  bool on = false;
};

}  // namespace QIV::Debug
