#pragma once
#include "game/core/scene_behaviour.h"

/// For developers: lists the pictures in icons/ that texts can contain, in the Text on its object.
class TextIconEvaluator : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<TextIconEvaluator>& d);
  void UpdateTextfield();
  void Started() override;

 private:
  int start = 0, end = 0;  // range of the icons, sorted by name; excludes `end`
};
