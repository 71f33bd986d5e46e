/*
 * Checks in each frame for a current prompt, and opens the window for its kind if no other is
 * open.
 */
#include "game/overlays/prompt_viewer.h"

#include "engine/scene/world.h"

namespace QIV::Overlays {

using Platform::Prompt, Platform::Prompts;

ENGINE_REGISTER(PromptViewer);

namespace {
std::string WindowName(Prompt::Kind kind) {
  switch (kind) {
    case Prompt::Kind::Purchase: return "Purchase";
    case Prompt::Kind::Ad: return "Ad";
    case Prompt::Kind::Login: return "Login";
    case Prompt::Kind::Request: return "Request";
    case Prompt::Kind::Help: return "Help";
    case Prompt::Kind::Chat: return "Chat";
    case Prompt::Kind::Share: return "Share";
    // The return below also serves a value outside the enum.
    case Prompt::Kind::Notice: break;
  }
  return "Notice";
}
}  // namespace

void PromptViewer::Created() {
  Engine::World::Current().KeepForever(Object());
  Prompts::SetViewer(this);
}

void PromptViewer::Update() {
  const Prompts::Shown* shown = Prompts::Current();
  // A window destroys itself after its closing animation. Until then, the next prompt waits.
  if (window || !shown) return;
  const std::string path = "overlays/" + WindowName(shown->prompt.kind);
  // As a child of this object, the window also outlives a change of scene.
  window = &Engine::Template<PromptWindow>::Load(path).Instantiate({.parent = &Object()});
  window->Open(*shown);
}

}  // namespace QIV::Overlays
