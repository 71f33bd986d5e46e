// Reads and writes whole files.
//
// When the main thread writes or deletes a file in the data folder (not in a subfolder), it doesn't wait for
// the disk. The change survives a crash of the program once the call returns, and a worker brings all changes
// to the disk in the same order. So if a power cut undoes a change, it also undoes all later ones.
#pragma once
#include <future>
#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace Engine::Files {

/// The folder of the player's files, without a separator at its end. If no profile is open, this is a new
/// folder that is deleted when the engine ends, so that tests never touch a player's files.
const std::string& DataFolder();
/// A folder beside the profiles, where embedded services keep what all profiles share and what must survive
/// the loss of a profile. If the data folder is temporary, so is this one.
const std::string& SharedFolder();
/// Returns true while no profile is open. DataFolder() and SharedFolder() are then temporary.
bool IsTemporary();

enum class ProfileResult { Opened, BadName, InUse, NoFolder };
/// A profile is one player's data folder in the user's home, with the settings and the log. It stays locked
/// against other processes until the engine ends.
ProfileResult OpenProfile(const std::string& program, const std::string& profile);
/// Like OpenProfile, but in a folder that the caller chooses, and without the log.
ProfileResult UseFolder(const std::string& home, const std::string& profile = "player");

/// The folder of the files that are shipped with the program.
const std::string& Package();
void SetPackage(const std::string& folder);

std::optional<std::string> Read(const std::string& path);
/// Atomic: a reader finds either the old file or the new one, even after a crash or a power cut. Returns
/// false if the write fails, and keeps the old file. If the disk fails later, HasFailedToSave reports it.
bool Write(const std::string& path, std::string_view bytes);
/// Like Write, but keeps the previous file at OlderCopy(path), in case the new one gets damaged.
bool WriteKeepingOlderCopy(const std::string& path, std::string_view bytes);
inline std::string OlderCopy(const std::string& path) { return path + ".before"; }
/// Writes a file into one of the player's own folders, such as Device::PicturesFolder(). Returns false if the
/// name is taken. HasFailedToSave ignores failures of this function.
bool WriteNew(const std::string& path, std::string_view bytes);
/// Whether a change couldn't be saved, or the profile's folder couldn't be created. Includes changes that
/// failed after Write had returned true.
bool HasFailedToSave();
/// Becomes ready when the main thread's changes so far are on the disk. Any thread may wait for it.
std::shared_future<void> WhenSaved();
/// Atomic. Replaces the file at `to` if there is one.
bool Rename(const std::string& from, const std::string& to);
bool Exists(const std::string& path);
/// Returns false if there was no file, or it can't be deleted.
bool Delete(const std::string& path);

/// A change of a file that isn't on the disk yet.
struct PendingChange {
  std::optional<std::string> newContent;  // empty if the file is to be deleted
};
using PendingChanges = std::map<std::string, PendingChange>;  // by path

/// Makes several changes to the data folder as one: after a crash, either all of them are made or none. What
/// the main thread writes and deletes there is kept in memory until Commit, but Read and Exists already see
/// it. Settings and other threads don't take part.
class Transaction {
 public:
  Transaction();
  /// Discards changes that weren't committed.
  ~Transaction();
  Transaction(const Transaction&) = delete;
  Transaction& operator=(const Transaction&) = delete;
  /// Waits for the disk. Returns false if a write fails, and keeps the changes for another try.
  bool Commit();

 private:
  PendingChanges changes;
};
/// While this object exists, the main thread's changes bypass the open Transaction.
class BypassTransaction {
 public:
  BypassTransaction();
  ~BypassTransaction();
  BypassTransaction(const BypassTransaction&) = delete;
  BypassTransaction& operator=(const BypassTransaction&) = delete;

 private:
  PendingChanges* bypassed;
};

}  // namespace Engine::Files
