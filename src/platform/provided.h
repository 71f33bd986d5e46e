// Finds the implementation of an outside service, such as the store, by its interface.
#pragma once
#include <memory>

#include "engine/base/state.h"

namespace Platform {

/// By default, Get returns the embedded implementation, which needs neither network nor account. To replace
/// it, for example in a test, call Use.
template <class Interface>
class Provided {
 public:
  static Interface& Get() {
    auto& provider = Engine::State::Get<Slot>().provider;
    if (!provider) provider = Interface::Embedded();
    return *provider;
  }
  static void Use(std::unique_ptr<Interface> provider) {
    Engine::State::Get<Slot>().provider = std::move(provider);
  }

 private:
  struct Slot {
    std::unique_ptr<Interface> provider;
  };
};

}  // namespace Platform
