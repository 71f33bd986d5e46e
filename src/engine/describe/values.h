// Reads, copies and shows the values of described fields.
#pragma once
#include <charconv>
#include <optional>
#include <string>

#include "engine/base/curve.h"
#include "engine/base/math.h"
#include "engine/describe/class_info.h"
#include "engine/describe/names.h"

namespace Engine {

// Turns the text of described fields into C++ values and back, choosing the code for each type at
// compile time. ReadValue takes the text after a "=" and ReadLines the indented lines; both
// recurse into lists, maps, optionals and records until they reach a plain value. CopyValue walks
// the same shapes, but redirects references to the copied objects. TypeOf wraps these functions
// for one T in a ValueType, whose void pointers let code that doesn't know T read, copy and show a
// field. Records close the circle: their fields are handled through the ValueType of each field.
template <class T>
ClassInfo& ClassOf();
template <class T>
class Description;
// Holds if T has a Describe that can be called on the class itself with a Description<T>&.
template <class T>
concept Described = requires(Description<T>& d) {
  T::Describe(d);
};

// Classes derived from Tracked are left out, so the branches for records never read or copy such
// an object field by field.
template <class T>
concept IsRecord = Described<T> && !std::derived_from<T, Tracked>;

template <class T>
concept ReadsItself = requires(T t, std::string_view text, const ReadContext& c) {
  t.Read(text, c);
};
template <class T>
concept ReadsLinesItself = requires(T t, const std::vector<Tree::Line>& lines, const ReadContext& c) {
  t.ReadLines(lines, c);
};
template <class T>
concept CopiesItself = requires(T t, const T& from, const CopyMap& map) {
  t.CopyFrom(from, map);
};
// Needs both directions: a WriteJson that can be called on a const T, and a ReadJson. A type with
// only one of them doesn't count.
template <class T>
concept WritesItself = requires(T t, const T& from, Json& json) {
  from.WriteJson(json), t.ReadJson(json);
};
/// A type that is stored as another one: Save() returns a T::Stored, and Load() takes it.
template <class T>
concept SavedAsAnother = requires(T t, const T& from, typename T::Stored stored) {
  t.Load(std::move(stored)), stored = from.Save();
};

template <class T>
inline constexpr bool isRef = false;
template <class T>
inline constexpr bool isRef<Ref<T>> = true;
// Also true for a map, which is a vector of pairs. Code that treats the two differently must test
// isMap first or exclude it.
template <class T>
inline constexpr bool isList = false;
template <class T>
inline constexpr bool isList<std::vector<T>> = true;
template <class T>
inline constexpr bool isMap = false;  // a map that keeps the order of its entries: a list of pairs
template <class K, class V>
inline constexpr bool isMap<std::vector<std::pair<K, V>>> = true;
template <class T>
inline constexpr bool isOptional = false;
template <class T>
inline constexpr bool isOptional<std::optional<T>> = true;

// Code that doesn't depend on T stays outside the templates, which every file compiles anew.
namespace Detail {
std::shared_ptr<void> MakeShared(void* value, void (*remove)(void*));
/// Reports that content has `text` where `what` was expected.
[[noreturn]] void FailExpecting(std::string_view what, std::string_view text, const ReadContext& c);
[[noreturn]] void ThrowNotStorable(std::string_view type);
}  // namespace Detail

// Declared ahead because ReadParts and ReadValue call each other.
template <class T>
void ReadValue(T& to, std::string_view text, const ReadContext& c);

/// Reads values that are separated by commas, such as "0,-40", into `parts`.
template <class... T>
void ReadParts(std::string_view text, const ReadContext& c, T&... parts) {
  std::size_t remaining = sizeof...(T);
  auto readNext = [&](auto& part) {
    // Each part but the last ends at the next comma, and the last takes all that is left. With
    // "0,-40" and two numbers, the first gets "0" and the second "-40". With "1,2,3" the second
    // gets "2,3", which isn't a number and so fails.
    const auto end = --remaining ? text.find(',') : text.size();
    if (end == text.npos) c.Fail("expected " + std::to_string(sizeof...(T)) + " values separated by commas");
    ReadValue(part, text.substr(0, end), c);
    // The last part has no comma behind it, so end + 1 would be one more than the text has left;
    // std::min keeps remove_prefix within its bounds.
    text.remove_prefix(std::min(end + 1, text.size()));
  };
  (readNext(parts), ...);
}

/// Returns the colour #RRGGBB or #RRGGBBAA, or null for any other text.
std::optional<Colour> ColourFromHex(std::string_view text);
void ReadColour(Colour& to, std::string_view text, const ReadContext& c);
void ReadCurve(Curve& to, std::string_view text, const ReadContext& c);

// The first branch that matches T wins, so their order matters: a type with a Stored form goes
// through that form whatever else it offers, and bool must come before the numbers because it is
// an arithmetic type too.
template <class T>
void ReadValue(T& to, std::string_view text, const ReadContext& c) {
  [[maybe_unused]] auto fail = [&](std::string_view what) { Detail::FailExpecting(what, text, c); };
  if constexpr (SavedAsAnother<T>) {
    typename T::Stored stored{};
    ReadValue(stored, text, c);
    to.Load(std::move(stored));
  } else if constexpr (std::is_same_v<T, bool>) {
    if (text != "yes" && text != "no") fail("yes or no");
    to = text == "yes";
  } else if constexpr (Named<T>) {
    const auto value = NamesOf<T>::Value(text);
    if (!value) {
      // A type with up to 30 names has them all listed in the message; from 31 on, only the type
      // is named.
      constexpr std::size_t namesToList = 30;
      std::string all;
      for (T v : NamesOf<T>::Values()) all += (all.empty() ? "" : ", ") + std::string(NamesOf<T>::Name(v));
      fail(NamesOf<T>::Values().size() > namesToList ? "a value of " + std::string(TypeName<T>())
                                                     : "one of " + all);
    }
    to = *value;
  } else if constexpr (std::is_arithmetic_v<T>) {
    // Parsed into a local first, so a failure leaves `to` unchanged. The whole text must be used
    // up: "12x" stops at the "x" and fails, as do empty text, a leading space and a number too
    // large for T.
    T number{};
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size())
      fail(std::is_integral_v<T> ? "a whole number" : "a number");
    to = number;
  } else if constexpr (std::is_same_v<T, std::string>) {
    to = text;
  } else if constexpr (std::is_same_v<T, Vec2>) {
    ReadParts(text, c, to.x, to.y);
  } else if constexpr (std::is_same_v<T, Vec3>) {
    // "5,6" has one comma and sets only x and y, while "5,6,7" has two and sets all three. "5"
    // also lands in the first case and fails there for want of a second value.
    if (std::count(text.begin(), text.end(), ',') < 2)  // z stays as it is
      ReadParts(text, c, to.x, to.y);
    else
      ReadParts(text, c, to.x, to.y, to.z);
  } else if constexpr (std::is_same_v<T, Vec4>) {
    ReadParts(text, c, to.x, to.y, to.z, to.w);
  } else if constexpr (std::is_same_v<T, Colour>) {
    ReadColour(to, text, c);
  } else if constexpr (std::is_same_v<T, Curve>) {
    ReadCurve(to, text, c);
  } else if constexpr (ReadsItself<T>) {
    to.Read(text, c);
  } else if constexpr (isRef<T>) {
    using Target = std::remove_reference_t<decltype(*to)>;
    // Comes before the test for empty text, so without paths even clearing a reference fails.
    if (!c.paths) c.Fail("can't refer to an object here");
    if (text.empty()) return void(to = nullptr);
    std::string_view wanted = "matching component";  // for error messages, if Target is an interface
    if constexpr (Described<Target>) wanted = TypeName<Target>();
    // The lambda tells Resolve which objects are of the wanted type. If the result is null or
    // isn't a Target, the cast makes the reference null.
    to = dynamic_cast<Target*>(c.paths->Resolve(
        text, wanted, [](Tracked* t) { return dynamic_cast<Target*>(t) != nullptr; }, c));
  } else if constexpr (isOptional<T>) {
    // Builds a new value before reading, so whatever the text leaves out, such as the z of a Vec3,
    // doesn't come from the old value.
    ReadValue(to.emplace(), text, c);
  } else if constexpr (isList<T> && !isMap<T>) {
    // The text replaces the list rather than adding to it. Maps are kept out because a single word
    // can't give both key and value.
    to.clear();
    ForEachWord(text, [&](std::string_view word) {
      typename T::value_type item{};
      ReadValue(item, word, c);
      to.push_back(std::move(item));
    });
  } else if constexpr (IsRecord<T>) {
    // A record can be set with "=" only if its class names one field as its value; the text then
    // goes to that field alone, and the others stay as they are.
    const Field& valueField = ClassOf<T>().value;
    if (!valueField.type)
      c.Fail("this field can't be set with \"=\": write its values in the lines below it");
    valueField.type->read(valueField.at(&to), text, c);
  } else {
    c.Fail("this field can't be set with \"=\": write its values in the lines below it");
  }
}

