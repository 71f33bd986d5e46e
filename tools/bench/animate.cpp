/*
 * Counts heap allocations per frame while 100 copies of one lamp run their state machines, which
 * are switched now and then so that transitions and blends count too.
 */
#include "engine/animate/animation.h"

#include "bench/bench.h"
#include "engine/animate/animator.h"
#include "engine/assets/bundle.h"
#include "engine/scene/builder.h"
#include "engine/scene/frame.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"

namespace {

using namespace Engine;

const Bench::Figure machines("100 state machines: allocations per frame", "", Bench::AtMost(0), [] {
  Assets::AddText({{"Lamp.tree",
                    "+Machine\n  bool On no\n  state Dark clip=Glow speed=0\n    to Lit when=On\n"
                    "  state Lit clip=Glow\n    to Dark when=!On blend=0.1\n"
                    "  clip Glow length=0.5 loop=yes\n    Light scale 0=0.5 0.5=1 ease=out\n"}});
  const auto lamp = BuildTemplate({"Bench.tree", "Lamp +Animator machine=Lamp\n  Light\n"});
  std::vector<Animator*> animators;
  for (int i = 0; i < 100; ++i) animators.push_back(Instantiate(*lamp).Get<Animator>());
  int frame = 0;
  return Bench::AllocationsPerCall(/*calls=*/600, [&] {
    // The uncounted first call is frame 0, so the 600 counted calls are frames 1 to 600 and hold
    // 12 switches: off at 50, on at 100, and so on.
    if (frame % 50 == 0)  // switch all lamps on or off
      for (Animator* animator : animators) animator->Set("On", frame % 100 == 0);
    ++frame;
    Frame::Advance(1 / 60.);
    Animation::Step();
  });
});

}  // namespace
