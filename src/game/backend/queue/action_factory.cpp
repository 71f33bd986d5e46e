#include "game/backend/queue/action_factory.h"

#include <map>

namespace com::kvib::qiv::util {

namespace {
/// The functions that create actions from JSON, by the name of the record's class.
auto& Makers() {
  static std::map<std::string_view, QIV::Backend::ActionPtr (*)(const std::string&)> makers;
  return makers;
}
}  // namespace

QIV::Backend::ActionPtr ActionFactory::CreateActionForVO(QIV::Backend::SerializedActionVO record) {
  const auto maker = Makers().find(record.type);
  if (maker == Makers().end())
    throw std::runtime_error("'ActionFactory could not find a matching action for this VO: " + record.type);
  return maker->second(record.json);
}

void ActionFactory::Register(std::string_view type, Maker maker) { Makers()[type] = maker; }

}  // namespace com::kvib::qiv::util
