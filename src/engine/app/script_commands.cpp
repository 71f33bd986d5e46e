#include "engine/app/script_commands.h"

#include <fstream>

#include "engine/app/app.h"
#include "engine/app/tap_targets.h"
#include "engine/base/state.h"
#include "engine/input/input_script.h"
#include "engine/render/bitmap.h"
#include "engine/render/graphics.h"
#include "engine/render/stage.h"
#include "engine/scene/frame.h"

namespace Engine {

namespace {
constexpr double longestScriptWait = 60;  // seconds

/// How long the current command has waited for its target.
struct ScriptWait {
  double seconds = 0;
  std::optional<Vec2> lastPixel;  // where the target was in the last frame
};

/// Returns the target's pixel once the target stands still. Press and release, which are a frame apart, must
/// both hit it. Throws if that takes longer than longestScriptWait.
std::optional<Vec2> FindTargetAtRest(const std::string& name) {
  auto& wait = State::Get<ScriptWait>();
  const auto target = TapTargets::Find(name);
  const std::optional<Vec2> lastPixel = wait.lastPixel;
  wait.lastPixel = target ? std::optional(target->pixel) : std::nullopt;
  const bool standsStill = target && lastPixel && glm::distance(*lastPixel, target->pixel) < 1;
  if (standsStill) {
    wait = {};
    return target->pixel;
  }
  wait.seconds += double(Frame::UnscaledDelta());
  if (wait.seconds < longestScriptWait) return {};
  wait = {};
  throw std::runtime_error('"' + name + "\" can't be tapped: it is missing, hidden, covered or still moving");
}

/// Carries out the command and returns true. Returns false while it must wait for its target.
bool RunScriptCommand(const InputScript::Command& command) {
  using Kind = InputScript::Command::Kind;
  switch (command.kind) {
    case Kind::Background: App::SimulateBackground(command.seconds); return true;
    case Kind::Screenshot: WriteScreenshot(command.name); return true;
    case Kind::Wait:
    case Kind::Tap: break;
  }
  const auto pixel = FindTargetAtRest(command.name);
  if (pixel && command.kind == Kind::Tap) TapTargets::Tap(*pixel);
  return pixel.has_value();
}
}  // namespace

void RunScriptCommands() {
  while (const InputScript::Command* command = InputScript::DueCommand()) {
    try {
      if (!RunScriptCommand(*command)) return;  // tries again in the next frame
      InputScript::FinishCommand();
    } catch (const std::runtime_error& fault) {
      Log::Error(command->where + ": " + fault.what());
      InputScript::Stop();
      App::Quit(1);
    }
  }
}

void WriteScreenshot(const std::string& file) {
  if (!Graphics::Drawing())
    throw std::runtime_error("can't save a picture with --headless: use --offscreen instead");
  Stage::DrawFrame();
  // Doesn't use Files, which can't write while a full disk or a killed game is simulated.
  if (!(std::ofstream(file, std::ios::binary) << Graphics::ReadScreen().ToPng() << std::flush))
    throw std::runtime_error("can't write " + file);
}

}  // namespace Engine
