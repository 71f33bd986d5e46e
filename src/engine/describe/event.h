// Signals that call operations named in content: OnClick=/:Close or OnClick=[/:Show(Gems) /:PlayButtonSound].
#pragma once
#include "engine/base/listener.h"
#include "engine/describe/values.h"

namespace Engine {

/// The parts of a call as it is written in content files: "Close", "..:ChestOpened" or "/:Show(Gems)".
struct CallText {
  std::string_view path = ".", operation, argument;
  bool hasArgument = false;
  /// Splits "path:operation(argument)". Only the operation is required.
  static CallText Split(std::string_view text, const ReadContext& c);
};

/// A call that content has bound to a signal.
struct BoundCall {
  Ref<Tracked> target;
  const Operation* operation = nullptr;
  std::shared_ptr<const void> argument;  // null: passes on the signal's first value

  void operator()(const void* firstValue) const {
    if (Tracked* t = target.Get())
      CatchAndLog(t, [&] { operation->call(t, argument ? argument.get() : firstValue); });
  }
  /// Reads a call, and adds it to `calls` for each component that has the operation. `firstValueType` is the
  /// type of the signal's first value, or null if that can't be passed on.
  static void Read(std::vector<BoundCall>& calls, std::string_view text, const ValueType* firstValueType,
                   const ReadContext& c);
};

/// A signal that can also call operations named in content. These calls run before the listeners that code
/// has added. RemoveAll doesn't remove them.
template <class... A>
class Event : public Signal<A...> {
 public:
  void operator()(A... a) {
    for (std::size_t i = 0; i < bound.size(); ++i) {
      const BoundCall call = bound[i];
      call(FirstValue(a...));
    }
    Signal<A...>::operator()(a...);
  }
  /// Whether the event has no listeners and no calls from content.
  bool Empty() const { return bound.empty() && this->Count() == 0; }
  void Read(std::string_view text, const ReadContext& c) {
    bound.clear();
    ForEachWord(text, [&](std::string_view word) { BoundCall::Read(bound, word, FirstValueType(), c); });
  }
  void CopyFrom(const Event& from, const CopyMap& map) {
    bound = from.bound;
    for (auto& call : bound) CopyValue(call.target, Ref<Tracked>(call.target), map);
  }

 private:
  static const void* FirstValue() { return nullptr; }
  template <class F, class... R>
  static const void* FirstValue(const F& first, const R&...) {
    return &first;
  }
  static const ValueType* FirstValueType() {
    if constexpr (sizeof...(A) > 0) {
      using F = std::remove_cvref_t<std::tuple_element_t<0, std::tuple<A...>>>;
      if constexpr (std::is_default_constructible_v<F> && !std::is_pointer_v<F>) return &TypeOf<F>();
    }
    return nullptr;
  }
  std::vector<BoundCall> bound;
};

}  // namespace Engine
