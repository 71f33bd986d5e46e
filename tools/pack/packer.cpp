#include "pack/packer.h"

#include <algorithm>
#include <chrono>
#include <filesystem>

#include "engine/assets/packed_page.h"
#include "engine/system/file_lock.h"
#include "pack/bundles.h"
#include "pack/checker.h"
#include "pack/draw_svg.h"
#include "pack/release.h"

namespace Pack {

namespace {

namespace fs = std::filesystem;

/// Saves all texture pages as PNG files, for people to look at. `bundleFiles` is in the order of
/// content.bundles.
void SavePages(const std::string& folder, const Content& content,
               const std::vector<std::string>& bundleFiles) {
  fs::create_directories(folder);
  for (std::size_t i = 0; i < bundleFiles.size(); ++i) {
    const auto bundle = Engine::BundleFile::Open(bundleFiles[i]);
    for (const Engine::BundleEntry& entry : bundle->Entries()) {
      if (entry.kind != Engine::AssetKind::Page) continue;
      const auto page = Engine::PackedPage::Read(entry.data);
      Pixels pixels{page.width, page.height, page.Unpacked()};
      if (page.format == Engine::PageFormat::Distance) {  // one byte a texel: show it as a shade of grey
        constexpr std::byte opaque{255};
        pixels.bytes.clear();
        for (const std::byte grey : page.Unpacked())
          pixels.bytes.insert(pixels.bytes.end(), {grey, grey, grey, opaque});
      }
      std::string name = content.bundles[i].name + '-' + std::string(entry.path);
      std::replace(name.begin(), name.end(), '/', '-');
      WritePng(folder + '/' + name + ".png", pixels);
    }
  }
}

}  // namespace

Outcome Run(const Options& options) {
  fs::create_directories(options.work);
  const Engine::FileLock lock(options.work + "/turn");  // waits for other packers, which write the same files
  Stores stores{Store(options.work + "/parts"), Store(options.work + "/large")};
  Mistakes mistakes;
  const Content content = ReadContent(options.content, mistakes);
  std::vector<std::string> bundleFiles(content.bundles.size());
  for (std::size_t i = 0; i < bundleFiles.size(); ++i) {
    mistakes.CollectFrom([&] {
      const Job job = PlanBundle(content.bundles[i], content, stores, mistakes);
      bundleFiles[i] =
          stores.bundles.GetOrMakeFile(job);  // even after a mistake, to report all mistakes at once
    });
  }
  Outcome outcome{.mistakes = mistakes.Sorted(), .bundles = bundleFiles.size()};
  if (mistakes.Any()) return outcome;

  // Prepare the release inside `assets`, as a folder can only be moved in one step if it stays on the same
  // disk.
  const std::string newRelease = options.assets + "/.new";
  LayOutRelease(newRelease, content, bundleFiles, stores.parts);
  outcome.passed = true;
  for (const std::string& checker : options.checkers)  // all of them, so that each prints its mistakes
    if (!PassesCheck(checker, newRelease, bundleFiles, options.work)) outcome.passed = false;
  if (outcome.passed && options.install) InstallRelease(newRelease, options.assets);
  fs::remove_all(newRelease);
  if (!options.pages.empty()) SavePages(options.pages, content, bundleFiles);
  for (const std::string& file : bundleFiles) outcome.bytes += fs::file_size(file);
  // Bundles are large, so keep only those of this run. Their parts may be needed again, so keep them longer.
  stores.bundles.DeleteUnused(std::chrono::seconds(0));
  stores.parts.DeleteUnused(std::chrono::days(7));
  return outcome;
}

}  // namespace Pack
