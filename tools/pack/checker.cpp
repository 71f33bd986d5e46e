/*
 * Compares a text that describes the program and bundles with the note of the last success, and
 * only if they differ runs the program, waits for it and renews the note.
 */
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
  // The name of a bundle file is a digest of all that it was made from, so its contents needn't be compared.
  std::error_code ignored;  // a missing program is reported below
  // Size and modification time stand for the program's contents, so a rebuilt program checks the
  // same bundles again.
  std::string checkedFiles = program + ' ' + std::to_string(fs::file_size(program, ignored)) + ' ' +
                             std::to_string(fs::last_write_time(program, ignored).time_since_epoch().count());
  for (const std::string& bundle : bundles) checkedFiles += ' ' + bundle;
  const std::string lastSuccess = work + "/passed-" + fs::path(program).filename().string();
  // A missing note reads as empty text, which can't equal checkedFiles, as that has at least its
  // spaces.
  if (std::ifstream in(lastSuccess); std::string(std::istreambuf_iterator<char>(in), {}) == checkedFiles)
    return true;

  const char* arguments[] = {program.c_str(), "--check", folder.c_str(), nullptr};
  pid_t child = 0;
  // posix_spawnp returns the error number itself, so errno isn't needed.
  if (const int error = posix_spawnp(&child, arguments[0], nullptr, nullptr,
                                     const_cast<char* const*>(arguments), environ)) {
    std::fprintf(stderr, "%s: %s\n", program.c_str(), std::strerror(error));
    return false;
  }
  int exitStatus = 0;
  waitpid(child, &exitStatus, 0);
  if (WIFSIGNALED(exitStatus))
    std::fprintf(stderr, "%s: ended with signal %d\n", program.c_str(), WTERMSIG(exitStatus));
  // The raw status is 0 only after a normal exit with 0, so signals also end here, before the note
  // is written.
  if (exitStatus != 0) return false;
  std::ofstream(lastSuccess) << checkedFiles;
  return true;
}

}  // namespace Pack
