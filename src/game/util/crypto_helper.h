// The two forms in which the game keeps text in files.
#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace com::kvib::lib::util::CryptoHelper {

/// AES-256-CBC. Key and start block come from the password alone, so equal text gives equal bytes. The
/// password is 32 bytes: the SHA-256 of what people type.
std::string EncryptAES256(std::string_view bytesToBeEncrypted, std::string_view passwordBytes);
/// Throws when the bytes are damaged, and nearly always when the password is wrong.
std::string DecryptAES256(std::string_view bytesToBeDecrypted, std::string_view passwordBytes);

/// The same in Base64, with a password as people type it.
std::string EncryptText(std::string_view plainText, std::string_view password);
std::string DecryptText(std::string_view base64CipherText, std::string_view password);

/// The salt as it is, then the text in Base64. It tells one kind of file from others and hides nothing.
std::string Base64EncodeAndSaltText(std::string_view plainText, std::string_view salt);
/// None when it begins with another salt. Throws when it is shorter than the salt, or damaged.
std::optional<std::string> Base64DecodeAndUnsaltText(std::string_view saltedText, std::string_view salt);

}  // namespace com::kvib::lib::util::CryptoHelper

namespace QIV {
namespace CryptoHelper = com::kvib::lib::util::CryptoHelper;
}
