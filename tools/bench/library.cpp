#include <unordered_map>

#include "bench/bench.h"
#include "game/collections/fast_list_of_uniques.h"
#include "game/core/listeners/ordered_event_list.h"
#include "game/util/fresh.h"
#include "game/util/probability_range.h"
#include "game/util/string_builder.h"

namespace {

using namespace Vexo;
using Engine::Random;

/// The time of our look-up divided by that of the standard map, for the same keys in the same run.
double LookUpTimeVsStandardMap(int count) {
  Random random;
  random.Seed(1);
  GCFree::IntByInt ours(count);
  std::unordered_map<int, int> standard;
  while (ours.Count() < count) ours.Set(random.Int(0, 100000), ours.Count());
  for (auto [key, value] : ours) standard[key] = value;
  std::vector<int> keysToFind;
  for (int i = 0; i < 4096; ++i) keysToFind.push_back(ours.GetKeyAtIndex(random.Int(0, count)));

  volatile int lastSum = 0;  // so that the compiler can't leave the loops out
  auto measure = [&](auto&& find) {
    return Bench::MicrosecondsPerCall(/*calls=*/50, [&] {
      int sum = 0;
      for (int key : keysToFind) sum += find(key);
      lastSum = sum;
    });
  };
  const double ourTime = measure([&](int key) { return ours[key]; });
  return ourTime / measure([&](int key) { return standard.find(key)->second; });
}

const Bench::Figure few("look-up in 8 keys vs. std::unordered_map", "times", Bench::AtMost(1),
                        [] { return LookUpTimeVsStandardMap(8); });
const Bench::Figure some("look-up in 26 keys vs. std::unordered_map", "times", Bench::AtMost(1),
                         [] { return LookUpTimeVsStandardMap(26); });
const Bench::Figure many("look-up in 301 keys vs. std::unordered_map", "times", Bench::AtMost(1),
                         [] { return LookUpTimeVsStandardMap(301); });
const Bench::Figure most("look-up in 2,000 keys vs. std::unordered_map", "times", Bench::AtMost(1),
                         [] { return LookUpTimeVsStandardMap(2000); });

struct Screen : Engine::Tracked {
  void Show(int value) { text.OverwriteWithFormat("{0} / {1:.0}", value, 0.5f * static_cast<float>(value)); }
  GCFree::Strings::StringBuilder text{20};
};

/// Returns the number of heap allocations when the collections are used as in a level. From the second round
/// on, they reuse their memory.
double AllocationsOfCollections() {
  Screen screen;
  const auto showOnScreen = Engine::Listen<&Screen::Show>(&screen);
  Fresh<int> score(0);
  EventList<int> onNewScore;
  OrderedEventList<int> onMatch;
  ProbabilityRange<int> colours({{1}, {2}, {3}, {4}});
  GCFree::IntByInt clusters;
  GCFree::FastListOfUniques<int> fields;
  // Despite its name, Get() registers a listener: from now on, score.Set() calls all listeners of
  // `onNewScore`.
  score.Get(/*callbackReceiver=*/&screen, onNewScore.CachedAction_CallListeners());
  return Bench::AllocationsPerCall(/*calls=*/100, [&] {
    onNewScore.RegisterListener(showOnScreen);
    onMatch.RegisterListener(showOnScreen, /*order=*/3);
    for (int i = 0; i < 50; ++i) {
      const int colour = colours.GetRandomElement(Random::Gameplay(), /*probabilityReduction=*/15);
      clusters.Set(i, colour);
      fields.Add(50 - i);
      score.Set(score + colour);
      onMatch.CallListeners(i);
    }
    for (int i : fields) clusters.Remove(i);
    clusters.Clear();
    fields.Clear();
    onNewScore.DeregisterListener(showOnScreen);
    onMatch.DeregisterListener(showOnScreen);
  });
}

const Bench::Figure libraryHeap("lists, maps, random choices, texts: allocations", "", Bench::AtMost(0),
                                AllocationsOfCollections);

}  // namespace
