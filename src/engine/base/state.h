// All engine state that changes hangs on one object, made by Run or by a test and taken down with it. It
// belongs to the thread that made it: others have none.
#pragma once
#include <cstddef>
#include <vector>

namespace Engine {

class State {
 public:
  /// Becomes the current one; the one before is back when this goes.
  State();
  ~State();
  State(const State&) = delete;
  State& operator=(const State&) = delete;

  static bool Exists() { return current != nullptr; }
  /// Made when first asked for; parts go in reverse order of their making.
  template <class T>
  static T& Part() {
    static const std::size_t place = NextPlace();
    State& state = Current();
    if (place < state.parts.size() && state.parts[place]) return *static_cast<T*>(state.parts[place]);
    return *static_cast<T*>(state.Keep(place, new T, [](void* part) { delete static_cast<T*>(part); }));
  }

 private:
  struct Made {
    std::size_t place;
    void (*destroy)(void*);
  };
  static State& Current();
  static std::size_t NextPlace();
  void* Keep(std::size_t place, void* part, void (*destroy)(void*));

  static inline constinit thread_local State* current = nullptr;
  State* before;
  std::vector<void*> parts;
  std::vector<Made> made;
};

}  // namespace Engine
