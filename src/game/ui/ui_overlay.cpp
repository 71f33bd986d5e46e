#include "game/ui/ui_overlay.h"

#include "engine/render/screen.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"

namespace Vexo {

void UIOverlayPool::Describe(Engine::Description<UIOverlayPool>& d) { d.Base<ScenePool>(); }

ENGINE_REGISTER(UIOverlay, UIOverlayPool);

namespace {
/// While the loading screen hides the game, the game may still change, so it is too early for a blurred
/// picture.
bool LoadingScreenHidesGame() {
  const LoadingScreen::States state = LoadingScreen::State();
  return state == LoadingScreen::States::CallbackExecution || state == LoadingScreen::States::Waiting;
}
}  // namespace

void UIOverlay::Describe(Engine::Description<UIOverlay>& d) {
  d.Base<ScenePoolItem>()
      .Fields<&UIOverlay::blackFade, &UIOverlay::blur, &UIOverlay::bluredBackground>()
      .FieldsFromSameObject<&UIOverlay::canvas>();
}

void UIOverlay::Created() {
  ScenePoolItem::Created();
  Engine::Screen::OnResized().Add(Engine::Listen<&UIOverlay::MarkPictureStale>(this));
}

/// Takes a new blurred picture of the game if the old one is stale. It becomes stale when the screen is
/// resized (see Created), and while the loading screen hides the game.
void UIOverlay::LateUpdate() {
  canvas->SetHidesWorld(PictureCoversWorld());  // the camera doesn't draw a hidden world, which saves time
  if (LoadingScreenHidesGame()) {
    pictureIsStale = true;
    return;
  }
  if (pictureIsStale && effect == UIOverlayEffect::Blur) UpdateBlurredPicture();
}

void UIOverlay::Initialize(UIOverlayEffect newEffect, int layer, float planeDistance, UIMaskPool& pool) {
  maskPool = &pool;
  canvas->SetCamera(UIService::Camera());
  canvas->SetOrder(layer - 1);  // directly below the popup
  canvas->SetDistance(planeDistance);
  effect = newEffect;
  pictureIsStale = true;  // behind the loading screen, LateUpdate takes the picture later
  if (effect == UIOverlayEffect::Blur && !LoadingScreenHidesGame()) UpdateBlurredPicture();
  ActivatePanel(/*activate=*/true);
}

/// Whether the blurred picture covers the whole world: the picture has faded in and has no holes. A stale
/// picture doesn't count, because a new one must be taken of the world.
bool UIOverlay::PictureCoversWorld() const {
  if (effect != UIOverlayEffect::Blur || pictureIsStale || !masks.empty()) return false;
  const auto* group = blur->Object().Get<Engine::CanvasGroup>();
  return group && group->Alpha() >= 1;
}

UIAnimationHelper* UIOverlay::CurrentPanel() const {
  switch (effect) {
    case UIOverlayEffect::BlackFade: return blackFade.Get();
    case UIOverlayEffect::Blur: return blur.Get();
    default: return nullptr;
  }
}

// Shows the dark or blurred panel, whose animation then fades it in, or hides it immediately. While the panel
// is shown, the overlay listens for the end of its fade-out.
void UIOverlay::ActivatePanel(bool activate) {
  UIAnimationHelper* panel = CurrentPanel();
  if (!panel) return;
  const auto listener = Engine::Listen<&UIOverlay::OnUIAnimationEnded>(this);
  if (activate)
    panel->AnimationEnded.RegisterListener(listener);
  else
    panel->AnimationEnded.DeregisterListener(listener);
  panel->Object().SetActive(activate);
}

/// Called on opening, and again only when the picture is stale.
void UIOverlay::UpdateBlurredPicture() {
  pictureIsStale = false;
  picture.Take(*canvas, *bluredBackground);
}

// After the fade-out, OnUIAnimationEnded despawns the overlay.
void UIOverlay::Deactivate() {
  DeactivateAllMasks();
  if (UIAnimationHelper* panel = CurrentPanel(); panel && panel->Object().Active())
    panel->SetAnimationParameterValue(false);
  else
    Despawn();
}

void UIOverlay::OnUIAnimationEnded(bool shown) {
  if (!shown) Despawn();
}

void UIOverlay::Despawned() {
  ActivatePanel(/*activate=*/false);
  DeactivateAllMasks();
  effect = UIOverlayEffect::None;
  canvas->SetHidesWorld(false);
}

void UIOverlay::AddAndSetUpMask(UIMask* element) {
  if (!element || !element->IsMaskActive()) return;
  for (auto& hole : masks)
    if (hole && hole->ElementMask() == element) return;  // two masks can be connected to each other
  UIMask& hole = maskPool->Spawn(&Object());
  hole.CopySetup(*element, canvas->GetCamera());
  hole.Show();
  masks.push_back(&hole);
  // The world is now visible through the hole. This can't wait until LateUpdate, because a popup above may
  // take a blurred picture before that.
  canvas->SetHidesWorld(false);
  for (auto& connected : element->ConnectedMasks()) AddAndSetUpMask(connected.Get());
}

void UIOverlay::DeactivateAllMasks() {
  while (!masks.empty()) {
    const auto hole = masks.back();
    masks.pop_back();
    if (hole) hole->Despawn();
  }
}

}  // namespace Vexo
