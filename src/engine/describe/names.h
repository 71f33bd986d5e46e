// Gets the names of types, members and enumeration values from the compiler.
#pragma once
#include <algorithm>
#include <array>
#include <optional>
#include <span>
#include <string_view>
#include <type_traits>
#include <utility>

namespace Engine {

namespace Detail {
// Finds the name of a type in __PRETTY_FUNCTION__: "… T = QIV::ConfirmUI; …]" contains "QIV::ConfirmUI".
constexpr std::string_view FullName(std::string_view s) {
  s = s.substr(0, s.find_first_of(";]", s.find(" = ")));
  return s.substr(s.rfind("= ") + 2);
}
constexpr std::string_view LastName(std::string_view s) {
  const auto colon = s.rfind("::");
  return colon == s.npos ? s : s.substr(colon + 2);
}
// Returns the name at the end of __PRETTY_FUNCTION__, such as "None" for "… M = QIV::Currency::None]".
// Returns an empty text for a number without a name, as in "… M = (QIV::Currency)7]". The search starts at
// the end to be fast, since the compiler runs this for every number of every enumeration. The return type
// must be auto, or g++ would add std::string_view to the end of __PRETTY_FUNCTION__.
template <auto M>
constexpr auto NameOf() {
  const char* const end = __PRETTY_FUNCTION__ + sizeof __PRETTY_FUNCTION__ - 2;  // "]"
  const char* begin = end;
  while (begin[-1] != ':' && begin[-1] != ')') --begin;
  return begin[-1] == ':' ? std::string_view(begin, end) : std::string_view();
}
/// The names of consecutive values, beginning with `first`.
template <class E, int first, int... i>
constexpr std::array<std::string_view, sizeof...(i)> NamesFrom(std::integer_sequence<int, i...>) {
  return {NameOf<static_cast<E>(first + i)>()...};
}
template <class T>
constexpr std::string_view TypeName() {
  return FullName(__PRETTY_FUNCTION__);
}
}  // namespace Detail

/// Returns the name of T, such as "ItemType", without namespace and enclosing class.
template <class T>
constexpr std::string_view TypeName() {
  return Detail::LastName(Detail::TypeName<T>());
}

/// The values of an enumeration from First to Last, with their names. Declare a function like this one beside
/// the enumeration. It needs no definition:
///   Engine::Enum<Colour::Red, Colour::Blue> Names(Colour);
template <auto First, auto Last>
class Enum {
 public:
  using Type = decltype(First);

  /// Empty for a number that the enumeration does not list.
  static constexpr std::string_view Name(Type value) {
    for (auto& e : entries)
      if (e.value == value) return e.name;
    return {};
  }
  static constexpr std::optional<Type> Value(std::string_view name) {
    for (auto& e : entries)
      if (e.name == name) return e.value;
    return {};
  }
  /// The values in ascending order, but with the negative ones last.
  static constexpr std::span<const Type> Values() { return ordered; }

 private:
  struct Entry {
    Type value;
    std::string_view name;
  };
  static constexpr int first = static_cast<int>(First), last = static_cast<int>(Last);
  static constexpr std::array<std::string_view, last - first + 1> names =
      Detail::NamesFrom<Type, first>(std::make_integer_sequence<int, last - first + 1>());
  static constexpr std::size_t count = [] {
    std::size_t named = 0;
    for (auto& name : names) named += !name.empty();
    return named;
  }();
  static constexpr std::array<Entry, count> entries = [] {
    std::array<Entry, count> all{};
    Entry* next = all.data();
    for (const bool negative : {false, true})
      for (int number = first; number <= last; ++number)
        if (auto& name = names[static_cast<std::size_t>(number - first)];
            !name.empty() && (number < 0) == negative)
          *next++ = {static_cast<Type>(number), name};
    return all;
  }();
  static constexpr std::array<Type, count> ordered = [] {
    std::array<Type, count> values{};
    for (std::size_t i = 0; i < count; ++i) values[i] = entries[i].value;
    return values;
  }();
};

template <class E>
concept Named = std::is_enum_v<E> && requires(E e) {
  Names(e);
};
template <Named E>
using NamesOf = decltype(Names(E{}));

}  // namespace Engine
