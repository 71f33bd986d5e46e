// Encodes text for the game's files: encrypted, or only as Base64.
#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace com::kvib::lib::util::CryptoHelper {

/// AES-256-CBC. Key and initialisation vector are derived from the password alone, so equal text gives equal
/// bytes. `passwordBytes` is the SHA-256 of the password that people type.
std::string EncryptAES256(std::string_view bytesToBeEncrypted, std::string_view passwordBytes);
/// Throws when the bytes are damaged, and nearly always when the password is wrong.
std::string DecryptAES256(std::string_view bytesToBeDecrypted, std::string_view passwordBytes);

/// Like EncryptAES256 and DecryptAES256, but the encrypted text is in Base64, and the password is plain text.
std::string EncryptText(std::string_view plainText, std::string_view password);
std::string DecryptText(std::string_view base64CipherText, std::string_view password);

/// Returns the plain salt, then the text in Base64. The salt tells kinds of files apart and hides nothing.
std::string Base64EncodeAndSaltText(std::string_view plainText, std::string_view salt);
/// Returns nothing if the text begins with another salt. Throws if it is shorter than the salt, or damaged.
std::optional<std::string> Base64DecodeAndUnsaltText(std::string_view saltedText, std::string_view salt);

}  // namespace com::kvib::lib::util::CryptoHelper

namespace QIV {
namespace CryptoHelper = com::kvib::lib::util::CryptoHelper;
}
