/*
 * Encodes and decodes strings in layers. EncryptText() hashes the password, encrypts with the
 * result and wraps the bytes in Base64; DecryptText() undoes this in reverse order. Both
 * directions derive the same key and initialisation vector from the password, so neither is stored
 * with the data. The other pair of functions uses no password and only puts a salt in front of
 * Base64.
 */
#include "game/util/crypto_helper.h"

#include <stdexcept>

#include "engine/system/crypto.h"

namespace com::kvib::lib::util::CryptoHelper {

namespace Crypto = Engine::Crypto;

namespace {
// AES-256 takes a key of 32 bytes, and CBC a vector of one 16-byte block. Changing these lengths
// or `rounds` makes existing files unreadable.
constexpr std::size_t keyLength = 32, ivLength = 16;
constexpr int rounds = 1000;

// One derivation gives 48 bytes: the first 32 are the key, the last 16 the vector. Both views
// point into `derived`, so the object must outlive them.
struct KeyAndIv {
  // The salt is part of the file format: with another one, players would lose their files.
  explicit KeyAndIv(std::string_view passwordBytes)
      : derived(Crypto::DeriveKey(passwordBytes, "\x9a\x4f\xe2\x7c\x81\xd3\x5b\x60", rounds,
                                  keyLength + ivLength)) {}
  std::string_view Key() const { return std::string_view(derived).substr(0, keyLength); }
  std::string_view Iv() const { return std::string_view(derived).substr(keyLength); }
  std::string derived;
};

std::string FromBase64(std::string_view text) {
  auto bytes = Crypto::FromBase64(text);
  if (!bytes) throw std::runtime_error("invalid Base64");
  return *std::move(bytes);
}
}  // namespace

std::string EncryptAES256(std::string_view bytesToBeEncrypted, std::string_view passwordBytes) {
  const KeyAndIv secret(passwordBytes);
  return Crypto::Encrypt(bytesToBeEncrypted, secret.Key(), secret.Iv());
}
std::string DecryptAES256(std::string_view bytesToBeDecrypted, std::string_view passwordBytes) {
  const KeyAndIv secret(passwordBytes);
  auto bytes = Crypto::Decrypt(bytesToBeDecrypted, secret.Key(), secret.Iv());
  if (!bytes) throw std::runtime_error("wrong password or damaged data");
  return *std::move(bytes);
}

std::string EncryptText(std::string_view plainText, std::string_view password) {
  return Crypto::ToBase64(EncryptAES256(plainText, Crypto::Sha256(password)));
}
std::string DecryptText(std::string_view base64CipherText, std::string_view password) {
  return DecryptAES256(FromBase64(base64CipherText), Crypto::Sha256(password));
}

std::string Base64EncodeAndSaltText(std::string_view plainText, std::string_view salt) {
  return std::string(salt) + Crypto::ToBase64(plainText);
}
std::optional<std::string> Base64DecodeAndUnsaltText(std::string_view saltedText, std::string_view salt) {
  // Checked first, so that a text that is too short throws instead of passing for another kind of
  // file. With the salt "AB", "ABaGk=" gives "hi", "XYaGk=" gives nothing, and "A" throws.
  if (saltedText.size() < salt.size()) throw std::runtime_error("the text is shorter than its salt");
  if (!saltedText.starts_with(salt)) return {};
  return FromBase64(saltedText.substr(salt.size()));
}

}  // namespace com::kvib::lib::util::CryptoHelper
