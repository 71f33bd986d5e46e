#include <sys/resource.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "bench/bench.h"
#include "engine/app/content.h"
#include "engine/app/step_frame.h"
#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/render/graphics.h"
#include "engine/system/files.h"
#include "engine/system/temporary_folder.h"
#include "gallery/island_show.h"
#include "gallery/threat_show.h"

namespace IslandFigures {

namespace {

namespace fs = std::filesystem;
using Engine::Graphics, Gallery::IslandShow;

constexpr int petsOnAnIsland = 16;
/// The first frames upload models and let lists grow to their full size, so they aren't measured.
constexpr int warmUpFrames = 4;

struct Window {
  int width = 1080, height = 1920;
  Graphics::Quality quality = Graphics::Quality::Full;
};

/// Shows each island in turn with all its upgrades and pets, and calls `measure`. Returns the largest result.
template <class F>
double LargestOfAnyIsland(Window window, F&& measure) {
  Engine::TestWorld world;
  const Engine::OffscreenGraphics graphics(window.width, window.height, window.quality);
  Engine::OpenContent();
  double largest = 0;
  for (const auto& data : IslandShow::All()) {
    IslandShow show(data);
    show.SetBuilt(static_cast<int>(show.Upgrades().size()));
    show.AddPets(petsOnAnIsland);
    for (int frame = 0; frame < warmUpFrames; ++frame) world.Step();
    largest = std::max(largest, double(measure(world)));
  }
  return largest;
}

/// Calls `measure` without a threat, and then with a threat of each theme. Returns the largest increase.
template <class F>
double LargestIncreaseByThreat(F&& measure) {
  Engine::TestWorld world;
  const Engine::OffscreenGraphics graphics(108, 192);
  Engine::OpenContent();
  IslandShow show(IslandShow::All()[0]);
  world.Step();
  const double withoutThreat = measure(world);
  double largest = 0;
  for (const auto theme : Gallery::ThreatShow::AllThemes()) {
    const Gallery::ThreatShow threat(show, theme);
    for (int i = 0; i < 16; ++i) Engine::StepFrame(0.25, /*draw=*/true);  // until the threat has arrived
    largest = std::max(largest, double(measure(world)) - withoutThreat);
  }
  return largest;
}

double FrameMilliseconds(Engine::TestWorld& world) {
  return Bench::MillisecondsPerCall(/*calls=*/1, [&] {
    world.Step();
    Graphics::Wait();
  });
}

double MegabytesInUse() {
  double pages = 0;
  std::ifstream("/proc/self/statm") >> pages >> pages;
  return pages * double(sysconf(_SC_PAGESIZE)) / 1e6;
}

/// Returns how many megabytes a built island adds to a game that already draws something.
double MegabytesOfIsland() {
  Engine::TestWorld world;
  const Engine::OffscreenGraphics graphics(1080, 1920);
  Engine::OpenContent();
  world.Place("Camera +Camera");
  world.Place("Picture +SpriteRenderer sprite=start/island");
  world.Play(0.1);
  Graphics::Wait();
  Engine::Memory::Trim();
  const double before = MegabytesInUse();
  IslandShow show(IslandShow::All()[0]);
  show.SetBuilt(static_cast<int>(show.Upgrades().size()));
  world.Play(0.05);
  Graphics::Wait();
  Engine::Memory::Trim();
  return MegabytesInUse() - before;
}

double MegabytesOfLargestBundle() {
  double largest = 0;
  for (const auto& file : fs::directory_iterator(Engine::Files::Package() + "/android"))
    if (file.path().filename().string().starts_with("island_"))
      largest = std::max(largest, double(file.file_size()) / 1e6);
  return largest;
}

/// Copies the content, but leaves out sounds, fonts, and pictures other than postcards.
void CopyModels(const fs::path& folder) {
  for (const auto& entry : fs::recursive_directory_iterator("content")) {
    const std::string name = entry.path().generic_string();
    const bool isPostcard = name.find("/postcards/") != name.npos;
    const bool isForModels = !name.ends_with(".svg") && !name.ends_with(".music") &&
                             !name.ends_with(".sounds") && !name.ends_with("/fonts.tree") &&
                             !name.ends_with("/pictures.tree");
    if (!entry.is_regular_file() || !(isForModels || isPostcard)) continue;
    fs::create_directories((folder / name).parent_path());
    fs::copy_file(name, folder / name);
  }
}

void Pack(const fs::path& folder) {
  const auto packer = fs::read_symlink("/proc/self/exe").replace_filename("pack");
  if (std::system(("cd '" + folder.string() + "' && '" + packer.string() + "' > /dev/null").c_str()) != 0)
    throw std::runtime_error("the models can't be packed in " + folder.string());
}

/// The processor time of all child processes that have ended.
double ProcessorSecondsOfChildren() {
  rusage use{};
  getrusage(RUSAGE_CHILDREN, &use);
  return double(use.ru_utime.tv_sec + use.ru_stime.tv_sec) +
         double(use.ru_utime.tv_usec + use.ru_stime.tv_usec) / 1e6;
}

double MegabytesOfMeshes(const fs::path& bundleFolder) {
  double megabytes = 0;
  for (const auto& file : fs::directory_iterator(bundleFolder))
    if (const auto bundle = Engine::BundleFile::Open(file.path().string()))
      for (const Engine::BundleEntry& entry : bundle->Entries())
        if (entry.kind == Engine::AssetKind::Mesh) megabytes += double(entry.data.size()) / 1e6;
  return megabytes;
}

struct Packing {
  double processorSeconds;      // to pack all models without a cache
  double megabytes;             // of all packed models
  double secondsForOneUpgrade;  // to pack again after a change of one upgrade
};

/// Packs a copy of the models, changes an upgrade, and packs again.
Packing PackModels() {
  const Engine::TemporaryFolder temporary;
  const fs::path folder = temporary.Path();
  CopyModels(folder);
  const double processorSecondsBefore = ProcessorSecondsOfChildren();
  Pack(folder);
  const double processorSeconds = ProcessorSecondsOfChildren() - processorSecondsBefore;
  const double megabytes = MegabytesOfMeshes(folder / "assets/android");
  const double secondsForOneUpgrade = Bench::SecondsPerCall(/*calls=*/1, [&] {
    // Add a part to the last upgrade, so that this upgrade must be packed again.
    std::ofstream(folder / "content/island_ftux/KettleCove.island", std::ios::app) << "  Stone\n";
    Pack(folder);
  });
  return {processorSeconds, megabytes, secondsForOneUpgrade};
}

/// Packs the models only once, for all figures that need it.
const Packing& Packed() {
  static const Packing packing = PackModels();
  return packing;
}

const Bench::Figure figures[] = {
    {"models: packing all of them without cache", "CPU s", Bench::AtMost(120),
     [] { return Packed().processorSeconds; }},
    {"models: size of all of them", "MB", Bench::AtMost(120), [] { return Packed().megabytes; }},
    {"models: packing one changed upgrade", "s", Bench::AtMost(3),
     [] { return Packed().secondsForOneUpgrade; }},
    {"island: size of the largest bundle", "MB", Bench::AtMost(8), MegabytesOfLargestBundle},
    {"island: memory with all upgrades", "MB", Bench::AtMost(140), MegabytesOfIsland},
    {"island with 16 pets: triangles except outlines", "", Bench::AtMost(200'000),
     [] {
       return LargestOfAnyIsland({}, [](auto&) {
         return Graphics::FrameStats().triangles - Graphics::FrameStats().outlineTriangles;
       });
     }},
    {"island with 16 pets: draw calls", "", Bench::AtMost(160),
     [] {
       return LargestOfAnyIsland({108, 192}, [](auto&) { return Graphics::FrameStats().drawCalls; });
     }},
    // The largest island with its pets has 158,000 triangles, so with a threat 207,000 at most.
    {"threat on an island: additional triangles", "", Bench::AtMost(49'000),
     [] {
       return LargestIncreaseByThreat(
           [](auto&) { return Graphics::FrameStats().triangles - Graphics::FrameStats().outlineTriangles; });
     }},
    {"threat on an island: additional draw calls", "", Bench::AtMost(40),
     [] { return LargestIncreaseByThreat([](auto&) { return Graphics::FrameStats().drawCalls; }); }},
    {"island with 16 pets: allocations per frame", "", Bench::AtMost(0),
     [] {
       return LargestOfAnyIsland({108, 192}, [](auto& world) {
         return Bench::AllocationsPerCall(/*calls=*/3, [&] { world.Step(); });
       });
     }},
    {"island with 16 pets: frame drawn in software", "ms", Bench::AtMost(150),
     [] { return LargestOfAnyIsland({}, FrameMilliseconds); }},
    {"island with 16 pets: frame in the default window", "ms", Bench::AtMost(50),
     [] {
       return LargestOfAnyIsland({540, 960, Graphics::Quality::AsInWindow}, FrameMilliseconds);
     }},
};

}  // namespace

}  // namespace IslandFigures
