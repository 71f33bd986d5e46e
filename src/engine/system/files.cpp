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
#include <memory>
#include <set>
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
      : number(::open(path.c_str(), flags | O_CLOEXEC, rights)) {}
  ~File() { Close(); }
  File(const File&) = delete;
  File& operator=(const File&) = delete;
  bool Open() const { return number >= 0; }
  bool Close() { return number < 0 || ::close(std::exchange(number, -1)) == 0; }

  bool Write(std::string_view bytes) {
    if (Simulation::DiskIsFull() && !bytes.empty()) {  // an empty file still fits
      errno = ENOSPC;
      return false;
    }
    while (!bytes.empty()) {
      const ssize_t written = ::write(number, bytes.data(), bytes.size());
      if (written < 0 && errno == EINTR) continue;
      if (written <= 0) return false;
      bytes.remove_prefix(static_cast<std::size_t>(written));
    }
    return true;
  }
  /// Returns false only if the file is already locked. A lock ends when the file is closed, or when the
  /// process is killed.
  bool Lock() { return ::flock(number, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK; }
  /// Waits until the file is on the disk. Simulations skip this, as they simulate no power cuts.
  bool Flush() { return Simulation::Running() || ::fsync(number) == 0; }

  bool Read(std::string& bytes) {
    struct stat facts {};
    if (::fstat(number, &facts) != 0) return false;
    std::size_t length = 0;
    // One byte more than the file needs. If the buffer got full, the loop below would double it.
    bytes.resize(static_cast<std::size_t>(facts.st_size) + 1);
    for (;;) {
      const ssize_t got = ::read(number, bytes.data() + length, bytes.size() - length);
      if (got < 0 && errno == EINTR) continue;
      if (got < 0) return false;
      if (got == 0) break;
      length += static_cast<std::size_t>(got);
      if (length == bytes.size()) bytes.resize(length * 2);
    }
    bytes.resize(length);
    return true;
  }

 private:
  int number;
};

constexpr const char* sharedName = ".services";  // no profile's name begins with a dot
constexpr const char *transactionName = "/transaction", *stagedEnding = ".staged";
std::atomic<bool> failedToSave = false;

using Changes = std::map<std::string, std::optional<std::string>>;

