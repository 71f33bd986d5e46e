// What the engine knows of a described class: its fields and operations by name.
#pragma once
#include <string_view>
#include <vector>

#include "engine/describe/value_type.h"

namespace Engine {

struct Field {
  std::string_view name;
  const ValueType* type;
  void* (*at)(void* object);
  std::string_view key;                              // in JSON; the name unless the class says otherwise
  void (*write)(const void* from, Json&) = nullptr;  // in place of the type's own form
  // A word of content that the object understands itself, in place of a plain value.
  void (*word)(void* object, std::string_view text, const ReadContext&) = nullptr;

  void Write(void* object, Json& to) const { (write ? write : type->write)(at(object), to); }
  void Read(void* object, std::string_view text, const ReadContext& context) const {
    word ? word(object, text, context) : type->read(at(object), text, context);
  }
};

/// Takes nothing or one value of any field type.
struct Operation {
  std::string_view name;
  const ValueType* argument;  // none: takes nothing
  void (*call)(void* object, const void* argument);
};

/// A reference that defaults to a component of the same object.
struct OwnReference {
  std::string_view name;
  /// True when it points somewhere now; takes the candidate if that fits.
  bool (*take)(void* object, Tracked* candidate);
};

struct ClassInfo {
  std::string_view name, fullName;  // content uses the short one
  const ClassInfo* base = nullptr;
  const ClassInfo* needs = nullptr;  // put on the same object before this one, if it is missing there
  Tracked* (*make)() = nullptr;      // none for records and abstract classes
  bool updates = false, lateUpdates = false,
       physicsSteps = false;  // the callbacks it overrides: others are never called
  int order = 0;              // below 0: before the physics steps
  void (*changed)(void* object) =
      nullptr;  // called after fields were written from outside: content, clips, viewer
  std::vector<Field> fields;
  std::vector<Operation> operations;
  Field value{};  // a record whose bare value this is; no type: it has none
  std::vector<OwnReference> own;

  const Field* FindField(std::string_view name) const;
  const Operation* FindOperation(std::string_view name) const;
  bool Is(const ClassInfo& other) const;
};

/// By its short name; none when unknown.
ClassInfo* FindClass(std::string_view name);
std::vector<const ClassInfo*> AllClasses();

namespace Detail {
void AddClass(ClassInfo& info);
}

/// Reads "key=value" pairs and the lines below them into the record at `to`.
void ReadFields(void* to, const ClassInfo& info, const std::vector<Tree::Pair>& pairs,
                const std::vector<Tree::Line>& lines, const ReadContext& context);

}  // namespace Engine
