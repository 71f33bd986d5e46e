#include <cstdlib>
#include <filesystem>
#include <stdexcept>

#include "bench/bench.h"

namespace {

/// Returns how many seconds it takes to pack unchanged content, as ./play does before it starts the game.
double PackAgain() {
  const auto packer = std::filesystem::read_symlink("/proc/self/exe").replace_filename("pack");
  const std::string command = "'" + packer.string() + "' --check > /dev/null";
  auto pack = [&] {
    if (std::system(command.c_str()) != 0) throw std::runtime_error("the content can't be packed");
  };
  pack();  // so that nothing is left to pack
  return Bench::Microseconds(1, pack) / 1e6;
}

const Bench::Figure again("packing unchanged content", "s", Bench::AtMost(1), PackAgain);

}  // namespace
