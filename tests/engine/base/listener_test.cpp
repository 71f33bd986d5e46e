#include "engine/base/listener.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/answer.h"
#include "engine/base/memory.h"

namespace Engine {
namespace {

struct IThing {
  virtual ~IThing() = default;
  virtual int Kind() = 0;
};
struct First : Tracked {
  int n = 0;
  void FromBase() { ++n; }
};
struct Second {
  virtual ~Second() = default;
  int x = 1;
};
std::string out;
struct Thing : First, Second, IThing {
  Signal<>* signal = nullptr;
  void A() { out += 'A'; }
  void B() { out += 'B'; }
  void Same1() { ++n; }
  void Same2() { ++n; }
  void Tile(int index, const std::string& s) { out += std::to_string(index) + s; }
  void Wipe() { out += 'W', signal->RemoveAll(); }
  void AddsA() { out += '+', signal->Add(Listen<&Thing::A>(this)); }
  void Throws() { throw std::runtime_error("inside"); }
  int Kind() override { return 7; }
};
void Free(int n) { out += std::to_string(n); }

TEST(Listener, IsEqualWhenTargetFunctionAndBoundValueAre) {
  static_assert(sizeof(Listener<>) == 32 && sizeof(Ref<Thing>) == 16);
  Thing x, y;
  EXPECT_EQ(Listen<&Thing::A>(&x), Listen<&Thing::A>(&x));
  EXPECT_NE(Listen<&Thing::A>(&x), Listen<&Thing::A>(&y));
  EXPECT_NE(Listen<&Thing::Same1>(&x), Listen<&Thing::Same2>(&x))
      << "functions with equal bodies must be different listeners";
  EXPECT_EQ(Listen<&Thing::FromBase>(&x), Listen<&First::FromBase>(static_cast<First*>(&x)));
  EXPECT_EQ((Listen<&Thing::Tile>(&x, 1)), (Listen<&Thing::Tile>(&x, 1)));
  EXPECT_NE((Listen<&Thing::Tile>(&x, 1)), (Listen<&Thing::Tile>(&x, 2)));
}

TEST(Signal, CallsOldestFirstAndBearsChangesDuringTheCall) {
  Thing x;
  Signal<> s;
  x.signal = &s;
  auto run = [&] { return out.clear(), s(), out; };
  s.Add(Listen<&Thing::A>(&x));
  s.Add(Listen<&Thing::B>(&x));
  s.Add(Listen<&Thing::A>(&x));
  EXPECT_EQ(run(), "ABA");
  s.Remove(Listen<&Thing::A>(&x));
  s.Add(Listen<&Thing::AddsA>(&x));
  EXPECT_EQ(run(), "AB+") << "a listener added during a call must wait for the next call";
  EXPECT_EQ(run(), "AB+A");
  s.RemoveAll();
  s.Add(Listen<&Thing::Wipe>(&x));
  s.Add(Listen<&Thing::A>(&x));
  EXPECT_EQ(run(), "W");
  EXPECT_EQ(s.Count(), 0u);
  Log::Quiet(true);
  s.Add(Listen<&Thing::Throws>(&x));
  s.Add(Listen<&Thing::B>(&x));
  EXPECT_EQ(run(), "B") << "a listener that throws must not stop the others";

  Signal<int> numbers;
  numbers.Add(Listen<&Free>());
  out.clear();
  numbers(4);
  EXPECT_EQ(out, "4");
}

TEST(Ref, ReadsAsNoneOnceItsObjectIsGone) {
  Thing x;
  Signal<> s;
  Ref<IThing> thing;
  {
    Thing gone;
    s.Add(Listen<&Thing::A>(&gone));
    s.Add(Listen<&Thing::B>(&x));
    thing = &gone;
    IThing* plain = &gone;
    EXPECT_EQ(Ref<IThing>(plain), thing);
    EXPECT_EQ(thing->Kind(), 7);
  }
  Thing successor;  // reuses the old object's slot, but `thing` stays null
  EXPECT_FALSE(thing);
  EXPECT_THAT([&] { thing->Kind(); },
              testing::ThrowsMessage<MissingObject>(testing::StartsWith("a missing Engine::")));
  Second untracked;
  EXPECT_THROW(Ref<Second>{&untracked}, UntrackedObject);
  out.clear();
  s();
  EXPECT_EQ(out, "B");
  EXPECT_EQ(s.Count(), 1u);
}

TEST(Answer, RunsOnceAndNotWhenTheAskerIsGone) {
  static_assert(!std::is_constructible_v<Answer<int>, void (*)(int)>, "somebody must ask");
  int got = 0;
  Answer<int> kept;
  kept(1);
  {
    Thing asker;
    const auto before = Memory::Allocations();
    kept = {&asker, [&got, by = 2](int n) { got += n * by; }};
    EXPECT_EQ(Memory::Allocations(), before);
    kept(1);
    kept(1);
    EXPECT_EQ(got, 2);
    kept = {&asker, [&got](int n) { got += n; }};
  }
  kept(1);
  EXPECT_EQ(got, 2);
}

}  // namespace
}  // namespace Engine
