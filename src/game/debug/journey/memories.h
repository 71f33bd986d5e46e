// What a robot of the journey remembers, and what all of them know of an account.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <typeindex>

namespace QIV::Debug {

/// One object of each type, made when first asked for.
class Memories {
 public:
  template <class T>
  T& Of() {
    auto& memory = all[typeid(T)];
    if (!memory) memory = std::make_shared<T>();
    return *static_cast<T*>(memory.get());
  }

 private:
  std::map<std::type_index, std::shared_ptr<void>> all;
};

struct KnownAccount {
  Memories memories;
  static constexpr const char* noDevice = "none";
  std::string lastDevice;  // profile of the robot that plays it, or has played it last; or noDevice
  /// A login that tells a device of another one's play writes nothing: a kill before the next save takes the
  /// game back to this file, and noDevice has the account as it is known.
  std::optional<std::string> fileBeforeNews;
};

/// By their ids.
using KnownAccounts = std::map<std::string, KnownAccount>;

}  // namespace QIV::Debug
