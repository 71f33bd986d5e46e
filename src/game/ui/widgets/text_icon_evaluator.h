#pragma once
#include "game/core/scene_behaviour.h"

/// For developers: fills the Text on its object with a list of the icons that texts can contain.
class TextIconEvaluator : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<TextIconEvaluator>& d);
  void UpdateTextfield();
  void Started() override;

 private:
  int start = 0, end = 0;  // the list shows the icons from index `start` to `end` - 1
};
