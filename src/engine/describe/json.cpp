#include "engine/describe/json.h"

#include <stdexcept>

namespace Engine {

void WriteFields(const void* from, const ClassInfo& info, Json& to) {
  to = Json::object();
  for (auto& f : info.fields) f.type->write(f.at(const_cast<void*>(from)), to[std::string(f.key)]);
}

void TakeFields(void* to, const ClassInfo& info, const Json& from) {
  if (!from.is_object()) WrongJson("an object", from);
  for (auto& f : info.fields) {
    const auto found = from.find(f.key);
    if (found == from.end()) continue;
    try {
      f.type->take(f.at(to), *found);
    } catch (const std::exception& e) {
      throw std::runtime_error(std::string(f.key) + ": " + e.what());
    }
  }
}

void WrongJson(std::string_view expected, const Json& came) {
  throw std::runtime_error(std::string(expected) + " expected, not " + came.dump().substr(0, 60));
}

}  // namespace Engine
