// The model player for whom we tune prices and rewards: never pays money, plays for a while each day, takes
// all that is free, and finishes an island, with its pets and chest, before going on to the next.
#pragma once

namespace QIV::Debug {

/// One per robot (see Robot::Memory). The rules are in rules/thrift.cpp.
struct Thrift {
  static constexpr int mainWinsADay = 10, eventWinsADay = 5;
  bool on = false;
  bool slips = false;  // makes stray taps, which may choose something too expensive
};

}  // namespace QIV::Debug
