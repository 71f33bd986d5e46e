// Which screens, tutorial steps, purchases and backend functions a robot has met.
#pragma once
#include <map>
#include <string>

namespace QIV::Debug {

/// Stored for each robot (see Robot::DeviceMemory).
struct Coverage {
  std::map<std::string, bool> met;  // copied into JourneyReport::met
};

}  // namespace QIV::Debug
