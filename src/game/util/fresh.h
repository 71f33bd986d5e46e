// Observable values: scores, coins, lives.
#pragma once
#include <bit>
#include <functional>
#include <type_traits>
#include <vector>

#include "engine/base/listener.h"

namespace Vexo {

/// Notifies its subscribers whenever a value is set, even if it is the same as before.
template <class T>
class Fresh {
 public:
  using CallBack = Engine::Listener<T>;

  Fresh() = default;
  explicit Fresh(T value) : value(std::move(value)), initialized(true) {}
  Fresh(const Fresh&) = delete;  // subscribers belong to one value
  Fresh& operator=(const Fresh&) = delete;

  /// False until the first value.
  bool HasValue() const { return initialized; }
  const T& Value() const { return value; }
  operator const T&() const { return value; }

  /// The same as Subscribe.
  void Get(const Engine::Tracked* callbackReceiver, const CallBack& callBack) const {
    Get([receiver = Engine::Ref<const Engine::Tracked>(callbackReceiver)] { return bool(receiver); },
        callBack);
  }
  /// Calls back immediately with the current value, and then whenever the value is set, for as long as the
  /// receiver lives.
  void Subscribe(const Engine::Tracked* callbackReceiver, const CallBack& callBack) const {
    Get(callbackReceiver, callBack);
  }
  /// Subscribes until the checker, which is called before each notification, returns false.
  void Get(std::function<bool()> actualityChecker, const CallBack& callBack) const {
    if (initialized && runCallbackOnFirstSubscribe && actualityChecker()) callBack(value);
    subscriptions.push_back({std::move(actualityChecker), callBack});
  }
  void Unsubscribe(const CallBack& callBack) const {
    std::erase_if(subscriptions, [&](auto& subscription) { return subscription.callBack == callBack; });
  }
  void DontRunCallbackOnFirstSubscribe() { runCallbackOnFirstSubscribe = false; }

  /// Without force, subscribers are notified only of a change.
  const T& Set(T newValue, bool forceUpdateToSubscribers = true) {
    if (initialized && !forceUpdateToSubscribers && AreEqual(value, newValue)) return value;
    value = std::move(newValue);
    initialized = true;
    NotifySubscribers();
    return value;
  }
  void NotifySubscribers();

  /// In content and records, only the value is stored.
  using Stored = T;
  const T& Save() const { return value; }
  void Load(T stored) {
    value = std::move(stored);
    initialized = true;
  }

 private:
  struct CallbackWithActualityChecker {
    std::function<bool()> actualityChecker;
    CallBack callBack;
  };
  static bool AreEqual(const T& a, const T& b) {
    if constexpr (std::is_same_v<T, float>)  // by their bits, so that NaN is equal to itself
      return std::bit_cast<std::uint32_t>(a) == std::bit_cast<std::uint32_t>(b);
    else
      return a == b;
  }

  T value{};
  bool initialized = false, runCallbackOnFirstSubscribe = true;
  mutable std::vector<CallbackWithActualityChecker> subscriptions;
  std::vector<CallBack> beingCalled;  // the subscribers that NotifySubscribers is calling now
};

/// For callers that may subscribe to a value but not set it.
template <class T>
using ReadOnlyFresh = const Fresh<T>;

template <class T>
void Fresh<T>::NotifySubscribers() {
  for (std::size_t i = 0; i < subscriptions.size();) {
    const bool isStillSubscribed = subscriptions[i].actualityChecker();
    if (isStillSubscribed)
      ++i;
    else
      subscriptions.erase(subscriptions.begin() + static_cast<std::ptrdiff_t>(i));
  }
  // All current subscribers get this value, even if one of them changes the value or the subscriptions. If
  // one sets a new value, this function runs again within itself, and uses the part of `beingCalled` behind
  // `end`.
  const T newValue = value;
  const std::size_t first = beingCalled.size();
  for (auto& subscription : subscriptions) beingCalled.push_back(subscription.callBack);
  const std::size_t end = beingCalled.size();
  struct ShrinkAtEnd {  // even if a subscriber throws
    ~ShrinkAtEnd() { list.resize(size); }
    std::vector<CallBack>& list;
    std::size_t size;
  } shrinkAtEnd{beingCalled, first};
  for (std::size_t i = first; i < end; ++i) {
    const CallBack callBack = beingCalled[i];  // a copy: the list may grow
    callBack(newValue);
  }
}

}  // namespace Vexo
