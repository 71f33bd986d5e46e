#include "engine/describe/class_info.h"

#include <algorithm>
#include <map>
#include <stdexcept>
#include <string>

namespace Engine {

namespace {
std::map<std::string_view, ClassInfo*>& Classes() {
  static std::map<std::string_view, ClassInfo*> all;
  return all;
}

template <class List>
auto FindByName(const List& list, std::string_view name) {
  auto found = std::find_if(list.begin(), list.end(), [name](auto& item) { return item.name == name; });
  return found == list.end() ? nullptr : &*found;
}
}  // namespace

const Field* ClassInfo::FindField(std::string_view wanted) const { return FindByName(fields, wanted); }
const Operation* ClassInfo::FindOperation(std::string_view wanted) const {
  return FindByName(operations, wanted);
}

bool ClassInfo::Is(const ClassInfo& other) const {
  for (auto c = this; c; c = c->base)
    if (c == &other) return true;
  return false;
}

ClassInfo* FindClass(std::string_view name) {
  const auto found = Classes().find(name);
  return found == Classes().end() ? nullptr : found->second;
}

std::vector<const ClassInfo*> AllClasses() {
  std::vector<const ClassInfo*> all;
  for (auto& [name, info] : Classes()) all.push_back(info);
  return all;
}

void Detail::AddClass(ClassInfo& info) {
  auto& named = Classes()[info.name];
  if (named && named->Is(info)) return;  // the derived class has the name already
  if (named && !info.Is(*named))
    throw std::logic_error("two classes with one name: " + std::string(named->fullName) + ", " +
                           std::string(info.fullName));
  named = &info;
}

void ReadFields(void* to, const ClassInfo& info, const std::vector<Tree::Pair>& pairs,
                const std::vector<Tree::Line>& lines, const ReadContext& context) {
  auto field = [&](std::string_view name, int line) -> const Field& {
    if (const Field* f = info.FindField(name)) return *f;
    context.tree.Fail(line, std::string(info.name) + " has no field \"" + std::string(name) + '"');
  };
  for (auto& [key, value] : pairs) {
    if (key.empty()) context.Fail("what is \"" + std::string(value) + "\"?");
    const Field& f = field(key, context.line);
    f.Read(to, value, context);
  }
  for (auto& line : lines) {
    const ReadContext at{context.tree, line.number, context.paths};
    if (line.head.empty()) {  // more pairs
      ReadFields(to, info, line.pairs, line.children, at);
      continue;
    }
    const Field& f = field(line.head, line.number);
    if (line.pairs.empty())
      f.type->readLines(f.at(to), line.children, at);
    else  // pairs behind the field's name
      f.type->readLines(f.at(to), {{line.number, {}, line.pairs, line.children}}, at);
  }
}

}  // namespace Engine
