/*
 * Keeps the flag in the engine's State; it is off until a program sets it.
 */
#include "engine/base/debug_build.h"

#include "engine/base/state.h"

namespace Engine {

namespace {
struct Kind {
  bool debug = false;
};
}  // namespace

bool DebugBuild() { return State::Part<Kind>().debug; }
void SetDebugBuild(bool value) { State::Part<Kind>().debug = value; }

}  // namespace Engine
