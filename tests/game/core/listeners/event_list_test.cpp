#include <gtest/gtest.h>

#include "engine/base/memory.h"
#include "game/core/listeners/proxy_event_list.h"

namespace {

std::string heard;

/// Writes down that it was called, then does what the test says.
struct NamedListener : Engine::Tracked {
  explicit NamedListener(char name) : name(name) {}
  void Hear() {
    heard += name;
    if (const auto now = act) now();
  }
  Engine::Listener<> Listener() { return Engine::Listen<&NamedListener::Hear>(this); }
  char name;
  std::function<void()> act;
};

struct Listeners {
  NamedListener a{'A'}, b{'B'}, c{'C'}, d{'D'};
};

/// Calls the list. Returns the names of the listeners that were called, and "!" if one of them threw.
template <class List>
std::string CalledBy(List& list) {
  heard.clear();
  try {
    list.CallListeners();
  } catch (int) {
    heard += '!';
  }
  return heard;
}

/// For a listener that calls its list again: encloses the names of the inner call in parentheses.
template <class List>
void CallAgain(List& list) {
  heard += '(';
  list.CallListeners();
  heard += ')';
}

TEST(EventList, CallsEachListenerOnceNewestFirst) {
  Listeners listeners;
  EventList<> list(1);
  for (NamedListener* listener : {&listeners.a, &listeners.b, &listeners.a, &listeners.c})
    list.RegisterListener(listener->Listener());
  EXPECT_EQ(CalledBy(list), "CBA");
  list.DeregisterListener(listeners.b.Listener());
  list.DeregisterListener(listeners.d.Listener());
  EXPECT_EQ(CalledBy(list), "CA");

  EventList<> outer, copy(list);
  outer.RegisterListener(listeners.d.Listener());
  outer.RegisterListener(list.CachedAction_CallListeners());
  EXPECT_EQ(CalledBy(outer), "CAD") << "an event list must be able to listen to another one";
  outer.DeregisterListener(list.CachedAction_CallListeners());
  list.Clear();
  EXPECT_EQ(CalledBy(outer), "D");
  EXPECT_EQ(CalledBy(copy), "CA") << "a copy must keep its listeners when the original is cleared";
}

TEST(EventList, AListenerMayChangeTheListDuringACall) {
  struct {
    const char* name;
    // What C does when it is called, as the newest of the listeners A, B and C.
    std::function<void(EventList<>&, Listeners&)> act;
    // Who is called then, and in the next call of the list: "CBA" means C, B, A, as the newest comes first.
    // A "!" means that one throws, and parentheses enclose a call within a call.
    const char *firstCall, *secondCall;
  } cases[] = {
      {"removes itself",
       [](auto& list, Listeners& listeners) { list.DeregisterListener(listeners.c.Listener()); }, "CBA",
       "BA"},
      {"removes the next listener",
       [](auto& list, Listeners& listeners) { list.DeregisterListener(listeners.b.Listener()); }, "CA", "CA"},
      {"adds a listener",
       [](auto& list, Listeners& listeners) { list.RegisterListener(listeners.d.Listener()); }, "CBA",
       "DCBA"},
      {"removes itself and registers again: too early, as it leaves the list only after the call",
       [](auto& list, Listeners& listeners) {
         list.DeregisterListener(listeners.c.Listener());
         list.RegisterListener(listeners.c.Listener());
       },
       "CBA", "BA"},
      {"clears the list", [](auto& list, Listeners&) { list.Clear(); }, "C", ""},
      {"clears the list and adds a listener, which even the running call reaches",
       [](auto& list, Listeners& listeners) {
         list.Clear();
         list.RegisterListener(listeners.d.Listener());
       },
       "CD", "D"},
      {"calls again, then removes a listener",
       [](auto& list, Listeners& listeners) {
         listeners.c.act = nullptr;
         CallAgain(list);
         list.DeregisterListener(listeners.c.Listener());
       },
       "C(CBA)BA", "BA"},
      {"throws", [](auto&, Listeners&) { throw 1; }, "C!", "C!"},
      {"removes itself and throws",
       [](auto& list, Listeners& listeners) {
         list.DeregisterListener(listeners.c.Listener());
         throw 1;
       },
       "C!", "BA"},
      {"destroys another listener's object", [](auto&, Listeners& listeners) { listeners.b.MarkDestroyed(); },
       "CA", "CA"},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    Listeners listeners;
    EventList<> list;
    for (NamedListener* listener : {&listeners.a, &listeners.b, &listeners.c})
      list.RegisterListener(listener->Listener());
    listeners.c.act = [&] { c.act(list, listeners); };
    EXPECT_EQ(CalledBy(list), c.firstCall);
    EXPECT_EQ(CalledBy(list), c.secondCall);
  }
}

// In each case, A is registered for good, and then B and C for one call only.
TEST(EventList, CallsAListenerOnceAfterRegisterOnce) {
  struct {
    const char* name;
    // What C does when it is called, as the newest of the listeners A, B and C.
    std::function<void(EventList<>&, Listeners&)> act;
    // Who is called then, and in the next call of the list: "CBA" means C, B, A, as the newest comes first.
    // A "!" means that one throws, and parentheses enclose a call within a call.
    const char *firstCall, *secondCall;
  } cases[] = {
      {"nothing", [](auto&, Listeners&) {}, "CBA", "A"},
      {"registers itself again",
       [](auto& list, Listeners& listeners) { list.RegisterOnce(listeners.c.Listener()); }, "CBA", "CA"},
      {"registers itself for good",
       [](auto& list, Listeners& listeners) { list.RegisterListener(listeners.c.Listener()); }, "CBA", "CA"},
      {"adds a listener", [](auto& list, Listeners& listeners) { list.RegisterOnce(listeners.d.Listener()); },
       "CBA", "DA"},
      {"removes the next listener",
       [](auto& list, Listeners& listeners) { list.DeregisterListener(listeners.b.Listener()); }, "CA", "A"},
      {"calls again", [](auto& list, Listeners&) { CallAgain(list); }, "C(BA)A", "A"},
      {"throws", [](auto&, Listeners&) { throw 1; }, "C!", "BA"},
      {"destroys its own object", [](auto&, Listeners& listeners) { listeners.c.MarkDestroyed(); }, "CBA",
       "A"},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    Listeners listeners;
    EventList<> list;
    list.RegisterListener(listeners.a.Listener());
    list.RegisterOnce(listeners.b.Listener());
    list.RegisterOnce(listeners.c.Listener());
    listeners.c.act = [&] { c.act(list, listeners); };
    EXPECT_EQ(CalledBy(list), c.firstCall);
    EXPECT_EQ(CalledBy(list), c.secondCall);
  }
}

TEST(EventList, KeepsAFunctionAliveUntilItHasReturned) {
  auto list = std::make_unique<EventList<std::string>>();
  const auto held = std::make_shared<std::string>("held");
  list->RegisterListener(std::function<void(std::string)>());
  list->RegisterListener([held](const std::string& text) { heard += text + '1'; });
  list->RegisterOnce([held](const std::string& text) { heard += text + '2'; });
  EXPECT_EQ(list->ListenerCount(), 2) << "an empty function must not be registered";
  heard.clear();
  list->CallListeners("a");
  list->CallListeners("b");
  // The listener that was registered last is called first.
  EXPECT_EQ(heard, "a2a1b1");
  EXPECT_EQ(held.use_count(), 2) << "a RegisterOnce listener must be freed after its call";

  list->RegisterListener([&list, held](const std::string&) {
    list.reset();  // the list owns this function, which still reads `held`
    heard += *held;
  });
  heard.clear();
  list->CallListeners("c");
  EXPECT_EQ(heard, "held");
  EXPECT_EQ(held.use_count(), 1) << "all functions must be freed with the list";
}

TEST(OrderedEventList, MayBeDestroyedByAListenerDuringACallWithinACall) {
  Listeners listeners;
  auto list = std::make_unique<OrderedEventList<>>();
  list->RegisterListener(listeners.a.Listener());
  list->RegisterListener(listeners.b.Listener());  // the newest listener is called first
  listeners.b.act = [&] {
    listeners.b.act = [&] { list.reset(); };  // in the inner call
    CallAgain(*list);
  };
  EXPECT_EQ(CalledBy(*list), "B(B)") << "A must not be called any more once the list is destroyed";
}

TEST(EventList, DoesNotCountListenersWhoseObjectIsGone) {
  EventList<> list;
  NamedListener stays('A');
  list.RegisterListener(stays.Listener());
  {
    NamedListener goes('B');
    list.RegisterListener(goes.Listener());
    EXPECT_EQ(list.ListenerCount(), 2);
  }
  EXPECT_EQ(list.ListenerCount(), 1);
  EXPECT_EQ(CalledBy(list), "A");
}

TEST(EventList, RegisteringAndCallingAllocatesNothing) {
  Listeners listeners;
  EventList<> list;
  ProxyEventList<> proxy(/*capacity=*/2);
  const auto before = Engine::Memory::Allocations();
  heard.reserve(1000);
  for (int i = 0; i < 50; ++i) {
    proxy.AssignActualEventList(&list);
    list.RegisterListener(listeners.a.Listener());
    proxy.RegisterListener(listeners.b.Listener());
    proxy.CallListeners();
    list.DeregisterListener(listeners.a.Listener());
    proxy.AssignActualEventList(nullptr);
  }
  EXPECT_LE(Engine::Memory::Allocations(), before + 1) << "only the test's own reserve() may allocate";
}

TEST(OrderedEventList, CallsTheHighestOrderFirstAndTheNewestOfEqualOnes) {
  Listeners listeners;
  OrderedEventList<> list;
  list.RegisterListener(listeners.a.Listener(), /*order=*/0);
  list.RegisterListener(listeners.b.Listener(), /*order=*/5);
  list.RegisterListener(listeners.c.Listener());  // order -1
  list.RegisterListener(listeners.d.Listener(), /*order=*/5);
  list.RegisterListener(listeners.a.Listener(), /*order=*/9);  // ignored, as A is registered already
  EXPECT_EQ(CalledBy(list), "DBAC");
}

// The highest order is called first, here C. "CBA" means that C, B and A were called, in this order.
TEST(OrderedEventList, SkipsTheRemainingListenersWhenOneHalts) {
  Listeners listeners;
  OrderedEventList<> list;
  list.RegisterListener(listeners.a.Listener(), /*order=*/1);
  list.RegisterListener(listeners.b.Listener(), /*order=*/2);
  list.RegisterListener(listeners.c.Listener(), /*order=*/3);
  list.HaltEventPropagation();
  EXPECT_EQ(CalledBy(list), "CBA") << "halting must have no effect on later calls";
  EXPECT_FALSE(list.PropagationHalted());

  listeners.b.act = [&] { list.HaltEventPropagation(); };
  EXPECT_EQ(CalledBy(list), "CB") << "B halts the call, so A must not be called";
  EXPECT_TRUE(list.PropagationHalted());

  // Now C calls the list again. The parentheses enclose this inner call.
  listeners.c.act = [&] {
    listeners.c.act = nullptr;
    CallAgain(list);
  };
  EXPECT_EQ(CalledBy(list), "C(CB)") << "halting an inner call must end the outer one, too";
}

TEST(OrderedEventList, AListenerMayChangeTheListDuringACall) {
  struct {
    const char* name;
    // What B does when it is called, after C and before A.
    std::function<void(OrderedEventList<>&, Listeners&)> act;
    // Who is called then, and in the next call of the list: "CBA" means C, B, A.
    const char *firstCall, *secondCall;
  } cases[] = {
      {"removes itself",
       [](auto& list, Listeners& listeners) { list.DeregisterListener(listeners.b.Listener()); }, "CBA",
       "CA"},
      {"registers itself again, but for one call",
       [](auto& list, Listeners& listeners) {
         list.DeregisterListener(listeners.b.Listener());
         list.RegisterOnce(listeners.b.Listener(), 2);
         listeners.b.act = nullptr;
       },
       "CBA", "CBA"},
      {"removes the next listener",
       [](auto& list, Listeners& listeners) { list.DeregisterListener(listeners.a.Listener()); }, "CB", "CB"},
      {"removes the previous listener",
       [](auto& list, Listeners& listeners) { list.DeregisterListener(listeners.c.Listener()); }, "CBA",
       "BA"},
      {"adds a listener of lower order",
       [](auto& list, Listeners& listeners) { list.RegisterListener(listeners.d.Listener(), 0); }, "CBAD",
       "CBAD"},
      {"adds a listener of higher order",
       [](auto& list, Listeners& listeners) { list.RegisterListener(listeners.d.Listener(), 9); }, "CBA",
       "DCBA"},
      {"changes its order",
       [](auto& list, Listeners& listeners) {
         list.DeregisterListener(listeners.b.Listener());
         list.RegisterListener(listeners.b.Listener(), 9);
       },
       "CBA", "BCA"},
      {"clears the list", [](auto& list, Listeners&) { list.Clear(); }, "CB", ""},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    Listeners listeners;
    OrderedEventList<> list;
    list.RegisterListener(listeners.a.Listener(), 1);
    list.RegisterListener(listeners.b.Listener(), 2);
    list.RegisterListener(listeners.c.Listener(), 3);
    listeners.b.act = [&] { c.act(list, listeners); };
    EXPECT_EQ(CalledBy(list), c.firstCall);
    EXPECT_EQ(CalledBy(list), c.secondCall);
  }
}

// In all lists, the newest listener is called first: "DC" means that D was called, and then C.
TEST(ProxyEventList, ACallOfEitherListCallsTheListenersOfBoth) {
  Listeners listeners;
  ProxyEventList<> proxy(/*capacity=*/2);
  proxy.RegisterListener(listeners.c.Listener());
  proxy.RegisterListener(listeners.d.Listener());
  EXPECT_EQ(CalledBy(proxy), "DC");

  // For the list, the proxy is a listener that is newer than A and older than B.
  EventList<> list;
  list.RegisterListener(listeners.a.Listener());
  proxy.AssignActualEventList(&list);
  list.RegisterListener(listeners.b.Listener());
  EXPECT_EQ(CalledBy(list), "BDCA") << "B, then the proxy's listeners D and C, then A";
  EXPECT_EQ(CalledBy(proxy), "BDCA");

  ProxyEventList<> proxyOfProxy(/*capacity=*/1);
  proxyOfProxy.AssignActualEventList(&proxy);
  EXPECT_EQ(CalledBy(proxyOfProxy), "BDCA");
}

// The proxy has the listeners C and D. The newest, D, is called first.
TEST(ProxyEventList, TakesItsOwnListenersAlongToAnotherList) {
  Listeners listeners;
  EventList<> first, second;
  ProxyEventList<> proxy(/*capacity=*/2);
  first.RegisterListener(listeners.a.Listener());
  proxy.RegisterListener(listeners.c.Listener());
  proxy.RegisterListener(listeners.d.Listener());
  proxy.AssignActualEventList(&first);
  ASSERT_EQ(CalledBy(first), "DCA");

  proxy.AssignActualEventList(&second);
  EXPECT_EQ(CalledBy(first), "A");
  EXPECT_EQ(CalledBy(second), "DC");
  {
    EventList<> gone;
    proxy.AssignActualEventList(&gone);
  }
  EXPECT_EQ(proxy.ActualEventList(), nullptr) << "a destroyed list must be forgotten";
  EXPECT_EQ(CalledBy(proxy), "DC");

  listeners.d.act = [&] { proxy.Clear(); };
  EXPECT_EQ(CalledBy(proxy), "D") << "C must not be called any more when D has cleared the list";
}

TEST(OrderedProxyEventList, AListenerOfTheProxyHaltsTheActualListToo) {
  Listeners listeners;
  OrderedEventList<> list;
  OrderedProxyEventList<> proxy(/*capacity=*/2);
  list.RegisterListener(listeners.a.Listener(), /*order=*/2);
  list.RegisterListener(listeners.b.Listener(), /*order=*/-2);
  proxy.RegisterListener(listeners.c.Listener(), /*order=*/1);
  proxy.RegisterListener(listeners.d.Listener(), /*order=*/5);
  // Now a call of either list calls the listeners of both. In `list`, the proxy is one listener of order -1.
  proxy.AssignActualEventList(&list);
  EXPECT_EQ(CalledBy(list), "ADCB") << "A, then the proxy's listeners D and C, then B";

  listeners.d.act = [&] { proxy.HaltEventPropagation(); };
  EXPECT_EQ(CalledBy(proxy), "AD");
  EXPECT_TRUE(list.PropagationHalted() && proxy.PropagationHalted());
  proxy.Clear();
  EXPECT_TRUE(proxy.PropagationHalted()) << "Clear must leave the actual list halted";
}

}  // namespace
