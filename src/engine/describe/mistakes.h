// Collects the mistakes of content, so that all are reported at once.
#pragma once
#include <string>
#include <utility>
#include <vector>

#include "engine/describe/tree.h"

namespace Engine {

/// While one lives, reading goes on after a mistake, which is kept here in place of being thrown.
class Mistakes {
 public:
  Mistakes() : outer(std::exchange(current, this)) {}
  ~Mistakes() { current = outer; }
  Mistakes(const Mistakes&) = delete;
  Mistakes& operator=(const Mistakes&) = delete;

  /// Each once: others that build on the same file meet it too.
  const std::vector<std::string>& All() const { return all; }
  void Add(std::string text);

  static Mistakes* Collecting() { return current; }
  /// A mistake in here ends this call alone, if they are collected.
  template <class F>
  static void Try(F&& call) {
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
