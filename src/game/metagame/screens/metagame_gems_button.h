// The badge on the gems counter that announces the daily free gems.
#pragma once
#include "game/core/scene_behaviour.h"

namespace QIV::Metagame::UI {

class MetagameGemsButton : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<MetagameGemsButton>& d);
  void Enabled() override;
  void Disabled() override { CancelDelayedCalls(); }

 private:
  void CheckDailyDiamondsAvailable();
  void CheckIn(float seconds);

  Engine::Ref<Engine::SceneObject> availableBadge;
};

}  // namespace QIV::Metagame::UI
