// Describes a bubble to the listeners of launch, hit and match events.
#pragma once
#include "engine/base/math.h"
#include "engine/base/tracked.h"
#include "game/gameplay/contracts/bubble_type.h"

namespace Engine {
class SceneObject;
}

namespace QIV::Gameplay {

struct BubbleInformation {
  Engine::Vec3 Position{0};                          // in the world
  Engine::Colour Color{0, 0, 0, 1};                  // for effects: trail, score pop-up
  Engine::Ref<Engine::SceneObject> BubbleTransform;  // may be null
  Engine::Vec2 LaunchDirection{0};
  BubbleType Type = BubbleType::None;
};

}  // namespace QIV::Gameplay
