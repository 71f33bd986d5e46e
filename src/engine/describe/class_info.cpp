/*
 * Keeps a table of described classes by short name, and fills the fields of a record from parsed
 * content. ReadFields creates one FieldReader for each record, which looks up every name, checks
 * that it is new, and passes the value to the field or its type. The reader remembers fields by
 * address, so the class's field list must not change while it reads.
 */
#include "engine/describe/class_info.h"

#include <algorithm>
#include <map>
#include <stdexcept>
#include <string>

#include "engine/describe/mistakes.h"

namespace Engine {

namespace {
std::map<std::string_view, ClassInfo*>& Classes() {
  // Created on first use, because static Registered objects in other source files may add classes
  // before this file's own statics are initialised.
  static std::map<std::string_view, ClassInfo*> all;
  return all;
}

template <class List>
auto FindByName(const List& list, std::string_view name) {
  auto found = std::find_if(list.begin(), list.end(), [name](auto& item) { return item.name == name; });
  return found == list.end() ? nullptr : &*found;
}
}  // namespace

const Field* ClassInfo::FindField(std::string_view wanted) const {
  for (const Field& field : fields)
    if (field.key == wanted || field.name == wanted) return &field;
  return nullptr;
}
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
  // The map is ordered by name, so the result is sorted by short name, whatever the order of
  // registration.
  for (auto& [name, info] : Classes()) all.push_back(info);
  return all;
}

void Detail::AddClass(ClassInfo& info) {
  auto& registered = Classes()[info.name];
  // The two checks make the result independent of registration order. If A::Door is the base of
  // B::Door, B::Door stays when it came first and replaces A::Door when it comes second. Adding
  // the same class again changes nothing, as Is is true for the class itself.
  if (registered && registered->Is(info)) return;  // the registered class is derived from this one
  if (registered && !info.Is(*registered))
    throw std::logic_error("two classes have the same name: " + std::string(registered->fullName) + ", " +
                           std::string(info.fullName));
  registered = &info;
}

namespace {
/// Reads the fields of one record from content. Fails if a field is given twice.
class FieldReader {
 public:
  FieldReader(void* record, const ClassInfo& info, const Tree& tree, IPaths* paths)
      : record(record), info(info), tree(tree), paths(paths) {}

  void ReadPairs(const std::vector<Tree::Pair>& pairs, int line) {
    for (auto& pair : pairs)
      Mistakes::CollectOrThrow([&] {
        if (pair.key.empty())
          tree.Fail(line,
                    "expected a field and its value, as in size=3, got \"" + std::string(pair.value) + '"');
        FindNewField(pair.key, line).Read(record, pair.value, {tree, line, paths});
      });
  }
  void ReadLines(const std::vector<Tree::Line>& lines) {
    for (auto& line : lines) {
      // Pairs without a head belong to this same record, and so do the lines below them, hence the
      // recursion with the same list of fields read.
      if (line.head.empty()) {  // a line with only pairs
        ReadPairs(line.pairs, line.number);
        ReadLines(line.children);
      } else {
        Mistakes::CollectOrThrow([&] { ReadAfterName(FindNewField(line.head, line.number), line); });
      }
    }
  }

 private:
  void ReadAfterName(const Field& field, const Tree::Line& line) {
    const ReadContext at{tree, line.number, paths};
    if (line.pairs.empty())
      field.type->readLines(field.at(record), line.children, at);
    else  // the pairs are on the same line as the field's name
      field.type->readLines(field.at(record), {{line.number, {}, line.pairs, line.children}}, at);
  }
  /// Finds the field with this name, which must not have been read before.
  const Field& FindNewField(std::string_view name, int line) {
    const Field* field = info.FindField(name);
    if (!field) tree.Fail(line, std::string(info.name) + " has no field \"" + std::string(name) + '"');
    // Compares fields, not names, so giving a field once by its key and once by its C++ name is a
    // duplicate as well.
    if (std::find(fieldsRead.begin(), fieldsRead.end(), field) != fieldsRead.end())
      tree.Fail(line, "duplicate field \"" + std::string(name) + '"');
    fieldsRead.push_back(field);
    return *field;
  }
  void* record;
  const ClassInfo& info;
  const Tree& tree;
  IPaths* paths;
  std::vector<const Field*> fieldsRead;
};
}  // namespace

void ReadFields(void* record, const ClassInfo& info, const std::vector<Tree::Pair>& pairs,
                const std::vector<Tree::Line>& lines, const ReadContext& context) {
  // One reader handles both, so a field given in the pairs can't be repeated in the lines below.
  FieldReader reader(record, info, context.tree, context.paths);
  reader.ReadPairs(pairs, context.line);
  reader.ReadLines(lines);
}

}  // namespace Engine
