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
  static constexpr const char* onlyBackend = "only the backend";
  /// A Robot::Profile. Empty for a new account. `onlyBackend` if perhaps no device has the latest progress.
  std::string deviceWithLatestProgress;
  /// The content of the save file when that device had just loaded progress from another device. The file may
  /// not contain this progress yet. If it hasn't changed by the next start of the game, the progress must be
  /// loaded again.
  std::optional<std::string> saveFileWhenLoaded;
};

/// By account id.
using KnownAccounts = std::map<std::string, KnownAccount>;

}  // namespace QIV::Debug
