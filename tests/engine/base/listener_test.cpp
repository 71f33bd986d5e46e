/*
 * Checks callbacks to objects that may vanish before they are called: listeners, signals that call
 * them, references and one-time answers. The methods of Thing append to the shared callLog, so one
 * string shows which listeners ran and in what order. It must be cleared before each call that is
 * examined. Objects leave their scope on purpose, to show that signals, references and answers
 * notice it.
 */
#include "engine/base/listener.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/answer.h"
#include "engine/base/memory.h"

namespace Engine {
namespace {

// This interface does not derive from Tracked, though Thing does. A reference to it must therefore
// find the tracked part of the real object.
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
std::string callLog;
// With several bases, the IThing part does not lie at the start of the object, so pointers to the
// two differ in their address.
struct Thing : First, Second, IThing {
  Signal<>* signal = nullptr;
  void A() { callLog += 'A'; }
  void B() { callLog += 'B'; }
  // A linker may merge functions with equal code into one address, so comparing addresses alone
  // could confuse this method with Same2().
  void Same1() { ++n; }
  void Same2() { ++n; }
  void Tile(int index, const std::string& s) { callLog += std::to_string(index) + s; }
  void RemovesAll() { callLog += "(removes all)", signal->RemoveAll(); }
  void AddsA() { callLog += "(adds A)", signal->Add(Listen<&Thing::A>(this)); }
  void Throws() { throw std::runtime_error("inside"); }
  int Kind() override { return 7; }
};
void Free(int n) { callLog += std::to_string(n); }

TEST(Listener, IsEqualIfObjectFunctionAndBoundValueAreEqual) {
  // Fixes both sizes at compile time, so that a new member cannot make them grow unnoticed.
  static_assert(sizeof(Listener<>) == 32 && sizeof(Ref<Thing>) == 16);
  Thing x, y;
  EXPECT_EQ(Listen<&Thing::A>(&x), Listen<&Thing::A>(&x));
  EXPECT_NE(Listen<&Thing::A>(&x), Listen<&Thing::A>(&y));
  EXPECT_NE(Listen<&Thing::Same1>(&x), Listen<&Thing::Same2>(&x))
      << "functions with equal bodies must be different listeners";
  EXPECT_EQ(Listen<&Thing::FromBase>(&x), Listen<&First::FromBase>(static_cast<First*>(&x)));
  // The bound number becomes the first argument, `index`, and it takes part in the comparison.
  EXPECT_EQ((Listen<&Thing::Tile>(&x, 1)), (Listen<&Thing::Tile>(&x, 1)));
  EXPECT_NE((Listen<&Thing::Tile>(&x, 1)), (Listen<&Thing::Tile>(&x, 2)));
}

TEST(Signal, CallsListenersInTheirOrderAndMayBeChangedByThem) {
  Thing x;
  Signal<> signal;
  x.signal = &signal;
  // Clears the log, calls the signal and returns a copy of the log, in this order.
  auto run = [&] { return callLog.clear(), signal(), callLog; };
  signal.Add(Listen<&Thing::A>(&x));
  signal.Add(Listen<&Thing::B>(&x));
  signal.Add(Listen<&Thing::A>(&x));
  EXPECT_EQ(run(), "ABA") << "a listener that was added twice must be called twice";
  // Removes only one of the two equal listeners, the one added last: "ABA" becomes "AB" and not
  // "BA".
  signal.Remove(Listen<&Thing::A>(&x));
  signal.Add(Listen<&Thing::AddsA>(&x));
  EXPECT_EQ(run(), "AB(adds A)") << "a listener added during a call must wait for the next call";
  // The A at the end was added by the run before. This run adds yet another one, which is not
  // heard yet.
  EXPECT_EQ(run(), "AB(adds A)A");

  signal.RemoveAll();
  // This listener removes itself, too, while the signal is still calling it.
  signal.Add(Listen<&Thing::RemovesAll>(&x));
  signal.Add(Listen<&Thing::A>(&x));
  EXPECT_EQ(run(), "(removes all)") << "a removed listener must no longer be called";
  EXPECT_EQ(signal.Count(), 0u);

  Log::Quiet(true);
  // The listener that throws comes first, so B runs only if the signal catches the exception and
  // goes on.
  signal.Add(Listen<&Thing::Throws>(&x));
  signal.Add(Listen<&Thing::B>(&x));
  EXPECT_EQ(run(), "B") << "a listener that throws must not stop the others";

  Signal<int> numbers;
  numbers.Add(Listen<&Free>());
  callLog.clear();
  numbers(4);
  EXPECT_EQ(callLog, "4");
}

TEST(Ref, IsNullOnceItsObjectIsDestroyed) {
  Thing kept;
  Signal<> signal;
  // Declared outside the block, so that it outlives the object it refers to.
  Ref<IThing> reference;
  {
    Thing gone;
    signal.Add(Listen<&Thing::A>(&gone));
    signal.Add(Listen<&Thing::B>(&kept));
    reference = &gone;
    // Here, only the interface pointer is known and not the type Thing, yet the reference must
    // equal the one made from the Thing itself.
    IThing* plain = &gone;
    EXPECT_EQ(Ref<IThing>(plain), reference);
    EXPECT_EQ(reference->Kind(), 7) << "Thing::Kind() returns 7";
  }
  Thing successor;  // reuses the old object's slot, but `reference` stays null
  EXPECT_FALSE(reference);
  EXPECT_THAT([&] { reference->Kind(); },
              testing::ThrowsMessage<MissingObject>(testing::StartsWith("a missing Engine::")));
  // This compiles, as a class derived from Second may well be tracked. Only at run time does it
  // show that this object is not.
  Second untracked;  // not derived from Tracked
  EXPECT_THROW(Ref<Second>{&untracked}, UntrackedObject);

  // the listener of the destroyed object has gone, too
  callLog.clear();
  signal();
  EXPECT_EQ(callLog, "B");
  EXPECT_EQ(signal.Count(), 1u);
}

TEST(Answer, RunsOnceAndOnlyWhileTheObjectThatAskedExists) {
  static_assert(!std::is_constructible_v<Answer<int>, void (*)(int)>, "somebody must ask");
  int sum = 0;
  Answer<int> answer;
  answer(1);  // does nothing, as there is no callback
  {
    Thing asker;
    const auto before = Memory::Allocations();
    // The callback holds a reference and an int. It adds 1 * 2, so the sum is 2 after the first
    // call and would be 4 if the second one ran, too.
    answer = {&asker, [&sum, by = 2](int n) { sum += n * by; }};
    EXPECT_EQ(Memory::Allocations(), before) << "storing a small callback must not allocate";
    answer(1);
    answer(1);
    EXPECT_EQ(sum, 2) << "the second call must do nothing";
    // This answer is still unused when its asker is destroyed. If it ran all the same, the sum
    // would become 3.
    answer = {&asker, [&sum](int n) { sum += n; }};
  }
  answer(1);
  EXPECT_EQ(sum, 2) << "the object that asked is gone";
}

}  // namespace
}  // namespace Engine
