#include "game/player/cache_file.h"

#include <stdexcept>

#include "engine/base/stack.h"
#include "engine/system/crypto.h"
#include "engine/system/files.h"
#include "game/util/file_helper.h"
#include "platform/crash_reports.h"
#include "platform/service_settings.h"

namespace QIV::Backend {

namespace {

/// What takes the place of the JSON's last brace.
constexpr std::string_view digestKey = ",\"digest\":\"";
constexpr std::size_t digestLength = 32;
constexpr std::string_view digestEnd = "\"}";

std::string DigestOf(std::string_view text) { return Engine::Crypto::Hex(Engine::Crypto::Md5(text)); }

/// Throws when the JSON ends in a digest that is not its own.
void CheckDigest(std::string_view json) {
  const std::size_t tailLength = digestKey.size() + digestLength + digestEnd.size();
  if (json.size() < tailLength) return;
  const std::string_view text = json.substr(0, json.size() - tailLength), tail = json.substr(text.size());
  if (!tail.starts_with(digestKey)) return;
  if (tail.substr(digestKey.size(), digestLength) != DigestOf(text))
    throw std::runtime_error("the digest does not fit the content");
}

}  // namespace

std::string CacheFile::Path() const { return Engine::Files::DataFolder() + '/' + fileName; }

CacheFile::ReadResult CacheFile::Read(const std::function<void(std::string_view json)>& take) {
  const std::string path = Path();
  digestOnDisk.clear();
  if (!Engine::Files::Exists(path)) return ReadResult::Nothing;
  const auto json = com::kvib::lib::util::FileHelper::ReadSaltedBase64JsonFile(
      path, Platform::ServiceSettings::Text(salt.setting, salt.otherwise));
  if (!json || json->empty()) return ReadResult::Nothing;
  try {
    CheckDigest(*json);
    take(*json);
    return ReadResult::Taken;
  } catch (const std::exception& fault) {
    // The JSON reader quotes the text at which it stopped, and reports leave the device.
    const std::string_view reason = fault.what();
    Platform::ReportCrash(title, reason.substr(0, reason.find("; last read")), Engine::StackOfThrow());
  }
  const std::string older = Engine::Files::OlderCopy(path);
  if (Engine::Files::Exists(older) && Engine::Files::Rename(older, path) && Read(take) == ReadResult::Taken)
    return ReadResult::Taken;
  Engine::Files::Delete(path);
  return ReadResult::Damaged;
}

bool CacheFile::Write(std::string json) {
  json.pop_back();
  const std::string digest = DigestOf(json), path = Path();
  if (digest == digestOnDisk && Engine::Files::Exists(path)) return true;
  json.append(digestKey).append(digest).append(digestEnd);
  const bool written = com::kvib::lib::util::FileHelper::WriteSaltedBase64JsonFile(
      json, Platform::ServiceSettings::Text(salt.setting, salt.otherwise), path);
  digestOnDisk = written ? digest : "";
  return written;
}

}  // namespace QIV::Backend
