/*
 * Joins the fixed island list with the player's progress through the island's index. Progress is
 * optional and travels as JSON text between memory, the cache file and callers. Lookups go through
 * FindEntry, which answers null both for missing progress and for a locked island, so the colour
 * functions need no check of their own. Storing a colour also saves the file, while changes made
 * through the entries stay in memory until SaveUserIslandUpgradeDataToDisk is called.
 */
#include "game/player/islands/island_upgrade_model.h"

#include <utility>

#include "engine/system/files.h"
#include "game/util/file_helper.h"
#include "game/util/log_helper.h"
#include "platform/crash_reports.h"
#include "platform/service_settings.h"

namespace com::kvib::qiv::model {

namespace {
constexpr const char* crashReportTitle = "LoadUserIslandUpgradeDataFromDisk";
// Serves twice: as the salt of SAVE_FILE and, through OldFilePassword, as the password of
// SAVE_FILE_OLD. A change here affects the reading of both.
constexpr QIV::Backend::CacheFile::Salt islandFileSalt{"island_upgrades_password",
                                                       "Kettle8Mist2Lantern1Hush7Clover9"};

std::string OldFilePath() { return Engine::Files::DataFolder() + '/' + IslandUpgradeModel::SAVE_FILE_OLD; }
/// Old versions of the game encrypted their file, with a password that is now the salt of SAVE_FILE.
std::string OldFilePassword() {
  return Platform::ServiceSettings::Text(islandFileSalt.setting, islandFileSalt.fallback);
}
}  // namespace

IslandUpgradeModel::IslandUpgradeModel() : file(SAVE_FILE, islandFileSalt, crashReportTitle) {}

void IslandUpgradeModel::LoadIslandUpgradeData(const QIV::Backend::AllIslandData& allIslandData) {
  islands = allIslandData.islands;
  // Without this, a second call would continue numbering after the old entries, and keep pointers
  // to the previous islands.
  islandUpgradeData.clear();
  for (const auto& island : islands) {
    // The size before the push is the index: the first island gets 0, the second 1. It is written
    // into the shared island, where IslandData::Index reads it.
    island->IslandUpgrade().IslandIndex = static_cast<int>(islandUpgradeData.size());
    islandUpgradeData.push_back(&island->IslandUpgrade());
  }
}

IslandUpgradeModel::EntryVO* IslandUpgradeModel::FindEntry(int islandIndex) {
  if (!userIslandUpgradeData) return nullptr;
  // Compares the stored index, as an entry's position depends on the order in which islands were
  // unlocked.
  for (EntryVO& entry : userIslandUpgradeData->Upgrades)
    if (entry.IslandIndex == islandIndex) return &entry;
  return nullptr;
}

bool IslandUpgradeModel::HasValidUserIslandUpgradeData() const {
  // Progress without entries, as ClearUserData leaves it, doesn't count: callers take the last
  // entry once this is true.
  return userIslandUpgradeData && !userIslandUpgradeData->Upgrades.empty();
}

int IslandUpgradeModel::UserIslandUpgradeDataScore() const {
  return userIslandUpgradeData ? userIslandUpgradeData->UpgradeScore() : 0;
}

bool IslandUpgradeModel::IsBehind(std::string_view otherJson) const {
  if (otherJson.empty()) return false;
  vo::islandupgrade::IslandUpgradeUserDataVO other;
  Engine::FromJsonText(other, otherJson);
  // Missing progress takes part as an empty one.
  return userIslandUpgradeData.value_or(vo::islandupgrade::IslandUpgradeUserDataVO{}).IsBehind(other);
}

std::string IslandUpgradeModel::UserIslandUpgradeDataJson() const {
  return userIslandUpgradeData ? Engine::ToJsonText(*userIslandUpgradeData) : "";
}

void IslandUpgradeModel::SetUserIslandUpgradeDataJson(std::string_view json) {
  if (json.empty()) return;
  vo::islandupgrade::IslandUpgradeUserDataVO loaded;
  // Parsing into a local keeps the current progress intact if this throws.
  Engine::FromJsonText(loaded, json);
  userIslandUpgradeData = std::move(loaded);
}

void IslandUpgradeModel::SaveUserIslandUpgradeDataToDisk() {
  // Missing progress gives an empty text, which must not replace the stored file.
  if (userIslandUpgradeData) file.Write(UserIslandUpgradeDataJson());
}

void IslandUpgradeModel::LoadUserIslandUpgradeDataFromDisk() {
  using QIV::Backend::CacheFile;
  // The old file counts only while the new one is absent, even if the new one proves damaged.
  // Otherwise, older progress could replace later progress.
  if (Engine::Files::Exists(file.Path())) {
    const auto parse = [this](std::string_view json) { SetUserIslandUpgradeDataJson(json); };
    // Without data on this device, the next login imports the backend's upgrades.
    if (file.Read(parse) == CacheFile::ReadResult::Damaged) userIslandUpgradeData.reset();
  } else if (Engine::Files::Exists(OldFilePath())) {
    ConvertOldFile();
  }
}

/// Loads the progress from SAVE_FILE_OLD, and writes it to SAVE_FILE.
void IslandUpgradeModel::ConvertOldFile() {
  try {
    const std::optional<std::string> json =
        lib::util::FileHelper::ReadEncryptedJsonFile(OldFilePath(), OldFilePassword());
    if (!json) return;
    SetUserIslandUpgradeDataJson(*json);
    // Once this file exists, later starts skip the conversion. The old file stays until
    // DeleteFromDisk.
    SaveUserIslandUpgradeDataToDisk();
  } catch (const std::exception& fault) {
    Platform::ReportCrash(crashReportTitle, fault.what(), Engine::StackOfThrow());
    // Without data on this device, the next login imports the backend's upgrades.
    userIslandUpgradeData.reset();
  }
}

void IslandUpgradeModel::DeleteFromDisk() {
  file.Delete();
  // If the old file stayed, the next load would convert it and bring the deleted progress back.
  Engine::Files::Delete(OldFilePath());
}

int IslandUpgradeModel::GetCustomColorOfUpgrade(int islandIndex, std::string_view upgradeId) {
  const auto* color = FindColor(islandIndex, upgradeId);
  return color ? color->ColorIndex : -1;
}

bool IslandUpgradeModel::HasCustomColor(int islandIndex, std::string_view upgradeId) {
  return FindColor(islandIndex, upgradeId) != nullptr;
}

void IslandUpgradeModel::SetCustomColorForUpgrade(int islandIndex, std::string_view upgradeId,
                                                  int colorIndex) {
  const auto logError = [](const std::string& text) {
    lib::util::LogHelper::Log("IslandUpgradeModel", text);
  };
  // A stored -1 would look like a missing colour to GetCustomColorOfUpgrade, while 0 is a valid
  // index.
  if (colorIndex < 0 || upgradeId.empty())
    return logError("Invalid Upgrade ID ('" + std::string(upgradeId) + "') or Color Index ('" +
                    std::to_string(colorIndex) + "')");
  EntryVO* island = FindEntry(islandIndex);
  if (!island)
    return logError("Island User Data Entry VO not found for Island Index '" + std::to_string(islandIndex) +
                    "'");

  island->SetColor(upgradeId, colorIndex);
  SaveUserIslandUpgradeDataToDisk();
}

vo::islandupgrade::IslandUpgradeCustomColorVO* IslandUpgradeModel::FindColor(int islandIndex,
                                                                             std::string_view upgradeId) {
  EntryVO* entry = FindEntry(islandIndex);
  // If an id occurs twice, the loop below returns its first colour.
  if (!entry || upgradeId.empty()) return nullptr;
  for (auto& color : entry->Colors)
    if (color.UpgradeId == upgradeId) return &color;
  return nullptr;
}

}  // namespace com::kvib::qiv::model
