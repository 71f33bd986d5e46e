#include "engine/system/files.h"

#include <SDL.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <functional>
#include <memory>
#include <sstream>
#include <utility>
#include <vector>

#include "engine/base/log.h"
#include "engine/base/stack.h"
#include "engine/base/state.h"
#include "engine/system/crypto.h"
#include "engine/system/log_file.h"
#include "engine/system/simulation.h"
#include "engine/system/temporary_folder.h"
#include "engine/system/worker.h"

namespace Engine::Files {

namespace fs = std::filesystem;

namespace {
class File {
 public:
  File(const std::string& path, int flags, mode_t rights = 0600)
      : descriptor(::open(path.c_str(), flags | O_CLOEXEC, rights)) {}
  ~File() { Close(); }
  File(const File&) = delete;
  File& operator=(const File&) = delete;
  bool IsOpen() const { return descriptor >= 0; }
  bool Close() {
    if (!IsOpen()) return true;
    const int closing = descriptor;
    descriptor = -1;
    return ::close(closing) == 0;
  }

  bool Write(std::string_view bytes) {
    if (Simulation::DiskIsFull() && !bytes.empty()) {  // an empty file still fits
      errno = ENOSPC;
      return false;
    }
    while (!bytes.empty()) {
      const ssize_t written = ::write(descriptor, bytes.data(), bytes.size());
      if (written < 0 && errno == EINTR) continue;
      if (written <= 0) return false;
      bytes.remove_prefix(static_cast<std::size_t>(written));
    }
    return true;
  }
  /// Returns false only if the file is already locked. A lock ends when the file is closed, or when the
  /// process is killed.
  bool Lock() { return ::flock(descriptor, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK; }
  /// Waits until the file is on the disk. Simulations skip this, as they simulate no power cuts.
  bool Flush() { return Simulation::Running() || ::fsync(descriptor) == 0; }

  bool Read(std::string& bytes) {
    struct stat facts {};
    if (::fstat(descriptor, &facts) != 0) return false;
    std::size_t length = 0;
    // One byte more than the file needs. If the buffer got full, the loop below would double it.
    bytes.resize(static_cast<std::size_t>(facts.st_size) + 1);
    for (;;) {
      const ssize_t bytesRead = ::read(descriptor, bytes.data() + length, bytes.size() - length);
      if (bytesRead < 0 && errno == EINTR) continue;
      if (bytesRead < 0) return false;
      if (bytesRead == 0) break;
      length += static_cast<std::size_t>(bytesRead);
      if (length == bytes.size()) bytes.resize(length * 2);
    }
    bytes.resize(length);
    return true;
  }

 private:
  int descriptor;
};

constexpr const char* sharedName = ".services";  // no profile's name begins with a dot
constexpr const char *transactionName = "/transaction", *stagedEnding = ".staged";
std::atomic<bool> failedToSave = false;

struct Folders {
  ~Folders() {
    writer.Finish();
    failedToSave = false;
  }
  /// Waits until the writer has made all changes. After that, the caller can change files directly.
  void FinishPendingChanges() {
    writer.Finish();
    pendingChanges.clear();
    DeleteFilesOfFailedChanges();
  }
  /// Runs `job` on the writer's thread, and waits for its end. What the job writes and deletes is changed on
  /// the disk at once. On the main thread, it would be changed later, or added to the open Transaction.
  void RunWithDirectChanges(std::function<void()> job) {
    writer.Run(std::move(job));
    writer.Finish();
  }
  /// Tries again to delete the files of failed changes. Otherwise, the next start of the game would make
  /// these changes, and overwrite newer ones. May only be called by the writer, or while the writer is idle.
  void DeleteFilesOfFailedChanges() {
    std::erase_if(filesToDelete, [](const std::string& changeFile) {
      return ::unlink(changeFile.c_str()) == 0 || errno == ENOENT;
    });
  }
  std::string data, shared, package = fs::absolute("assets");
  std::optional<TemporaryFolder> temporary;
  std::optional<File> lock;
  PendingChanges pendingChanges;           // for the writer, which may have made some of them already
  std::vector<std::string> filesToDelete;  // of failed changes; deleted before the next change
  int changeCount = 0;
  Worker writer;
};

/// Returns the folders of the open profile. If no profile is open, creates temporary folders.
Folders& OpenedFolders() {
  auto& folders = State::Get<Folders>();
  if (folders.data.empty()) {
    const std::string& home = folders.temporary.emplace().Path();
    fs::create_directory(folders.data = home + "/player");
    fs::create_directory(folders.shared = home + '/' + sharedName);
  }
  return folders;
}

thread_local PendingChanges* openTransaction = nullptr;  // the changes that wait for its Commit

/// Returns the open Transaction, or null if changes to this file aren't part of it.
PendingChanges* TransactionFor(const std::string& path) {
  return openTransaction && path.starts_with(DataFolder() + '/') ? openTransaction : nullptr;
}

/// Worker threads have no State.
bool IsMainThread() { return State::Exists(); }

/// Whether Folders::writer changes this file later. All other files are changed at once: those that aren't
/// directly in the data folder, and those that worker threads change.
bool IsChangedInBackground(const std::string& path) {
  if (!IsMainThread()) return false;
  const std::string& data = State::Get<Folders>().data;
  return !data.empty() && path.substr(0, path.rfind('/')) == data;
}

const PendingChange* Find(const PendingChanges& changes, const std::string& path) {
  const auto found = changes.find(path);
  return found == changes.end() ? nullptr : &found->second;
}

/// Returns the last change of this file, or null if it is on the disk already.
const PendingChange* FindPendingChange(const std::string& path) {
  if (openTransaction)
    if (const PendingChange* change = Find(*openTransaction, path)) return change;
  if (!IsMainThread()) return nullptr;  // only the main thread leaves changes to the writer
  auto& folders = State::Get<Folders>();
  if (folders.writer.Idle()) folders.pendingChanges.clear();  // the writer has made all changes
  return Find(folders.pendingChanges, path);
}

enum class Change : char { Write = '-', WriteKeepingOlderCopy = '=', Delete = 'x' };

/// ChangeInBackground stores each change in a new file, the "change file". Folders::writer makes the change
/// later. The name of a change file consists of "fresh.", the number of the change, a digest of the content,
/// a character for the kind of change, and the name of the file to change.
constexpr const char* changeFilePrefix = "fresh.";
constexpr int firstChangeNumber = 1'000'000'000;  // so that all numbers have ten digits
constexpr std::size_t numberAt = 6, numberLength = 10;
constexpr std::size_t digestAt = numberAt + numberLength, digestLength = 16;
constexpr std::size_t changeAt = digestAt + digestLength;

std::int64_t NumberOfChange(const std::string& nameOfChangeFile) {
  return std::atoll(nameOfChangeFile.substr(numberAt, numberLength).c_str());
}
Change KindOfChange(const std::string& nameOfChangeFile) {
  return static_cast<Change>(nameOfChangeFile[changeAt]);
}
std::string NameOfChangedFile(const std::string& nameOfChangeFile) {
  return nameOfChangeFile.substr(changeAt + 1);
}

std::string ShortDigest(std::string_view bytes) {
  return Crypto::Hex(Crypto::Sha256(bytes)).substr(0, digestLength);
}

/// Called right after a failed system call, whose reason is in errno. Deletes the change file.
void GiveUpChange(const std::string& path, const std::string& changeFile) {
  const int error = errno;
  ::unlink(changeFile.c_str());
  const std::string message = "can't write " + path + ": " + std::strerror(error);
  const bool isDiskFull = error == ENOSPC;
  if (isDiskFull)
    Log::Warning(message);  // not a fault of the game
  else
    Log::Error(message);
  failedToSave = true;
}

/// Puts the present file at `path` in the place of its older copy. The file at `path` stays, too.
void KeepOlderCopy(const std::string& path) {
  const std::string olderCopy = OlderCopy(path), newCopy = olderCopy + ".new";
  std::error_code error, ignored;
  fs::remove(newCopy, ignored);
  fs::create_hard_link(path, newCopy, error);
  if (error) fs::copy_file(path, newCopy, error);  // phones forbid links
  if (!error)
    fs::rename(newCopy, olderCopy, ignored);
  else if (error == std::errc::no_such_file_or_directory)
    fs::remove(olderCopy, ignored);  // `path` was deleted: its older copy must not come back
  fs::remove(newCopy, ignored);      // in case it wasn't renamed
}

/// Replaces the file at `path` with `changeFile`, or deletes both. May wait for the disk. If this is
/// interrupted, it can be repeated.
bool ApplyChange(const std::string& path, const std::string& changeFile, Change change) {
  // The change file must be on the disk first, so that the next start can repeat the change after a power
  // cut. A deletion has an empty change file.
  if (!File(changeFile, O_RDONLY).Flush()) {
    GiveUpChange(path, changeFile);
    return false;
  }
  if (change == Change::Delete) {
    ::unlink(path.c_str());
    return ::unlink(changeFile.c_str()) == 0;
  }
  if (change == Change::WriteKeepingOlderCopy) KeepOlderCopy(path);
  if (std::rename(changeFile.c_str(), path.c_str()) == 0) return true;
  GiveUpChange(path, changeFile);
  return false;
}

/// Runs on the thread of Folders::writer, once for each change.
void ApplyNextChange(Folders& folders, const std::string& path, const std::string& changeFile,
                     Change change) {
  folders.DeleteFilesOfFailedChanges();
  if (!ApplyChange(path, changeFile, change)) folders.filesToDelete.push_back(changeFile);
}

/// Returns a path for the next change file. If the game is killed before the writer has made the change,
/// ApplyLeftoverChanges learns from this name what to do.
std::string NextChangeFile(const Folders& folders, const std::string& path, std::string_view bytes,
                           Change change) {
  const std::string number = std::to_string(firstChangeNumber + folders.changeCount);
  const std::string nameOfChangedFile = path.substr(folders.data.size() + 1);
  return folders.data + '/' + changeFilePrefix + number + ShortDigest(bytes) + static_cast<char>(change) +
         nameOfChangedFile;
}

/// Writes the new content of the file at `path` to `changeFile`.
bool WriteChangeFile(const std::string& changeFile, const std::string& path, std::string_view content) {
  File file(changeFile, O_WRONLY | O_CREAT | O_TRUNC);
  if (file.IsOpen() && file.Write(content) && file.Close()) return true;
  GiveUpChange(path, changeFile);
  return false;
}

/// Stores the change in a change file. Later, Folders::writer changes the file at `path` itself.
bool ChangeInBackground(const std::string& path, std::string_view content, Change change) {
  auto& folders = State::Get<Folders>();
  const std::string changeFile = NextChangeFile(folders, path, content, change);
  if (!WriteChangeFile(changeFile, path, content)) return false;
  ++folders.changeCount;
  // Until the writer has made the change, Read and Exists look it up in pendingChanges.
  if (change == Change::WriteKeepingOlderCopy) {
    auto oldContent = Read(path);
    folders.pendingChanges[OlderCopy(path)] = {.newContent = std::move(oldContent)};
  }
  if (change == Change::Delete)
    folders.pendingChanges[path] = {.newContent = std::nullopt};
  else
    folders.pendingChanges[path] = {.newContent = std::string(content)};
  folders.writer.Run([=, &folders] { ApplyNextChange(folders, path, changeFile, change); });
  return true;
}

/// Writes or deletes the file at `path`. To delete it, leave `content` empty.
bool SaveChange(const std::string& path, std::string_view content, Change change) {
  if (!Simulation::AllowsWrite()) return false;
  if (IsChangedInBackground(path)) return ChangeInBackground(path, content, change);
  const std::string changeFile = path + ".new";
  return WriteChangeFile(changeFile, path, content) && ApplyChange(path, changeFile, change);
}

/// Returns the names of all change files, sorted by the numbers of the changes.
std::vector<std::string> FindChangeFiles(const std::string& folder) {
  std::vector<std::string> names;
  std::error_code unreadable;
  for (const auto& entry : fs::directory_iterator(folder, unreadable))
    if (std::string name = entry.path().filename(); name.starts_with(changeFilePrefix)) names.push_back(name);
  std::ranges::sort(names);  // each name begins with the number, which always has ten digits
  return names;
}

/// Whether the change file's name is complete, and its content has the digest that the name contains.
bool IsIntact(const std::string& folder, const std::string& name) {
  return name.size() > changeAt + 1 &&
         ShortDigest(Read(folder + '/' + name).value_or("")) == name.substr(digestAt, digestLength);
}

/// Returns how many change files come before the first that is damaged or missing after a power cut.
std::size_t CountUsableChanges(const std::string& folder, const std::vector<std::string>& names) {
  for (std::size_t i = 0; i < names.size(); ++i) {
    const bool isOneMissing = i > 0 && NumberOfChange(names[i]) != NumberOfChange(names[i - 1]) + 1;
    if (isOneMissing || !IsIntact(folder, names[i])) return i;
  }
  return names.size();
}

/// Makes the changes that were left when the game was killed. If a change file is damaged or missing, drops
/// all later changes, too.
void ApplyLeftoverChanges(Folders& folders) {
  const std::vector<std::string> names = FindChangeFiles(folders.data);
  const std::size_t usable = CountUsableChanges(folders.data, names);
  // Deletes the damaged file last: if this is interrupted, the next start finds it and deletes the rest.
  for (std::size_t i = names.size(); i > usable; --i) ::unlink((folders.data + '/' + names[i - 1]).c_str());
  for (std::size_t i = 0; i < usable; ++i) {
    const std::string path = folders.data + '/' + NameOfChangedFile(names[i]);
    const std::string changeFile = folders.data + '/' + names[i];
    ApplyNextChange(folders, path, changeFile, KindOfChange(names[i]));
  }
}

/// Writes the new contents of a Transaction beside the old files, and then a list of all changes. As soon as
/// there is a list, the transaction is safe: if the game is killed, the next start carries it out.
bool StageTransaction(const std::string& folder, const PendingChanges& changes) {
  std::string list;
  for (const auto& [path, change] : changes) {
    const bool isDeletion = !change.newContent;
    list += (isDeletion ? '-' : '+') + path.substr(folder.size() + 1) + '\n';
    if (!isDeletion && !Write(path + stagedEnding, *change.newContent)) return false;
  }
  return Write(folder + transactionName, list);
}

/// Carries out the list of StageTransaction, if there is one. It has a line for each file: "+" (written) or
/// "-" (deleted), and the name. Works even on a full disk. If this is interrupted, it can be repeated.
bool FinishTransaction(const std::string& folder) {
  const std::string list = folder + transactionName;
  if (!Exists(list)) return true;
  const auto text = Read(list);
  if (!text) return false;
  std::istringstream lines(*text);
  for (std::string line; std::getline(lines, line);) {
    if (line.size() < 2) continue;
    // The new content is in the file `staged`. An interrupted call may have renamed that already.
    const std::string path = folder + '/' + line.substr(1), staged = path + stagedEnding;
    if (line[0] == '+' && Exists(staged) && !Rename(staged, path)) return false;
    if (line[0] == '-' && Exists(path) && !Delete(path)) return false;
  }
  return Delete(list);
}

/// Waits until all renames and deletions in the folder are on the disk. Otherwise, a power cut could undo
/// them, but keep files that were written later.
void FlushRenamesAndDeletions(const std::string& folder) { File(folder, O_RDONLY | O_DIRECTORY).Flush(); }

/// Makes all changes as one, even if the game is killed or the power is cut meanwhile.
bool CarryOutTransaction(const std::string& folder, const PendingChanges& changes) {
  if (!StageTransaction(folder, changes)) return false;
  // Otherwise, a power cut could undo the transaction, but keep later changes.
  FlushRenamesAndDeletions(folder);
  return FinishTransaction(folder);
}

/// Called when a profile is opened. If the game was killed or the power was cut, completes the Transaction
/// that was being committed, and then the single changes that Folders::writer hadn't made yet.
void CompleteInterruptedChanges(Folders& folders) {
  if (!FinishTransaction(folders.data)) {
    Log::Error("can't complete the last save in " + folders.data);
    // The writer deletes the transaction's list before the next change. Otherwise, the next start would carry
    // it out, over newer changes.
    folders.filesToDelete.push_back(folders.data + transactionName);
  }
  ApplyLeftoverChanges(folders);
  // The change files are deleted now. Otherwise, a power cut could bring them back, and the next start would
  // make their changes again, over newer ones.
  FlushRenamesAndDeletions(folders.data);
}

bool IsProfileName(const std::string& name) {
  return !name.empty() && name.front() != '.' && name.find('/') == std::string::npos;
}

/// Without its folder, a profile can't save anything.
void ReportMissingFolder(const std::string& error) {
  Log::Error(error);
  failedToSave = true;
}

bool CreateFolder(const std::string& path) {
  std::error_code error;
  fs::create_directories(path, error);
  if (!error) return true;
  ReportMissingFolder("can't create " + path + ": " + error.message());
  return false;
}

bool DeleteNow(const std::string& path) { return Simulation::AllowsWrite() && ::unlink(path.c_str()) == 0; }

/// Lets Folders::writer delete the file, after all earlier changes.
bool DeleteInBackground(const std::string& path) {
  if (SaveChange(path, /*content=*/"", Change::Delete)) return true;
  // A full disk may have no room for the change file that the writer needs. Then delete the file here, but
  // only after the writer has made all earlier changes, as one of them could bring the file back.
  State::Get<Folders>().FinishPendingChanges();
  return DeleteNow(path);
}
}  // namespace

const std::string& DataFolder() { return OpenedFolders().data; }
const std::string& SharedFolder() { return OpenedFolders().shared; }

bool IsTemporary() {
  const auto& folders = State::Get<Folders>();
  return folders.data.empty() || folders.temporary;
}

ProfileResult OpenProfile(const std::string& program, const std::string& profile) {
  if (!IsProfileName(profile)) return ProfileResult::BadName;
  const std::unique_ptr<char, decltype(&SDL_free)> home(SDL_GetPrefPath(nullptr, program.c_str()), &SDL_free);
  if (!home) {
    ReportMissingFolder(std::string("can't create the data folder: ") + SDL_GetError());
    return ProfileResult::NoFolder;
  }
  // SDL's path ends with a slash, which parent_path() removes.
  const ProfileResult result = UseFolder(fs::path(home.get()).parent_path(), profile);
  if (result == ProfileResult::Opened) StartLogFile(DataFolder() + "/log.txt");
  return result;
}

ProfileResult UseFolder(const std::string& home, const std::string& profile) {
  if (!IsProfileName(profile)) return ProfileResult::BadName;
  auto& folders = State::Get<Folders>();
  Require(folders.data.empty(), "a profile can be opened only once, and before the data folder is used");
  const std::string data = home + '/' + profile, shared = home + '/' + sharedName;
  if (!CreateFolder(data) || !CreateFolder(shared)) return ProfileResult::NoFolder;
  if (!folders.lock.emplace(data, O_RDONLY | O_DIRECTORY).Lock()) {
    folders.lock.reset();
    return ProfileResult::InUse;
  }
  folders.data = data;
  folders.shared = shared;
  // Changes the files at once, before the game reads any of them.
  folders.RunWithDirectChanges([&folders] { CompleteInterruptedChanges(folders); });
  return ProfileResult::Opened;
}

const std::string& Package() { return State::Get<Folders>().package; }
void SetPackage(const std::string& folder) { State::Get<Folders>().package = fs::absolute(folder); }

std::optional<std::string> Read(const std::string& path) {
  if (const PendingChange* change = FindPendingChange(path)) return change->newContent;
  File file(path, O_RDONLY);
  std::string bytes;
  if (!file.IsOpen() || !file.Read(bytes)) return {};
  return bytes;
}

bool Write(const std::string& path, std::string_view bytes) {
  if (PendingChanges* transaction = TransactionFor(path)) {
    (*transaction)[path] = {.newContent = std::string(bytes)};
    return true;
  }
  return SaveChange(path, bytes, Change::Write);
}

bool WriteKeepingOlderCopy(const std::string& path, std::string_view bytes) {
  if (!TransactionFor(path)) return SaveChange(path, bytes, Change::WriteKeepingOlderCopy);
  // In a Transaction, the older copy is a change of its own.
  if (const auto last = Read(path))
    Write(OlderCopy(path), *last);
  else
    Delete(OlderCopy(path));
  return Write(path, bytes);
}

bool WriteNew(const std::string& path, std::string_view bytes) {
  if (!Simulation::AllowsWrite()) return false;
  File file(path, O_WRONLY | O_CREAT | O_EXCL, 0666);  // minus the player's umask
  const bool isCreated = file.IsOpen();
  if (isCreated && file.Write(bytes) && file.Flush() && file.Close()) return true;
  const int error = errno;
  if (isCreated) ::unlink(path.c_str());
  Log::Warning("can't write " + path + ": " + std::strerror(error));
  return false;
}

bool HasFailedToSave() { return failedToSave; }

bool Rename(const std::string& from, const std::string& to) {
  if (TransactionFor(to)) {
    // A Transaction can only write and delete files. Its Commit makes both changes as one.
    const auto content = Read(from);
    return content && Write(to, *content) && Delete(from);
  }
  // What the main thread writes reaches the disk later, in the background. Wait for that, as `from` may not
  // be there yet.
  if (IsMainThread()) State::Get<Folders>().FinishPendingChanges();
  return Simulation::AllowsWrite() && std::rename(from.c_str(), to.c_str()) == 0;
}

bool Exists(const std::string& path) {
  if (const PendingChange* change = FindPendingChange(path)) return change->newContent.has_value();
  struct stat facts {};
  return ::stat(path.c_str(), &facts) == 0 && S_ISREG(facts.st_mode);
}

bool Delete(const std::string& path) {
  if (PendingChanges* transaction = TransactionFor(path)) {
    const bool existed = Exists(path);
    (*transaction)[path] = {.newContent = std::nullopt};  // Commit then deletes the file
    return existed;
  }
  if (IsChangedInBackground(path)) return Exists(path) && DeleteInBackground(path);
  return DeleteNow(path);
}

std::shared_future<void> WhenSaved() {
  const auto done = std::make_shared<std::promise<void>>();
  State::Get<Folders>().writer.Run([done] { done->set_value(); });
  return done->get_future();
}

BypassTransaction::BypassTransaction() : bypassed(openTransaction) { openTransaction = nullptr; }
BypassTransaction::~BypassTransaction() { openTransaction = bypassed; }

Transaction::Transaction() {
  Require(!openTransaction, "there can be only one Transaction at a time");
  openTransaction = &changes;
}

Transaction::~Transaction() {
  if (openTransaction == &changes) openTransaction = nullptr;
}

bool Transaction::Commit() {
  const bool isOpen = openTransaction == &changes;
  if (!isOpen) return true;  // has been committed already
  auto& folders = OpenedFolders();
  folders.FinishPendingChanges();  // earlier changes come first
  // Changes the files at once, instead of adding the changes to the open Transaction again.
  bool isDone = false;
  folders.RunWithDirectChanges([&] { isDone = CarryOutTransaction(folders.data, changes); });
  if (!isDone) return false;
  openTransaction = nullptr;
  changes.clear();
  return true;
}

}  // namespace Engine::Files