template <class T>
void ReadLines(T& to, const std::vector<Tree::Line>& lines, const ReadContext& c);

/// Reads what follows a name: pairs on its line, such as "Red=Red Blue=Blue", or the lines below it.
template <class T>
void ReadAfterName(T& to, const Tree::Line& line, const ReadContext& c) {
  if (line.pairs.empty()) return ReadLines(to, line.children, c);
  // Wraps the pairs in a line without a head, so that ReadLines sees the same form as for lines
  // below the name. The line keeps its number for error messages.
  ReadLines(to, {{line.number, {}, line.pairs, line.children}}, c);
}

template <class T>
void ReadLines(T& to, const std::vector<Tree::Line>& lines, const ReadContext& c) {
  if constexpr (SavedAsAnother<T>) {
    typename T::Stored stored{};
    ReadLines(stored, lines, c);
    to.Load(std::move(stored));
  } else if constexpr (ReadsLinesItself<T>) {
    to.ReadLines(lines, c);
  } else if constexpr (isOptional<T>) {
    ReadLines(to.emplace(), lines, c);
  } else if constexpr (isMap<T>) {
    to.clear();
    // Compares keys after reading them, not as text: for whole numbers, "1" and "01" are
    // duplicates. The returned reference is valid only until the next entry is added, since the
    // vector may then move its entries, so the value must be read first.
    auto add = [&](std::string_view key, const ReadContext& at) -> auto& {
      typename T::value_type entry;
      ReadValue(entry.first, key, at);
      for (auto& other : to)
        if (other.first == entry.first) at.Fail("duplicate key \"" + std::string(key) + '"');
      return to.emplace_back(std::move(entry)).second;
    };
    for (auto& line : lines) {
      const ReadContext at{c.tree, line.number, c.paths};
      // A line with a head is one entry, named by the head, with its value in the rest of the line
      // or below. A line without one may hold several entries, such as "Red=Red Blue=Blue", so
      // lines below it would belong to no single key and are refused.
      if (!line.head.empty()) {
        ReadAfterName(add(line.head, at), line, at);
        continue;
      }
      for (auto& [key, value] : line.pairs) ReadValue(add(key, at), value, at);
      for (auto& child : line.children) at.tree.Fail(child.number, "wrong indent");
    }
  } else if constexpr (isList<T>) {
    to.clear();
    for (auto& line : lines) {
      const ReadContext at{c.tree, line.number, c.paths};
      typename T::value_type item{};
      if constexpr (ReadsLinesItself<typename T::value_type>)
        if (line.head.starts_with('+')) {  // an item may be "+Class …" instead of "- …"
          item.ReadLines({line}, at);
          to.push_back(std::move(item));
          continue;
        }
      if (line.head != "-") at.Fail("expected \"-\" before each entry of a list");
      if constexpr (IsRecord<typename T::value_type>) {
        // The fields of a record may stand after the "-", in the lines below it, or both.
        ReadFields(&item, ClassOf<typename T::value_type>(), line.pairs, line.children, at);
      } else {
        // A plain entry such as "- 5" arrives as a single pair with an empty key. A key, or a
        // second value, is an error.
        if (line.pairs.size() != 1 || !line.pairs[0].key.empty()) at.Fail("expected one value after \"-\"");
        ReadValue(item, line.pairs[0].value, at);
      }
      to.push_back(std::move(item));
    }
  } else if constexpr (IsRecord<T>) {
    ReadFields(&to, ClassOf<T>(), {}, lines, c);
  } else {
    c.Fail("expected \"=\" and a value after this name");
  }
}

