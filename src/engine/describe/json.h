// Reads and writes records as JSON. The keys are the names of the fields, in the order in which Describe
// lists them. If a key is absent, the field keeps its value. Unknown keys are ignored. A wrong value throws
// an exception that says what was expected instead.
//
// Nearly every file includes this header, so the JSON library stays out of it: sources that use Json directly
// include <nlohmann/json.hpp>.
#pragma once
#include "engine/describe/values.h"

namespace Engine {

/// Writes the record at `from` as a JSON object. If one of its fields stands for the whole record (see
/// Description::Value), writes only the value of this field.
void WriteJsonFields(const void* from, const ClassInfo& info, Json& to);
/// Reads what WriteJsonFields has written into the record at `to`.
void ReadJsonFields(void* to, const ClassInfo& info, const Json& from);
[[noreturn]] void ThrowWrongJson(std::string_view expected, const Json& actual);

namespace Detail {
void PutNull(Json& to);
void PutBool(Json& to, bool value);
void PutInteger(Json& to, std::int64_t value);
void PutInteger(Json& to, std::uint64_t value);
void PutNumber(Json& to, float value);
void PutNumber(Json& to, double value);
void PutText(Json& to, std::string_view value);
void PutList(Json& to);
Json& AddItem(Json& list);
void PutObject(Json& to);
Json& AddMember(Json& object, std::string_view key);

bool IsNull(const Json& from);
bool IsText(const Json& from);
bool GetBool(const Json& from);
std::int64_t GetInteger(const Json& from, std::int64_t least, std::int64_t greatest);
std::uint64_t GetInteger(const Json& from, std::uint64_t least, std::uint64_t greatest);
double GetNumber(const Json& from);
const std::string& GetText(const Json& from);  // null is empty text
// Null counts as empty.
void ForEachItem(const Json& from, void (*call)(void* to, const Json& value), void* to);
void ForEachMember(const Json& from, void (*call)(void* to, const std::string& key, const Json& value),
                   void* to);

std::string ToJsonText(const void* from, const ValueType& type);
void FromJsonText(void* to, const ValueType& type, std::string_view text);

template <class K>
std::string KeyText(const K& key) {
  if constexpr (std::is_same_v<K, std::string>)
    return key;
  else if constexpr (Named<K>)
    return std::string(NamesOf<K>::Name(key));
  else
    return std::to_string(key);
}
template <class K>
K KeyFromText(const std::string& text) {
  if constexpr (std::is_same_v<K, std::string>) return text;
  K key{};
  if constexpr (Named<K>) {
    const auto value = NamesOf<K>::Value(text);
    if (!value) throw std::runtime_error("unknown key \"" + text + '"');
    key = *value;
  } else if constexpr (std::is_integral_v<K>) {
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), key);
    if (error != std::errc() || end != text.data() + text.size())
      throw std::runtime_error("expected a whole number as key, got \"" + text + '"');
  }
  return key;
}
}  // namespace Detail

template <class T>
void WriteJson(const T& from, Json& to) {
  if constexpr (SavedAsAnother<T>) {
    WriteJson(from.Save(), to);
  } else if constexpr (WritesItself<T>) {
    from.WriteJson(to);
  } else if constexpr (isOptional<T>) {
    from ? WriteJson(*from, to) : Detail::PutNull(to);
  } else if constexpr (std::is_same_v<T, bool>) {
    Detail::PutBool(to, from);
  } else if constexpr (std::is_enum_v<T>) {
    WriteJson(static_cast<std::underlying_type_t<T>>(from), to);
  } else if constexpr (std::is_integral_v<T>) {
    Detail::PutInteger(to, std::conditional_t<std::is_signed_v<T>, std::int64_t, std::uint64_t>(from));
  } else if constexpr (std::is_floating_point_v<T>) {
    Detail::PutNumber(to, from);
  } else if constexpr (std::is_same_v<T, std::string>) {
    Detail::PutText(to, from);
  } else if constexpr (isMap<T>) {
    Detail::PutObject(to);
    for (auto& [key, value] : from) WriteJson(value, Detail::AddMember(to, Detail::KeyText(key)));
  } else if constexpr (isList<T>) {
    Detail::PutList(to);
    for (const typename T::value_type& item : from) WriteJson(item, Detail::AddItem(to));
  } else if constexpr (IsRecord<T>) {
    if constexpr (requires(T t) { t.BeforeWrite(); }) const_cast<T&>(from).BeforeWrite();
    WriteJsonFields(&from, ClassOf<T>(), to);
  } else {
    Detail::ThrowNotStorable(Detail::TypeName<T>());
  }
}

