// What the engine knows of a described class: its fields and operations by name.
#pragma once
#include <string_view>
#include <vector>

#include "engine/describe/value_type.h"

namespace Engine {

struct Field {
  std::string_view name;
  const ValueType* type;
  void* (*at)(void* object);                             // returns the field's address
  std::string_view key;                                  // the name in content and JSON; by default `name`
  void (*writeJson)(const void* from, Json&) = nullptr;  // replaces type->writeJson
  // Replaces type->read if the object reads the text itself.
  void (*read)(void* object, std::string_view text, const ReadContext&) = nullptr;

  void Write(void* object, Json& to) const { (writeJson ? writeJson : type->writeJson)(at(object), to); }
  void Read(void* object, std::string_view text, const ReadContext& context) const {
    read ? read(object, text, context) : type->read(at(object), text, context);
  }
};

/// A member function that content can call.
struct Operation {
  std::string_view name;
  const ValueType* argument;  // null if the operation has no argument
  void (*call)(void* object, const void* argument);
};

/// A reference that defaults to a component on the same object.
struct OwnReference {
  std::string_view name;
  /// If the reference is null and `candidate` has the right type, sets the reference to `candidate`. Returns
  /// false if it stays null.
  bool (*setIfNull)(void* object, Tracked* candidate);
};

struct ClassInfo {
  std::string_view name, fullName;  // content uses the short name
  const ClassInfo* base = nullptr;
  const ClassInfo* needs = nullptr;  // a component that this one needs; if it is missing, it is added first
  Tracked* (*make)() = nullptr;      // null for records and abstract classes
  /// The callbacks that the class overrides: others are never called.
  bool updates = false, lateUpdates = false, physicsSteps = false;
  /// Behaviours with a lower order update first. If it is below 0, they update before the physics steps.
  int order = 0;
  /// Called when content, an animation clip or the object viewer has set fields.
  void (*onChanged)(void* object) = nullptr;
  std::vector<Field> fields;
  std::vector<Operation> operations;
  Field value{};  // its type is null unless Description::Value is used
  std::vector<OwnReference> ownReferences;

  const Field* FindField(std::string_view name) const;
  const Operation* FindOperation(std::string_view name) const;
  bool Is(const ClassInfo& other) const;
};

/// Finds a class by its short name. Returns null if it is unknown.
ClassInfo* FindClass(std::string_view name);
std::vector<const ClassInfo*> AllClasses();

namespace Detail {
/// Lets FindClass find the class by its short name. If a class and a class derived from it have the same
/// name, the derived one is found. Throws if two other classes have the same name.
void AddClass(ClassInfo& info);
}  // namespace Detail

/// Reads "key=value" pairs and the lines below them into the record at `to`.
void ReadFields(void* to, const ClassInfo& info, const std::vector<Tree::Pair>& pairs,
                const std::vector<Tree::Line>& lines, const ReadContext& context);

}  // namespace Engine
