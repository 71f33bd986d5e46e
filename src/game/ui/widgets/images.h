// A row of small pictures that fills up.
#pragma once
#include "engine/ui/arrangement.h"
#include "engine/ui/image.h"
#include "game/core/scene_behaviour.h"

class Images : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<Images>& d);

  /// So many of the picture with this name. When all places are taken, the first one changes.
  void Add(std::string_view name, int amount);
  void Clear();
  Engine::Image* GetFreeImage();

  void Created() override { originalHorizontalLayoutGroupSpacing = horizontalLayoutGroup->Spacing(); }

 private:
  std::vector<Engine::Ref<Engine::Image>> images;
  std::vector<std::pair<std::string, Engine::Asset<Engine::Sprite>>> sprites;
  Engine::Ref<Engine::Row> horizontalLayoutGroup;
  float originalHorizontalLayoutGroupSpacing = 0;
};