/// Writes an enumeration, or a list of its values, by name.
template <class T>
void WriteNames(const T& from, Json& to) {
  if constexpr (isList<T>) {
    Detail::PutList(to);
    for (auto& item : from) WriteNames(item, Detail::AddItem(to));
  } else {
    static_assert(Named<T>, "declare the names of this enumeration, as explained in names.h");
    const std::string_view name = NamesOf<T>::Name(from);
    name.empty() ? WriteJson(from, to) : Detail::PutText(to, name);
  }
}

template <class T>
void ReadJson(T& to, const Json& from) {
  if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T> || IsRecord<T>)
    if (Detail::IsNull(from)) return;  // as if it were absent
  if constexpr (SavedAsAnother<T>) {
    typename T::Stored stored{};
    ReadJson(stored, from);
    to.Load(std::move(stored));
  } else if constexpr (WritesItself<T>) {
    to.ReadJson(from);
  } else if constexpr (isOptional<T>) {
    Detail::IsNull(from) ? to.reset() : ReadJson(to.emplace(), from);
  } else if constexpr (std::is_same_v<T, bool>) {
    to = Detail::GetBool(from);
  } else if constexpr (std::is_enum_v<T>) {
    if constexpr (Named<T>)
      if (Detail::IsText(from)) {
        const auto value = NamesOf<T>::Value(Detail::GetText(from));
        if (!value) ThrowWrongJson("a known name", from);
        to = *value;
        return;
      }
    std::underlying_type_t<T> number{};
    ReadJson(number, from);
    to = static_cast<T>(number);
  } else if constexpr (std::is_integral_v<T>) {
    using Wide = std::conditional_t<std::is_signed_v<T>, std::int64_t, std::uint64_t>;
    using Limits = std::numeric_limits<T>;
    to = static_cast<T>(Detail::GetInteger(from, Wide(Limits::min()), Wide(Limits::max())));
  } else if constexpr (std::is_floating_point_v<T>) {
    to = static_cast<T>(Detail::GetNumber(from));
  } else if constexpr (std::is_same_v<T, std::string>) {
    to = Detail::GetText(from);
  } else if constexpr (isMap<T>) {
    T read;
    Detail::ForEachMember(
        from,
        [](void* map, const std::string& key, const Json& value) {
          auto& entry = static_cast<T*>(map)->emplace_back();
          entry.first = Detail::KeyFromText<decltype(entry.first)>(key);
          ReadJson(entry.second, value);
        },
        &read);
    to = std::move(read);
  } else if constexpr (isList<T>) {
    T read;
    Detail::ForEachItem(
        from,
        [](void* list, const Json& value) {
          typename T::value_type item{};
          ReadJson(item, value);
          static_cast<T*>(list)->push_back(std::move(item));
        },
        &read);
    to = std::move(read);
  } else if constexpr (IsRecord<T>) {
    ReadJsonFields(&to, ClassOf<T>(), from);
    if constexpr (requires(T t) { t.AfterRead(); }) to.AfterRead();
  } else {
    Detail::ThrowNotStorable(Detail::TypeName<T>());
  }
}

template <class T>
std::string ToJsonText(const T& value) {
  return Detail::ToJsonText(&value, TypeOf<T>());
}
/// Throws if the text isn't JSON, or doesn't fit the type.
template <class T>
void FromJsonText(T& value, std::string_view text) {
  Detail::FromJsonText(&value, TypeOf<T>(), text);
}

}  // namespace Engine
