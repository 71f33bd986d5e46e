// Holds all engine state that changes. Lives as long as a run of the program or a test. Only the thread that
// created a State can use it.
#pragma once
#include <cstddef>
#include <vector>

namespace Engine {

class State {
 public:
  /// Becomes the current state. Its destructor restores the previous one.
  State();
  ~State();
  State(const State&) = delete;
  State& operator=(const State&) = delete;

  static bool Exists() { return current != nullptr; }
  /// Returns the state's T, which is created on first use. Parts are destroyed in reverse order of creation.
  template <class T>
  static T& Get() {
    static const std::size_t index = NextIndex();
    State& state = Current();
    if (index < state.parts.size() && state.parts[index]) return *static_cast<T*>(state.parts[index]);
    return *static_cast<T*>(state.AddPart(index, new T, [](void* part) { delete static_cast<T*>(part); }));
  }

 private:
  struct CreatedPart {
    std::size_t index;
    void (*destroy)(void*);
  };
  static State& Current();
  static std::size_t NextIndex();
  void* AddPart(std::size_t index, void* part, void (*destroy)(void*));

  static inline constinit thread_local State* current = nullptr;
  State* outer;
  std::vector<void*> parts;
  std::vector<CreatedPart> createdParts;
};

}  // namespace Engine
