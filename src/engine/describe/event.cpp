/*
 * Turns the text of a call in content into BoundCalls. Split cuts the text into views of path,
 * operation and argument, then Read looks up the targets and adds one call for each, with its
 * argument already converted to the operation's type.
 */
#include "engine/describe/event.h"

namespace Engine {

CallText CallText::Split(std::string_view text, const ReadContext& c) {
  CallText call;
  call.operation = text;
  if (const auto openBracket = text.find('('); openBracket != text.npos) {
    if (!text.ends_with(')')) c.Fail("missing )");
    // In "/:Show(Gems)" the bracket is at 6 of 12 characters, so this takes 12 - 6 - 2 = 4
    // characters from position 7: "Gems".
    call.argument = text.substr(openBracket + 1, text.size() - openBracket - 2);
    call.operation = text.substr(0, openBracket);
    call.hasArgument = true;
  }
  // Searched only after the argument is cut off, so a colon inside the brackets doesn't count.
  // Without a colon, the path stays ".".
  if (const auto colon = call.operation.find(':'); colon != text.npos) {
    call.path = call.operation.substr(0, colon);
    call.operation.remove_prefix(colon + 1);
  }
  return call;
}

void BoundCall::Read(std::vector<BoundCall>& calls, std::string_view text, const ValueType* firstValueType,
                     const ReadContext& c) {
  if (!c.paths) c.Fail("can't refer to an object here");
  const CallText callText = CallText::Split(text, c);
  const std::string_view operationName = callText.operation;
  for (auto& [target, operation] : c.paths->FindOperations(callText.path, operationName, c)) {
    BoundCall call{target, operation, /*argument=*/nullptr};
    if (operation->argument && callText.hasArgument) {
      auto value = operation->argument->make();
      operation->argument->read(value.get(), callText.argument, c);
      call.argument = value;
    } else if (operation->argument && operation->argument != firstValueType) {
      c.Fail(std::string(operationName) + " needs a value, as in " + std::string(operationName) + "(…)");
    } else if (callText.hasArgument && !operation->argument) {
      c.Fail(std::string(operationName) + " takes no value");
    }
    calls.push_back(std::move(call));
  }
}

}  // namespace Engine
