/*
 * Turns records and single values into JSON and back, driven by tables of fields and functions
 * instead of static types. WriteJsonFields and ReadJsonFields walk the fields of a record, and
 * each field passes its part to the functions of its own type, which can lead back here for nested
 * records. The Put, Get and ForEach functions handle the JSON library for the templates in the
 * header. A failed read gathers its place on the way out, one level at a time.
 */
#include "engine/describe/json.h"

#include <nlohmann/json.hpp>
#include <utility>

namespace Engine {

namespace {
// Calls `call`, and puts the place before the message of any exception: "items: 2: price: expected a number,
// got …".
template <class F>
void WithPlaceInErrors(std::string_view place, F&& call) {
  try {
    call();
  } catch (const std::exception& e) {
    // The new exception is always a std::runtime_error, so callers further out can't tell the
    // original type. Only the message survives.
    throw std::runtime_error(std::string(place) + ": " + e.what());
  }
}
}  // namespace

void WriteJsonFields(const void* from, const ClassInfo& info, Json& to) {
  void* record = const_cast<void*>(from);  // Write only reads it
  if (info.value.type) return info.value.Write(record, to);
  to = Json::object();
  auto& members = to.get_ref<Json::object_t&>();
  members.reserve(info.fields.size());  // otherwise, all keys would be copied each time the list grows
  for (auto& f : info.fields) f.Write(record, members[f.key]);
}

void ReadJsonFields(void* to, const ClassInfo& info, const Json& from) {
  // An object is read field by field even if one field stands for the whole record, so both forms
  // are accepted.
  if (info.value.type && !from.is_object()) return info.value.type->readJson(info.value.at(to), from);
  if (!from.is_object()) ThrowWrongJson("an object", from);
  // If a field throws, the fields before it have already been changed.
  for (auto& f : info.fields)
    if (const auto found = from.find(f.key); found != from.end())
      WithPlaceInErrors(f.key, [&] { f.type->readJson(f.at(to), *found); });
}

void ThrowWrongJson(std::string_view expected, const Json& actual) {
  throw std::runtime_error("expected " + std::string(expected) + ", got " +
                           actual.dump(-1, ' ', false, Json::error_handler_t::replace).substr(0, 60));
}

namespace Detail {

void PutNull(Json& to) { to = nullptr; }
void PutBool(Json& to, bool value) { to = value; }
void PutInteger(Json& to, std::int64_t value) { to = value; }
void PutInteger(Json& to, std::uint64_t value) { to = value; }
void PutNumber(Json& to, double value) { to = value; }
// As short as it can be: 0.1 and not 0.10000000149011612.
void PutNumber(Json& to, float value) {
  char text[32];
  // The shortest digits that identify the float are read again as a double. For 0.1f the text is
  // "0.1", which gives the double that prints as 0.1.
  const char* end = std::to_chars(text, text + sizeof text, value).ptr;
  double shortened = double(value);
  std::from_chars(text, end, shortened);
  to = shortened;
}
void PutText(Json& to, std::string_view value) { to = value; }
void PutList(Json& to) { to = Json::array(); }
// The items lie in a vector, so the returned reference is valid only until the next item is added.
// Finish writing one item before adding another.
Json& AddItem(Json& list) { return list.emplace_back(); }
void PutObject(Json& to) { to = Json::object(); }
Json& AddMember(Json& object, std::string_view key) { return object[std::string(key)]; }

bool IsNull(const Json& from) { return from.is_null(); }
bool IsText(const Json& from) { return from.is_string(); }
bool GetBool(const Json& from) {
  if (!from.is_boolean()) ThrowWrongJson("true or false", from);
  return from.get<bool>();
}

namespace {
/// Reads a whole number. In parsed JSON, numbers below 0 are signed and all others are unsigned.
template <class Wide>
Wide GetInRange(const Json& from, Wide least, Wide greatest) {
  // A number such as 3.0 is refused too, as it is parsed as floating-point.
  if (!from.is_number_integer()) ThrowWrongJson("a whole number", from);
  // Unlike <=, std::cmp_less_equal is also right if only one of the numbers is signed.
  const auto isInRange = [least, greatest](auto number) {
    return std::cmp_less_equal(least, number) && std::cmp_less_equal(number, greatest);
  };
  // The number is compared in the type in which it is stored, before any conversion. Converted
  // first, 18446744073709551615 would become -1 as a signed number and pass a check from -128 to
  // 127.
  const bool fits =
      from.is_number_unsigned() ? isInRange(from.get<std::uint64_t>()) : isInRange(from.get<std::int64_t>());
  if (!fits)
    ThrowWrongJson("a number from " + std::to_string(least) + " to " + std::to_string(greatest), from);
  return from.get<Wide>();
}
}  // namespace
std::int64_t GetInteger(const Json& from, std::int64_t least, std::int64_t greatest) {
  return GetInRange(from, least, greatest);
}
std::uint64_t GetInteger(const Json& from, std::uint64_t least, std::uint64_t greatest) {
  return GetInRange(from, least, greatest);
}
double GetNumber(const Json& from) {
  if (!from.is_number()) ThrowWrongJson("a number", from);
  return from.get<double>();
}
const std::string& GetText(const Json& from) {
  // Null holds no string to refer to, so the result needs one that outlives the call. Otherwise,
  // the result points into `from` and lives no longer than that.
  static const std::string none;
  if (from.is_null()) return none;
  if (!from.is_string()) ThrowWrongJson("text", from);
  return from.get_ref<const std::string&>();
}
void ForEachItem(const Json& from, void (*call)(void* to, const Json& value), void* to) {
  if (from.is_null()) return;
  if (!from.is_array()) ThrowWrongJson("a list", from);
  for (std::size_t i = 0; i < from.size(); ++i)
    WithPlaceInErrors(std::to_string(i), [&] { call(to, from[i]); });
}
void ForEachMember(const Json& from, void (*call)(void* to, const std::string& key, const Json& value),
                   void* to) {
  if (from.is_null()) return;
  if (!from.is_object()) ThrowWrongJson("an object", from);
  for (auto& member : from.items())
    WithPlaceInErrors(member.key(), [&] { call(to, member.key(), member.value()); });
}

std::string ToJsonText(const void* from, const ValueType& type) {
  Json json;
  type.writeJson(from, json);
  return json.dump(-1, ' ', false, Json::error_handler_t::replace);
}
void FromJsonText(void* to, const ValueType& type, std::string_view text) {
  constexpr int maxDepth = 64;  // protects the stack, as copying and writing JSON recurse
  const auto checkDepth = [](int depth, Json::parse_event_t, const Json&) {
    if (depth > maxDepth) throw std::runtime_error("the JSON is nested too deeply");
    return true;
  };
  // Parsing ends before readJson starts, so malformed or too deeply nested text leaves the target
  // untouched.
  type.readJson(to, Json::parse(text, checkDepth));
}

}  // namespace Detail

}  // namespace Engine
