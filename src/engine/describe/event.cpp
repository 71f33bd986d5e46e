#include "engine/describe/event.h"

namespace Engine {

void BoundCall::Read(std::vector<BoundCall>& to, std::string_view text, const ValueType* own,
                     const ReadContext& c) {
  if (!c.paths) c.Fail("no object to start from");
  std::string_view path = ".", name = text, given;
  bool hasArgument = false;
  if (const auto open = name.find('('); open != name.npos) {
    if (!name.ends_with(')')) c.Fail("missing )");
    given = name.substr(open + 1, name.size() - open - 2);
    name = name.substr(0, open);
    hasArgument = true;
  }
  if (const auto colon = name.find(':'); colon != name.npos) {
    path = name.substr(0, colon);
    name.remove_prefix(colon + 1);
  }
  for (auto& [target, operation] : c.paths->WhoCan(path, name, c)) {
    BoundCall call{target, operation, nullptr};
    if (operation->argument && hasArgument) {
      auto value = operation->argument->make();
      operation->argument->read(value.get(), given, c);
      call.argument = value;
    } else if (operation->argument && operation->argument != own) {
      c.Fail(std::string(name) + " takes a value, as in " + std::string(name) + "(…)");
    } else if (hasArgument && !operation->argument) {
      c.Fail(std::string(name) + " takes no value");
    }
    to.push_back(std::move(call));
  }
}

}  // namespace Engine
