#include "platform/backend/signatures.h"

#include <charconv>

#include "engine/system/crypto.h"
#include "platform/service_settings.h"

namespace Platform {

std::string ReceiptKey() { return ServiceSettings::Secret("store_receipt_key"); }
std::string SocialTokenKey() { return ServiceSettings::Secret("social_token_key"); }

std::string SignReceipt(std::string_view productId, std::string_view orderId, std::string_view key) {
  // The length in front keeps the ids apart: "ab" + "c" must not get the same signature as "a" + "bc".
  const std::string order =
      std::to_string(productId.size()) + ':' + std::string(productId) + std::string(orderId);
  return Engine::Crypto::Hex(Engine::Crypto::HmacSha256(key, order));
}

/// The token is "<expiresAt>.<userId>.<signature>".
std::string SignSocialToken(std::string_view userId, std::int64_t expiresAt, std::string_view key) {
  const std::string claim = std::to_string(expiresAt) + '.' + std::string(userId);
  return claim + '.' + Engine::Crypto::Hex(Engine::Crypto::HmacSha256(key, claim));
}

std::optional<std::string> ReadSocialToken(std::string_view token, std::int64_t now, std::string_view key) {
  // A token consists of the time when it expires, the user's id and the signature, with dots between them.
  const auto firstDot = token.find('.'), lastDot = token.rfind('.');
  if (firstDot == token.npos || lastDot <= firstDot + 1) return {};
  std::int64_t expiresAt = 0;
  std::from_chars(token.data(), token.data() + firstDot, expiresAt);
  const std::string_view userId = token.substr(firstDot + 1, lastDot - firstDot - 1);
  // Signing the same user and time again must give the same token.
  if (!Engine::Crypto::SameSecret(token, SignSocialToken(userId, expiresAt, key)) || expiresAt <= now)
    return {};
  return std::string(userId);
}

}  // namespace Platform
