// Proxy lists: they take listeners for another list, the actual list, which is assigned later.
#pragma once
#include "game/core/listeners/ordered_event_list.h"

/// While a proxy has an actual list, CallListeners of either list calls the listeners of both. Each list
/// sorts only its own listeners. When another actual list is assigned, the proxy keeps its own listeners.
template <class List, class... A>
class BaseProxyEventList : public List {
 public:
  explicit BaseProxyEventList(int capacity) : List(capacity) {}
  BaseProxyEventList(const BaseProxyEventList&) = delete;

  List* ActualEventList() const { return actualEventList.Get(); }
  /// Detaches the previous list. The new list must not be a proxy that leads back to this proxy.
  void AssignActualEventList(List* list) {
    RemoveActualEventList();
    actualEventList = list;
    if (list) list->RegisterListener(ForwardingListener());
  }
  void RemoveActualEventList() {
    if (List* list = ActualEventList()) list->DeregisterListener(ForwardingListener());
    actualEventList = nullptr;
  }
  void CallListeners(A... arguments) override {
    if (List* list = ActualEventList())
      list->CallListeners(arguments...);
    else
      CallListenersFromActualEventList(arguments...);
  }

 private:
  void CallListenersFromActualEventList(A... arguments) { List::CallListeners(arguments...); }
  auto ForwardingListener() {
    return Engine::Listen<&BaseProxyEventList::CallListenersFromActualEventList>(this);
  }

  Engine::Ref<List> actualEventList;
};

template <class... A>
using ProxyEventList = BaseProxyEventList<EventList<A...>, A...>;

template <class... A>
class OrderedProxyEventList : public BaseProxyEventList<OrderedEventList<A...>, A...> {
 public:
  using BaseProxyEventList<OrderedEventList<A...>, A...>::BaseProxyEventList;

  /// Removes only the proxy's own listeners, and doesn't reset PropagationHalted().
  void Clear() override { EventListCore::Clear(); }
  void HaltEventPropagation() override {
    if (auto* list = this->ActualEventList()) list->HaltEventPropagation();
    OrderedEventList<A...>::HaltEventPropagation();
  }
};
