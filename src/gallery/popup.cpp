/*
 * Opens and closes a popup by setting the animator's "Open" parameter and fading the shade along
 * with it, and deactivates the object only when the closing animation has ended.
 */
#include "gallery/popup.h"

#include "engine/animate/tween.h"

namespace Gallery {

using namespace Engine;

ENGINE_REGISTER(Popup);
static const ParameterId open = Animator::Id("Open");

void Popup::Describe(Description<Popup>& d) {
  d.Base<Behaviour>()
      .Fields<&Popup::shade>()
      .Operations<&Popup::Open, &Popup::Close, &Popup::OnAnimationEnded>();
}

void Popup::Enabled() {
  Get<Animator>()->Set(open, true);
  Fade(1);
}

void Popup::Close() {
  Get<Animator>()->Set(open, false);
  Fade(0);
}

void Popup::OnAnimationEnded() {
  // If the parameter is true here, the popup has opened, or was opened again, and must stay
  // active.
  if (!Get<Animator>()->Get<bool>(open)) Object().SetActive(false);
}

void Popup::Fade(float to) { Tween::Change<&CanvasGroup::Alpha, &CanvasGroup::SetAlpha>(*shade, to, 0.2f); }

}  // namespace Gallery
