// The types of described fields: how their values are read from text, copied and exchanged as JSON.
#pragma once
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/tracked.h"
#include "engine/describe/tree.h"

namespace Engine {

using Json = nlohmann::ordered_json;
struct ClassInfo;

struct Operation;

struct ReadContext;

/// Finds objects and components by their path in content, such as "../Icon".
class IPaths {
 public:
  virtual ~IPaths() = default;
  using TypeTest = bool (*)(Tracked*);
  /// Returns the object at the path if `isWanted` accepts it, or else the component that `isWanted` accepts.
  /// Throws ContentError if there is no such component, or more than one.
  virtual Tracked* Resolve(std::string_view path, std::string_view wanted, TypeTest isWanted,
                           const ReadContext&) = 0;
  /// Finds the object at the path, and returns all its components that have the operation. Throws
  /// ContentError if there are none.
  virtual std::vector<std::pair<Tracked*, const Operation*>> FindOperations(std::string_view path,
                                                                            std::string_view operation,
                                                                            const ReadContext&) = 0;
};

/// The file and line that a value is read from. `paths` finds the objects that the value refers to.
struct ReadContext {
  const Tree& tree;
  int line = 0;
  IPaths* paths = nullptr;
  [[noreturn]] void Fail(std::string_view what) const { tree.Fail(line, what); }
};

/// Maps the objects and components of a tree to their copies. When a reference to one of them is copied, it
/// refers to the copy.
class CopyMap {
 public:
  void Clear() { ++round; }  // entries of earlier rounds are ignored
  void Add(const Tracked& original, Tracked& copy) {
    if (bySlot.size() <= original.Slot()) bySlot.resize(original.Slot() + 1);
    bySlot[original.Slot()] = {round, &copy};
  }
  Tracked* Find(const Tracked* original) const {
    const bool known = original->Slot() < bySlot.size() && bySlot[original->Slot()].round == round;
    return known ? bySlot[original->Slot()].copy : nullptr;
  }

 private:
  struct Entry {
    std::uint32_t round = 0;
    Tracked* copy = nullptr;
  };
  std::vector<Entry> bySlot;
  std::uint32_t round = 1;
};

/// Functions that read, copy and write values of one type. TypeOf<T>() returns those for T.
struct ValueType {
  enum class Kind {
    Bool,
    Number,
    Text,
    Enumeration,
    Vector,
    Colour,
    Reference,
    List,
    Map,
    Record,
    Event,
    Own
  };
  Kind kind;
  std::string_view name;         // for messages and the object viewer
  int floatCount = 0;            // numbers that a clip can blend: 1 for a float, 3 for a Vec3, 0 for a text
  const ClassInfo* (*record)();  // the description of a record's fields
  std::shared_ptr<void> (*make)();
  void (*read)(void* to, std::string_view text, const ReadContext&);
  void (*readLines)(void* to, const std::vector<Tree::Line>&, const ReadContext&);
  void (*copy)(void* to, const void* from, const CopyMap&);
  void (*writeJson)(const void* from, Json& to);
  void (*readJson)(void* to, const Json& from);  // throws if the value is wrong
  std::string (*show)(const void* from);         // in a few words, for people
  std::vector<std::string_view> choices;         // the names of an enumeration
  Tracked* (*target)(const void* reference);
};

template <class T>
const ValueType& TypeOf();

}  // namespace Engine
