// Outside services: a small interface of our own for each, and a provider behind it.
#pragma once
#include <memory>

#include "engine/base/state.h"

namespace Platform {

/// At first it is the embedded one, which needs neither network nor account: Interface::Embedded() makes it
/// at the first Get. A phone's client, or a test, takes its place with Use.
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
