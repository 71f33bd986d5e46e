/*
 * Wraps OpenSSL so that callers pass and receive plain strings; strings sized beforehand receive
 * OpenSSL's output. Failed decryption and invalid Base64 come back as an empty optional, while
 * other failures go to Require. The only state shared between calls is the random seed, guarded by
 * a mutex. While it is set, RandomBytes takes its bytes from a chain of SHA-256 hashes instead of
 * the system's source.
 */
#include "engine/system/crypto.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>

#include <memory>

#include <mutex>

#include "engine/base/stack.h"

namespace Engine::Crypto {

namespace {
unsigned char* Bytes(std::string& s) { return reinterpret_cast<unsigned char*>(s.data()); }
const unsigned char* Bytes(std::string_view s) { return reinterpret_cast<const unsigned char*>(s.data()); }

std::string Digest(const EVP_MD* algorithm, std::string_view bytes) {
  std::string digest(static_cast<std::size_t>(EVP_MD_get_size(algorithm)), '\0');
  Require(EVP_Digest(bytes.data(), bytes.size(), Bytes(digest), nullptr, algorithm, nullptr) == 1,
          "can't compute the digest");
  return digest;
}

std::optional<std::string> RunCipher(bool encrypt, std::string_view bytes, std::string_view key,
                                     std::string_view iv) {
  // OpenSSL gets only pointers to the key and the IV, and reads 32 and 16 bytes there whatever
  // their real size.
  Require(key.size() == 32 && iv.size() == 16, "AES-256 needs a key of 32 bytes and an IV of 16 bytes");
  const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> cipher(EVP_CIPHER_CTX_new(),
                                                                               &EVP_CIPHER_CTX_free);
  // Leaves room for one more block, as the padding adds 1 to 16 bytes. For 20 bytes to encrypt
  // this makes 36: Update writes 16, Final the other 4 with 12 bytes of padding, and the result
  // shrinks to 32.
  std::string result(bytes.size() + 16, '\0');
  int length = 0, finalLength = 0;
  // Final writes behind the output of Update. When decrypting, it also checks the padding, so the
  // earlier output counts for nothing until Final succeeds.
  if (!EVP_CipherInit_ex(cipher.get(), EVP_aes_256_cbc(), nullptr, Bytes(key), Bytes(iv), encrypt) ||
      !EVP_CipherUpdate(cipher.get(), Bytes(result), &length, Bytes(bytes), static_cast<int>(bytes.size())) ||
      !EVP_CipherFinal_ex(cipher.get(), Bytes(result) + length, &finalLength))
    return {};
  result.resize(static_cast<std::size_t>(length + finalLength));
  return result;
}
}  // namespace

std::string Sha256(std::string_view bytes) { return Digest(EVP_sha256(), bytes); }

Sha256Sum::Sha256Sum() : context(EVP_MD_CTX_new()) {
  Require(EVP_DigestInit_ex(static_cast<EVP_MD_CTX*>(context), EVP_sha256(), nullptr) == 1,
          "can't compute the digest");
}
Sha256Sum::~Sha256Sum() { EVP_MD_CTX_free(static_cast<EVP_MD_CTX*>(context)); }
void Sha256Sum::Add(std::string_view bytes) {
  Require(EVP_DigestUpdate(static_cast<EVP_MD_CTX*>(context), bytes.data(), bytes.size()) == 1,
          "can't compute the digest");
}
// Call this once, after the last Add: OpenSSL takes no more bytes after the final step until the
// context is initialized again, which only the constructor does.
std::string Sha256Sum::Finish() {
  std::string digest(32, '\0');
  Require(EVP_DigestFinal_ex(static_cast<EVP_MD_CTX*>(context), Bytes(digest), nullptr) == 1,
          "can't compute the digest");
  return digest;
}

std::string HmacSha256(std::string_view key, std::string_view bytes) {
  std::string digest(32, '\0');
  // An empty view may hold a null pointer, so an empty key is passed as a valid pointer to zero
  // bytes.
  Require(HMAC(EVP_sha256(), key.empty() ? "" : key.data(), static_cast<int>(key.size()), Bytes(bytes),
               bytes.size(), Bytes(digest), nullptr) != nullptr,
          "can't compute the digest");
  return digest;
}

bool SameSecret(std::string_view a, std::string_view b) {
  // The sizes must be compared first, as CRYPTO_memcmp reads a.size() bytes from both. Different
  // sizes return at once, so the constant time applies to the contents, not to the length.
  return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

std::string Md5(std::string_view bytes) { return Digest(EVP_md5(), bytes); }

std::string Hex(std::string_view bytes) {
  std::string text;
  text.reserve(bytes.size() * 2);
  for (const unsigned char byte : bytes) {
    // The upper four bits come first: 0xA7 gives the indexes 10 and 7, so "a7". The byte must be
    // unsigned, or the shift could give a negative index.
    text += "0123456789abcdef"[byte >> 4];
    text += "0123456789abcdef"[byte & 15];
  }
  return text;
}

std::string DeriveKey(std::string_view password, std::string_view salt, int rounds, std::size_t length) {
  std::string key(length, '\0');
  Require(PKCS5_PBKDF2_HMAC_SHA1(password.data(), static_cast<int>(password.size()), Bytes(salt),
                                 static_cast<int>(salt.size()), rounds, static_cast<int>(length),
                                 Bytes(key)) == 1,
          "can't derive the key");
  return key;
}

std::string Encrypt(std::string_view bytes, std::string_view key, std::string_view iv) {
  auto cipher = RunCipher(/*encrypt=*/true, bytes, key, iv);
  Require(cipher.has_value(), "can't encrypt");
  return *std::move(cipher);
}

std::optional<std::string> Decrypt(std::string_view bytes, std::string_view key, std::string_view iv) {
  return RunCipher(/*encrypt=*/false, bytes, key, iv);
}

std::string ToBase64(std::string_view bytes) {
  // Three bytes become four characters, and a partial group counts as a whole one: 4 bytes need (4
  // + 2) / 3 * 4 = 8 characters. The returned length excludes the final zero, so resize removes
  // it.
  std::string text((bytes.size() + 2) / 3 * 4 + 1, '\0');  // OpenSSL ends it with a zero
  text.resize(
      static_cast<std::size_t>(EVP_EncodeBlock(Bytes(text), Bytes(bytes), static_cast<int>(bytes.size()))));
  return text;
}

std::optional<std::string> FromBase64(std::string_view text) {
  if (text.size() % 4) return {};
  std::string bytes(text.size() / 4 * 3, '\0');
  if (EVP_DecodeBlock(Bytes(bytes), Bytes(text), static_cast<int>(text.size())) < 0) return {};
  // OpenSSL decodes each padding character as a zero byte. "TQ==" gives "M" and two zeros; this
  // loop removes both zeros and leaves "TQ" for the comparison below.
  for (int pad = 0; pad < 2 && text.ends_with('='); ++pad) {
    text.remove_suffix(1);
    bytes.pop_back();
  }
  // OpenSSL also accepts blanks at the ends and characters after the padding. To reject such a text, encodes
  // the bytes again and compares.
  std::string encodedAgain = ToBase64(bytes);
  while (encodedAgain.ends_with('=')) encodedAgain.pop_back();
  // This also rejects unused bits that aren't zero: "TR==" decodes to "M" as well, but "M" is
  // encoded as "TQ".
  if (encodedAgain != text) return {};
  return bytes;
}

namespace {
std::mutex seedGuard;
std::optional<std::string> randomSeed;

/// Returns bytes that depend only on the seed and on earlier calls. Empty if SeedRandomBytes has set no seed.
std::optional<std::string> SeededBytes(std::size_t count) {
  std::lock_guard lock(seedGuard);
  if (!randomSeed) return {};
  std::string bytes;
  while (bytes.size() < count) {
    // Each hash is both output and the next seed. A call for 40 bytes uses two hashes and drops
    // the last 24 bytes, so two calls for 16 bytes return something else than one call for 32.
    randomSeed = Sha256(*randomSeed);
    bytes += *randomSeed;
  }
  bytes.resize(count);
  return bytes;
}
}  // namespace

void SeedRandomBytes(std::optional<std::string> seed) {
  std::lock_guard lock(seedGuard);
  // Setting the same seed again restarts the chain from its beginning.
  randomSeed = std::move(seed);
}

std::string RandomBytes(std::size_t count) {
  if (auto seeded = SeededBytes(count)) return *std::move(seeded);
  std::string bytes(count, '\0');
  Require(RAND_bytes(Bytes(bytes), static_cast<int>(count)) == 1, "can't get random bytes");
  return bytes;
}

}  // namespace Engine::Crypto
