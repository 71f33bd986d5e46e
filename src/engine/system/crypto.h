// Digests, keys and ciphers. Bytes travel in std::string.
#pragma once
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

namespace Engine::Crypto {

/// 32 bytes.
std::string Sha256(std::string_view bytes);
/// The same for what comes in pieces.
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
/// 32 bytes.
std::string HmacSha256(std::string_view key, std::string_view bytes);
/// Takes as long wherever they differ, so that its time gives nothing away.
bool SameSecret(std::string_view a, std::string_view b);
/// 16 bytes. For what others expect in this form; it protects nothing.
std::string Md5(std::string_view bytes);
/// Two lower-case digits a byte.
std::string Hex(std::string_view bytes);

/// PBKDF2 with HMAC-SHA1.
std::string DeriveKey(std::string_view password, std::string_view salt, int rounds, std::size_t length);

/// AES-256 in CBC mode with PKCS #7 padding; the key has 32 bytes, the IV 16.
std::string Encrypt(std::string_view bytes, std::string_view key, std::string_view start);
/// None when the length or the padding is wrong, as with a wrong key nearly always.
std::optional<std::string> Decrypt(std::string_view bytes, std::string_view key, std::string_view start);

std::string ToBase64(std::string_view bytes);
/// None unless the text is exactly what ToBase64 gives for some bytes.
std::optional<std::string> FromBase64(std::string_view text);

/// From the system's secure source.
std::string RandomBytes(std::size_t count);
/// For Simulation: from now on they follow from the seed, and are no secret. None: from the system again.
void SeedRandomBytes(std::optional<std::string> seed);

}  // namespace Engine::Crypto