struct Folders {
  ~Folders() {
    writer.Finish();
    failedToSave = false;
  }
  /// Waits until the writer has made all changes. After that, the caller can change files directly.
  void Finish() {
    writer.Finish();
    pendingChanges.clear();
    DeleteFailedChangeFiles();
  }
  /// Tries again to delete the files of failed changes. Otherwise, the next start of the game would make
  /// these changes, and overwrite newer ones. May only be called by the writer, or while the writer is idle.
  void DeleteFailedChangeFiles() {
    std::erase_if(failedChangeFiles, [](const std::string& changeFile) {
      return ::unlink(changeFile.c_str()) == 0 || errno == ENOENT;
    });
  }
  std::string data, shared, package = fs::absolute("assets");
  std::optional<TemporaryFolder> temporary;
  std::optional<File> lock;
  Changes pendingChanges;  // changes that may not have been made yet; Read and Exists use them
  std::vector<std::string> failedChangeFiles;  // must be deleted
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

thread_local Changes* openTransaction = nullptr;  // the changes that wait for its Commit

/// Returns where changes to this file wait for Commit, or null if they needn't wait.
Changes* TransactionFor(const std::string& path) {
  return openTransaction && path.starts_with(DataFolder() + '/') ? openTransaction : nullptr;
}

/// Returns the Folders whose `writer` changes this file. Returns null on worker threads, and for files that
/// aren't directly in the data folder.
Folders* WriterOf(const std::string& path) {
  if (!State::Exists()) return nullptr;
  auto& folders = State::Get<Folders>();
  return !folders.data.empty() && path.substr(0, path.rfind('/')) == folders.data ? &folders : nullptr;
}

/// Returns the new content of a file whose last change isn't on the disk yet: an empty optional if the file
/// was deleted. Returns null if no change is waiting.
const std::optional<std::string>* FindPendingChange(const std::string& path) {
  if (openTransaction)
    if (const auto found = openTransaction->find(path); found != openTransaction->end())
      return &found->second;
  if (!State::Exists()) return nullptr;
  auto& folders = State::Get<Folders>();
  if (folders.writer.Idle()) {  // no change is waiting any more, so none needs to be remembered
    folders.pendingChanges.clear();
    return nullptr;
  }
  const auto found = folders.pendingChanges.find(path);
  return found == folders.pendingChanges.end() ? nullptr : &found->second;
}

enum class Change : char { Write = '-', WriteKeepingOlderCopy = '=', Delete = 'x' };

/// SaveChange first writes each change to a new file, the "change file". Folders::writer makes the change
/// later. The name of a change file consists of "fresh.", the number of the change, a digest of the content,
/// a character for the kind of change, and the name of the file to change.
constexpr const char* changeFilePrefix = "fresh.";
constexpr int firstChangeNumber = 1'000'000'000;  // so that all numbers have ten digits
constexpr std::size_t numberAt = 6, numberLength = 10;
constexpr std::size_t digestAt = numberAt + numberLength, digestLength = 16;
constexpr std::size_t changeAt = digestAt + digestLength;

std::string ShortDigest(std::string_view bytes) {
  return Crypto::Hex(Crypto::Sha256(bytes)).substr(0, digestLength);
}

/// Called right after a failed system call, whose reason is in errno. Always returns false.
bool ReportFailedWrite(const std::string& path, const std::string& changeFile) {
  const int error = errno;
  ::unlink(changeFile.c_str());
  // A full disk isn't a fault of the game.
  (error == ENOSPC ? Log::Warning : Log::Error)("can't write " + path + ": " + std::strerror(error));
  failedToSave = true;
  return false;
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
  if (!File(changeFile, O_RDONLY).Flush()) return ReportFailedWrite(path, changeFile);
  if (change == Change::Delete) {
    ::unlink(path.c_str());
    return ::unlink(changeFile.c_str()) == 0;
  }
  if (change == Change::WriteKeepingOlderCopy) KeepOlderCopy(path);
  return std::rename(changeFile.c_str(), path.c_str()) == 0 || ReportFailedWrite(path, changeFile);
}

/// Runs on the thread of Folders::writer, once for each change.
void ApplyNextChange(Folders& folders, const std::string& path, const std::string& changeFile,
                     Change change) {
  folders.DeleteFailedChangeFiles();
  if (!ApplyChange(path, changeFile, change)) folders.failedChangeFiles.push_back(changeFile);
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

/// Writes or deletes the file at `path`. If WriterOf(path) isn't null, only creates a change file, and the
/// writer makes the change later.
bool SaveChange(const std::string& path, std::string_view bytes, Change change) {
  if (!Simulation::AllowsWrite()) return false;
  Folders* const folders = WriterOf(path);
  const std::string changeFile = folders ? NextChangeFile(*folders, path, bytes, change) : path + ".new";
  File file(changeFile, O_WRONLY | O_CREAT | O_TRUNC);
  if (!file.Open() || !file.Write(bytes) || !file.Close()) return ReportFailedWrite(path, changeFile);
  if (!folders) return ApplyChange(path, changeFile, change);
  ++folders->changeCount;
  // Until the writer has made the change, Read and Exists look it up in pendingChanges.
  if (change == Change::WriteKeepingOlderCopy) folders->pendingChanges[OlderCopy(path)] = Read(path);
  folders->pendingChanges[path] = change == Change::Delete ? std::nullopt : std::optional(std::string(bytes));
  folders->writer.Run([=] { ApplyNextChange(*folders, path, changeFile, change); });
  return true;
}

/// Whether the change file's name is complete, and its content has the digest that the name contains.
bool IsIntact(const std::string& folder, const std::string& name) {
  return name.size() > changeAt + 1 &&
         ShortDigest(Read(folder + '/' + name).value_or("")) == name.substr(digestAt, digestLength);
}

/// Makes the changes of all change files that were left when the game was killed. If one is damaged or
/// missing after a power cut, drops it and all later ones.
void ApplyLeftoverChanges(Folders& folders) {
  const std::string& folder = folders.data;
  std::set<std::string> names;  // sorted by the numbers of the changes
  std::error_code unreadable;
  for (const auto& entry : fs::directory_iterator(folder, unreadable))
    if (std::string name = entry.path().filename(); name.starts_with(changeFilePrefix)) names.insert(name);
  std::int64_t expectedNumber = 0;  // 0 for the first file, which may have any number
  const auto firstDamaged = std::ranges::find_if(names, [&](const std::string& name) {
    const std::int64_t number = std::atoll(name.substr(numberAt, numberLength).c_str());
    const bool isInSequence = expectedNumber == 0 || number == expectedNumber;
    expectedNumber = number + 1;
    return !isInSequence || !IsIntact(folder, name);
  });
  // Deletes the damaged file last: if this is interrupted, the next start finds it and deletes the rest.
  for (auto name = names.end(); name != firstDamaged;) ::unlink((folder + '/' + *--name).c_str());
  for (auto name = names.begin(); name != firstDamaged; ++name) {
    const auto change = static_cast<Change>((*name)[changeAt]);
    const std::string nameOfChangedFile = name->substr(changeAt + 1);
    ApplyNextChange(folders, folder + '/' + nameOfChangedFile, folder + '/' + *name, change);
  }
}

/// Carries out a committed Transaction. Its list has a line for each file: "+" (written) or "-" (deleted),
/// and the name. Works even on a full disk. If this is interrupted, it can be repeated.
bool FinishTransaction(const std::string& folder) {
  const std::string list = folder + transactionName;
  if (!Exists(list)) return true;
  const auto text = Read(list);
  if (!text) return false;
  std::istringstream lines(*text);
  for (std::string line; std::getline(lines, line);) {
    if (line.size() < 2) continue;
    // Commit has written the new content to `staged`. An interrupted call may have renamed that already.
    const std::string path = folder + '/' + line.substr(1), staged = path + stagedEnding;
    if (line[0] == '+' && Exists(staged) && !Rename(staged, path)) return false;
    if (line[0] == '-' && Exists(path) && !Delete(path)) return false;
  }
  return Delete(list);
}

/// Waits until all renames and deletions in the folder are on the disk. Otherwise, a power cut could undo
/// them, but keep files that were written later.
void FlushNames(const std::string& folder) { File(folder, O_RDONLY | O_DIRECTORY).Flush(); }

bool IsProfileName(const std::string& name) {
  return !name.empty() && name.front() != '.' && name.find('/') == std::string::npos;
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
    Log::Error(std::string("can't create the data folder: ") + SDL_GetError());
    failedToSave = true;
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
  for (const std::string& folder : {data, shared}) {
    std::error_code error;
    fs::create_directories(folder, error);
    if (!error) continue;
    Log::Error("can't create " + folder + ": " + error.message());
    failedToSave = true;
    return ProfileResult::NoFolder;
  }
  if (!folders.lock.emplace(data, O_RDONLY | O_DIRECTORY).Lock()) {
    folders.lock.reset();
    return ProfileResult::InUse;
  }
  folders.data = data;
  folders.shared = shared;
  // On the writer's thread, Delete acts at once. On this thread, it would create another change file.
  folders.writer.Run([&] {
    if (!FinishTransaction(data)) {
      Log::Error("can't complete the last save in " + data);
      folders.failedChangeFiles.push_back(data + transactionName);
    }
    ApplyLeftoverChanges(folders);
    // Otherwise, a power cut could bring the change files back. Their changes would then be made again, over
    // newer ones.
    FlushNames(data);
  });
  folders.writer.Finish();
  return ProfileResult::Opened;
}

const std::string& Package() { return State::Get<Folders>().package; }
void SetPackage(const std::string& folder) { State::Get<Folders>().package = fs::absolute(folder); }

std::optional<std::string> Read(const std::string& path) {
  if (const auto* change = FindPendingChange(path)) return *change;
  File file(path, O_RDONLY);
  std::string bytes;
  if (!file.Open() || !file.Read(bytes)) return {};
  return bytes;
}

bool Write(const std::string& path, std::string_view bytes) {
  if (Changes* changes = TransactionFor(path)) {
    (*changes)[path] = std::string(bytes);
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
  const bool isCreated = file.Open();
  if (isCreated && file.Write(bytes) && file.Flush() && file.Close()) return true;
  const int error = errno;
  if (isCreated) ::unlink(path.c_str());
  Log::Warning("can't write " + path + ": " + std::strerror(error));
  return false;
}

bool HasFailedToSave() { return failedToSave; }

bool Rename(const std::string& from, const std::string& to) {
  if (TransactionFor(to)) {  // a Transaction can only write and delete files
    const auto content = Read(from);
    return content && Write(to, *content) && Delete(from);
  }
  if (State::Exists()) State::Get<Folders>().Finish();  // `from` may not be on the disk yet
  return Simulation::AllowsWrite() && std::rename(from.c_str(), to.c_str()) == 0;
}

bool Exists(const std::string& path) {
  if (const auto* change = FindPendingChange(path)) return change->has_value();
  struct stat facts {};
  return ::stat(path.c_str(), &facts) == 0 && S_ISREG(facts.st_mode);
}

bool Delete(const std::string& path) {
  if (Changes* changes = TransactionFor(path)) {
    const bool existed = Exists(path);
    (*changes)[path].reset();  // without a content, Commit deletes the file
    return existed;
  }
  if (Folders* const folders = WriterOf(path)) {
    if (!Exists(path)) return false;
    if (SaveChange(path, "", Change::Delete)) return true;
    // SaveChange leaves the deletion to the writer, but must first create a change file, for which a full
    // disk may have no room. In that case, the file is deleted below. The writer's earlier changes come
    // first, as they could bring the file back.
    folders->Finish();
  }
  return Simulation::AllowsWrite() && ::unlink(path.c_str()) == 0;
}

std::shared_future<void> WhenSaved() {
  const auto done = std::make_shared<std::promise<void>>();
  State::Get<Folders>().writer.Run([done] { done->set_value(); });
  return done->get_future();
}

BypassTransaction::BypassTransaction() : open(std::exchange(openTransaction, nullptr)) {}
BypassTransaction::~BypassTransaction() { openTransaction = open; }

Transaction::Transaction() {
  Require(!openTransaction, "there can be only one Transaction at a time");
  openTransaction = &changes;
}

Transaction::~Transaction() {
  if (openTransaction == &changes) openTransaction = nullptr;
}

/// Writes the new contents and a list of all changes, and then lets FinishTransaction apply the list. If the
/// game is killed in between, the next start applies it. Calls Write on the thread of Folders::writer, as on
/// the main thread Write would only add to the open Transaction.
bool Transaction::Commit() {
  if (openTransaction != &changes) return true;  // has been committed already
  bool done = false;
  auto& folders = OpenedFolders();
  folders.Finish();  // earlier changes come first
  folders.writer.Run([&] {
    std::string list;
    for (const auto& [path, content] : changes) {
      list += (content ? '+' : '-') + path.substr(folders.data.size() + 1) + '\n';
      if (content && !Write(path + stagedEnding, *content)) return;
    }
    if (!Write(folders.data + transactionName, list)) return;
    // Without this, a power cut could undo the transaction, but keep later changes.
    FlushNames(folders.data);
    done = FinishTransaction(folders.data);
  });
  folders.writer.Finish();
  if (!done) return false;
  openTransaction = nullptr;
  changes.clear();
  return true;
}

}  // namespace Engine::Files
