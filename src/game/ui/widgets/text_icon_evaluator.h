#pragma once
#include "game/core/scene_behaviour.h"

/// For developers: lists, in the Text on its object, the pictures of icons/ that a text can hold.
class TextIconEvaluator : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<TextIconEvaluator>& d);
  void UpdateTextfield();
  void Started() override;

 private:
  int start = 0, end = 0;  // in the order of their names; without the one at `end`
};
