#include "game/ui/widgets/images.h"

ENGINE_REGISTER(Images);

void Images::Describe(Engine::Description<Images>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Images::images, &Images::sprites>()
      .FieldsFromSameObject<&Images::horizontalLayoutGroup>();
}

void Images::Add(std::string_view name, int amount) {
  const auto found = std::find_if(sprites.begin(), sprites.end(),
                                  [name](auto& namedSprite) { return namedSprite.first == name; });
  if (found == sprites.end()) return;
  for (; amount > 0; --amount) GetFreeImage()->SetSprite(found->second);
}

void Images::Clear() {
  for (auto& image : images) image->SetSprite(nullptr);
}

// Returns the first image without a sprite or, if the row is full, its first image. Also adjusts the spacing.
Engine::Image* Images::GetFreeImage() {
  const auto freeImage =
      std::find_if(images.begin(), images.end(), [](auto& image) { return !image->HasSprite(); });
  // Without spacing, a single picture stands in the middle.
  horizontalLayoutGroup->SetSpacing(freeImage == images.begin() ? 0 : originalHorizontalLayoutGroupSpacing);
  return freeImage == images.end() ? images.front().Get() : freeImage->Get();
}
