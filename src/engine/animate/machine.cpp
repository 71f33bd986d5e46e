#include "engine/animate/machine.h"

#include "engine/animate/machine_reader.h"
#include "engine/base/log.h"

namespace Engine {

ENGINE_REGISTER(Machine, StateBehaviour);

namespace {
// The index of a name is its id. Ids must stay the same until the program ends, as constants store them.
std::vector<std::string>& ParameterNames() {
  static std::vector<std::string> names;
  return names;
}
}  // namespace

/// Gives a new name an id, too.
ParameterId ParameterName::Id(std::string_view name) {
  auto& names = ParameterNames();
  const auto index = std::find(names.begin(), names.end(), name) - names.begin();
  if (index == std::ssize(names)) names.emplace_back(name);
  return {static_cast<int>(index)};
}

std::string_view ParameterName::Text() const {
  return id.number < 0 ? text : std::string_view(ParameterNames()[static_cast<std::size_t>(id.number)]);
}

int Machine::FindParameter(const ParameterName& name) const {
  const bool hasId = name.id.number >= 0;
  for (std::size_t i = 0; i < parameters.size(); ++i)
    if (hasId ? parameters[i].id.number == name.id.number : parameters[i].name == name.text)
      return static_cast<int>(i);
  return -1;
}

std::size_t Machine::FindNode(std::string_view name) const {
  for (std::size_t i = 1; i < nodes.size(); ++i)  // node 0 is the whole machine
    if (nodes[i].name == name) return i;
  return 0;
}

std::size_t Machine::StartState(std::size_t node) const {
  while (nodes[node].IsMachine()) node = nodes[node].firstNode;
  return node;
}

void Machine::Warn(const Tracked& user, const std::string& fault) const {
  if (std::find(warnings.begin(), warnings.end(), fault) != warnings.end()) return;
  warnings.push_back(fault);
  Log::Warning(user.LogName() + ": " + fault);
}

void Machine::ReadLine(const Tree::Line& line, const ReadContext& context) {
  MachineReader(*this, context.tree).ReadMachine(line);
}

}  // namespace Engine
