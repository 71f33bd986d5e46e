/*
 * Fills one row of a prompt's list from its item, and loads the pictures that prompts show.
 */
#include "game/overlays/prompt_item_view.h"

#include "game/ui/rendering/image_file.h"

namespace QIV::Overlays {

ENGINE_REGISTER(PromptItemView);

void PromptItemView::Show(const Platform::Prompt::Item& item) {
  id = item.id;
  if (title) title->Set(item.title);
  if (text) text->Set(item.text);
  // If the picture can't be loaded, the image keeps the sprite it had.
  if (const auto sprite = LoadPromptPicture(item.picture); picture && sprite) picture->SetSprite(sprite);
  SetPicked(item.picked);
}

void PromptItemView::SetPicked(bool value) {
  // Kept apart from the marker, so that picking also works in a template without whenPicked.
  picked = value;
  if (whenPicked) whenPicked->SetActive(value);
}

Engine::Asset<Engine::Sprite> LoadPromptPicture(const std::string& path) {
  constexpr float pixelsPerUnit = 100;
  return path.starts_with('/') ? Vexo::IO::FileHelper::LoadNewSprite(path, pixelsPerUnit)
                               : Engine::Load<Engine::Sprite>(path);
}

}  // namespace QIV::Overlays
