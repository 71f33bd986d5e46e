// Records as JSON: keys are the field names in described order, absent keys keep what the constructor set,
// unknown ones are ignored. A fault throws with what was expected and what came.
#pragma once
#include "engine/describe/values.h"

namespace Engine {

void WriteFields(const void* from, const ClassInfo& info, Json& to);
void TakeFields(void* to, const ClassInfo& info, const Json& from);
[[noreturn]] void WrongJson(std::string_view expected, const Json& came);

template <class T>
void WriteJson(const T& from, Json& to) {
  if constexpr (WritesItself<T>) {
    from.Write(to);
  } else if constexpr (isOptional<T>) {
    if (from)
      WriteJson(*from, to);
    else
      to = nullptr;
  } else if constexpr (std::is_enum_v<T>) {
    to = static_cast<std::underlying_type_t<T>>(from);
  } else if constexpr (std::is_arithmetic_v<T> || std::is_same_v<T, std::string>) {
    to = from;
  } else if constexpr (isMap<T>) {
    to = Json::object();
    for (auto& [key, value] : from) {
      std::string name;
      if constexpr (std::is_same_v<std::remove_cvref_t<decltype(key)>, std::string>)
        name = key;
      else if constexpr (Named<std::remove_cvref_t<decltype(key)>>)
        name = NamesOf<std::remove_cvref_t<decltype(key)>>::Name(key);
      else if constexpr (std::is_arithmetic_v<std::remove_cvref_t<decltype(key)>>)
        name = std::to_string(key);
      WriteJson(value, to[name]);
    }
  } else if constexpr (isList<T>) {
    to = Json::array();
    for (const auto& item : from)
      WriteJson(static_cast<const typename T::value_type&>(item), to.emplace_back());
  } else if constexpr (Described<T> && !std::derived_from<T, Tracked>) {
    if constexpr (requires(T t) { t.BeforeWrite(); }) const_cast<T&>(from).BeforeWrite();
    WriteFields(&from, ClassOf<T>(), to);
  } else {
    throw std::logic_error(std::string(Detail::TypeName<T>()) + " has no form in JSON");
  }
}

template <class T>
void TakeJson(T& to, const Json& from) {
  if constexpr (WritesItself<T>) {
    to.Take(from);
  } else if constexpr (isOptional<T>) {
    if (from.is_null())
      to.reset();
    else
      TakeJson(to.emplace(), from);
  } else if constexpr (std::is_same_v<T, bool>) {
    if (!from.is_boolean()) WrongJson("true or false", from);
    to = from.get<bool>();
  } else if constexpr (std::is_enum_v<T>) {
    if constexpr (Named<T>)
      if (from.is_string()) {
        const auto value = NamesOf<T>::Value(from.get_ref<const std::string&>());
        if (!value) WrongJson("a known name", from);
        to = *value;
        return;
      }
    if (!from.is_number_integer()) WrongJson("a whole number", from);
    to = static_cast<T>(from.get<std::underlying_type_t<T>>());
  } else if constexpr (std::is_integral_v<T>) {
    if (!from.is_number_integer()) WrongJson("a whole number", from);
    to = from.get<T>();
  } else if constexpr (std::is_floating_point_v<T>) {
    if (!from.is_number()) WrongJson("a number", from);
    to = from.get<T>();
  } else if constexpr (std::is_same_v<T, std::string>) {
    if (from.is_null()) return to.clear();
    if (!from.is_string()) WrongJson("text", from);
    to = from.get<std::string>();
  } else if constexpr (isMap<T>) {
    if (!from.is_object()) WrongJson("an object", from);
    to.clear();
    for (auto& [name, value] : from.items()) {
      typename T::value_type entry;
      using Key = decltype(entry.first);
      if constexpr (std::is_same_v<Key, std::string>)
        entry.first = name;
      else
        TakeJson(entry.first, Named<Key> ? Json(name) : Json::parse(name));
      TakeJson(entry.second, value);
      to.push_back(std::move(entry));
    }
  } else if constexpr (isList<T>) {
    if (from.is_null()) return to.clear();
    if (!from.is_array()) WrongJson("a list", from);
    to.clear();
    for (auto& item : from) {
      typename T::value_type value{};
      TakeJson(value, item);
      to.push_back(std::move(value));
    }
  } else if constexpr (Described<T> && !std::derived_from<T, Tracked>) {
    TakeFields(&to, ClassOf<T>(), from);
    if constexpr (requires(T t) { t.AfterRead(); }) to.AfterRead();
  } else {
    throw std::logic_error(std::string(Detail::TypeName<T>()) + " has no form in JSON");
  }
}

template <Described T>
std::string ToJsonText(const T& record) {
  Json json;
  WriteJson(record, json);
  return json.dump();
}
/// Throws when the text is no JSON or does not fit.
template <Described T>
void FromJsonText(T& record, std::string_view text) {
  TakeJson(record, Json::parse(text));
}

}  // namespace Engine
