// Whole files, replaced in one step.
//
// No frame waits for the disk. What the main thread changes in the data folder outlives the program from the
// moment in which the call returns, and a worker brings it to the disk, in the same order. So a power cut may
// cost the last changes, but never an earlier one alone.
#pragma once
#include <future>
#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace Engine::Files {

/// Where a player's files live, without a separator at its end. Before a profile is opened it is a new folder
/// that goes with the engine: tests never touch a player's files.
const std::string& DataFolder();
/// Beside the profiles, where embedded services keep what all of them share and what outlives a lost one. It
/// exists. The one beside a temporary data folder is as new and goes with it.
const std::string& SharedFolder();
/// No profile is open: nothing that is written outlasts the engine.
bool IsTemporary();

enum class ProfileResult { Opened, BadName, InUse, NoFolder };
/// Each profile is a player of its own: one data folder in the user's home, with the settings and the log in
/// it. It is locked against other games until the engine ends.
ProfileResult OpenProfile(const std::string& program, const std::string& profile);
/// The same in a folder that the caller chooses, and without the log: tests that start the game again use one
/// twice.
ProfileResult UseFolder(const std::string& home, const std::string& profile = "player");

/// What was shipped with the program.
const std::string& Package();
void SetPackage(const std::string& folder);

std::optional<std::string> Read(const std::string& path);
/// Atomic: a reader sees the old file or the new one, whenever the program or the device stops. False when
/// any step fails; then the old one is still there.
bool Write(const std::string& path, std::string_view bytes);
/// The same, and what was there stays at OlderCopy(path), for the day when the new file is damaged.
bool WriteKeepingOlderCopy(const std::string& path, std::string_view bytes);
inline std::string OlderCopy(const std::string& path) { return path + ".before"; }
/// For the player's own folders: false where that name is taken, and no failure to save the game.
bool WriteNew(const std::string& path, std::string_view bytes);
/// A Write has failed, also one that has failed later, on the disk, or there was no folder for the profile.
bool HasFailedToSave();
/// Done when the disk has all that the main thread has changed so far. Any thread may wait for it.
std::shared_future<void> Saved();
/// In one step, in place of what is there.
bool Rename(const std::string& from, const std::string& to);
bool Exists(const std::string& path);
/// False when there was none, or it is still there.
bool Delete(const std::string& path);

/// Several changes in one step. Until Commit all that the main thread writes to the data folder, or deletes
/// there, waits in memory, where Read and Exists find it. Whenever the program stops, all of it has happened
/// or nothing has. Settings and other threads don't take part.
class Transaction {
 public:
  Transaction();
  /// What was not committed is forgotten.
  ~Transaction();
  Transaction(const Transaction&) = delete;
  Transaction& operator=(const Transaction&) = delete;
  /// Waits for the disk. False when that doesn't take it: all goes on waiting, for another try.
  bool Commit();

 private:
  std::map<std::string, std::optional<std::string>> changes;  // by path; no content for a file that goes
};
/// What the main thread changes while it lives takes no part in the open Transaction.
class PastTransaction {
 public:
  PastTransaction();
  ~PastTransaction();
  PastTransaction(const PastTransaction&) = delete;
  PastTransaction& operator=(const PastTransaction&) = delete;

 private:
  std::map<std::string, std::optional<std::string>>* open;
};

}  // namespace Engine::Files
