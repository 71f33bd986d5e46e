// How the robot plays when we tune prices and rewards. It never pays money, plays for a while each day, takes
// all that is free, and finishes an island, with its pets and chest, before going on to the next.
#pragma once

namespace QIV::Debug {

/// Stored for each robot (see Robot::DeviceMemory). The rules are in rules/thrift.cpp.
struct ThriftyMode {
  static constexpr int mainWinsADay = 10, eventWinsADay = 5;
  bool isOn = false;
  bool makesStrayTaps = false;  // these may choose something too expensive
};

}  // namespace QIV::Debug
