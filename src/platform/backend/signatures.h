// Signs the receipts of the embedded store, and the access tokens of the embedded social network. The
// embedded backend checks these signatures.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace Platform {

// Call these two functions only on the main thread, as they read settings. On other threads, pass the key to
// the functions below.
std::string ReceiptKey();
std::string SocialTokenKey();

std::string SignReceipt(std::string_view productId, std::string_view orderId,
                        std::string_view key = ReceiptKey());

/// Returns an access token for the embedded social network. Times are UTC seconds since 1970.
std::string SignSocialToken(std::string_view userId, std::int64_t expiresAt,
                            std::string_view key = SocialTokenKey());
/// Returns the user's id; empty when the token is forged or has expired.
std::optional<std::string> ReadSocialToken(std::string_view token, std::int64_t now,
                                           std::string_view key = SocialTokenKey());

}  // namespace Platform
