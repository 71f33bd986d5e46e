#include "game/util/fresh.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/base/memory.h"

namespace Vexo {
namespace {

std::string heard;

struct Subscriber : Engine::Tracked {
  explicit Subscriber(char name) : name(name) {}
  void Show(int value) {
    heard += name + std::to_string(value) + ' ';
    if (const auto call = onCall) call(value);
  }
  Fresh<int>::CallBack Listener() { return Engine::Listen<&Subscriber::Show>(this); }
  void SubscribeTo(ReadOnlyFresh<int>& value) { value.Get(this, Listener()); }
  char name;
  std::function<void(int)> onCall;
};

struct Subscribers {
  Subscriber a{'A'}, b{'B'}, c{'C'};
};

struct FreshTest : testing::Test {
  FreshTest() { heard.clear(); }
  /// Returns the calls since the last time: the subscriber's letter with the value that it got.
  std::string TakeCalls() { return std::exchange(heard, {}); }
  static constexpr bool onlyIfChanged = false;  // the value for Set's parameter forceUpdateToSubscribers
};

TEST_F(FreshTest, ASubscriberGetsTheCurrentValueAtOnceAndThenEachThatIsSet) {
  Subscribers subscribers;
  Fresh<int> lives;
  subscribers.a.SubscribeTo(lives);
  EXPECT_FALSE(lives.HasValue());
  EXPECT_EQ(TakeCalls(), "") << "there is no value yet";
  EXPECT_EQ(lives.Set(3, onlyIfChanged), 3);
  subscribers.b.SubscribeTo(lives);
  EXPECT_EQ(TakeCalls(), "A3 B3 ") << "the first value must always be reported";
  lives.Set(3);
  EXPECT_EQ(TakeCalls(), "A3 B3 ") << "by default, Set must report an unchanged value, too";
  lives.Set(3, onlyIfChanged);
  EXPECT_EQ(TakeCalls(), "");

  lives.DontRunCallbackOnFirstSubscribe();  // so C doesn't get the 3
  subscribers.c.SubscribeTo(lives);
  lives.Unsubscribe(subscribers.a.Listener());
  EXPECT_EQ(lives.Set(4, onlyIfChanged), 4);
  EXPECT_EQ(lives, 4);
  EXPECT_EQ(TakeCalls(), "B4 C4 ");
}

TEST_F(FreshTest, DropsASubscriberWhoseConditionFailsOrWhoseObjectIsGone) {
  Subscribers subscribers;
  Engine::Tracked label;
  Fresh<int> score(0);
  bool interested = true;
  score.Get([&] { return interested; },
            subscribers.a.Listener());          // A subscribes for as long as this returns true,
  score.Get(&label, subscribers.b.Listener());  // and B for as long as the label exists
  subscribers.c.SubscribeTo(score);
  EXPECT_EQ(TakeCalls(), "A0 B0 C0 ");
  interested = false;
  label.MarkDestroyed();  // as if it were destroyed
  score.Set(1);
  interested = true;  // too late: A has lost its subscription
  score.Set(2);
  EXPECT_EQ(TakeCalls(), "C1 C2 ");
}

TEST_F(FreshTest, ASubscriberMaySetAnotherValueDuringItsCall) {
  Subscribers subscribers;
  Fresh<int> score;
  subscribers.a.SubscribeTo(score);
  subscribers.b.SubscribeTo(score);
  subscribers.a.onCall = [&](int value) {
    if (value == 1) score.Set(2);
  };
  score.Set(1);
  // A sets the 2 before it is B's turn to get the 1. So B gets the 2 first.
  EXPECT_EQ(TakeCalls(), "A1 A2 B2 B1 ") << "each subscriber must get each value once";
}

TEST_F(FreshTest, ASubscriberMayAddAnotherDuringItsCall) {
  Subscribers subscribers;
  Fresh<int> score;
  subscribers.a.SubscribeTo(score);
  subscribers.b.SubscribeTo(score);
  subscribers.a.onCall = [&](int value) {
    if (value == 1) subscribers.c.SubscribeTo(score);
  };
  score.Set(1);
  EXPECT_EQ(TakeCalls(), "A1 C1 B1 ") << "C must get the current value once, when it subscribes";
  score.Set(2);
  EXPECT_EQ(TakeCalls(), "A2 B2 C2 ");
}

TEST_F(FreshTest, ASubscriberMayThrowOrDestroyAnotherDuringItsCall) {
  Subscribers subscribers;
  Fresh<int> score;
  subscribers.a.SubscribeTo(score);
  subscribers.b.SubscribeTo(score);
  subscribers.c.SubscribeTo(score);
  subscribers.a.onCall = [](int) { throw 1; };
  EXPECT_THROW(score.Set(5), int);
  EXPECT_EQ(score, 5);
  EXPECT_EQ(TakeCalls(), "A5 ");

  subscribers.a.onCall = [&](int) { subscribers.b.MarkDestroyed(); };  // as if B were destroyed
  score.Set(6);
  EXPECT_EQ(TakeCalls(), "A6 C6 ");
}

TEST_F(FreshTest, SettingAValueAllocatesNothing) {
  Engine::Tracked subscriber;
  Fresh<int> score(0);
  int sum = 0;
  struct Adder : Engine::Tracked {
    explicit Adder(int& sum) : sum(sum) {}
    void Add(int value) { sum += value; }
    int& sum;
  } adder(sum);
  for (int i = 0; i < 3; ++i) score.Get(&subscriber, Engine::Listen<&Adder::Add>(&adder));
  score.Set(1);
  const auto before = Engine::Memory::Allocations();
  for (int i = 0; i < 10; ++i) score.Set(i);
  EXPECT_EQ(Engine::Memory::Allocations(), before);
  // Each of the three subscriptions adds the 1, and then the numbers from 0 to 9.
  EXPECT_EQ(sum, 3 * (1 + 45));
}

TEST_F(FreshTest, NegativeZeroIsAChangeFromZero) {
  Fresh<float> value(0.f);
  value.Set(-0.f, onlyIfChanged);
  EXPECT_TRUE(std::signbit(value.Value())) << "-0 must have replaced 0, although they compare equal";
}

}  // namespace
}  // namespace Vexo
