// Listeners: callbacks that can be compared and never allocate.
#pragma once
#include <cstring>
#include <utility>
#include <vector>

#include "engine/base/log.h"
#include "engine/base/tracked.h"

namespace Engine {

/// A member function of an object, or a free function, with at most one bound value. Listeners are equal if
/// object, function and value are equal. Listeners of a destroyed Tracked object are skipped. An object that
/// isn't Tracked must outlive its listeners.
template <class... A>
class Listener {
 public:
  using Call = void (*)(void*, std::uint64_t, A...);
  Listener() = default;
  Listener(void* target, const Tracked* tracked, Call call, std::uint64_t bound)
      : target(target),
        call(call),
        bound(bound),
        slot(tracked ? tracked->Slot() : 0),
        generation(tracked ? tracked->Generation() : 1) {}

  /// Empty, or its target is gone.
  bool Dead() const { return !call || Detail::slots[slot].generation != generation; }
  void operator()(A... a) const {
    if (!Dead()) call(target, bound, std::forward<A>(a)...);
  }
  /// The target, if it is a Tracked that still exists.
  const Tracked* Target() const { return slot && !Dead() ? Detail::slots[slot].object : nullptr; }
  friend bool operator==(const Listener&, const Listener&) = default;

 private:
  void* target = nullptr;
  Call call = nullptr;
  std::uint64_t bound = 0;
  std::uint32_t slot = 0, generation = 1;
};

namespace Detail {
template <class T>
const Tracked* AsTracked(T* t) {
  if constexpr (std::derived_from<T, Tracked>)
    return t;
  else
    return nullptr;
}
template <class V>
std::uint64_t Pack(const V& value) {
  static_assert(std::is_trivially_copyable_v<V> && sizeof(V) <= 8,
                "a bound value must be trivially copyable and have at most 8 bytes");
  std::uint64_t bits = 0;
  std::memcpy(&bits, &value, sizeof value);
  return bits;
}
template <class V>
V Unpack(std::uint64_t bits) {
  V value;
  std::memcpy(&value, &bits, sizeof value);
  return value;
}

template <auto M, class Signature = decltype(M)>
struct ListenerMaker;
template <auto M, class C, class... A>
struct ListenerMaker<M, void (C::*)(A...)> {
  static void Call(void* t, std::uint64_t, A... a) { (static_cast<C*>(t)->*M)(std::forward<A>(a)...); }
  template <class T>
  static Listener<A...> Make(T* t) {
    return {static_cast<C*>(t), AsTracked(t), &Call, 0};
  }
};
template <auto M, class... A>
struct ListenerMaker<M, void (*)(A...)> {
  static void Call(void*, std::uint64_t, A... a) { M(std::forward<A>(a)...); }
  static Listener<A...> Make() { return {nullptr, nullptr, &Call, 0}; }
};

template <auto M, class Signature = decltype(M)>
struct BoundListenerMaker;
template <auto M, class C, class V, class... A>
struct BoundListenerMaker<M, void (C::*)(V, A...)> {
  using Value = std::remove_cvref_t<V>;
  static void Call(void* t, std::uint64_t bits, A... a) {
    (static_cast<C*>(t)->*M)(Unpack<Value>(bits), std::forward<A>(a)...);
  }
  template <class T>
  static Listener<A...> Make(T* t, Value value) {
    return {static_cast<C*>(t), AsTracked(t), &Call, Pack(value)};
  }
};
}  // namespace Detail

template <auto M, class T>
auto Listen(T* target) {
  return Detail::ListenerMaker<M>::Make(target);
}
/// The bound value becomes the function's first argument: Listen<&Shop::OnTile>(this, index).
template <auto M, class T, class V>
auto Listen(T* target, V bound) {
  return Detail::BoundListenerMaker<M>::Make(target, bound);
}
template <auto F>
auto Listen() {
  return Detail::ListenerMaker<F>::Make();
}

/// A list of listeners, called in the order in which they were added. A listener that was added twice is
/// called twice. A listener that is added during a call has to wait for the next call. An exception is
/// logged, and ends only the listener that threw it.
template <class... A>
class Signal {
 public:
  Signal() = default;
  Signal(const Signal&) = delete;
  Signal& operator=(const Signal&) = delete;

  void Add(const Listener<A...>& listener) { listeners.push_back(listener); }
  /// If the listener was added several times, removes it only once.
  void Remove(const Listener<A...>& listener) {
    for (std::size_t i = listeners.size(); i-- > 0;)
      if (listeners[i] == listener) return RemoveAt(i);
  }
  void RemoveAll() {
    for (std::size_t i = listeners.size(); i-- > 0;) RemoveAt(i);
  }
  std::size_t Count() const {
    std::size_t n = 0;
    for (auto& l : listeners) n += !l.Dead();
    return n;
  }
  void operator()(A... a) {
    const CallScope scope(*this);
    const std::size_t n = listeners.size();
    for (std::size_t i = 0; i < n; ++i) {
      const auto listener = listeners[i];  // a copy: the array may move
      if (!listener.Dead()) CatchAndLog(listener.Target(), [&] { listener(a...); });
    }
  }

 private:
  /// Counts nested calls. The end of the outermost one erases listeners that were removed meanwhile.
  struct CallScope {
    explicit CallScope(Signal& s) : signal(s) { ++signal.callDepth; }
    ~CallScope() {
      if (--signal.callDepth == 0) std::erase_if(signal.listeners, [](auto& l) { return l.Dead(); });
    }
    Signal& signal;
  };
  void RemoveAt(std::size_t i) {
    if (callDepth)
      listeners[i] = {};  // the running call needs the other indexes unchanged
    else
      listeners.erase(listeners.begin() + static_cast<std::ptrdiff_t>(i));
  }
  std::vector<Listener<A...>> listeners;
  int callDepth = 0;
};

}  // namespace Engine
