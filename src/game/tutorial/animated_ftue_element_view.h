// A panel that explains a move in the level with a short animation.
#pragma once
#include <functional>

#include "engine/ui/canvas.h"
#include "engine/ui/text.h"
#include "engine/ui/ui_events.h"
#include "game/core/ids/ftue_step.h"
#include "game/core/ids/tutorial_ids.h"
#include "game/core/scene_behaviour.h"
#include "game/ui/animation/ui_animation_helper.h"

namespace QIV::FTUE {
/// The names of templates in Configurations/UITemplates.
enum class TalkingHeadTemplateNames : std::int32_t { None = -1, HeroBasic = 0, HeroBasicMirrored = 1 };
Engine::Enum<TalkingHeadTemplateNames::None, TalkingHeadTemplateNames::HeroBasicMirrored> Names(
    TalkingHeadTemplateNames);
}  // namespace QIV::FTUE

namespace com::kvib::qiv::view::ftue {

class AnimatedFTUEElementView : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<AnimatedFTUEElementView>& d);

  /// Sets the step's text. The panel stays hidden until SetActive. `onClosed` is called when the player taps
  /// the panel away, and must then close it.
  void Init(std::function<void(bool isStepCompleted)> onClosed, QIV::FTUE::FTUEStep step);
  /// Shows the panel, or fades it out. While the panel fades out, it ignores taps.
  void SetActive(bool active);
  /// False while the panel fades out.
  bool IsShowing() const { return isShowing && ActiveAndEnabled(); }
  void OnPlayerTap();

 private:
  void Show();
  void FadeOut();
  void OnUIAnimationEnded(bool open);

  Engine::Ref<Engine::Canvas> canvas;
  Engine::Ref<Engine::HitTest> hitTest;
  Engine::Ref<Vexo::UIAnimationHelper> animationHelper;
  Engine::Ref<Engine::Text> Text;
  Engine::Ref<Engine::SceneObject> FTUEPanelBorder;  // parent of the speaker's picture
  QIV::FTUE::TalkingHeadTemplateNames TalkingHeadCharacter = QIV::FTUE::TalkingHeadTemplateNames::HeroBasic;
  bool MarkStepAsCompleteOnClosingDialog = true;
  QIV::FTUE::DataCortexFTUEEvent dataCortexTrackingEvent = QIV::FTUE::DataCortexFTUEEvent::None;

  QIV::FTUE::FTUEStep ftueStep = QIV::FTUE::FTUEStep::None;
  std::function<void(bool)> onClosedCallback;
  bool isShowing = false;
};

}  // namespace com::kvib::qiv::view::ftue

namespace QIV {
using com::kvib::qiv::view::ftue::AnimatedFTUEElementView;
}
