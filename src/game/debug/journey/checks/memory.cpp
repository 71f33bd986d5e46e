// Checks that the heap hardly grows in a game that runs for hours.
#include "engine/base/memory.h"
#include "engine/render/graphics.h"
#include "engine/scene/frame.h"
#include "engine/scene/world.h"
#include "game/debug/journey/rule.h"
#include "game/metagame/screens/end_of_content_ui.h"
#include "game/metagame/screens/metagame_ui.h"

namespace QIV::Debug {

namespace {
constexpr double secondsPerHour = 3600, secondsForLastCheck = 60;
constexpr double secondsToShrink = 600;  // a heap that is too large has this long to shrink
constexpr double maxGrowth = 0.05;
constexpr double maxGrowthForOtherGoals = 0.08;  // the journey may end on an island that needs more memory

using CountsByClass = std::map<std::string_view, int>;

/// The heap in one run of the game. The memory of the whole process would vary more, as it includes pages of
/// bundles, which the system frees at any time.
struct HeapByHour {
  double maxGrowth = maxGrowthForOtherGoals;
  int startNumber = 0;
  int checkedHours = 0;
  double afterFirstHour = 0;
  CountsByClass behavioursAfterFirstHour = {};
};

/// Counts the behaviours of all objects in the open scenes, by class.
CountsByClass CountBehaviours() {
  CountsByClass counts;
  Engine::World::Current().Visit(/*inactiveToo=*/true, [&counts](const Engine::SceneObject& object) {
    for (const auto& behaviour : object.Behaviours()) ++counts[behaviour->Class().name];
    return true;
  });
  return counts;
}

/// The classes with the most new objects: a hint at what has grown.
std::string MostGrown(const CountsByClass& before) {
  constexpr std::size_t maxClasses = 10;
  std::vector<std::pair<int, std::string_view>> growth;
  for (const auto& [name, count] : CountBehaviours()) {
    const auto countBefore = before.find(name);
    growth.emplace_back(count - (countBefore == before.end() ? 0 : countBefore->second), name);
  }
  std::ranges::sort(growth, std::greater());
  growth.resize(std::min(growth.size(), maxClasses));
  std::string text;
  for (const auto& [newObjects, name] : growth)
    if (newObjects > 0) text += " +" + std::to_string(newObjects) + ' ' + std::string(name);
  return text;
}

std::string TenthsOfMegabytes(double bytes) {
  char text[32];
  std::snprintf(text, sizeof text, "%.1f MB", bytes / 1e6);
  return text;
}

/// Whether the island is shown, and no other screen is open.
bool IsOnTheIsland() { return dynamic_cast<Metagame::UI::MetagameUI*>(Sight::TopScreen()); }

/// Notes how much memory the heap uses after another hour. Fails the journey if that is too much.
void FinishHour(Robot& robot, HeapByHour& heap, double bytes, bool isTooLarge) {
  ++heap.checkedHours;
  const std::string text =
      "the heap uses " + TenthsOfMegabytes(bytes) + " after hour " + std::to_string(heap.checkedHours);
  robot.Note(text);
  if (heap.checkedHours == 1) {
    heap.afterFirstHour = bytes;
    heap.behavioursAfterFirstHour = CountBehaviours();
  } else if (isTooLarge) {
    robot.Fail(text + ", but used " + TenthsOfMegabytes(heap.afterFirstHour) +
               " after hour 1; new objects since then:" + MostGrown(heap.behavioursAfterFirstHour));
  }
}

/// Runs in every frame. Compares the heap after each hour with the heap after the first hour, while the
/// island is shown. If the heap is too large, looks again in the next frames, as it may still shrink.
void CheckHeapEachHour(Robot& robot) {
  if (Engine::Graphics::Drawing()) return;  // when drawing, most of the heap belongs to the graphics driver
  auto& heap = robot.DeviceMemory<HeapByHour>();
  if (heap.startNumber != robot.StartNumber())  // the game was restarted, so count the hours from 0
    heap = {.maxGrowth = heap.maxGrowth, .startNumber = robot.StartNumber()};
  const double endOfHour = (heap.checkedHours + 1) * secondsPerHour;
  if (Engine::Frame::Time() < endOfHour || !IsOnTheIsland()) return;
  const double bytes = static_cast<double>(Engine::Memory::HeapInUse());
  const bool isTooLarge = heap.checkedHours > 0 && bytes > heap.afterFirstHour * (1 + heap.maxGrowth);
  const bool mayStillShrink = Engine::Frame::Time() < endOfHour + secondsToShrink;
  if (!isTooLarge || !mayStillShrink) FinishHour(robot, heap, bytes, isTooLarge);
}

const Check memoryCheck("memory", CheckHeapEachHour);

/// Reached after `number` hours of play, even if the game was restarted in between. When all levels are won,
/// this goal calls NoteProgress(), as the journey would fail after a minute without progress.
const Goal hoursGoal("hours", /*takesNumber=*/true, [](Robot& robot, int number) {
  robot.DeviceMemory<HeapByHour>().maxGrowth = maxGrowth;
  if (dynamic_cast<Metagame::UI::EndOfContentUI*>(Sight::TopScreen())) robot.NoteProgress();
  return robot.PlayTime() > number * secondsPerHour + secondsForLastCheck && IsOnTheIsland();
});
}  // namespace

}  // namespace QIV::Debug