template <class T>
void CopyValue(T& to, const T& from, const CopyMap& map) {
  if constexpr (SavedAsAnother<T>) {
    typename T::Stored stored{};
    // Goes through CopyValue instead of loading the saved value directly, so that references
    // inside it are redirected as well.
    CopyValue(stored, from.Save(), map);
    to.Load(std::move(stored));
  } else if constexpr (CopiesItself<T>) {
    to.CopyFrom(from, map);
  } else if constexpr (isRef<T>) {
    // The plain assignment stands for targets outside the copied objects, which the copy then
    // shares with the original. If the map knows a copy of the target, the next lines point the
    // reference there instead: when A refers to B and both are copied, the new A refers to the new
    // B.
    to = from;
    if (Tracked* old = from.Object())
      if (Tracked* part = map.Find(old)) to = from.InCopy(*old, *part);
  } else if constexpr (isMap<T>) {
    to.resize(from.size());
    for (std::size_t i = 0; i < from.size(); ++i) {
      // Keys are assigned as they are; only the values have their references redirected.
      to[i].first = from[i].first;
      CopyValue(to[i].second, from[i].second, map);
    }
  } else if constexpr (std::is_same_v<T, std::vector<bool>>) {
    // The elements of a std::vector<bool> are proxies that can't bind to a bool&, so the loop for
    // other lists wouldn't compile. This must stay ahead of that branch.
    to = from;
  } else if constexpr (isList<T>) {
    to.resize(from.size());
    for (std::size_t i = 0; i < from.size(); ++i) CopyValue(to[i], from[i], map);
  } else if constexpr (IsRecord<T>) {
    // Copies described fields only; other members of `to` keep their values. The const_cast is
    // there because `at` takes a pointer to a non-const object, though the source is only read.
    for (auto& f : ClassOf<T>().fields) f.type->copy(f.at(&to), f.at(const_cast<T*>(&from)), map);
  } else {
    to = from;
  }
}

