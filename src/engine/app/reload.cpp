/*
 * Runs the packer as a child process, blocks until it ends, and replaces the open bundles only if
 * it succeeded.
 */
#include "engine/app/reload.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "engine/app/content.h"
#include "engine/assets/bundle.h"
#include "engine/audio/audio.h"
#include "engine/base/log.h"

namespace Engine {

bool ReloadContent(const std::string& toolsBundle) {
  // The link gives the program's own path, so the packer beside it is found from any working
  // directory.
  const std::filesystem::path thisProgram = std::filesystem::read_symlink("/proc/self/exe");
  const std::string packer = thisProgram.parent_path() / "pack";
  // The packer starts this program with --check, to check the new content before it replaces the old.
  const char* arguments[] = {packer.c_str(), "--checker", thisProgram.c_str(), nullptr};
  pid_t packerProcess = 0;
  int status = posix_spawn(&packerProcess, packer.c_str(), nullptr, nullptr,
                           const_cast<char* const*>(arguments), environ);
  // `status` first holds the error number of posix_spawn, then the child's wait status. That is 0
  // only after a normal exit with code 0, so a crashed packer counts as failed too.
  if (status == 0) waitpid(packerProcess, &status, 0);
  if (status != 0) {
    Log::Error("can't reload the content: the packer found mistakes, or is missing");
    return false;
  }
  while (!Assets::Bundles().empty()) Assets::Bundles().back()->Close();
  OpenContent(toolsBundle);
  Audio::Reload();
  return true;
}

}  // namespace Engine
