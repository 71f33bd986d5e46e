// Digests, keys and ciphers. Bytes are passed as std::string.
#pragma once
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

namespace Engine::Crypto {

/// Returns the hash as 32 raw bytes.
std::string Sha256(std::string_view bytes);
/// Calculates the SHA-256 hash of bytes that arrive in pieces.
class Sha256Sum {
 public:
  Sha256Sum();
  ~Sha256Sum();
  Sha256Sum(const Sha256Sum&) = delete;
  Sha256Sum& operator=(const Sha256Sum&) = delete;
  void Add(std::string_view bytes);
  std::string Finish();

 private:
  void* context;
};
/// Returns 32 raw bytes.
std::string HmacSha256(std::string_view key, std::string_view bytes);
/// Compares in constant time, so that the duration gives nothing away.
bool SameSecret(std::string_view a, std::string_view b);
/// Returns 16 raw bytes. Only for formats that demand it: MD5 protects nothing.
std::string Md5(std::string_view bytes);
/// Returns the bytes as lower-case hexadecimal digits.
std::string Hex(std::string_view bytes);

/// PBKDF2 with HMAC-SHA1.
std::string DeriveKey(std::string_view password, std::string_view salt, int rounds, std::size_t length);

/// AES-256 in CBC mode with PKCS #7 padding; `key` has 32 bytes, and `iv` 16.
std::string Encrypt(std::string_view bytes, std::string_view key, std::string_view iv);
/// Empty when the length or the padding is wrong, as it nearly always is with a wrong key.
std::optional<std::string> Decrypt(std::string_view bytes, std::string_view key, std::string_view iv);

std::string ToBase64(std::string_view bytes);
/// Empty if ToBase64 could never return this text.
std::optional<std::string> FromBase64(std::string_view text);

/// The bytes come from the system's secure source.
std::string RandomBytes(std::size_t count);
/// For Simulation: makes RandomBytes return the same bytes for the same seed, so these aren't secret. With
/// std::nullopt, RandomBytes uses the system's source again.
void SeedRandomBytes(std::optional<std::string> seed);

}  // namespace Engine::Crypto
