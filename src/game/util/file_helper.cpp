/*
 * Stores the player's state in three kinds of files: encoded saves, plain texts, and objects under
 * a line with their type. Both kinds of saves share ReadSave and WriteSave and differ only in the
 * encoding, which the readers pass in as a function. A save that can't be used leads to its older
 * copy, while texts and objects have no such second chance. Exceptions from decoding, parsing or
 * serializing end here, as an empty result or false.
 */
#include "game/util/file_helper.h"

#include <functional>
#include <nlohmann/json.hpp>

#include "engine/describe/json.h"
#include "engine/system/files.h"
#include "game/core/build_info.h"
#include "game/util/crypto_helper.h"
#include "game/util/debug_helper.h"
#include "game/util/log_helper.h"
#include "platform/crash_reports.h"

namespace com::kvib::lib::util::FileHelper {

namespace Files = Engine::Files;

namespace {
std::string ErrorDetails(std::string_view fault, const std::string& path,
                         const char* pathLabel = "saveFilePath") {
  return "exceptionMessage: " + std::string(fault) + ", " + pathLabel + ": " + path;
}

/// Returns the JSON in a form that developers can edit: indented, and without the digest. Returns nothing if
/// developers haven't asked for it, or if the JSON isn't an object.
std::optional<std::string> ToEditableJson(std::string_view json) {
  // Nothing is parsed unless the switch is on, so the callers' usual path goes straight to the
  // encoded form.
  if (!DebugHelper::IsInEditor()) return {};
  // With exceptions off, malformed JSON gives a discarded value. That isn't an object, so the next
  // check covers it, too.
  Engine::Json record = Engine::Json::parse(json, nullptr, /*allow_exceptions=*/false);
  if (!record.is_object()) return {};
  // JsonDigest::Check accepts JSON without this key, so edits by hand don't make it throw.
  record.erase("digest");
  return record.dump(2);
}

// Tests the first character only, so the JSON behind it may still be malformed. It doesn't ask
// IsInEditor: outside the Store, a plain save stays readable after the setting is turned off
// again.
bool MayReadAsPlainJson(std::string_view content) {
  return content.starts_with('{') && QIV::BuildInfo::Environment() != QIV::BuildEnvironment::Store;
}

/// Sends a crash report if writing fails.
bool WriteSave(const char* crashReportTitle, const std::string& path, std::string_view content) {
  if (Files::WriteKeepingOlderCopy(path, content)) return true;
  Platform::ReportCrash(crashReportTitle, ErrorDetails("can't write the file", path));
  return false;
}

/// Returns the JSON in a file's content, or nothing if the content is of another kind. Throws if it is
/// damaged.
using Decode = std::function<std::optional<std::string>(std::string_view content)>;

/// Reads the older copy that is kept beside a damaged save. Returns nothing if that is missing or damaged,
/// too.
std::optional<std::string> ReadOlderCopy(const std::string& path, const Decode& decode) {
  const auto content = Files::Read(Files::OlderCopy(path));
  if (!content || content->empty()) return {};
  try {
    // This is the decoder that ReadSave has wrapped, so the older copy may be plain JSON as well,
    // even if the newer save is encoded.
    auto text = decode(*content);
    if (text)
      LogHelper::Log("The save can't be read, so its older copy is used:", path, Engine::LogKind::Warning);
    return text;
  } catch (const std::exception&) {
    return {};  // this copy is damaged, too
  }
}

/// Reads the JSON of a save. If the save is empty, damaged or of another kind, reads its older copy instead.
std::optional<std::string> ReadSave(const char* crashReportTitle, const std::string& path,
                                    const char* messageIfEmpty, const Decode& decodeForPlayers) {
  // Captures by reference, which is enough because the function isn't used after ReadSave returns.
  const Decode decode = [&](std::string_view content) {
    return MayReadAsPlainJson(content) ? std::string(content) : decodeForPlayers(content);
  };
  // A missing save ends the search. Its older copy isn't tried, so a save that was deleted doesn't
  // come back.
  if (!Files::Exists(path)) {
    LogHelper::Log("JSON Save File not Found!", "filename: " + path);
    return {};
  }
  // Only a decoded text returns from this block. An empty file, another salt and an exception all
  // continue to ReadOlderCopy, but only the exception sends a crash report.
  try {
    const auto content = Files::Read(path);
    if (!content) throw std::runtime_error("can't read the file");
    if (content->empty())
      LogHelper::Log(messageIfEmpty, path);
    else if (auto text = decode(*content))  // nullopt if the file begins with another salt
      return text;
  } catch (const std::exception& fault) {
    Engine::Log::Exception(nullptr);
    Platform::ReportCrash(crashReportTitle, ErrorDetails(fault.what(), path), Engine::StackOfThrow());
  }
  return ReadOlderCopy(path, decode);
}
}  // namespace

std::optional<std::string> ReadSaltedBase64JsonFile(const std::string& saveFilePath, std::string_view salt) {
  // The lambda holds a view of the salt, not a copy. ReadSave is done with it before this function
  // returns.
  return ReadSave(
      "ReadSaltedBase64JsonFile", saveFilePath, "No salted Base64 encoded string found in save file!",
      [salt](std::string_view content) { return CryptoHelper::Base64DecodeAndUnsaltText(content, salt); });
}

bool WriteSaltedBase64JsonFile(std::string_view plainTextJson, std::string_view salt,
                               const std::string& saveFilePath) {
  const std::string content =
      ToEditableJson(plainTextJson).value_or(CryptoHelper::Base64EncodeAndSaltText(plainTextJson, salt));
  // Leaves the previous save in place rather than replacing it with an empty file.
  if (content.empty()) {
    LogHelper::Log("base64 salted Text is Empty, nothing written to file!", "");
    return false;
  }
  return WriteSave("WriteSaltedBase64JsonFile", saveFilePath, content);
}

std::optional<std::string> ReadEncryptedJsonFile(const std::string& saveFilePath,
                                                 std::string_view decryptPassword) {
  return ReadSave("ReadEncryptedJsonFile", saveFilePath, "No Base64 encoded string found in save file!",
                  [decryptPassword](std::string_view content) -> std::optional<std::string> {
                    return CryptoHelper::DecryptText(content, decryptPassword);
                  });
}

bool WriteEncryptedJsonFile(std::string_view plainTextJson, std::string_view encryptPassword,
                            const std::string& saveFilePath) {
  return WriteSave(
      "WriteEncryptedJsonFile", saveFilePath,
      ToEditableJson(plainTextJson).value_or(CryptoHelper::EncryptText(plainTextJson, encryptPassword)));
}

std::optional<std::string> ReadFromFile(const std::string& filenameWithPath, bool deleteIfReadSuccess) {
  if (filenameWithPath.empty()) {
    LogHelper::Log("[FileHelper.ReadFromFile] Invalid file name! File name cannot be empty! ", "");
    return {};
  }
  // An empty file gives an empty text, whereas a missing one gives nothing, so callers can tell
  // them apart.
  auto text = Files::Read(filenameWithPath);
  if (!text)
    LogHelper::Log("[FileHelper.ReadFromFile] File not Found! ", filenameWithPath);
  else if (deleteIfReadSuccess && !text->empty())
    Files::Delete(filenameWithPath);
  return text;
}

bool WriteToFile(const std::string& filenameWithPath, std::string_view dataToWrite) {
  if (filenameWithPath.empty()) {
    LogHelper::Log("[FileHelper.WriteToFile] Invalid file name! File name cannot be empty! ", "");
    return false;
  }
  // Refusing here, before the file is opened, keeps what it held before.
  if (dataToWrite.empty()) {
    LogHelper::Log("[FileHelper.WriteToFile] Invalid file contents! ", "");
    return false;
  }
  if (Files::Write(filenameWithPath, dataToWrite)) return true;
  Platform::ReportCrash("WriteToFile",
                        ErrorDetails("can't write the file", filenameWithPath, "filenameWithPath"));
  return false;
}

// The first line of the file is the name of the object's type. The object follows as JSON.
bool Detail::WriteObject(std::string_view type, const std::function<std::string()>& json,
                         const std::string& path) {
  LogHelper::Log("<b><color=lime>Serializing object of type: <color=white>" + std::string(type) +
                     "</color> to file: </color><color=white>" + path + "</color></b>",
                 "");
  // The object is serialized inside this block, which is why it comes as a function: if that
  // throws, Files::Write hasn't been called yet, and the error is reported like a failed write.
  try {
    if (Files::Write(path, std::string(type) + '\n' + json())) return true;
    // Thrown only to share the handler below.
    throw std::runtime_error("can't write the file");
  } catch (const std::exception& fault) {
    Engine::Log::Exception(nullptr);
    Platform::ReportCrash("SerializeToFile", ErrorDetails(fault.what(), path, "filenameWithPath"));
    return false;
  }
}

bool Detail::ReadObject(std::string_view type, const std::function<void(std::string_view)>& parse,
                        const std::string& path, bool deleteIfReadSuccess) {
  // A missing file isn't treated as an error: nothing is logged or reported.
  if (!Files::Exists(path)) return false;
  try {
    const auto content = Files::Read(path);
    if (!content) throw std::runtime_error("can't read the file");
    // The line break is part of the comparison. Without it, a file of the type "ItemList" would
    // pass for "Item".
    if (!content->starts_with(std::string(type) + '\n'))
      throw std::runtime_error("expected the type " + std::string(type) + " in the file's first line");
    // Skips the name and the line break: for "Item", the JSON starts at index 5. If parsing
    // throws, the object may be half filled, but DeserializeFromFile drops it when this function
    // returns false.
    parse(std::string_view(*content).substr(type.size() + 1));
  } catch (const std::exception& fault) {
    Engine::Log::Exception(nullptr);
    Platform::ReportCrash("DeserializeFromFile", ErrorDetails(fault.what(), path, "filenameWithPath"));
    return false;
  }
  // Reached only after parsing has succeeded, so a file that couldn't be read stays on the disk.
  if (deleteIfReadSuccess) Files::Delete(path);
  return true;
}

}  // namespace com::kvib::lib::util::FileHelper
