/*
 * Applies a sprite resource to an image: first the sprite, then the anchors that place it. The
 * default anchors, 0 to 1 on both axes, span the whole parent.
 */
#include "game/ui/widgets/scalable_sprite.h"

namespace Vexo::UI {

ENGINE_REGISTER(ScalableSprite);

void ScalableSprite::Describe(Engine::Description<ScalableSprite>& d) {
  using S = ScalableSprite;
  d.Base<Resource>().Fields<&S::sprite, &S::anchorMinX, &S::anchorMinY, &S::anchorMaxX, &S::anchorMaxY>();
}

void ScalableSprite::ShowIn(Engine::Image& image) const {
  image.SetSprite(sprite);
  Engine::Rect::Of(image.Object())->SetAnchors({anchorMinX, anchorMinY}, {anchorMaxX, anchorMaxY});
}

}  // namespace Vexo::UI
