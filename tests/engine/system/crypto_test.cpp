/*
 * Compares digests, derived keys, encryption and Base64 with fixed results, and reads back what
 * was written. Damaged input has to give an empty result, while a key of the wrong length is a
 * mistake of the caller and throws.
 */
#include "engine/system/crypto.h"

#include <gtest/gtest.h>

namespace Engine::Crypto {
namespace {

// Published values: what others have written must stay readable.
TEST(Crypto, DigestsAndKeysAreThoseOfTheStandards) {
  EXPECT_EQ(Hex(Sha256("abc")), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
  EXPECT_EQ(Hex(Sha256("")), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
  EXPECT_EQ(Hex(Md5("message digest")), "f96b697d7cb7938d525a2f31aaf161d0");
  EXPECT_EQ(Hex(DeriveKey("password", "salt", 4096, 20)), "4b26e5f19ecd8cad1b1bff6b7839d8b12183b633");
  EXPECT_EQ(Hex(HmacSha256("Jefe", "what do ya want for nothing?")),
            "5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843");
  // Built with a length, because a literal taken as a C string would end at its first zero byte.
  const std::string zeros(3, '\0');
  EXPECT_EQ(Hex(Sha256(zeros)), "709e80c88487a2411e1ee4dfb9f22a861492d20c4765150c0c794abd70f8147c");
}

TEST(Crypto, DecryptReturnsWhatWasEncryptedAndRefusesAnythingElse) {
  const std::string key = Sha256("secret"), start(16, 'i');
  for (const std::string& text :
       {std::string(), std::string("x"), std::string(16, 'y'), std::string(100000, '\0')}) {
    const std::string cipher = Encrypt(text, key, start);
    // A full last block still gets another one: 0 and 1 bytes become 16, 16 become 32, and 100000
    // become 100016.
    EXPECT_EQ(cipher.size(), text.size() / 16 * 16 + 16)
        << "1 to 16 bytes must be added, to fill the last block of 16";
    EXPECT_EQ(Decrypt(cipher, key, start), text);
  }
  // `printf hello | openssl enc -aes-256-cbc -K … -iv … | xxd -p` with this key and start block
  EXPECT_EQ(Hex(Encrypt("hello", std::string(32, 'k'), start)), "691c9738822127306187e06d85f16cb7");
  EXPECT_FALSE(Decrypt("", key, start));
  EXPECT_FALSE(Decrypt("15 bytes is few", key, start));
  EXPECT_THROW(Encrypt("hello", "short key", start), std::logic_error);
}

TEST(Crypto, Base64IsStrict) {
  struct {
    const char *bytes, *text;
  } cases[] = {{"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {"\xfb\xff", "+/8="}};
  for (auto& c : cases) {
    SCOPED_TRACE(c.text);
    EXPECT_EQ(ToBase64(c.bytes), c.text);
    EXPECT_EQ(FromBase64(c.text), c.bytes);
  }
  const std::string zeros(3, '\0');
  EXPECT_EQ(FromBase64("AAAA"), zeros);
  // "Zh==" differs from "Zg==" only in bits that belong to no byte, so a lenient decoder would
  // read "f" from both. "Zm-v" uses the URL alphabet.
  for (const char* wrong :
       {"Zg", "Zg=", "Zh==", "Zm9v\n", " Zm9v", "Zm9v    ", "Zm-v", "Z===", "====", "Zg==Zg==", "Zm=v"}) {
    SCOPED_TRACE(wrong);
    EXPECT_FALSE(FromBase64(wrong));
  }
}

}  // namespace
}  // namespace Engine::Crypto
