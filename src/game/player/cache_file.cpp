#include "game/player/cache_file.h"

#include "engine/base/stack.h"
#include "engine/system/files.h"
#include "game/util/file_helper.h"
#include "game/util/json_digest.h"
#include "platform/crash_reports.h"
#include "platform/service_settings.h"

namespace QIV::Backend {

using FileHelper::ReadSaltedBase64JsonFile, FileHelper::WriteSaltedBase64JsonFile;

std::string CacheFile::Path() const { return Engine::Files::DataFolder() + '/' + fileName; }

CacheFile::ReadResult CacheFile::Read(const std::function<void(std::string_view json)>& parse) {
  const ReadResult result = ReadCurrentFile(parse);
  if (result != ReadResult::Damaged) return result;
  // Replace the damaged file with its older copy, and read that.
  const std::string path = Path(), olderCopy = Engine::Files::OlderCopy(path);
  const bool isReplaced = Engine::Files::Exists(olderCopy) && Engine::Files::Rename(olderCopy, path);
  if (isReplaced && ReadCurrentFile(parse) == ReadResult::Loaded) return ReadResult::Loaded;
  Engine::Files::Delete(path);
  return ReadResult::Damaged;
}

/// Reads the file as it is now. Also returns Damaged if `parse` throws.
CacheFile::ReadResult CacheFile::ReadCurrentFile(const std::function<void(std::string_view json)>& parse) {
  const std::string path = Path();
  digestOnDisk.clear();  // so that the next Write isn't skipped
  if (!Engine::Files::Exists(path)) return ReadResult::Nothing;
  const auto json =
      ReadSaltedBase64JsonFile(path, Platform::ServiceSettings::Text(salt.setting, salt.fallback));
  if (!json || json->empty()) return ReadResult::Nothing;
  try {
    JsonDigest::Check(*json);
    parse(*json);
    return ReadResult::Loaded;
  } catch (const std::exception& fault) {
    // The message ends with a quote from the file. Cut that off, as a crash report must not contain player
    // data.
    const std::string_view reason = fault.what();
    Platform::ReportCrash(crashReportTitle, reason.substr(0, reason.find("; last read")),
                          Engine::StackOfThrow());
    return ReadResult::Damaged;
  }
}

bool CacheFile::Write(std::string json) {
  const std::string digest = JsonDigest::Append(json);  // `json` now contains it
  const std::string path = Path();
  // Skip the write if the file is up to date. A write can return true and fail later, so also check
  // HasFailedToSave.
  if (digest == digestOnDisk && !Engine::Files::HasFailedToSave() && Engine::Files::Exists(path)) return true;
  const bool written =
      WriteSaltedBase64JsonFile(json, Platform::ServiceSettings::Text(salt.setting, salt.fallback), path);
  digestOnDisk = written ? digest : "";
  return written;
}

void CacheFile::Delete() {
  const std::string path = Path();
  Engine::Files::Delete(path);
  Engine::Files::Delete(Engine::Files::OlderCopy(path));
}

}  // namespace QIV::Backend
