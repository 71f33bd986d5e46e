#include "game/util/json_digest.h"

#include <stdexcept>

#include "game/util/string_extension.h"

namespace com::kvib::lib::util {

using Vexo::StringExtension::Md5Sum;

namespace {
/// The text before the digest. It replaces the closing brace of the JSON.
constexpr std::string_view digestKey = ",\"digest\":\"";
constexpr std::size_t digestLength = 32;
constexpr std::string_view digestEnd = "\"}";
}  // namespace

std::string JsonDigest::Append(std::string& json) {
  json.pop_back();  // the closing brace, which follows the digest now
  const std::string digest = Md5Sum(json);
  json.append(digestKey).append(digest).append(digestEnd);
  return digest;
}

void JsonDigest::Check(std::string_view json) {
  const std::size_t tailLength = digestKey.size() + digestLength + digestEnd.size();
  if (json.size() < tailLength) return;
  const std::string_view text = json.substr(0, json.size() - tailLength), tail = json.substr(text.size());
  if (!tail.starts_with(digestKey)) return;
  if (tail.substr(digestKey.size(), digestLength) != Md5Sum(text))
    throw std::runtime_error("the digest doesn't match the content");
}

}  // namespace com::kvib::lib::util
