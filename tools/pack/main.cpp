// Turns content/ into the bundles that the game reads.
#include <fcntl.h>
#include <spawn.h>
#include <sys/file.h>
#include <sys/wait.h>

#include <chrono>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "engine/assets/packed_page.h"
#include "pack/bundles.h"
#include "pack/draw_svg.h"
#include "pack/release.h"

namespace {

using namespace Pack;
namespace fs = std::filesystem;

constexpr const char* usage = R"(pack [options], in the folder that holds content/
Draws, packs and checks all content, and puts the bundles into assets/ when all is sound.
  --check             puts nothing in place
  --checker PROGRAM   lets "PROGRAM --check FOLDER" judge the new bundles; what it prints is shown
  --pages FOLDER      writes the texture pages as pictures to look at
  --content, --assets, --work FOLDER   other places than content, assets and build/pack
)";

struct Options {
  bool place = true;
  std::string checker, pages, content = "content", assets = "assets", work = "build/pack";
};

bool Read(int count, char** words, Options& options) {
  for (int i = 1; i < count; ++i) {
    const std::string_view word = words[i];
    std::string* value = word == "--checker"   ? &options.checker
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

/// Two packers at once would write the same files: the second one waits.
class Turn {
 public:
  explicit Turn(const std::string& file) : handle(open(file.c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0644)) {
    if (handle >= 0) flock(handle, LOCK_EX);
  }
  ~Turn() {
    if (handle >= 0) close(handle);
  }
  Turn(const Turn&) = delete;
  Turn& operator=(const Turn&) = delete;

 private:
  int handle;
};

/// A program that has found these very bundles sound need not look again.
class Check {
 public:
  Check(const Options& options, const std::vector<std::string>& bundles)
      : program(options.checker), memory(options.work + "/sound") {
    std::error_code missing;
    asked = program + ' ' + std::to_string(fs::file_size(program, missing)) + ' ' +
            std::to_string(fs::last_write_time(program, missing).time_since_epoch().count());
    for (const std::string& bundle : bundles) asked += ' ' + bundle;
  }

  bool Sound(const std::string& folder) const {
    std::ifstream in(memory);
    if (std::string(std::istreambuf_iterator<char>(in), {}) == asked) return true;
    const char* words[] = {program.c_str(), "--check", folder.c_str(), nullptr};
    pid_t child = 0;
    int state = 0;
    if (const int fault =
            posix_spawnp(&child, words[0], nullptr, nullptr, const_cast<char* const*>(words), environ)) {
      std::fprintf(stderr, "%s: %s\n", program.c_str(), std::strerror(fault));
      return false;
    }
    waitpid(child, &state, 0);
    if (!WIFEXITED(state)) std::fprintf(stderr, "%s ended before its time\n", program.c_str());
    if (state != 0) return false;
    std::ofstream(memory) << asked;
    return true;
  }

 private:
  std::string program, memory, asked;
};

void WritePages(const std::string& folder, const Content& content, const std::vector<std::string>& bundles) {
  fs::create_directories(folder);
  for (std::size_t i = 0; i < bundles.size(); ++i) {
    const auto bundle = Engine::BundleFile::Open(bundles[i]);
    for (const Engine::BundleEntry& entry : bundle->Entries()) {
      if (entry.kind != Engine::AssetKind::Page) continue;
      const auto page = Engine::PackedPage::Read(entry.data);
      Pixels pixels{page.width, page.height, {page.pixels.begin(), page.pixels.end()}};
      if (page.format == Engine::PageFormat::Distance) {
        pixels.bytes.clear();
        for (const std::byte value : page.pixels)
          pixels.bytes.insert(pixels.bytes.end(), {value, value, value, std::byte{255}});
      }
      std::string name = content.bundles[i].name + '-' + std::string(entry.path);
      std::replace(name.begin(), name.end(), '/', '-');
      WritePng(folder + '/' + name + ".png", pixels);
    }
  }
}

int Run(const Options& options) {
  const auto start = std::chrono::steady_clock::now();
  fs::create_directories(options.work);
  const Turn turn(options.work + "/turn");
  Store parts(options.work + "/parts"), bundles(options.work + "/bundles");
  Mistakes mistakes;
  const Content content = ReadContent(options.content, mistakes);
  std::vector<std::string> files(content.bundles.size());
  for (std::size_t i = 0; i < files.size(); ++i)
    mistakes.Try([&] { files[i] = bundles.File(PlanBundle(content.bundles[i], content, parts, mistakes)); });
  if (mistakes.Any()) {
    for (const std::string& text : mistakes.Sorted()) std::fprintf(stderr, "%s\n", text.c_str());
    return 1;
  }

  // Beside its place, so that moving it there is one step.
  const std::string fresh = options.assets + "/.new";
  LayOutRelease(fresh, content, files, parts);
  const bool sound = options.checker.empty() || Check(options, files).Sound(fresh);
  if (sound && options.place) PlaceRelease(fresh, options.assets);
  fs::remove_all(fresh);
  if (!options.pages.empty()) WritePages(options.pages, content, files);
  bundles.Forget(std::chrono::seconds(0));
  parts.Forget(std::chrono::days(14));
  if (!sound) return 1;

  std::uintmax_t size = 0;
  for (const std::string& file : files) size += fs::file_size(file);
  std::printf("%zu bundle%s, %.1f MB, %s in %.2f s\n", files.size(), files.size() == 1 ? "" : "s",
              double(size) / 1e6, options.place ? "packed" : "sound",
              std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  return 0;
}

}  // namespace

int main(int count, char** words) {
  Options options;
  if (!Read(count, words, options)) {
    std::fputs(usage, stderr);
    return 2;
  }
  try {
    return Run(options);
  } catch (const std::exception& fault) {
    std::fprintf(stderr, "%s\n", fault.what());
    return 1;
  }
}
