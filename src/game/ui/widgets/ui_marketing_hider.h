// Hides parts of screens for screenshots and videos that advertise the game.
#pragma once
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/core/scene_behaviour.h"
#include "game/util/fresh.h"

namespace Vexo::UI {

/// Makes the image and text of its object invisible if the current hiding level is at least
/// `levelAtWhichToHide`. They keep their place, and buttons still work.
class UIMarketingHider : public SceneBehaviour {
 public:
  enum class HidingLevel { NoHiding, HideCheatButtons, HideClutter };
  static void Describe(Engine::Description<UIMarketingHider>& d);

  static Fresh<HidingLevel>& CurrentHidingLevel();
  static void HideUIForMarketing(HidingLevel level) { CurrentHidingLevel().Set(level); }
  /// Switches to the next level; after the last one, nothing is hidden.
  static void ToggleUIForMarketing();

  void Created() override;
  void Enabled() override { SwitchHiding(CurrentHidingLevel()); }

 private:
  void SwitchHiding(HidingLevel level);

  Engine::Ref<Engine::Image> imageToHide;
  Engine::Ref<Engine::Text> textToHide;
  HidingLevel levelAtWhichToHide = HidingLevel::HideClutter;
  Engine::Colour imageColor, textColor, textEdge;  // as they are when nothing is hidden
};
Engine::Enum<UIMarketingHider::HidingLevel::NoHiding, UIMarketingHider::HidingLevel::HideClutter> Names(
    UIMarketingHider::HidingLevel);

}  // namespace Vexo::UI
