/*
 * Turns the body of a request into JSON and hands out its members, checked for type and size.
 * ParseRequest tests the length first, then scans the raw text for depth and number of values, and
 * only then parses. The getters of Arguments look a member up through Find and throw a Refusal
 * that names the key and what was expected. They hold nothing but a reference to the JSON, which
 * must outlive them.
 */
#include "platform/backend/arguments.h"

#include "platform/backend/embedded_backend.h"
#include "platform/backend/refusal.h"

namespace Platform::Backend {

namespace {

constexpr int maxDepth = 16;
// Compared with the number of commas outside of texts. The 2001st comma is refused, so a single
// flat list can have 2001 entries.
constexpr int maxValues = 2000;

/// Refuses deep and large requests before they are parsed: copying JSON recurses, and building an object
/// takes quadratic time.
void CheckDepthAndSize(std::string_view body) {
  int depth = 0, values = 0;
  bool inText = false;
  for (const char *c = body.data(), *end = c + body.size(); c < end; ++c) {
    if (inText) {
      // Skip the character after a backslash, or an escaped quote would seem to end the text and
      // the brackets after it would be counted.
      if (*c == '\\' && c + 1 < end)
        ++c;
      else if (*c == '"')
        inText = false;
    } else if (*c == '"') {
      inText = true;
    } else if (*c == '{' || *c == '[') {
      if (++depth > maxDepth) throw Refusal(ErrorCode::InvalidJson, "The request is nested too deeply");
    } else if (*c == '}' || *c == ']') {
      --depth;
    } else if (*c == ',' && ++values > maxValues) {
      throw Refusal(ErrorCode::BodyTooLarge, "The request has too many values");
    }
  }
}

[[noreturn]] void RefuseArgument(const char* key, const std::string& expected) {
  throw Refusal(ErrorCode::InvalidParams, std::string(key) + " must be " + expected);
}

bool IsTextUpTo(const Json& value, std::size_t maxLength) {
  return value.is_string() && value.get_ref<const std::string&>().size() <= maxLength;
}

}  // namespace

Json ParseRequest(std::string_view body) {
  if (body.size() > EmbeddedBackend::largestBody)
    throw Refusal(ErrorCode::BodyTooLarge, "The request is too large");
  CheckDepthAndSize(body);
  // Without exceptions, a syntax error yields a discarded value. That is not an object, so the
  // next check refuses it too.
  Json request = Json::parse(body, nullptr, /*allow_exceptions=*/false);
  if (!request.is_object()) throw Refusal(ErrorCode::InvalidJson, "The request must be a JSON object");
  return request;
}

const std::string& Arguments::Text(const char* key, std::size_t maxLength) const {
  const Json* value = Find(key);
  if (!value || !IsTextUpTo(*value, maxLength) || value->get_ref<const std::string&>().empty())
    RefuseArgument(key, "a text of 1 to " + std::to_string(maxLength) + " bytes");
  // The reference points into the request's JSON and is valid only as long as that is.
  return value->get_ref<const std::string&>();
}

std::string Arguments::OptionalText(const char* key) const {
  const Json* value = Find(key);
  if (!value) return {};
  if (!IsTextUpTo(*value, maxIdLength))
    RefuseArgument(key, "a text of at most " + std::to_string(maxIdLength) + " bytes");
  return value->get<std::string>();
}

// A number written as 5.0 is refused, because the parser stores it as floating point.
int Arguments::Int(const char* key, Range range) const {
  const Json* value = Find(key);
  // Compare doubles: the number may be too large for std::int64_t.
  if (!value || !value->is_number_integer() || value->get<double>() < range.min ||
      value->get<double>() > range.max)
    RefuseArgument(key,
                   "a whole number from " + std::to_string(range.min) + " to " + std::to_string(range.max));
  // Can't overflow, as the value lies between two limits that are ints themselves.
  return value->get<int>();
}

bool Arguments::Flag(const char* key) const {
  const Json* value = Find(key);
  if (value && !value->is_boolean()) RefuseArgument(key, "true or false");
  return value && value->get<bool>();
}

// Keeps order and duplicates, and accepts empty texts. A null inside the list is refused, unlike a
// null member.
std::vector<std::string> Arguments::Texts(const char* key, std::size_t maxCount) const {
  std::vector<std::string> texts;
  const Json* list = Find(key);
  if (!list) return texts;
  if (!list->is_array() || list->size() > maxCount)
    RefuseArgument(key, "a list of at most " + std::to_string(maxCount) + " texts");
  for (const Json& value : *list) {
    if (!IsTextUpTo(value, maxIdLength))
      RefuseArgument(key, "a list of texts of at most " + std::to_string(maxIdLength) + " bytes");
    texts.push_back(value.get<std::string>());
  }
  return texts;
}

Arguments Arguments::Object(const char* key) const {
  // Static because the result keeps a reference to it, which must stay valid after the return.
  static const Json empty = Json::object();
  const Json* value = Find(key);
  if (value && !value->is_object()) RefuseArgument(key, "an object");
  return Arguments(value ? *value : empty);
}

const Json* Arguments::Find(const char* key) const {
  const auto found = object.find(key);
  return found == object.end() || found->is_null() ? nullptr : &*found;
}

}  // namespace Platform::Backend
