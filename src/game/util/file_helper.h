// Reads and writes the files with the player's state. These functions log errors instead of throwing. For
// unexpected errors, they also send a crash report, without the file's contents.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "engine/describe/description.h"

namespace com::kvib::lib::util::FileHelper {

// Saved files are encoded as in crypto_helper.h, or are plain JSON while DebugHelper::IsInEditor. Builds for
// the Store don't read plain JSON, because players could edit it. If the game is killed while it writes, the
// last complete save remains. The save before it is kept, too, and is read if the last one is damaged.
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
bool ReadObject(std::string_view type, const std::function<void(std::string_view)>& parse,
                const std::string& path, bool deleteIfReadSuccess);
}  // namespace Detail

/// Writes the name of the record's type, and then the record.
template <class T>
bool SerializeToFile(const T& binaryData, const std::string& filenameWithPath) {
  return Detail::WriteObject(
      Engine::TypeName<T>(), [&] { return Engine::ToJsonText(binaryData); }, filenameWithPath);
}
/// Returns nothing if the file is missing, damaged or holds an object of another type.
template <class T>
std::optional<T> DeserializeFromFile(const std::string& filenameWithPath, bool deleteIfReadSuccess) {
  T object{};
  const auto parse = [&](std::string_view json) { Engine::FromJsonText(object, json); };
  if (!Detail::ReadObject(Engine::TypeName<T>(), parse, filenameWithPath, deleteIfReadSuccess)) return {};
  return object;
}

}  // namespace com::kvib::lib::util::FileHelper

namespace QIV {
namespace FileHelper = com::kvib::lib::util::FileHelper;
}
