/*
 * Answers requests for the pool's dialog class with a dialog spawned from the pool, and returns
 * null for other classes.
 */
#include "game/ui/game_ui_service.h"

namespace QIV {

ENGINE_REGISTER(UIService);

void UIService::Describe(Engine::Description<UIService>& d) {
  d.Base<Vexo::UIService>().Fields<&UIService::confirmUIPool>();
}

void UIService::Initialize() {
  // The pool goes first, so it is ready before the base class starts.
  if (confirmUIPool) confirmUIPool->Initialize();
  Vexo::UIService::Initialize();
}

Vexo::UIContainer* UIService::GetPooledUIContainer(const Engine::ClassInfo& type) {
  const ConfirmUI* pooled = confirmUIPool ? confirmUIPool->Template() : nullptr;
  // The class must match exactly: one derived from the template's class gets null.
  const bool typeIsPooled = pooled && &pooled->Class() == &type;
  return typeIsPooled ? &confirmUIPool->SpawnInactive(uiRoot.Get()) : nullptr;
}

}  // namespace QIV
