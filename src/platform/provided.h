// Outside services: a small interface of our own for each, and a provider behind it.
#pragma once
#include <memory>

#include "engine/base/state.h"

namespace Platform {

/// The provider of one service. The first Get makes the embedded one, which needs neither network nor
/// account. A phone's client or a test replaces it with Use.
template <class Interface>
class Provided {
 public:
  static Interface& Get() {
    auto& provider = Engine::State::Part<Slot>().provider;
    if (!provider) provider = Interface::Embedded();
    return *provider;
  }
  static void Use(std::unique_ptr<Interface> provider) {
    Engine::State::Part<Slot>().provider = std::move(provider);
  }

 private:
  struct Slot {
    std::unique_ptr<Interface> provider;
  };
};

}  // namespace Platform
