#include "game/util/fresh.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/base/memory.h"

namespace Vexo {
namespace {

std::string heard;

struct Counter : Engine::Tracked {
  explicit Counter(char name) : name(name) {}
  void Show(int value) {
    heard += name + std::to_string(value) + ' ';
    if (const auto now = act) now(value);
  }
  Fresh<int>::CallBack Listener() { return Engine::Listen<&Counter::Show>(this); }
  void Watch(ReadOnlyFresh<int>& value) { value.Get(this, Listener()); }
  char name;
  std::function<void(int)> act;
};

struct Counters {
  Counter a{'A'}, b{'B'}, c{'C'};
};

struct FreshTest : testing::Test {
  FreshTest() { heard.clear(); }
  std::string Heard() { return std::exchange(heard, {}); }
};

TEST_F(FreshTest, TellsTheCurrentValueAtOnceAndThenEachThatIsSet) {
  Counters s;
  Fresh<int> lives;
  s.a.Watch(lives);
  EXPECT_FALSE(lives.HasValue());
  EXPECT_EQ(Heard(), "");
  EXPECT_EQ(lives.Set(3, false), 3) << "the first value must always be reported";
  s.b.Watch(lives);
  EXPECT_EQ(Heard(), "A3 B3 ");
  lives.Set(3);
  EXPECT_EQ(Heard(), "A3 B3 ");
  lives.Set(3, false);
  EXPECT_EQ(Heard(), "");
  lives.DontRunCallbackOnFirstSubscribe();
  s.c.Watch(lives);
  lives.Unsubscribe(s.a.Listener());
  EXPECT_EQ(lives.Set(4, false) + lives, 8);
  EXPECT_EQ(Heard(), "B4 C4 ");
}

TEST_F(FreshTest, DropsWhoeverIsNoLongerInterested) {
  Counters s;
  Engine::Tracked label;
  Fresh<int> score(0);
  bool interested = true;
  score.Get([&] { return interested; }, s.a.Listener());
  score.Get(&label, s.b.Listener());
  s.c.Watch(score);
  EXPECT_EQ(Heard(), "A0 B0 C0 ");
  interested = false;
  label.MarkDestroyed();
  score.Set(1);
  interested = true;
  score.Set(2);
  EXPECT_EQ(Heard(), "C1 C2 ");
}

TEST_F(FreshTest, BearsChangesWhileItTells) {
  Counters s;
  Fresh<int> score;
  s.a.Watch(score);
  s.b.Watch(score);
  s.a.act = [&](int value) {
    if (value == 1) s.c.Watch(score), score.Set(2);
  };
  score.Set(1);
  EXPECT_EQ(Heard(), "A1 C1 A2 B2 C2 B1 ")
      << "each watcher must hear each value once, also if added during a call";
  s.a.act = [](int) { throw 1; };
  EXPECT_THROW(score.Set(5), int);
  EXPECT_EQ(score, 5);
  EXPECT_EQ(Heard(), "A5 ");
  s.a.act = [&](int) { s.b.MarkDestroyed(); };
  score.Set(6);
  EXPECT_EQ(Heard(), "A6 C6 ");
}

TEST_F(FreshTest, TellsWithoutTheHeap) {
  Engine::Tracked who;
  Fresh<int> score(0);
  int sum = 0;
  struct Adder : Engine::Tracked {
    explicit Adder(int& sum) : sum(sum) {}
    void Add(int value) { sum += value; }
    int& sum;
  } adder(sum);
  for (int i = 0; i < 3; ++i) score.Get(&who, Engine::Listen<&Adder::Add>(&adder));
  score.Set(1);
  const auto before = Engine::Memory::Allocations();
  for (int i = 0; i < 10; ++i) score.Set(i);
  EXPECT_EQ(Engine::Memory::Allocations(), before);
  EXPECT_EQ(sum, 3 + 3 * 45);
}

TEST_F(FreshTest, TakesNegativeZeroForAChange) {
  Fresh<float> value(0.f);
  value.Set(-0.f, false);
  EXPECT_TRUE(std::signbit(value.Value()));
}

}  // namespace
}  // namespace Vexo
