#include "engine/system/files.h"

#include <SDL.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <utility>

#include "engine/base/log.h"
#include "engine/base/stack.h"
#include "engine/base/state.h"
#include "engine/system/log_file.h"

namespace Engine::Files {

namespace fs = std::filesystem;

namespace {
struct Folders {
  ~Folders() {
    std::error_code ignored;
    if (passing) fs::remove_all(data, ignored);
  }
  std::string data, package = fs::absolute("assets");
  bool passing = false;
};

class File {
 public:
  File(const std::string& path, int flags) : number(::open(path.c_str(), flags | O_CLOEXEC, 0600)) {}
  ~File() { Close(); }
  File(const File&) = delete;
  File& operator=(const File&) = delete;
  bool Open() const { return number >= 0; }
  bool Close() { return number < 0 || ::close(std::exchange(number, -1)) == 0; }

  bool Write(std::string_view bytes) {
    while (!bytes.empty()) {
      const ssize_t written = ::write(number, bytes.data(), bytes.size());
      if (written < 0 && errno == EINTR) continue;
      if (written <= 0) return false;
      bytes.remove_prefix(static_cast<std::size_t>(written));
    }
    return true;
  }
  bool Flush() { return ::fsync(number) == 0; }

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
}  // namespace

const std::string& DataFolder() {
  auto& folders = State::Part<Folders>();
  if (folders.data.empty()) {
    std::string name = fs::temp_directory_path() / "data-XXXXXX";
    Require(::mkdtemp(name.data()), "no room for a data folder");
    folders.data = name;
    folders.passing = true;
  }
  return folders.data;
}

bool OpenProfile(const std::string& program, const std::string& profile) {
  if (profile.empty() || profile.front() == '.' || profile.find('/') != std::string::npos) {
    Log::Error("a profile is named by a plain word, not by \"" + profile + '"');
    return false;
  }
  auto& folders = State::Part<Folders>();
  Require(folders.data.empty(), "a profile is opened once, before anything uses the data folder");
  const std::unique_ptr<char, decltype(&SDL_free)> home(SDL_GetPrefPath(nullptr, program.c_str()), &SDL_free);
  const std::string folder = home ? home.get() + profile : "";
  std::error_code error;
  if (home) fs::create_directories(folder, error);
  if (!home || error) {
    Log::Error("no data folder for the profile: " + (home ? error.message() : SDL_GetError()));
    return false;
  }
  folders.data = folder;
  KeepLog(folder + "/log.txt");
  return true;
}

const std::string& Package() { return State::Part<Folders>().package; }
void SetPackage(const std::string& folder) { State::Part<Folders>().package = fs::absolute(folder); }

std::optional<std::string> Read(const std::string& path) {
  File file(path, O_RDONLY);
  std::string bytes;
  if (!file.Open() || !file.Read(bytes)) return {};
  return bytes;
}

bool Write(const std::string& path, std::string_view bytes) {
  const std::string fresh = path + ".new";
  File file(fresh, O_WRONLY | O_CREAT | O_TRUNC);
  if (file.Open() && file.Write(bytes) && file.Flush() && file.Close() &&
      std::rename(fresh.c_str(), path.c_str()) == 0)
    return true;
  const std::string why = std::strerror(errno);
  ::unlink(fresh.c_str());
  Log::Error("can't write " + path + ": " + why);
  return false;
}

bool Exists(const std::string& path) {
  struct stat facts {};
  return ::stat(path.c_str(), &facts) == 0 && S_ISREG(facts.st_mode);
}

bool Delete(const std::string& path) { return ::unlink(path.c_str()) == 0; }

}  // namespace Engine::Files
