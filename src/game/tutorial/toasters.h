// The panel in which a character speaks to the player. All callers share one:
//
//   ui.GetCachedUIContainer<ImageToaster>().Show(TalkingHeadCharacter::HeroCharacter, text,
//                                                {.yPosition = 100, .useCloseButton = true});
//
// Without a close button its caller closes it.
#pragma once
#include "engine/ui/text.h"
#include "game/collections/dictionary.h"
#include "game/core/ids/ftue_step.h"
#include "game/core/ids/talking_head_character.h"
#include "game/ui/ui_container.h"
#include "game/ui/ui_mask.h"
#include "game/ui/widgets/scalable_sprite.h"

namespace Vexo::FTUE {

using QIV::FTUE::FTUEStep;
using QIV::FTUE::TalkingHeadCharacter;

struct ToasterOptions {
  int yPosition = -300;  // from the middle of the screen; the template has the panel below it
  bool showTapToContinue = true;
  bool useCloseButton = false;  // a tap anywhere closes it; it has an overlay then
};

class SimpleToaster : public UIContainer {
 public:
  static void Describe(Engine::Description<SimpleToaster>& d);

  /// For the next showing alone.
  void SetUpMaskedOverlay(bool spawnOverlay, UIOverlayEffect overlayEffect, UIMask* mask);
  /// The panel keeps its place across the screen.
  void SetYPosition(int yPosition);
  const std::string& Message() const { return textField->Value(); }

  using UIContainer::Show;
  virtual void Show(std::string_view text, const ToasterOptions& options);
  /// The step's term.
  virtual void Show(FTUEStep step, const ToasterOptions& options);
  void Close() override;
  void InstantClose() override;
  void BackButtonPressed() override {}

 private:
  struct Overlay {
    bool wanted = false;
    UIOverlayEffect effect = UIOverlayEffect::BlackFade;
    Engine::Ref<UIMask> mask{};
  };
  void ForgetShowing();

  Engine::Ref<Engine::Text> textField, tapToContinue;
  Engine::Ref<Engine::Rect> baseTransform;
  Engine::Ref<Engine::SceneObject> closeButton;
  Overlay overlay;
};

class TalkingHeadToaster : public SimpleToaster {
 public:
  static void Describe(Engine::Description<TalkingHeadToaster>& d);

  using UIContainer::Show;
  virtual void Show(TalkingHeadCharacter character, std::string_view text, const ToasterOptions& options);
  virtual void Show(TalkingHeadCharacter character, FTUEStep step, const ToasterOptions& options);
  void Show(std::string_view text, const ToasterOptions& options) override {
    Show(TalkingHeadCharacter::None, text, options);
  }
  void Show(FTUEStep step, const ToasterOptions& options) override {
    Show(TalkingHeadCharacter::None, step, options);
  }
  /// One without a picture hides the head.
  void ShowTalkingHead(TalkingHeadCharacter character);

 private:
  Engine::Ref<Engine::SceneObject> talkingHeadHolder;
  Engine::Ref<Engine::Image> talkingHeadImageComponent;
  GCFree::Dictionary<TalkingHeadCharacter, Engine::Asset<UI::ScalableSprite>> talkingHeadImages;
};

class ImageToaster : public TalkingHeadToaster {
 public:
  static void Describe(Engine::Description<ImageToaster>& d);

  using TalkingHeadToaster::Show;
  void Show(TalkingHeadCharacter character, std::string_view text, const ToasterOptions& options) override;
  /// With the step's picture, if it has one.
  void Show(TalkingHeadCharacter character, FTUEStep step, const ToasterOptions& options) override;
  /// Beside the text that shows, and until the next one. None hides it, as does a step without a picture.
  void ShowImage(const Engine::Asset<Engine::Sprite>& sprite);
  void ShowImage(FTUEStep step);

 private:
  Engine::Ref<Engine::SceneObject> toasterImageHolder;
  Engine::Ref<Engine::Image> toasterImageComponent;
  GCFree::Dictionary<FTUEStep, Engine::Asset<Engine::Sprite>> toasterImages;
};

}  // namespace Vexo::FTUE
