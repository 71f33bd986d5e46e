#include "engine/app/step_frame.h"

#include "engine/animate/animation.h"
#include "engine/app/script_commands.h"
#include "engine/audio/audio.h"
#include "engine/base/log.h"
#include "engine/base/state.h"
#include "engine/input/input.h"
#include "engine/physics/physics.h"
#include "engine/render/particle_system.h"
#include "engine/render/stage.h"
#include "engine/scene/frame.h"
#include "engine/scene/scenes.h"
#include "engine/scene/world.h"
#include "engine/system/clock.h"
#include "engine/system/post.h"
#include "engine/system/settings.h"

namespace Engine {

namespace {

/// Time that has passed for the game but not yet for the physics.
struct PhysicsTime {
  static constexpr double step = 1 / 60.;
  static constexpr int most = 6;  // steps in a frame; if more are due, physics slows down
  double open = 0;

  int StepsFor(double seconds) {
    open += seconds;
    const int steps = static_cast<int>(std::min(open / step + 1e-6, double(most) + 1));
    open = steps > most ? 0 : open - steps * step;
    return std::min(steps, most);
  }
};

void StepPhysics(World& world) {
  const int steps = State::Get<PhysicsTime>().StepsFor(double(Frame::Delta()));
  const Frame::DeltaOverride deltaOverride(PhysicsTime::step);
  for (int i = 0; i < steps; ++i) {
    world.RunPhysicsSteps();
    Physics::Step(PhysicsTime::step);
  }
}

}  // namespace

void StepFrame(double seconds, bool draw) {
  World& world = World::Current();
  Log::Deliver();
  RunScriptCommands();
  Input::Step();
  Clock::Advance(seconds);
  RunPosted(seconds);
  Frame::Advance(seconds);
  StepScenes();
  world.RunEarlyUpdates();
  StepPhysics(world);
  world.RunUpdates();
  world.RunDelayedCalls();
  Routines::Running().Step(/*endOfFrame=*/false);
  Animation::Step();
  world.RunLateUpdates();
  ParticleSystem::StepAll(Frame::Delta());
  world.FreeDestroyed();
  if (draw) Stage::DrawFrame();
  Routines::Running().Step(/*endOfFrame=*/true);
  Audio::Step();
  Settings::EndFrame();
}

}  // namespace Engine
