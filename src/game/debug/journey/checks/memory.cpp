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
constexpr double secondsOfAnHour = 3600, secondsOfLastMeasuring = 60;
constexpr double secondsOfPassingNeeds = 600;  // a heap that is too large has this long to shrink
constexpr double mostGrowth = 0.05;
constexpr double mostGrowthForOtherGoals = 0.08;  // the journey may end on an island that needs more memory

using CountsByClass = std::map<std::string_view, int>;

/// The heap in one run of the game. The memory of the whole process would vary more, as it includes pages of
/// bundles, which the system frees at any time.
struct HeapByHour {
  double mostGrowth = mostGrowthForOtherGoals;
  int start = 0, hours = 0;
  double afterFirstHour = 0;
  CountsByClass behavioursThen = {};
};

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
  constexpr std::size_t shown = 10;
  std::vector<std::pair<int, std::string_view>> growth;
  for (const auto& [name, count] : CountBehaviours()) {
    const auto then = before.find(name);
    growth.emplace_back(count - (then == before.end() ? 0 : then->second), name);
  }
  std::ranges::sort(growth, std::greater());
  growth.resize(std::min(growth.size(), shown));
  std::string text;
  for (const auto& [more, name] : growth)
    if (more > 0) text += " +" + std::to_string(more) + ' ' + std::string(name);
  return text;
}

std::string TenthsOfMegabytes(double bytes) {
  char text[32];
  std::snprintf(text, sizeof text, "%.1f MB", bytes / 1e6);
  return text;
}

/// Whether the island is shown, and no other screen is open.
bool IsOnTheIsland() { return dynamic_cast<Metagame::UI::MetagameUI*>(Sight::OpenTopScreen()); }

void MeasureHeap(Robot& robot) {
  if (Engine::Graphics::Drawing()) return;  // when drawing, most of the heap belongs to the graphics driver
  auto& heap = robot.Memory<HeapByHour>();
  if (heap.start != robot.Starts()) heap = {.mostGrowth = heap.mostGrowth, .start = robot.Starts()};
  if (Engine::Frame::Time() < (heap.hours + 1) * secondsOfAnHour || !IsOnTheIsland()) return;
  const double now = static_cast<double>(Engine::Memory::HeapInUse());
  const bool isTooMuch = heap.hours > 0 && now > heap.afterFirstHour * (1 + heap.mostGrowth);
  const double sinceHour = Engine::Frame::Time() - (heap.hours + 1) * secondsOfAnHour;
  if (isTooMuch && sinceHour < secondsOfPassingNeeds) return;
  const std::string text =
      "the heap uses " + TenthsOfMegabytes(now) + " after hour " + std::to_string(++heap.hours);
  robot.Note(text);
  if (heap.hours == 1) {
    heap.afterFirstHour = now;
    heap.behavioursThen = CountBehaviours();
  } else if (isTooMuch) {
    robot.Fail(text + ", but used " + TenthsOfMegabytes(heap.afterFirstHour) +
               " after hour 1; new objects since then:" + MostGrown(heap.behavioursThen));
  }
}

const Check memoryCheck("memory", MeasureHeap);

/// Reached after `number` hours of play, even if the game was restarted in between. When all levels are won,
/// this goal calls NoteProgress(), as the journey would fail after a minute without progress.
const Goal hoursGoal("hours", /*takesNumber=*/true, [](Robot& robot, int number) {
  robot.Memory<HeapByHour>().mostGrowth = mostGrowth;
  if (dynamic_cast<Metagame::UI::EndOfContentUI*>(Sight::OpenTopScreen())) robot.NoteProgress();
  return robot.Time() > number * secondsOfAnHour + secondsOfLastMeasuring && IsOnTheIsland();
});
}  // namespace

}  // namespace QIV::Debug
