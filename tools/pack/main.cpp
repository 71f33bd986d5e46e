// Turns content/ into the bundles that the game reads.
#include <chrono>
#include <cstdio>
#include <exception>
#include <string_view>

#include "pack/packer.h"

namespace {

constexpr const char* usage = R"(pack [options], in the folder that holds content/
Draws, packs and checks all content, and puts the bundles into assets/ when all is sound.
  --check             puts nothing in place
  --checker PROGRAM   lets "PROGRAM --check FOLDER" judge the new bundles; may stand here more than once
  --pages FOLDER      writes the texture pages as pictures to look at
  --content, --assets, --work FOLDER   other places than content, assets and build/pack
)";

bool Read(int count, char** words, Pack::Options& options) {
  for (int i = 1; i < count; ++i) {
    const std::string_view word = words[i];
    std::string* value = word == "--checker"   ? &options.checkers.emplace_back()
                         : word == "--pages"   ? &options.pages
                         : word == "--content" ? &options.content
                         : word == "--assets"  ? &options.assets
                         : word == "--work"    ? &options.work
                                               : nullptr;
    if (word == "--check")
      options.place = false;
    else if (value && i + 1 < count)
      *value = words[++i];
    else
      return false;
  }
  return true;
}

}  // namespace

int main(int count, char** words) {
  Pack::Options options;
  if (!Read(count, words, options)) {
    std::fputs(usage, stderr);
    return 2;
  }
  try {
    const auto start = std::chrono::steady_clock::now();
    const Pack::Outcome outcome = Pack::Run(options);
    for (const std::string& mistake : outcome.mistakes) std::fprintf(stderr, "%s\n", mistake.c_str());
    if (!outcome.passed) return 1;
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    std::printf("%zu bundle%s, %.1f MB, %s in %.2f s\n", outcome.bundles, outcome.bundles == 1 ? "" : "s",
                double(outcome.bytes) / 1e6, options.place ? "in place" : "sound", time.count());
    return 0;
  } catch (const std::exception& fault) {
    std::fprintf(stderr, "%s\n", fault.what());
    return 1;
  }
}
