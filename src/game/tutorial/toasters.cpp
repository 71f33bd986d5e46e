#include "game/tutorial/toasters.h"

#include "engine/ui/canvas.h"
#include "game/core/audio/audio_action_names.h"
#include "game/util/enum_service.h"

namespace Vexo::FTUE {

ENGINE_REGISTER(SimpleToaster, TalkingHeadToaster, ImageToaster);

namespace {
/// Places the panel `y` units above the anchor. `anchorY` is 0 at the bottom of the screen, and 1 at its top.
void SetVerticalPosition(Engine::Rect& panel, float anchorY, float y) {
  panel.SetAnchors({panel.LowerAnchor().x, anchorY}, {panel.UpperAnchor().x, anchorY});
  panel.SetAnchoredPosition({panel.AnchoredPosition().x, y});
}
}  // namespace

void SimpleToaster::Describe(Engine::Description<SimpleToaster>& d) {
  using T = SimpleToaster;
  d.Base<UIContainer>().Fields<&T::textField, &T::tapToContinue, &T::baseTransform, &T::closeButton>();
}

void SimpleToaster::SetUpMaskedOverlay(bool spawnOverlay, UIOverlayEffect overlayEffect, UIMask* mask) {
  overlay = {.wanted = spawnOverlay, .effect = overlayEffect, .mask = mask};
}

// `yPosition` is counted from the middle of the screen. But on a tall screen, a panel below the launcher must
// stay at the bottom, like the launcher.
void SimpleToaster::SetYPosition(int yPosition) {
  constexpr int highestPositionBelowLauncher = -450;
  constexpr float fromBottomToMiddle = Engine::Canvas::minimumSize.y / 2;  // on the smallest screen
  const float fromMiddle = static_cast<float>(yPosition);
  if (yPosition <= highestPositionBelowLauncher)
    SetVerticalPosition(*baseTransform, /*anchorY=*/0, fromMiddle + fromBottomToMiddle);
  else
    SetVerticalPosition(*baseTransform, /*anchorY=*/0.5f, fromMiddle);
}

void SimpleToaster::Show(std::string_view text, const ToasterOptions& options) {
  FinishClosingNow();  // must come first, because the end of closing resets the overlay's effect
  closeButton->SetActive(options.useCloseButton);
  SetYPosition(options.yPosition);
  textField->Set(text);
  tapToContinue->Object().SetActive(options.showTapToContinue);
  // The close button covers the whole screen. The overlay shows players that they must tap it first.
  const bool needsOverlay = overlay.wanted || options.useCloseButton;
  SetOverlayEffect(needsOverlay ? overlay.effect : UIOverlayEffect::None);
  Show();
  AddUIMaskToOverlay(overlay.mask.Get());  // cuts a hole, which is invisible without an overlay
  QIV::Audio::PlaySound(QIV::Audio::AudioActionNames::PlayGenericPopupSound);
}

void SimpleToaster::Show(FTUEStep step, const ToasterOptions& options) {
  SimpleToaster::Show(EnumService::ToTranslation(step), options);
}

void SimpleToaster::Close() {
  ResetOverlayAndCloseButton();
  if (InitializedOrOpen()) UIContainer::Close();
}

void SimpleToaster::InstantClose() {
  ResetOverlayAndCloseButton();
  if (Open()) UIContainer::InstantClose();
}

void SimpleToaster::ResetOverlayAndCloseButton() {
  overlay = {};
  closeButton->SetActive(false);
}

void TalkingHeadToaster::Describe(Engine::Description<TalkingHeadToaster>& d) {
  using T = TalkingHeadToaster;
  d.Base<SimpleToaster>()
      .Fields<&T::talkingHeadHolder, &T::talkingHeadImageComponent, &T::talkingHeadImages>();
}

void TalkingHeadToaster::Show(TalkingHeadCharacter character, std::string_view text,
                              const ToasterOptions& options) {
  ShowTalkingHead(character);
  SimpleToaster::Show(text, options);
}

void TalkingHeadToaster::Show(TalkingHeadCharacter character, FTUEStep step, const ToasterOptions& options) {
  ShowTalkingHead(character);
  SimpleToaster::Show(step, options);
}

void TalkingHeadToaster::ShowTalkingHead(TalkingHeadCharacter character) {
  Engine::Asset<UI::ScalableSprite> head;
  if (character != TalkingHeadCharacter::None) talkingHeadImages.TryGetValue(character, head);
  talkingHeadHolder->SetActive(bool(head));
  if (head) head->ShowIn(*talkingHeadImageComponent);
}

void ImageToaster::Describe(Engine::Description<ImageToaster>& d) {
  using T = ImageToaster;
  d.Base<TalkingHeadToaster>().Fields<&T::toasterImageHolder, &T::toasterImageComponent, &T::toasterImages>();
}

void ImageToaster::Show(TalkingHeadCharacter character, std::string_view text,
                        const ToasterOptions& options) {
  ShowImage(nullptr);
  TalkingHeadToaster::Show(character, text, options);
}

void ImageToaster::Show(TalkingHeadCharacter character, FTUEStep step, const ToasterOptions& options) {
  ShowImage(step);
  TalkingHeadToaster::Show(character, step, options);
}

void ImageToaster::ShowImage(const Engine::Asset<Engine::Sprite>& sprite) {
  toasterImageHolder->SetActive(bool(sprite));
  if (sprite) toasterImageComponent->SetSprite(sprite);
}

void ImageToaster::ShowImage(FTUEStep step) {
  Engine::Asset<Engine::Sprite> image;
  toasterImages.TryGetValue(step, image);
  ShowImage(image);
}

}  // namespace Vexo::FTUE
