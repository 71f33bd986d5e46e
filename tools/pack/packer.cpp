#include "pack/packer.h"

#include <algorithm>
#include <chrono>
#include <filesystem>

#include "engine/assets/packed_page.h"
#include "engine/system/file_turn.h"
#include "pack/bundles.h"
#include "pack/checker.h"
#include "pack/draw_svg.h"
#include "pack/release.h"

namespace Pack {

namespace {

namespace fs = std::filesystem;

void WritePages(const std::string& folder, const Content& content, const std::vector<std::string>& bundles) {
  fs::create_directories(folder);
  for (std::size_t i = 0; i < bundles.size(); ++i) {
    const auto bundle = Engine::BundleFile::Open(bundles[i]);
    for (const Engine::BundleEntry& entry : bundle->Entries()) {
      if (entry.kind != Engine::AssetKind::Page) continue;
      const auto page = Engine::PackedPage::Read(entry.data);
      Pixels pixels{page.width, page.height, page.Unpacked()};
      if (page.format == Engine::PageFormat::Distance) {
        pixels.bytes.clear();
        for (const std::byte value : page.Unpacked())
          pixels.bytes.insert(pixels.bytes.end(), {value, value, value, std::byte{255}});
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
  const Engine::FileTurn turn(options.work + "/turn");  // waits for other packers, which write the same files
  Stores stores{Store(options.work + "/parts"), Store(options.work + "/large")};
  Mistakes mistakes;
  const Content content = ReadContent(options.content, mistakes);
  std::vector<std::string> files(content.bundles.size());
  for (std::size_t i = 0; i < files.size(); ++i) {
    mistakes.Try([&] {
      const Job job = PlanBundle(content.bundles[i], content, stores, mistakes);
      files[i] = stores.large.File(job);  // even after a mistake, to report all mistakes at once
    });
  }
  Outcome outcome{false, mistakes.Sorted(), files.size(), 0};
  if (mistakes.Any()) return outcome;

  // Prepare the bundles inside `assets`, as a folder can only be moved in one step if it stays on the same
  // disk.
  const std::string fresh = options.assets + "/.new";
  LayOutRelease(fresh, content, files, stores.parts);
  outcome.passed = true;
  for (const std::string& checker : options.checkers)
    outcome.passed = PassesCheck(checker, fresh, files, options.work) && outcome.passed;
  if (outcome.passed && options.place) PlaceRelease(fresh, options.assets);
  fs::remove_all(fresh);
  if (!options.pages.empty()) WritePages(options.pages, content, files);
  for (const std::string& file : files) outcome.bytes += fs::file_size(file);
  stores.large.Forget(std::chrono::seconds(0));
  stores.parts.Forget(std::chrono::days(7));
  return outcome;
}

}  // namespace Pack
