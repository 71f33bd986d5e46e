// Packs all content: reads content/, makes what has changed, runs the checkers, and replaces the old bundles.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace Pack {

struct Options {
  std::string content = "content", assets = "assets";
  std::string work = "build/pack";    // what is kept from run to run
  std::vector<std::string> checkers;  // programs that judge the new bundles, see checker.h
  std::string pages;    // where to write the texture pages as pictures to look at; empty: nowhere
  bool install = true;  // false: leaves the bundles in `assets` alone
};

struct Outcome {
  bool passed = false;
  std::vector<std::string> mistakes;  // found by the packer; the checkers print what they find
  std::size_t bundles = 0;
  std::uintmax_t bytes = 0;
};

/// Packs the content. Replaces the old bundles only if there is no mistake.
Outcome Run(const Options& options);

}  // namespace Pack
