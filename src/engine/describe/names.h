// Names that the compiler knows: of types, members and the values of enumerations.
#pragma once
#include <algorithm>
#include <array>
#include <optional>
#include <span>
#include <string_view>
#include <type_traits>

namespace Engine {

namespace Detail {
// "… M = &QIV::ConfirmUI::text]" gives "text", "… T = QIV::ConfirmUI; …]" gives "QIV::ConfirmUI".
constexpr std::string_view FullName(std::string_view s) {
  s = s.substr(0, s.find_first_of(";]", s.find(" = ")));
  return s.substr(s.rfind("= ") + 2);
}
constexpr std::string_view LastName(std::string_view s) {
  const auto colon = s.rfind("::");
  return colon == s.npos ? s : s.substr(colon + 2);
}
// From the end and without a search, since the compiler itself runs this for each value of each enumeration.
// (The return type stands there as auto, or g++ would explain it behind the name.)
template <auto M>
constexpr auto NameOf() {
  const char* const end = __PRETTY_FUNCTION__ + sizeof __PRETTY_FUNCTION__ - 2;  // "]"
  const char* begin = end;
  while (begin[-1] != ':') --begin;
  return std::string_view(begin, end);
}
template <class T>
constexpr std::string_view TypeName() {
  return FullName(__PRETTY_FUNCTION__);
}
}  // namespace Detail

/// "ItemType", without namespace and enclosing class.
template <class T>
constexpr std::string_view TypeName() {
  return Detail::LastName(Detail::TypeName<T>());
}

/// Lists the values of an enumeration once, and so gives their names. Stands beside the enumeration as
///   Engine::Enum<Colour::Red, Colour::Blue> Names(Colour);      declared only; found through its argument
template <auto First, auto... More>
class Enum {
 public:
  using Type = decltype(First);
  using Number = std::make_unsigned_t<std::underlying_type_t<Type>>;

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
  /// All values in ascending unsigned order.
  static constexpr std::span<const Type> Values() { return ordered; }

 private:
  struct Entry {
    Type value;
    std::string_view name;
  };
  static constexpr std::size_t count = 1 + sizeof...(More);
  static constexpr Entry entries[] = {{First, Detail::NameOf<First>()}, {More, Detail::NameOf<More>()}...};
  static constexpr std::array<Type, count> ordered = [] {
    std::array<Type, count> all{First, More...};
    Type* const values = all.data();
    for (std::size_t i = 1; i < count; ++i)  // they nearly are, and std::sort keeps the compiler busy
      for (std::size_t k = i; k > 0 && Number(values[k]) < Number(values[k - 1]); --k)
        std::swap(values[k], values[k - 1]);
    return all;
  }();
};

template <class E>
concept Named = std::is_enum_v<E> && requires(E e) {
  Names(e);
};
template <Named E>
using NamesOf = decltype(Names(E{}));

}  // namespace Engine
