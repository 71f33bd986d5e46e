#pragma once

namespace QIV::Debug {

/// Switches on the check in lessons.cpp. Stored for each robot (see Robot::DeviceMemory).
struct LessonWatch {
  bool isOn = false;
};

}  // namespace QIV::Debug
