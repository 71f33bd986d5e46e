#include "game/tutorial/toasters.h"

#include "engine/ui/canvas.h"
#include "game/core/audio/audio_action_names.h"
#include "game/util/enum_service.h"

namespace Vexo::FTUE {

ENGINE_REGISTER(SimpleToaster, TalkingHeadToaster, ImageToaster);

void SimpleToaster::Describe(Engine::Description<SimpleToaster>& d) {
  using T = SimpleToaster;
  d.Base<UIContainer>().Fields<&T::textField, &T::tapToContinue, &T::baseTransform, &T::closeButton>();
}

void SimpleToaster::SetUpMaskedOverlay(bool spawnOverlay, UIOverlayEffect overlayEffect, UIMask* mask) {
  overlay = {.wanted = spawnOverlay, .effect = overlayEffect, .mask = mask};
}

// A panel below the launcher stays at the bottom of a tall screen, like the launcher.
void SimpleToaster::SetYPosition(int yPosition) {
  constexpr int highestPositionBelowLauncher = -450;
  const bool isBelowLauncher = yPosition <= highestPositionBelowLauncher;
  const float anchorY = isBelowLauncher ? 0 : 0.5f;  // at the bottom, or in the middle of the screen
  const float y = static_cast<float>(yPosition) + (isBelowLauncher ? Engine::Canvas::minimumSize.y / 2 : 0);
  baseTransform->SetAnchors({baseTransform->LowerAnchor().x, anchorY},
                            {baseTransform->UpperAnchor().x, anchorY});
  baseTransform->SetAnchoredPosition({baseTransform->AnchoredPosition().x, y});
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
