// Collects the mistakes of content, so that all are reported at once.
#pragma once
#include <string>
#include <utility>
#include <vector>

#include "engine/describe/tree.h"

namespace Engine {

/// While a Mistakes object exists, reading continues after a mistake, which is stored here instead of thrown.
class Mistakes {
 public:
  Mistakes() : outer(std::exchange(current, this)) {}
  ~Mistakes() { current = outer; }
  Mistakes(const Mistakes&) = delete;
  Mistakes& operator=(const Mistakes&) = delete;

  /// Each mistake is listed only once, even if several files lead to it.
  const std::vector<std::string>& All() const { return all; }
  void Add(std::string text);

  /// Returns how many mistakes have been collected so far. Always 0 while none are being collected.
  static std::size_t Count() { return current ? current->all.size() : 0; }
  /// Runs `call`. If it throws a ContentError while mistakes are being collected, adds it to them. Otherwise,
  /// the caller gets the exception.
  template <class F>
  static void CollectOrThrow(F&& call) {
    if (!current) return call();
    try {
      call();
    } catch (const ContentError& mistake) {
      current->Add(mistake.what());
    }
  }

 private:
  static inline constinit thread_local Mistakes* current = nullptr;
  Mistakes* outer;
  std::vector<std::string> all;
};

}  // namespace Engine
