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

/// Turns frames of any length into physics steps of 1/60 s.
struct PhysicsTime {
  static constexpr double step = 1 / 60.;
  static constexpr int maxSteps = 6;  // in a frame; if more are due, physics slows down
  double pendingSeconds = 0;          // seconds that have passed for the game, but not yet for the physics

  /// Adds a frame's time, and returns the number of steps to run in this frame.
  int AddFrame(double seconds) {
    pendingSeconds += seconds;
    constexpr double tolerance = 1e-6;  // so that a frame of 1/60 s is a whole step in spite of rounding
    const double dueSteps = pendingSeconds / step + tolerance;
    if (dueSteps >= maxSteps + 1) {
      pendingSeconds = 0;
      return maxSteps;
    }
    const int wholeSteps = static_cast<int>(dueSteps);
    pendingSeconds -= wholeSteps * step;
    return wholeSteps;
  }
};

void StepPhysics(World& world) {
  const int steps = State::Get<PhysicsTime>().AddFrame(double(Frame::Delta()));
  const Frame::DeltaOverride deltaOverride(PhysicsTime::step);  // Frame::Delta() returns this until the end
  for (int i = 0; i < steps; ++i) {
    world.RunPhysicsCallbacks();       // calls PhysicsStep of all behaviours
    Physics::Step(PhysicsTime::step);  // moves all bodies
  }
}

}  // namespace

void StepFrame(double seconds, bool draw) {
  World& world = World::Current();
  Log::Deliver();  // to listeners, such as the object viewer
  RunScriptCommands();
  Input::Step();
  Clock::Advance(seconds);
  RunPosted(seconds);  // answers from worker threads and network requests
  Frame::Advance(seconds);
  StepScenes();
  world.RunEarlyUpdates();
  StepPhysics(world);
  world.RunUpdates();
  world.RunDelayedCalls();
  Routines::Current().Step(/*endOfFrame=*/false);
  Animation::Step();
  world.RunLateUpdates();
  ParticleSystem::StepAll(Frame::Delta());
  world.FreeDestroyed();
  if (draw) Stage::DrawFrame();
  Routines::Current().Step(/*endOfFrame=*/true);
  Audio::Step();
  Settings::SaveUnlessBusy();
}

}  // namespace Engine
