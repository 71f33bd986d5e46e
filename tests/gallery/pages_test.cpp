// Tests the look of every page of the gallery, and that each page except Play makes no heap allocations once
// it runs. Needs the packed content.
#include <gtest/gtest.h>

#include <filesystem>
#include <optional>

#include "engine/app/app.h"
#include "engine/app/content.h"
#include "engine/app/step_frame.h"
#include "engine/app/test_world.h"
#include "engine/base/memory.h"
#include "engine/render/graphics.h"
#include "engine/scene/scenes.h"
#include "engine/system/files.h"
#include "gallery/gallery.h"
#include "gallery/picture_check.h"

namespace Gallery {
namespace {

using namespace Engine;

const std::string stored = "tests/gallery/pictures/", failed = "build/pictures/";
constexpr float smallDifference = 0.002f;

/// The gallery with one page, drawn without a window.
class Show {
 public:
  Show(const std::string& page, int width, int height) {
    graphics.emplace(width, height);
    OpenContent("gallery");
    Options::Current().page = page;
    LoadScene("Gallery");
  }
  ~Show() { App::End(); }
  void Frames(int count, bool draw = true) {
    for (int i = 0; i < count; ++i) StepFrame(1 / 60., draw);
  }

 private:
  TestWorld world;
  std::optional<OffscreenGraphics> graphics;
};

void Write(const std::string& folder, const std::string& name, std::string_view bytes) {
  std::filesystem::create_directories(folder);
  EXPECT_TRUE(Files::Write(folder + name, bytes));
}

std::vector<std::string> AllPages() {
  const State state;
  OpenContent("gallery");
  return Gallery::PageNames();
}

Bitmap Picture(const std::string& page) {
  Show show(page, 1080, 1920);
  show.Frames(89, false);  // by then all opening animations have ended
  show.Frames(1);
  return Graphics::ReadScreen();
}

/// Returns how many heap allocations ten seconds of the page make.
std::uint64_t Allocations(const std::string& page, void (*spoil)() = nullptr) {
  Show show(page, 108, 192);
  const auto play = [&](int frames) {
    // Draws only some frames of pages with many models, which take long without a GPU.
    const int drawn = page == "Islands" ? 30 : page == "Pets" ? 10 : 1;
    for (int i = 0; i < frames; ++i) show.Frames(1, i % drawn == 0);
  };
  play(120);
  if (spoil) spoil();
  const std::uint64_t before = Memory::Allocations();
  play(600);
  return Memory::Allocations() - before;
}

class Pages : public testing::TestWithParam<std::string> {};

// With ACCEPT set (./test --accept), today's pictures replace the stored ones.
TEST_P(Pages, LookAsStoredAndEachTimeTheSame) {
  const std::string page = GetParam();
  const Bitmap picture = Picture(page);
  EXPECT_TRUE(picture.pixels == Picture(page).pixels) << "drawing the page twice must give the same picture";
  const Bitmap now = Quarter(picture);
  const auto file = Files::Read(stored + page + ".png");
  const Difference difference = file ? Compare(now, Bitmap::Decode(*file).value()) : Difference{1, now};
  if (difference.fraction <= smallDifference) return;
  if (std::getenv("ACCEPT")) return Write(stored, page + ".png", now.ToPng());
  ADD_FAILURE() << "the page looks different: see " << failed << page
                << "*.png, or accept the new look with ./test --accept";
  Write(failed, page + "-now.png", now.ToPng());
  if (file) Write(failed, page + "-before.png", *file);
  Write(failed, page + "-difference.png", difference.where.ToPng());
}

TEST_P(Pages, AllocateNothingOnceTheyRun) {
  if (GetParam() == "Play")
    GTEST_SKIP() << "a level fills its pools first; ./dev bench counts its allocations after that";
  EXPECT_EQ(Allocations(GetParam()), 0u);
}

INSTANTIATE_TEST_SUITE_P(All, Pages, testing::ValuesIn(AllPages()), [](auto& test) { return test.param; });

struct Wasteful : Behaviour {
  static void Describe(Description<Wasteful>& d) { d.Base<Behaviour>(); }
  void Update() override { text = std::string(100, 'x'); }
  std::string text;
};

// Wasteful allocates in each of the 600 frames.
TEST(PagesCheck, CountsTheAllocationsOfAWastefulPage) {
  EXPECT_GE(Allocations("Sprites", [] { World::Current().Make("Wasteful").Add<Wasteful>(); }), 600u);
}

}  // namespace
}  // namespace Gallery
