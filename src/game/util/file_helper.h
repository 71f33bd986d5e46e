// Files of the player's state. Nothing here throws: what goes wrong is logged, and the unexpected is
// reported, without what the file holds.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "engine/describe/description.h"

namespace com::kvib::lib::util::FileHelper {

// The two forms of crypto_helper.h, or plain JSON while DebugHelper::IsInEditor. All builds but those for the
// Store read either, so that switching loses nothing; there a player could edit his record. Whenever the game
// is killed, the last complete save is there; the one before it stays beside it and is read when the last one
// turns out to be damaged.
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

namespace Detail {
bool WriteObject(std::string_view type, const std::function<std::string()>& json, const std::string& path);
bool ReadObject(std::string_view type, const std::function<void(std::string_view)>& take,
                const std::string& path, bool deleteIfReadSuccess);
}  // namespace Detail

/// A described record, with the name of its type.
template <class T>
bool SerializeToFile(const T& binaryData, const std::string& filenameWithPath) {
  return Detail::WriteObject(
      Engine::TypeName<T>(), [&] { return Engine::ToJsonText(binaryData); }, filenameWithPath);
}
/// None for a missing or damaged file, and for one of another type: a file never chooses what is made.
template <class T>
std::optional<T> DeserializeFromFile(const std::string& filenameWithPath, bool deleteIfReadSuccess) {
  T object{};
  const auto take = [&](std::string_view json) { Engine::FromJsonText(object, json); };
  if (!Detail::ReadObject(Engine::TypeName<T>(), take, filenameWithPath, deleteIfReadSuccess)) return {};
  return object;
}

}  // namespace com::kvib::lib::util::FileHelper

namespace QIV {
namespace FileHelper = com::kvib::lib::util::FileHelper;
}
