#include "bench/bench.h"
#include "engine/app/app.h"
#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "engine/render/graphics.h"
#include "engine/scene/scenes.h"
#include "gallery/gallery.h"

namespace {

using namespace Engine;

/// Returns the result of `measure`, which is called while a screen of a phone's size shows 300 sprites, 30
/// texts and 10 effects.
template <class F>
double MeasureFullLevel(F&& measure) {
  TestWorld world;
  const OffscreenGraphics graphics(1080, 1920);
  OpenContent("gallery");
  Gallery::Options::Current().page = "Level";
  LoadScene("Gallery");
  for (int frame = 0; frame < 30; ++frame) world.Step();  // until the effects show their particles
  const double value = measure(world);
  App::End();
  return value;
}

const Bench::Figure calls("full level: draw calls", "", Bench::AtMost(25), [] {
  return MeasureFullLevel([](auto&) { return Graphics::FrameStats().drawCalls; });
});

const Bench::Figure picture("full level: frame drawn in software", "ms", Bench::AtMost(20), [] {
  return MeasureFullLevel([](TestWorld& world) {
    return Bench::MillisecondsPerCall(/*calls=*/10, [&] {
      world.Step();
      Graphics::Wait();
    });
  });
});

}  // namespace
