// One row in the list of a PromptWindow: a friend, a question with its answer, a message.
#pragma once
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/core/scene_behaviour.h"
#include "platform/prompt.h"

namespace QIV::Overlays {

/// Fields may be null: a question has no picture, for example.
class PromptItemView : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<PromptItemView>& d) {
    using Self = PromptItemView;
    d.Base<Vexo::SceneBehaviour>().Fields<&Self::title, &Self::text, &Self::picture, &Self::whenPicked>();
  }
  void Show(const Platform::Prompt::Item& item);
  const std::string& Id() const { return id; }
  bool Picked() const { return picked; }
  void SetPicked(bool value);

 private:
  Engine::Ref<Engine::Text> title, text;
  Engine::Ref<Engine::Image> picture;
  Engine::Ref<Engine::SceneObject> whenPicked;
  std::string id;
  bool picked = false;
};

/// Loads a sprite of the content, or an image file if `path` is absolute. Null if it is missing.
Engine::Asset<Engine::Sprite> LoadPromptPicture(const std::string& path);

}  // namespace QIV::Overlays
