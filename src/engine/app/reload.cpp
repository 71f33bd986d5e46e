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

bool PackAgain(const std::string& toolsBundle) {
  const std::filesystem::path self = std::filesystem::read_symlink("/proc/self/exe");
  const std::string packer = self.parent_path() / "pack";
  const char* words[] = {packer.c_str(), "--checker", self.c_str(), nullptr};
  pid_t child = 0;
  int result =
      posix_spawn(&child, packer.c_str(), nullptr, nullptr, const_cast<char* const*>(words), environ);
  if (result == 0) waitpid(child, &result, 0);
  if (result != 0) {
    Log::Error("can't reload the content: the packer found mistakes, or is missing");
    return false;
  }
  while (!Assets::Bundles().empty()) Assets::Bundles().back()->Close();
  OpenContent(toolsBundle);
  Audio::Reload();
  return true;
}

}  // namespace Engine
