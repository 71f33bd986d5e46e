#include "game/backend/queue/action_factory.h"

#include <map>

namespace com::kvib::qiv::util {

namespace {
auto& Makers() {
  static std::map<std::string_view, QIV::Backend::ActionPtr (*)(const std::string&)> byType;
  return byType;
}
}  // namespace

QIV::Backend::ActionPtr ActionFactory::CreateActionForVO(QIV::Backend::SerializedActionVO record) {
  const auto found = Makers().find(record.type);
  if (found == Makers().end())
    throw std::runtime_error("'ActionFactory could not find a matching action for this VO: " + record.type);
  return found->second(record.json);
}

void ActionFactory::Register(std::string_view type, Maker maker) { Makers()[type] = maker; }

}  // namespace com::kvib::qiv::util
