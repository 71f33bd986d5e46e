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
  std::string lastDevice;  // profile of the robot that last played this account, or noDevice
  /// What the save file contained when the game loaded another device's progress. If the file is still the
  /// same at the next start, that progress wasn't saved here. Then `lastDevice` becomes noDevice.
  std::optional<std::string> fileBeforeNews;
};

/// By account id.
using KnownAccounts = std::map<std::string, KnownAccount>;

}  // namespace QIV::Debug