/// Returns text for the object viewer. ReadValue reads it back if the value is edited there.
template <class T>
std::string ShowValue(const T& from) {
  if constexpr (std::is_same_v<T, bool>) {
    return from ? "yes" : "no";
  } else if constexpr (Named<T>) {
    return std::string(NamesOf<T>::Name(from));
  } else if constexpr (std::is_arithmetic_v<T>) {
    char digits[40];
    // std::to_chars writes no terminating zero, so the string is built from both ends. For
    // floating-point numbers it picks the shortest text that reads back as the same value.
    return {digits, std::to_chars(digits, digits + sizeof digits, from).ptr};
  } else if constexpr (std::is_same_v<T, std::string>) {
    return from;
  } else if constexpr (isRef<T>) {
    const Tracked* target = from.Object();
    return target ? target->LogName() : "none";
  } else if constexpr (isOptional<T>) {
    return from ? ShowValue(*from) : "";
  } else if constexpr (isList<T>) {
    // Also shows maps, as the number of their entries.
    return std::to_string(from.size()) + (from.size() == 1 ? " entry" : " entries");
  } else if constexpr (requires { std::string(from->Path()); }) {  // an asset
    return from ? std::string(from->Path()) : "none";
  } else {
    return std::string(TypeName<T>());
  }
}

template <class T>
void WriteJson(const T& from, Json& to);
template <class T>
void ReadJson(T& to, const Json& from);

