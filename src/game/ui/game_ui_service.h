#pragma once
#include "game/ui/confirm_ui.h"
#include "game/ui/ui_service.h"

namespace QIV {

/// Hands out a new ConfirmUI each time, so that several may be open.
class UIService : public Vexo::UIService {
 public:
  static void Describe(Engine::Description<UIService>& d);
  void Initialize() override;
  Vexo::UIContainer* GetPooledUIContainer(const Engine::ClassInfo& type) override;

 private:
  Engine::Ref<ConfirmUIPool> confirmUIPool;
};

}  // namespace QIV
