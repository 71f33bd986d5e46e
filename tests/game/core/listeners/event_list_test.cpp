#include <gtest/gtest.h>

#include "engine/base/memory.h"
#include "game/core/listeners/proxy_event_list.h"

namespace {

std::string heard;

/// Writes down that it was called, then does what the test says.
struct Ear : Engine::Tracked {
  explicit Ear(char name) : name(name) {}
  void Hear() {
    heard += name;
    if (const auto now = act) now();
  }
  Engine::Listener<> Listener() { return Engine::Listen<&Ear::Hear>(this); }
  char name;
  std::function<void()> act;
};

struct Ears {
  Ear a{'A'}, b{'B'}, c{'C'}, d{'D'};
};

template <class List>
std::string Call(List& list) {
  heard.clear();
  try {
    list.CallListeners();
  } catch (int) {
    heard += '!';
  }
  return heard;
}

TEST(EventList, CallsEachListenerOnceNewestFirst) {
  Ears e;
  EventList<> list(1);
  for (Ear* ear : {&e.a, &e.b, &e.a, &e.c}) list.RegisterListener(ear->Listener());
  EXPECT_EQ(Call(list), "CBA");
  list.DeregisterListener(e.b.Listener());
  list.DeregisterListener(e.d.Listener());
  EXPECT_EQ(Call(list), "CA");

  EventList<> outer, copy(list);
  outer.RegisterListener(e.d.Listener());
  outer.RegisterListener(list.CachedAction_CallListeners());
  EXPECT_EQ(Call(outer), "CAD") << "an event list must be able to listen to another one";
  outer.DeregisterListener(list.CachedAction_CallListeners());
  list.Clear();
  EXPECT_EQ(Call(outer), "D");
  EXPECT_EQ(Call(copy), "CA");
}

TEST(EventList, BearsChangesDuringACall) {
  struct {
    const char* name;
    std::function<void(EventList<>&, Ears&)> act;  // what C does when it is called, as the first of three
    const char *first, *second;
  } cases[] = {
      {"removes itself", [](auto& l, Ears& e) { l.DeregisterListener(e.c.Listener()); }, "CBA", "BA"},
      {"removes the next listener", [](auto& l, Ears& e) { l.DeregisterListener(e.b.Listener()); }, "CA",
       "CA"},
      {"adds a listener", [](auto& l, Ears& e) { l.RegisterListener(e.d.Listener()); }, "CBA", "DCBA"},
      {"removes itself and registers again",
       [](auto& l, Ears& e) {
         l.DeregisterListener(e.c.Listener());
         l.RegisterListener(e.c.Listener());
       },
       "CBA", "BA"},
      {"clears the list", [](auto& l, Ears&) { l.Clear(); }, "C", ""},
      {"clears the list and adds a listener",
       [](auto& l, Ears& e) {
         l.Clear();
         l.RegisterListener(e.d.Listener());
       },
       "CD", "D"},
      {"calls again, then removes a listener",
       [](auto& l, Ears& e) {
         e.c.act = nullptr;
         l.CallListeners();
         l.DeregisterListener(e.c.Listener());
       },
       "CCBABA", "BA"},
      {"throws", [](auto&, Ears&) { throw 1; }, "C!", "C!"},
      {"removes itself and throws",
       [](auto& l, Ears& e) {
         l.DeregisterListener(e.c.Listener());
         throw 1;
       },
       "C!", "BA"},
      {"destroys another listener's object", [](auto&, Ears& e) { e.b.MarkDestroyed(); }, "CA", "CA"},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    Ears e;
    EventList<> list;
    for (Ear* ear : {&e.a, &e.b, &e.c}) list.RegisterListener(ear->Listener());
    e.c.act = [&] { c.act(list, e); };
    EXPECT_EQ(Call(list), c.first);
    EXPECT_EQ(Call(list), c.second);
  }
}

TEST(EventList, CallsOnceWhatWasRegisteredOnce) {
  struct {
    const char* name;
    std::function<void(EventList<>&, Ears&)> act;  // what C does when it is called, as the first of three
    const char *first, *second;
  } cases[] = {
      {"nothing", [](auto&, Ears&) {}, "CBA", "A"},
      {"registers itself again", [](auto& l, Ears& e) { l.RegisterOnce(e.c.Listener()); }, "CBA", "CA"},
      {"registers itself for good", [](auto& l, Ears& e) { l.RegisterListener(e.c.Listener()); }, "CBA",
       "CA"},
      {"adds a listener", [](auto& l, Ears& e) { l.RegisterOnce(e.d.Listener()); }, "CBA", "DA"},
      {"removes the next listener", [](auto& l, Ears& e) { l.DeregisterListener(e.b.Listener()); }, "CA",
       "A"},
      {"calls again", [](auto& l, Ears&) { l.CallListeners(); }, "CBAA", "A"},
      {"throws", [](auto&, Ears&) { throw 1; }, "C!", "BA"},
      {"destroys its own object", [](auto&, Ears& e) { e.c.MarkDestroyed(); }, "CBA", "A"},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    Ears e;
    EventList<> list;
    list.RegisterListener(e.a.Listener());
    list.RegisterOnce(e.b.Listener());
    list.RegisterOnce(e.c.Listener());
    e.c.act = [&] { c.act(list, e); };
    EXPECT_EQ(Call(list), c.first);
    EXPECT_EQ(Call(list), c.second);
  }
}

TEST(EventList, OwnsFunctionsUntilTheyHaveReturned) {
  auto list = std::make_unique<EventList<std::string>>();
  const auto held = std::make_shared<std::string>("held");
  list->RegisterListener(std::function<void(std::string)>());
  list->RegisterListener([held](const std::string& text) { heard += text + '1'; });
  list->RegisterOnce([held](const std::string& text) { heard += text + '2'; });
  EXPECT_EQ(list->ListenerCount(), 2);
  heard.clear();
  list->CallListeners("a");
  list->CallListeners("b");
  EXPECT_EQ(heard, "a2a1b1");
  EXPECT_EQ(held.use_count(), 2) << "a RegisterOnce listener must be freed after its call";

  list->RegisterListener([&list, held](const std::string&) {
    list.reset();
    heard += *held;
  });
  heard.clear();
  list->CallListeners("c");
  EXPECT_EQ(heard, "held");
  EXPECT_EQ(held.use_count(), 1);
}

TEST(EventList, MayGoDuringItsCall) {
  Ears e;
  auto list = std::make_unique<OrderedEventList<>>();
  list->RegisterListener(e.a.Listener());
  list->RegisterListener(e.b.Listener());
  e.b.act = [&] {
    e.b.act = [&] { list.reset(); };
    list->CallListeners();
  };
  EXPECT_EQ(Call(*list), "BB");
}

TEST(EventList, DoesNotCountListenersWhoseObjectIsGone) {
  EventList<> list;
  Ear stays('A');
  list.RegisterListener(stays.Listener());
  {
    Ear goes('B');
    list.RegisterListener(goes.Listener());
    EXPECT_EQ(list.ListenerCount(), 2);
  }
  EXPECT_EQ(list.ListenerCount(), 1);
  EXPECT_EQ(Call(list), "A");
}

TEST(EventList, CallsWithoutTheHeap) {
  Ears e;
  EventList<> list;
  ProxyEventList<> proxy(2);
  const auto before = Engine::Memory::Allocations();
  heard.reserve(1000);
  for (int i = 0; i < 50; ++i) {
    proxy.AssignActualEventList(&list);
    list.RegisterListener(e.a.Listener());
    proxy.RegisterListener(e.b.Listener());
    proxy.CallListeners();
    list.DeregisterListener(e.a.Listener());
    proxy.AssignActualEventList(nullptr);
  }
  EXPECT_LE(Engine::Memory::Allocations(), before + 1) << "only the test's own reserve() may allocate";
}

TEST(OrderedEventList, CallsTheHighestOrderFirstUntilSomebodyHalts) {
  Ears e;
  OrderedEventList<> list;
  list.RegisterListener(e.a.Listener(), 0);
  list.RegisterListener(e.b.Listener(), 5);
  list.RegisterListener(e.c.Listener());
  list.RegisterListener(e.d.Listener(), 5);
  list.RegisterListener(e.a.Listener(), 9);
  list.HaltEventPropagation();
  EXPECT_EQ(Call(list), "DBAC");
  EXPECT_FALSE(list.PropagationHalted());
  e.b.act = [&] { list.HaltEventPropagation(); };
  EXPECT_EQ(Call(list), "DB");
  EXPECT_TRUE(list.PropagationHalted());
  e.d.act = [&] {
    e.d.act = nullptr;
    list.CallListeners();
  };
  EXPECT_EQ(Call(list), "DDB") << "halting an inner call must end the outer one, too";
}

TEST(OrderedEventList, CallsNobodyTwiceAndSkipsNobodyWhenItChanges) {
  struct {
    const char* name;
    std::function<void(OrderedEventList<>&, Ears&)> act;  // what B does, between C and A
    const char *first, *second;
  } cases[] = {
      {"removes itself", [](auto& l, Ears& e) { l.DeregisterListener(e.b.Listener()); }, "CBA", "CA"},
      {"was registered once",
       [](auto& l, Ears& e) {
         l.DeregisterListener(e.b.Listener());
         l.RegisterOnce(e.b.Listener(), 2);
         e.b.act = nullptr;
       },
       "CBA", "CBA"},
      {"removes the next listener", [](auto& l, Ears& e) { l.DeregisterListener(e.a.Listener()); }, "CB",
       "CB"},
      {"removes the previous listener", [](auto& l, Ears& e) { l.DeregisterListener(e.c.Listener()); }, "CBA",
       "BA"},
      {"adds a listener of lower order", [](auto& l, Ears& e) { l.RegisterListener(e.d.Listener(), 0); },
       "CBAD", "CBAD"},
      {"adds a listener of higher order", [](auto& l, Ears& e) { l.RegisterListener(e.d.Listener(), 9); },
       "CBA", "DCBA"},
      {"changes its order",
       [](auto& l, Ears& e) {
         l.DeregisterListener(e.b.Listener());
         l.RegisterListener(e.b.Listener(), 9);
       },
       "CBA", "BCA"},
      {"clears the list", [](auto& l, Ears&) { l.Clear(); }, "CB", ""},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    Ears e;
    OrderedEventList<> list;
    list.RegisterListener(e.a.Listener(), 1);
    list.RegisterListener(e.b.Listener(), 2);
    list.RegisterListener(e.c.Listener(), 3);
    e.b.act = [&] { c.act(list, e); };
    EXPECT_EQ(Call(list), c.first);
    EXPECT_EQ(Call(list), c.second);
  }
}

TEST(ProxyEventList, IsHeardInOneBlockWithTheActualList) {
  Ears e;
  EventList<> first, second;
  ProxyEventList<> proxy(2);
  first.RegisterListener(e.a.Listener());
  proxy.RegisterListener(e.c.Listener());
  proxy.RegisterListener(e.d.Listener());
  EXPECT_EQ(Call(proxy), "DC");
  proxy.AssignActualEventList(&first);
  first.RegisterListener(e.b.Listener());
  EXPECT_EQ(Call(first), "BDCA");
  EXPECT_EQ(Call(proxy), "BDCA");

  ProxyEventList<> outer(1);
  outer.AssignActualEventList(&proxy);
  EXPECT_EQ(Call(outer), "BDCA");

  proxy.AssignActualEventList(&second);
  EXPECT_EQ(Call(first), "BA");
  EXPECT_EQ(Call(second), "DC");
  {
    EventList<> gone;
    proxy.AssignActualEventList(&gone);
  }
  EXPECT_EQ(proxy.ActualEventList(), nullptr);
  EXPECT_EQ(Call(proxy), "DC");
  e.d.act = [&] { proxy.Clear(); };
  EXPECT_EQ(Call(proxy), "D");
}

TEST(OrderedProxyEventList, HaltsBothLists) {
  Ears e;
  OrderedEventList<> list;
  OrderedProxyEventList<> proxy(2);
  list.RegisterListener(e.a.Listener(), 2);
  list.RegisterListener(e.b.Listener(), -1);
  proxy.RegisterListener(e.c.Listener(), 1);
  proxy.RegisterListener(e.d.Listener(), 5);
  proxy.AssignActualEventList(&list);
  EXPECT_EQ(Call(list), "ADCB");
  e.d.act = [&] { proxy.HaltEventPropagation(); };
  EXPECT_EQ(Call(proxy), "AD");
  EXPECT_TRUE(list.PropagationHalted() && proxy.PropagationHalted());
  proxy.Clear();
  EXPECT_TRUE(proxy.PropagationHalted()) << "Clear must leave the actual list halted";
}

}  // namespace
