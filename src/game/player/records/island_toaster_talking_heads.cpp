/*
 * Finds the character that speaks for an upgrade, and keeps the table of these characters in an
 * encrypted JSON file. SerializeToDisk and DeserializeFromDisk share one path and one password.
 * Reading replaces the entries only when the whole file could be parsed and has entries.
 */
#include "game/player/records/island_toaster_talking_heads.h"

#include "engine/base/log.h"
#include "engine/system/files.h"
#include "game/util/file_helper.h"
#include "platform/service_settings.h"

namespace QIV::Metagame {

void IslandToasterTalkingHeadsVO::Describe(Engine::Description<IslandToasterTalkingHeadsVO>& d) {
  using V = IslandToasterTalkingHeadsVO;
  d.Fields<&V::IslandId, &V::IslandUpgradeId, &V::TalkingHeadCharacter>();
}

void IslandToasterTalkingHeads::Describe(Engine::Description<IslandToasterTalkingHeads>& d) {
  d.Fields<&IslandToasterTalkingHeads::Entries>();
}

namespace {
std::string TalkingHeadsPath() {
  return Engine::Files::DataFolder() + '/' + std::string(IslandToasterTalkingHeads::SAVE_FILE);
}
// Must give the same text for reading as it gave for writing, or a stored file can't be decrypted.
std::string TalkingHeadsPassword() {
  return Platform::ServiceSettings::Text("talking_heads_password", "Vubrelto8Kasnimde2Wofpyrtu5Ghaxl");
}
}  // namespace

FTUE::TalkingHeadCharacter IslandToasterTalkingHeads::GetCharacter(int islandId,
                                                                   std::string_view upgradeId) const {
  // Both ids must match. If an upgrade is listed twice, the first entry wins.
  for (const auto& entry : Entries)
    if (entry.IslandId == islandId && entry.IslandUpgradeId == upgradeId) return entry.TalkingHeadCharacter;
  return FTUE::TalkingHeadCharacter::HeroCharacter;
}

void IslandToasterTalkingHeads::SerializeToDisk() const {
  FileHelper::WriteEncryptedJsonFile(Engine::ToJsonText(*this), TalkingHeadsPassword(), TalkingHeadsPath());
}

void IslandToasterTalkingHeads::DeserializeFromDisk() {
  // Without a file, the current entries stay and nothing is logged.
  if (!Engine::Files::Exists(TalkingHeadsPath())) return;
  const auto json = FileHelper::ReadEncryptedJsonFile(TalkingHeadsPath(), TalkingHeadsPassword());
  if (!json || json->empty()) return;
  try {
    // Parsing into a separate object keeps Entries whole if FromJsonText throws halfway.
    IslandToasterTalkingHeads stored;
    Engine::FromJsonText(stored, *json);
    if (!stored.Entries.empty()) Entries = std::move(stored.Entries);
  } catch (const std::exception& fault) {
    Engine::Log::Error(std::string(SAVE_FILE) + " can't be read: " + fault.what());
  }
}

}  // namespace QIV::Metagame