template <class T>
const ValueType& TypeOf() {
  using Kind = ValueType::Kind;
  // Built at the first call for T and kept until the program ends, so the returned reference may
  // be stored, and each call for T gives the same object.
  static const ValueType type = [] {
    ValueType t{};
    // The order decides here too: bool before numbers, and Map before List because a map is also a
    // vector. What matches nothing, such as a std::optional<int>, is Own.
    t.kind = std::is_same_v<T, bool>          ? Kind::Bool
             : std::is_enum_v<T>              ? Kind::Enumeration
             : std::is_arithmetic_v<T>        ? Kind::Number
             : std::is_same_v<T, std::string> ? Kind::Text
             : std::is_same_v<T, Vec2> || std::is_same_v<T, Vec3> || std::is_same_v<T, Vec4> ? Kind::Vector
             : std::is_same_v<T, Colour>                                                     ? Kind::Colour
             : isRef<T>                                                                      ? Kind::Reference
             : isMap<T>                                                                      ? Kind::Map
             : isList<T>                                                                     ? Kind::List
             : Described<T>                                                                  ? Kind::Record
                                                                                             : Kind::Own;
    t.name = Detail::LastName(Detail::TypeName<T>());
    if constexpr (std::is_same_v<T, float>) t.floatCount = 1;
    if constexpr (std::is_same_v<T, Vec2> || std::is_same_v<T, Vec3> || std::is_same_v<T, Vec4> ||
                  std::is_same_v<T, Colour>)
      t.floatCount = sizeof(T) / sizeof(float);
    // Stored as a function, so ClassOf runs only when someone asks for the record and not while
    // this static is still being set up.
    if constexpr (Described<T>) t.record = []() -> const ClassInfo* { return &ClassOf<T>(); };
    // Types without a default constructor get no `make`, so callers must check for it before they
    // create a value.
    if constexpr (std::is_default_constructible_v<T>)
      t.make = []() -> std::shared_ptr<void> {
        // The deleter casts back to T, because deleting through a void pointer wouldn't run the
        // destructor.
        return Detail::MakeShared(new T(), [](void* p) { delete static_cast<T*>(p); });
      };
    // Here and in the functions below, the void pointers must point to an object of exactly type
    // T; nothing checks this at run time.
    t.read = [](void* to, std::string_view text, const ReadContext& c) {
      ReadValue(*static_cast<T*>(to), text, c);
    };
    t.readLines = [](void* to, const std::vector<Tree::Line>& lines, const ReadContext& c) {
      ReadLines(*static_cast<T*>(to), lines, c);
    };
    t.copy = [](void* to, const void* from, const CopyMap& map) {
      CopyValue(*static_cast<T*>(to), *static_cast<const T*>(from), map);
    };
    t.writeJson = [](const void* from, Json& to) { WriteJson(*static_cast<const T*>(from), to); };
    t.readJson = [](void* to, const Json& from) { ReadJson(*static_cast<T*>(to), from); };
    t.show = [](const void* from) { return ShowValue(*static_cast<const T*>(from)); };
    if constexpr (Named<T>)
      for (const T value : NamesOf<T>::Values()) t.choices.push_back(NamesOf<T>::Name(value));
    if constexpr (isRef<T>)
      t.target = [](const void* reference) { return static_cast<const T*>(reference)->Object(); };
    return t;
  }();
  return type;
}

// Compiled only once, in values.cpp.
extern template const ValueType& TypeOf<bool>();
// Each of these needs a matching explicit instantiation in one source file, or its users won't
// link. Types not listed, such as Vec4, are instantiated wherever they are used.
extern template const ValueType& TypeOf<int>();
extern template const ValueType& TypeOf<float>();
extern template const ValueType& TypeOf<std::string>();
extern template const ValueType& TypeOf<Vec2>();
extern template const ValueType& TypeOf<Vec3>();
extern template const ValueType& TypeOf<Colour>();
extern template const ValueType& TypeOf<Curve>();

}  // namespace Engine
