#include "engine/describe/event.h"

namespace Engine {

CallText CallText::Split(std::string_view text, const ReadContext& c) {
  CallText call;
  call.operation = text;
  if (const auto open = text.find('('); open != text.npos) {
    if (!text.ends_with(')')) c.Fail("missing )");
    call.argument = text.substr(open + 1, text.size() - open - 2);
    call.operation = text.substr(0, open);
    call.hasArgument = true;
  }
  if (const auto colon = call.operation.find(':'); colon != text.npos) {
    call.path = call.operation.substr(0, colon);
    call.operation.remove_prefix(colon + 1);
  }
  return call;
}

void BoundCall::Read(std::vector<BoundCall>& to, std::string_view text, const ValueType* own,
                     const ReadContext& c) {
  if (!c.paths) c.Fail("can't refer to an object here");
  const CallText parts = CallText::Split(text, c);
  const std::string_view name = parts.operation;
  for (auto& [target, operation] : c.paths->FindOperations(parts.path, name, c)) {
    BoundCall call{target, operation, nullptr};
    if (operation->argument && parts.hasArgument) {
      auto value = operation->argument->make();
      operation->argument->read(value.get(), parts.argument, c);
      call.argument = value;
    } else if (operation->argument && operation->argument != own) {
      c.Fail(std::string(name) + " needs a value, as in " + std::string(name) + "(…)");
    } else if (parts.hasArgument && !operation->argument) {
      c.Fail(std::string(name) + " takes no value");
    }
    to.push_back(std::move(call));
  }
}

}  // namespace Engine
