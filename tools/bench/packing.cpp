#include <cstdlib>
#include <filesystem>
#include <stdexcept>

#include "bench/bench.h"

namespace {

/// Returns how many seconds `pack` takes for unchanged content. ./play runs it before each game. With
/// --check, it does the same work, but doesn't replace the game's bundles.
double SecondsToPackAgain() {
  const auto packer = std::filesystem::read_symlink("/proc/self/exe").replace_filename("pack");
  const std::string command = "'" + packer.string() + "' --check > /dev/null";
  auto pack = [&] {
    if (std::system(command.c_str()) != 0) throw std::runtime_error("the content can't be packed");
  };
  pack();  // fills the packer's cache, in case the content has changed
  return Bench::SecondsPerCall(/*calls=*/1, pack);
}

const Bench::Figure again("packing unchanged content", "s", Bench::AtMost(1), SecondsToPackAgain);

}  // namespace
