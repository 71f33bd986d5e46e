// Files of the player's state. Nothing here throws: what goes wrong is logged, and the unexpected is
// reported, without what the file holds.
#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace com::kvib::lib::util::FileHelper {

// The two forms of crypto_helper.h. Whenever the game is killed, the last complete save is there; the one
// before it stays beside it and is read when the last one turns out to be damaged.
std::optional<std::string> ReadSaltedBase64JsonFile(const std::string& saveFilePath, std::string_view salt);
bool WriteSaltedBase64JsonFile(std::string_view plainTextJson, std::string_view salt,
                               const std::string& saveFilePath);
std::optional<std::string> ReadEncryptedJsonFile(const std::string& saveFilePath,
                                                 std::string_view decryptPassword);
bool WriteEncryptedJsonFile(std::string_view plainTextJson, std::string_view encryptPassword,
                            const std::string& saveFilePath);

/// An empty file is never deleted.
std::optional<std::string> ReadFromFile(const std::string& filenameWithPath, bool deleteIfReadSuccess);
/// Refuses an empty text.
bool WriteToFile(const std::string& filenameWithPath, std::string_view dataToWrite);

}  // namespace com::kvib::lib::util::FileHelper
