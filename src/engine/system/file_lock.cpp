#include "engine/system/file_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>

namespace Engine {

FileLock::FileLock(const std::string& file)
    : handle(::open(file.c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0600)) {
  while (handle >= 0 && ::flock(handle, LOCK_EX) != 0 && errno == EINTR) {}
}

FileLock::~FileLock() {
  if (handle >= 0) ::close(handle);
}

}  // namespace Engine
