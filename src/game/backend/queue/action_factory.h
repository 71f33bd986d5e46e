// Creates actions from their request records.
#pragma once
#include "game/backend/queue/action_base.h"

namespace com::kvib::qiv::util {

class ActionFactory {
 public:
  template <class VO>
  static auto CreateActionForVO(VO record) {
    return std::make_shared<typename VO::Action>(std::move(record));
  }
  /// Restores an action from the queue file. Throws if its type isn't registered or the JSON doesn't fit.
  static QIV::Backend::ActionPtr CreateActionForVO(QIV::Backend::SerializedActionVO record);

  /// To restore a persisted action from the queue file, declare this in the action's source file:
  ///   static const ActionFactory::Registered<PlayFabAddCoinsVO> persistedCoins;
  template <class... VO>
  struct Registered {
    Registered() { (Register(Engine::ClassOf<VO>().name, &Restore<VO>), ...); }
  };

 private:
  using Maker = QIV::Backend::ActionPtr (*)(const std::string& json);
  static void Register(std::string_view type, Maker maker);
  template <class VO>
  static QIV::Backend::ActionPtr Restore(const std::string& json) {
    VO record{};
    Engine::FromJsonText(record, json);
    return CreateActionForVO(std::move(record));
  }
};

}  // namespace com::kvib::qiv::util

namespace QIV {
using com::kvib::qiv::util::ActionFactory;
}
