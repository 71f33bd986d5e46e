/*
 * Tests a dictionary that finds values by key and keeps its pairs in the order in which they were
 * added. Small fixed cases pin down positions, error texts, loading, copied references and changes
 * during a loop. A random run then compares the map with a plain vector of pairs, and the last
 * test counts heap allocations. The map is turned into such a vector by its own loop, so these
 * comparisons check the order as well as the content.
 */
#include "game/collections/dictionary.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "engine/base/memory.h"
#include "engine/describe/description.h"

namespace Vexo::GCFree {

namespace Bag {
enum class Item { Doober = -2, Feed = -1, Coins = 1, XP = 4, AimLine = 201 };
Engine::Enum<Item::Doober, Item::AimLine> Names(Item);
struct Contents {
  static void Describe(Engine::Description<Contents>& d) { d.Fields<&Contents::amounts, &Contents::next>(); }
  Dictionary<Item, int> amounts;
  Dictionary<std::string, Engine::Ref<Engine::Tracked>> next;
};
}  // namespace Bag

namespace {

using Bag::Item;
using testing::ElementsAre;

template <class K, class V>
std::vector<std::pair<K, V>> Pairs(const Dictionary<K, V>& map) {
  std::vector<std::pair<K, V>> pairs;
  for (auto [key, value] : map) pairs.emplace_back(key, value);
  return pairs;
}
auto KeyAndValue(Item key, int value) { return std::pair(key, value); }

// Runs the call and returns the text of the error it throws. Catches only `Error`: another type
// escapes and fails the test.
template <class Error, class F>
std::string MessageOf(F call) {
  try {
    call();
  } catch (const Error& error) {
    return error.what();
  }
  return "no error";
}

TEST(Dictionary, KeepsItsPairsInTheOrderInWhichTheyWereAdded) {
  Dictionary<Item, int> map{{Item::XP, 5}, {Item::Coins, 7}, {Item::AimLine, 5}};
  EXPECT_THAT(Pairs(map), ElementsAre(KeyAndValue(Item::XP, 5), KeyAndValue(Item::Coins, 7),
                                      KeyAndValue(Item::AimLine, 5)));
  map.Set(Item::Coins, 8);
  map.Set(Item::Doober, 1);
  EXPECT_EQ(map.GetValueAtIndex(1), 8) << "setting a known key must keep its position";
  EXPECT_TRUE(map.Remove(Item::AimLine));
  EXPECT_FALSE(map.Remove(Item::AimLine)) << "it is no longer there";
  EXPECT_THAT(Pairs(map), ElementsAre(KeyAndValue(Item::XP, 5), KeyAndValue(Item::Coins, 8),
                                      KeyAndValue(Item::Doober, 1)));
  EXPECT_FALSE(map.Remove({Item::XP, 4})) << "a pair must not be removed if its value differs";
  EXPECT_EQ(map.GetIndex(Item::Doober), 2);
  EXPECT_TRUE(map.Remove({Item::XP, 5}));
  // XP was first before its removal. Added again, it goes to the end, as its old place is not
  // kept.
  map.Add(Item::XP, 2);
  EXPECT_THAT(Pairs(map), ElementsAre(KeyAndValue(Item::Coins, 8), KeyAndValue(Item::Doober, 1),
                                      KeyAndValue(Item::XP, 2)));
  EXPECT_EQ(map[Item::Doober], 1);
  EXPECT_THAT(map.Keys().list, ElementsAre(Item::Coins, Item::Doober, Item::XP));
  const auto& same = map;
  map = same;
  EXPECT_EQ(map.Count(), 3) << "assigning a map to itself must keep its pairs";
}

TEST(Dictionary, ThrowsForWrongKeysAndPositions) {
  Dictionary<Item, int> map{{Item::XP, 5}};
  EXPECT_EQ(MessageOf<std::logic_error>([&] { map.Add(Item::XP, 1); }), "key already exists");
  EXPECT_EQ(MessageOf<KeyNotFound>([&] { map[Item::Feed]; }), "Feed");
  EXPECT_EQ(MessageOf<KeyNotFound>([&] { map[Item(77)]; }), "77");
  EXPECT_EQ(MessageOf<std::out_of_range>([&] { map.GetKeyAtIndex(1); }), "1");
  EXPECT_EQ(MessageOf<std::out_of_range>([&] { map.RemoveAtIndex(-1); }), "-1");
  EXPECT_EQ(map[Item::XP], 5);
  int value = 9;
  EXPECT_FALSE(map.TryGetValue(Item::Coins, value));
  EXPECT_EQ(value, 0) << "TryGetValue must reset the value if the key is missing";
}

TEST(Dictionary, CanBeReadFromContentSavedAsJsonAndCopied) {
  Bag::Contents bag;
  const auto& info = Engine::ClassOf<Bag::Contents>();
  const Engine::Tree tree("bag", "amounts XP=5 Doober=-1\n");
  Engine::ReadFields(&bag, info, {}, tree.Lines(), {tree});
  EXPECT_THAT(Pairs(bag.amounts), ElementsAre(KeyAndValue(Item::XP, 5), KeyAndValue(Item::Doober, -1)));
  EXPECT_EQ(Engine::ToJsonText(bag), R"({"amounts":{"XP":5,"Doober":-1},"next":{}})");
  // Reading replaces the whole dictionary: XP and Doober are gone afterwards, not merged with
  // Coins.
  Engine::FromJsonText(bag, R"({"amounts":{"Coins":2}})");
  EXPECT_THAT(Pairs(bag.amounts), ElementsAre(KeyAndValue(Item::Coins, 2)));

  // If a copied value refers to a part of the original, its copy refers to the part of the copy.
  Engine::Tracked part, partOfCopy, stranger;
  bag.next.Load({{"a", &part}, {"b", &stranger}});
  Engine::CopyMap copiedObjects;
  // Only `part` gets a counterpart here. `stranger` is not in this map, so the copy must go on
  // referring to the same object.
  copiedObjects.Add(part, partOfCopy);
  Bag::Contents copy;
  Engine::CopyValue(copy, bag, copiedObjects);
  EXPECT_EQ(copy.next["a"], Engine::Ref<Engine::Tracked>(&partOfCopy));
  EXPECT_EQ(copy.next["b"], Engine::Ref<Engine::Tracked>(&stranger));
}

TEST(Dictionary, LoadIgnoresTheSecondPairWithTheSameKey) {
  Engine::Log::Quiet(true);
  Dictionary<Item, bool> flags{{Item::Feed, true}};
  // Feed vanishes, as Load replaces the earlier pairs. Of the two pairs for XP the first wins, so
  // its value stays true and Coins follows at position 1.
  flags.Load({{Item::XP, true}, {Item::XP, false}, {Item::Coins, true}});
  EXPECT_THAT(flags.Keys().list, ElementsAre(Item::XP, Item::Coins));
  EXPECT_THAT(flags.Values().list, ElementsAre(true, true));
}

TEST(Dictionary, HoldsTextsAndValuesThatCannotBeCopied) {
  Dictionary<std::string, std::string> text;
  text.Add("Pet20", "a name that is long enough to live on the heap");
  EXPECT_EQ(&text["Pet20"], &text.Values()[0]) << "the text must not be copied when it is read";
  Dictionary<Item, std::unique_ptr<int>> owned;
  // A unique_ptr can only be moved, so this compiles only as long as neither Add nor the lookup
  // copies a value.
  owned.Add(Item::XP, std::make_unique<int>(3));
  EXPECT_EQ(*owned[Item::XP], 3);
}

TEST(Dictionary, MayGrowOrBeClearedDuringALoop) {
  IntByInt map{{1, 1}, {2, 2}};
  int seen = 0;
  // Key 1 adds 3, key 2 adds 4 and so on up to 39, which adds 41. The storage may have to grow on
  // the way, so the loop must not depend on where the pairs lay when it began.
  for (auto [key, value] : map) {
    ++seen;
    if (key < 40) map.Add(key + 2, value);
  }
  // Now there are the keys from 1 to 41.
  EXPECT_EQ(seen, 41) << "a loop must visit pairs that are added during it";

  // The second value is 2, so the map is emptied while the loop stands in its middle. The loop
  // must then end by itself.
  for (int value : map.Values())
    if (value == 2) map.Clear();
  EXPECT_FALSE(map.ContainsKey(1));
}

TEST(Dictionary, BehavesLikeAPlainListOfPairsAfterRandomChanges) {
  std::mt19937 random(1);
  for (int round = 0; round < 200; ++round) {
    IntByInt map;
    std::vector<std::pair<int, int>> model;
    // With few keys, the steps often hit a known one; with up to 400, the map has to grow.
    const unsigned keys = 1 + random() % 400;
    for (int step = 0; step < 2000; ++step) {
      const int key = static_cast<int>(random() % keys) - 3, value = static_cast<int>(random() % 5);
      const auto at = std::find_if(model.begin(), model.end(), [&](auto& pair) { return pair.first == key; });
      const bool known = at != model.end();
      switch (random() % 8) {
        case 0:
        case 1:
        case 2:
          map.Set(key, value);
          known ? void(at->second = value) : void(model.emplace_back(key, value));
          break;
        case 3:
        case 4:
          ASSERT_EQ(map.Remove(key), known);
          if (known) model.erase(at);
          break;
        case 5:
          // `value` serves as a position here, from 0 to 4. RemoveAtIndex would throw for one at
          // or beyond the count.
          if (value >= map.Count()) break;
          map.RemoveAtIndex(value);
          model.erase(model.begin() + value);
          break;
        case 6: {
          // If the copy shared its storage with the map, Clear would empty both. The model stays
          // as it is, so pairs and order must survive the round trip.
          IntByInt copy = map;
          map.Clear();
          map = std::move(copy);
          break;
        }
        default:
          ASSERT_EQ(map.ContainsKey(key), known);
          ASSERT_EQ(map.Find(key) ? *map.Find(key) : -1, known ? at->second : -1);
      }
    }
    ASSERT_EQ(Pairs(map), model);
    for (auto& [key, value] : model) ASSERT_EQ(map[key], value);
  }
}

TEST(Dictionary, AllocatesNothingOnceItHasReachedItsSize) {
  IntByInt map(301);
  Dictionary<std::string, int> text;
  for (int i = 0; i < 50; ++i)
    text.Add("a catalog id that is longer than a short string " + std::to_string(i), i);
  const auto before = Engine::Memory::Allocations();
  int sum = 0;
  for (int round = 0; round < 10; ++round) {
    map.Clear();
    for (int i = 0; i < 301; ++i) map.Add(i * 7, i);
    for (auto [key, value] : map)
      for (int other : map.Values()) sum += (key + value + other) % 3;
    // Takes 20 pairs out and appends them again, so the count returns to 301 and the room from the
    // start suffices.
    for (int i = 0; i < 20; ++i) map.Remove(i * 7), map.Set(i * 7, i);
    // The literal is too long for a string without heap storage, so the lookup must manage without
    // making a std::string of it.
    sum += text["a catalog id that is longer than a short string 7"];
  }
  EXPECT_EQ(Engine::Memory::Allocations(), before);
  EXPECT_GT(sum, 0);  // uses the result, so that the compiler can't leave out the loops
}

}  // namespace
}  // namespace Vexo::GCFree
