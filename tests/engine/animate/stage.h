// A small world for the tests of this folder: objects and machines from text, frame by frame.
#pragma once
#include <gmock/gmock.h>

#include "engine/animate/animation.h"
#include "engine/animate/animator.h"
#include "engine/assets/bundle.h"
#include "engine/scene/builder.h"
#include "engine/scene/frame.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"

namespace Engine {

class AnimationStage : public testing::Test {
 protected:
  World& world = World::Current();

  std::unique_ptr<SceneObject> Template(const std::string& text) {
    return BuildTemplate({"Test.tree", text});
  }
  SceneObject& Place(const std::string& text) { return world.Place(Template(text)); }

  void Frame(double seconds = 1 / 60.) {
    Engine::Frame::Advance(seconds);
    world.EarlyUpdates();
    world.Updates();
    world.DelayedCalls();
    Routines::Running().Step(false);
    Animation::Step();
    world.LateUpdates();
    world.Bury();
  }
  void Run(double seconds, double frame = 1 / 60.) {
    for (double past = 0; past < seconds - 1e-9; past += frame) Frame(frame);
  }
};

}  // namespace Engine
