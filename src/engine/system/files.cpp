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
#include <cstring>
#include <filesystem>
#include <sstream>
#include <utility>

#include "engine/base/log.h"
#include "engine/base/stack.h"
#include "engine/base/state.h"
#include "engine/system/log_file.h"
#include "engine/system/simulation.h"
#include "engine/system/temporary_folder.h"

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
    if (Simulation::DiskIsFull()) {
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
  /// False only when another one holds the lock. It goes with the file, and so with a process that is killed.
  bool Lock() { return ::flock(number, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK; }
  /// A simulation loses no power.
  bool Flush() { return Simulation::Running() || ::fsync(number) == 0; }

  bool Read(std::string& bytes) {
    struct stat facts {};
    if (::fstat(number, &facts) != 0) return false;
    std::size_t length = 0;
    bytes.resize(static_cast<std::size_t>(facts.st_size) + 1);  // one more, to see the end at once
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

struct Folders {
  ~Folders() { failedToSave = false; }
  std::string data, shared, package = fs::absolute("assets");
  std::optional<TemporaryFolder> temporary;
  std::optional<File> lock;
};

Folders& ChosenFolders() {
  auto& folders = State::Part<Folders>();
  if (folders.data.empty()) {
    const std::string& home = folders.temporary.emplace().Path();
    fs::create_directory(folders.data = home + "/player");
    fs::create_directory(folders.shared = home + '/' + sharedName);
  }
  return folders;
}

using Changes = std::map<std::string, std::optional<std::string>>;
thread_local Changes* waiting = nullptr;  // of the open Transaction

/// Where a change of that file has to wait, or none.
Changes* WaitingFor(const std::string& path) {
  return waiting && path.starts_with(DataFolder() + '/') ? waiting : nullptr;
}

const std::optional<std::string>* FindWaiting(const std::string& path) {
  if (!waiting) return nullptr;
  const auto found = waiting->find(path);
  return found == waiting->end() ? nullptr : &found->second;
}

/// The list of a committed Transaction: "+" or "-" and the name of a file in each line. What is done by this
/// needs no room on the disk, and may be done again.
bool FinishTransaction(const std::string& folder) {
  const std::string list = folder + transactionName;
  if (!Exists(list)) return true;
  const auto text = Read(list);
  if (!text) return false;
  std::istringstream lines(*text);
  for (std::string line; std::getline(lines, line);) {
    if (line.size() < 2) continue;
    const std::string path = folder + '/' + line.substr(1), staged = path + stagedEnding;
    if (line[0] == '+' && Exists(staged) && !Rename(staged, path)) return false;
    if (line[0] == '-' && Exists(path) && !Delete(path)) return false;
  }
  return Delete(list);
}

bool IsProfileName(const std::string& name) {
  return !name.empty() && name.front() != '.' && name.find('/') == std::string::npos;
}
}  // namespace

const std::string& DataFolder() { return ChosenFolders().data; }
const std::string& SharedFolder() { return ChosenFolders().shared; }

bool IsTemporary() {
  const auto& folders = State::Part<Folders>();
  return folders.data.empty() || folders.temporary;
}

ProfileResult OpenProfile(const std::string& program, const std::string& profile) {
  if (!IsProfileName(profile)) return ProfileResult::BadName;
  const std::unique_ptr<char, decltype(&SDL_free)> home(SDL_GetPrefPath(nullptr, program.c_str()), &SDL_free);
  if (!home) {
    Log::Error(std::string("no data folder for the profile: ") + SDL_GetError());
    failedToSave = true;
    return ProfileResult::NoFolder;
  }
  const ProfileResult result = UseFolder(fs::path(home.get()).parent_path(), profile);
  if (result == ProfileResult::Opened) KeepLog(DataFolder() + "/log.txt");
  return result;
}

ProfileResult UseFolder(const std::string& home, const std::string& profile) {
  if (!IsProfileName(profile)) return ProfileResult::BadName;
  auto& folders = State::Part<Folders>();
  Require(folders.data.empty(), "a profile is opened once, before anything uses the data folder");
  const std::string data = home + '/' + profile, shared = home + '/' + sharedName;
  for (const std::string& folder : {data, shared}) {
    std::error_code error;
    fs::create_directories(folder, error);
    if (!error) continue;
    Log::Error("can't make " + folder + ": " + error.message());
    failedToSave = true;
    return ProfileResult::NoFolder;
  }
  if (!folders.lock.emplace(data, O_RDONLY | O_DIRECTORY).Lock()) {
    folders.lock.reset();
    return ProfileResult::InUse;
  }
  folders.data = data;
  folders.shared = shared;
  if (!FinishTransaction(data)) Log::Error("what was saved last in " + data + " can't be completed");
  return ProfileResult::Opened;
}

const std::string& Package() { return State::Part<Folders>().package; }
void SetPackage(const std::string& folder) { State::Part<Folders>().package = fs::absolute(folder); }

std::optional<std::string> Read(const std::string& path) {
  if (const auto* change = FindWaiting(path)) return *change;
  File file(path, O_RDONLY);
  std::string bytes;
  if (!file.Open() || !file.Read(bytes)) return {};
  return bytes;
}

bool Write(const std::string& path, std::string_view bytes) {
  if (Changes* changes = WaitingFor(path)) {
    (*changes)[path] = std::string(bytes);
    return true;
  }
  if (!Simulation::AllowsWrite()) return false;
  const std::string fresh = path + ".new";
  File file(fresh, O_WRONLY | O_CREAT | O_TRUNC);
  if (file.Open() && file.Write(bytes) && file.Flush() && file.Close() &&
      std::rename(fresh.c_str(), path.c_str()) == 0)
    return true;
  const int error = errno;
  ::unlink(fresh.c_str());
  // A full disk is no fault of ours, and passes.
  (error == ENOSPC ? Log::Warning : Log::Error)("can't write " + path + ": " + std::strerror(error));
  failedToSave = true;
  return false;
}

bool WriteKeepingOlderCopy(const std::string& path, std::string_view bytes) {
  if (Simulation::Killed()) return false;
  const std::string older = OlderCopy(path), kept = older + ".new";
  if (WaitingFor(path)) {
    if (const auto last = Read(path))
      Write(older, *last);
    else
      Delete(older);
    return Write(path, bytes);
  }
  std::error_code error;
  fs::remove(kept, error);
  fs::create_hard_link(path, kept, error);
  if (error && Exists(path)) fs::copy_file(path, kept, error);  // phones forbid links
  if (!Write(path, bytes)) {
    fs::remove(kept, error);
    return false;
  }
  // Only now, when the new file is safe. Without a last one, an older copy is of a state that was deleted.
  if (Exists(kept))
    fs::rename(kept, older, error);
  else
    fs::remove(older, error);
  return true;
}

bool WriteNew(const std::string& path, std::string_view bytes) {
  if (!Simulation::AllowsWrite()) return false;
  File file(path, O_WRONLY | O_CREAT | O_EXCL, 0666);  // less what the player takes away from all files
  const bool isOurs = file.Open();
  if (isOurs && file.Write(bytes) && file.Flush() && file.Close()) return true;
  const int error = errno;
  if (isOurs) ::unlink(path.c_str());
  Log::Warning("can't write " + path + ": " + std::strerror(error));
  return false;
}

bool HasFailedToSave() { return failedToSave; }

bool Rename(const std::string& from, const std::string& to) {
  if (WaitingFor(to)) {
    const auto content = Read(from);
    return content && Write(to, *content) && Delete(from);
  }
  return Simulation::AllowsWrite() && std::rename(from.c_str(), to.c_str()) == 0;
}

bool Exists(const std::string& path) {
  if (const auto* change = FindWaiting(path)) return change->has_value();
  struct stat facts {};
  return ::stat(path.c_str(), &facts) == 0 && S_ISREG(facts.st_mode);
}

bool Delete(const std::string& path) {
  if (Changes* changes = WaitingFor(path)) {
    const bool existed = Exists(path);
    (*changes)[path].reset();
    return existed;
  }
  return Simulation::AllowsWrite() && ::unlink(path.c_str()) == 0;
}

bool WriteAtOnce(const std::string& path, std::string_view content) {
  Changes* const open = std::exchange(waiting, nullptr);
  const bool written = Write(path, content);
  waiting = open;
  return written;
}

Transaction::Transaction() {
  Require(!waiting, "one Transaction at a time");
  waiting = &changes;
}

Transaction::~Transaction() {
  if (waiting == &changes) waiting = nullptr;
}

bool Transaction::Commit() {
  if (waiting != &changes) return true;
  waiting = nullptr;
  const std::string& folder = DataFolder();
  std::string list;
  const bool staged = std::ranges::all_of(changes, [&](const auto& change) {
    const auto& [path, content] = change;
    list += (content ? '+' : '-') + path.substr(folder.size() + 1) + '\n';
    return !content || Write(path + stagedEnding, *content);
  });
  if (staged && Write(folder + transactionName, list) && FinishTransaction(folder)) {
    changes.clear();
    return true;
  }
  waiting = &changes;
  return false;
}

}  // namespace Engine::Files
