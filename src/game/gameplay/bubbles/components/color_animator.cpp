/*
 * Moves an animator from one colour's parameter to another's, finding each parameter by the
 * colour's enum name.
 */
#include "game/gameplay/bubbles/components/color_animator.h"

namespace QIV::Gameplay::BubbleComponents {

static std::string_view ParameterName(BubbleColor color) { return Engine::NamesOf<BubbleColor>::Name(color); }

void ColorAnimator::Change(BubbleColor from, BubbleColor to) const {
  if (!animator) return;
  if (useTriggersInsteadOfBools) return animator->SetTrigger(ParameterName(to));
  // The old bool goes off first, so if both colours are the same, the parameter still ends up
  // true.
  Clear(from);
  animator->Set(ParameterName(to), true);
}

void ColorAnimator::Clear(BubbleColor shown) const {
  if (animator && !useTriggersInsteadOfBools && shown != BubbleColor::None)
    animator->Set(ParameterName(shown), false);
}

}  // namespace QIV::Gameplay::BubbleComponents
