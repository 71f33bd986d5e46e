// A row of images. Add() fills them with sprites, one after another.
#pragma once
#include "engine/ui/arrangement.h"
#include "engine/ui/image.h"
#include "game/core/scene_behaviour.h"

class Images : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<Images>& d);

  /// Adds the sprite with this name `amount` times. When the row is full, the first image is replaced.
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
