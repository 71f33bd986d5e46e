#include "pack/checker.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>

namespace Pack {

namespace fs = std::filesystem;

bool PassesCheck(const std::string& program, const std::string& folder,
                 const std::vector<std::string>& bundles, const std::string& work) {
  std::error_code missing;
  std::string question = program + ' ' + std::to_string(fs::file_size(program, missing)) + ' ' +
                         std::to_string(fs::last_write_time(program, missing).time_since_epoch().count());
  for (const std::string& bundle : bundles) question += ' ' + bundle;
  const std::string memory = work + "/sound-" + fs::path(program).filename().string();
  if (std::ifstream in(memory); std::string(std::istreambuf_iterator<char>(in), {}) == question) return true;

  const char* words[] = {program.c_str(), "--check", folder.c_str(), nullptr};
  pid_t child = 0;
  if (const int fault =
          posix_spawnp(&child, words[0], nullptr, nullptr, const_cast<char* const*>(words), environ)) {
    std::fprintf(stderr, "%s: %s\n", program.c_str(), std::strerror(fault));
    return false;
  }
  int state = 0;
  waitpid(child, &state, 0);
  if (WIFSIGNALED(state))
    std::fprintf(stderr, "%s: ended with signal %d\n", program.c_str(), WTERMSIG(state));
  if (state != 0) return false;
  std::ofstream(memory) << question;
  return true;
}

}  // namespace Pack
