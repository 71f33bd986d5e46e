/*
 * Starts a simulated run for a test, advances it by whole frames through StepFrame, and ends it
 * through App when the object is destroyed.
 */
#include "engine/app/test_world.h"

#include "engine/app/app.h"
#include "engine/app/step_frame.h"
#include "engine/assets/bundle.h"
#include "engine/scene/builder.h"
#include "engine/system/files.h"

namespace Engine {

TestWorld::TestWorld(std::initializer_list<std::pair<const std::string, std::string>> content) {
  Simulation::Begin({});
  if (content.size()) Assets::AddText(content);
}

TestWorld::TestWorld(const Options& options) {
  // `options.profile` has no effect without a home.
  if (!options.home.empty())
    Require(Files::UseFolder(options.home, options.profile) == Files::ProfileResult::Opened,
            "can't open the profile: does another TestWorld still use it?");
  Simulation::Begin(options.simulation);
}

// `state` is destroyed only after this body, so it still exists while App::End runs.
TestWorld::~TestWorld() { App::End(); }

SceneObject& TestWorld::Place(const std::string& tree) {
  return World::Current().Place(BuildTemplate({"Test.tree", tree}));
}

void TestWorld::Step(double seconds) { StepFrame(seconds); }

void TestWorld::Play(double seconds, double frameLength) {
  constexpr double rounding = 1e-9;  // seconds; the sum of many frames isn't exact
  // Never cuts a frame short, so time can overshoot: 0.1 s in frames of 0.04 s takes three, 0.12 s
  // in all.
  for (double elapsed = 0; elapsed < seconds - rounding; elapsed += frameLength) Step(frameLength);
}

}  // namespace Engine
