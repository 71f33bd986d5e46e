#include "game/util/json_digest.h"

#include <stdexcept>

#include "engine/system/crypto.h"

namespace com::kvib::lib::util {

namespace {
/// What takes the place of the JSON's last brace.
constexpr std::string_view digestKey = ",\"digest\":\"";
constexpr std::size_t digestLength = 32;
constexpr std::string_view digestEnd = "\"}";

std::string DigestOf(std::string_view text) { return Engine::Crypto::Hex(Engine::Crypto::Md5(text)); }
}  // namespace

std::string JsonDigest::Append(std::string& json) {
  json.pop_back();
  const std::string digest = DigestOf(json);
  json.append(digestKey).append(digest).append(digestEnd);
  return digest;
}

void JsonDigest::Check(std::string_view json) {
  const std::size_t tailLength = digestKey.size() + digestLength + digestEnd.size();
  if (json.size() < tailLength) return;
  const std::string_view text = json.substr(0, json.size() - tailLength), tail = json.substr(text.size());
  if (!tail.starts_with(digestKey)) return;
  if (tail.substr(digestKey.size(), digestLength) != DigestOf(text))
    throw std::runtime_error("the digest does not fit the content");
}

}  // namespace com::kvib::lib::util
