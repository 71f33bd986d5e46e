// A small world for the tests of this folder: objects and machines from text, frame by frame.
#pragma once
#include <gmock/gmock.h>

#include "engine/animate/animator.h"
#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/base/log.h"
#include "engine/scene/builder.h"
#include "engine/scene/template.h"

namespace Engine {

class AnimationStage : public testing::Test {
 protected:
  TestWorld world;

  std::unique_ptr<SceneObject> Template(const std::string& text) {
    return BuildTemplate({"Test.tree", text});
  }
};

}  // namespace Engine
