// A game that is never closed doesn't grow. Its pools do, up to the largest level and island that it meets.
#include "engine/base/memory.h"
#include "engine/scene/frame.h"
#include "game/debug/journey/rule.h"
#include "game/metagame/screens/end_of_content_ui.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/player/user_service.h"

namespace QIV::Debug {

namespace {
constexpr double secondsOfAnHour = 3600, secondsOfLastMeasuring = 60;
constexpr double mostGrowth = 0.05;
constexpr double memoryOfWholeGame = 300e6;  // bytes: what it may take with its pictures, which a robot lacks

struct HeapByHour {
  bool isTheGoal = false;  // other journeys only note the heap: the bound is for ten hours
  int start = 0;
  int hours = 0;  // of this start, that have been measured
  double afterFirstHour = 0;
  std::optional<double> afterLastLevel = {};
};

std::string TenthsOfMegabytes(double bytes) {
  char text[32];
  std::snprintf(text, sizeof text, "%.1f MB", bytes / 1e6);
  return text;
}

/// With nothing open.
bool IsOnTheIsland() { return dynamic_cast<Metagame::UI::MetagameUI*>(Sight::StandingScreen()); }

void MeasureHeap(Robot& robot) {
  auto& heap = robot.Memory<HeapByHour>();
  if (heap.start != robot.Starts()) heap = {.isTheGoal = heap.isTheGoal, .start = robot.Starts()};
  if (Engine::Frame::Time() < (heap.hours + 1) * secondsOfAnHour || !IsOnTheIsland()) return;
  const double now = static_cast<double>(Engine::Memory::HeapInUse());
  if (++heap.hours == 1) heap.afterFirstHour = now;
  if (!heap.afterLastLevel && Backend::UserService::Instance().ReachedEndOfLevelContent())
    heap.afterLastLevel = now;
  const std::string text =
      "the heap has " + TenthsOfMegabytes(now) + " after hour " + std::to_string(heap.hours);
  robot.Note(text);
  if (!heap.isTheGoal) return;
  if (now - heap.afterFirstHour > memoryOfWholeGame * mostGrowth)
    robot.Fail(text + ", and had " + TenthsOfMegabytes(heap.afterFirstHour) + " after the first");
  if (now > heap.afterLastLevel.value_or(now) * (1 + mostGrowth))
    robot.Fail(text + ", and had " + TenthsOfMegabytes(*heap.afterLastLevel) + " after the last level");
}

const Check memoryCheck("memory", MeasureHeap);

/// Of play, in all starts. It may lie past the end of content, where the game can only say so again.
const Goal hoursGoal("hours", /*takesNumber=*/true, [](Robot& robot, int number) {
  robot.Memory<HeapByHour>().isTheGoal = true;
  if (dynamic_cast<Metagame::UI::EndOfContentUI*>(Sight::StandingScreen())) robot.NoteProgress();
  return robot.Time() > number * secondsOfAnHour + secondsOfLastMeasuring && IsOnTheIsland();
});
}  // namespace

}  // namespace QIV::Debug
