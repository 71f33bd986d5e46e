// What one robot remembers, and what all robots know of an account.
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
  std::string lastDevice;  // the device that last played this account (see Robot::Profile), or noDevice
  /// The content of this device's save file, before the progress from another device was saved in it. If the
  /// file is unchanged at the next start of the game, that progress must be loaded again.
  std::optional<std::string> fileBeforeNews;
};

/// By account id.
using KnownAccounts = std::map<std::string, KnownAccount>;

}  // namespace QIV::Debug
