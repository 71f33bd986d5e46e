// One button of the power-up bar.
#pragma once
#include "engine/animate/animator.h"
#include "engine/animate/tween.h"
#include "engine/ui/control.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/gameplay/powers/power_up.h"
#include "game/ui/ui_mask.h"
#include "game/util/string_builder.h"

namespace QIV::Gameplay::UI {

class PowerUpItemUI : public Vexo::SceneBehaviour {
 public:
  /// Where its uses come from.
  enum class Supply {
    Locked,    // its tutorial is still ahead
    Tutorial,  // as many as the player likes, for one level; or as SetTutorialUses says
    Inventory,
  };
  static void Describe(Engine::Description<PowerUpItemUI>& d);

  EventList<PowerUpItemUI*> OnClick{1};

  void Initialize(QIV::Gameplay::PowerUp& shown, Supply from, float tweenSeconds);
  QIV::Gameplay::PowerUp* PowerUp() const { return powerUp.Get(); }
  Supply CurrentSupply() const { return supply; }
  /// In the inventory.
  int RemainingUses() const;
  Vexo::UIMask* Mask() const { return uiMask.Get(); }

  /// After the last one come the player's own.
  void SetTutorialUses(int uses);
  void UpdateRemainingUses();
  /// A locked one stays disabled.
  void EnableButton() { button->SetInteractable(supply != Supply::Locked); }
  void DisableButton() { button->SetInteractable(false); }

  /// It is the armed one, and moves onto the panel. `showUses`: the use is one of the player's own.
  void ShowPowerUpInfo(bool showUses);
  /// Another one is armed.
  void HideFromPowerUpInfo();
  /// Back to the bar, from the panel or from being hidden.
  void ReturnFromPowerUpInfo();
  /// Back at its place at once.
  void Clear();
  void Clicked();

 private:
  enum class Place { Bar, Panel, Away };

  // ---- set up by content
  Engine::Ref<Engine::Button> button;
  Engine::Ref<Engine::Image> image;
  Engine::Ref<Engine::Text> remainingUses;
  Engine::Ref<Engine::SceneObject> remainingUsesBackground, lockImage, infinitySymbol, plusIcon;
  Engine::Ref<Engine::SceneObject> infoIconPosition;  // beside this object, below the same parent
  Engine::Ref<Vexo::UIMask> uiMask;
  Engine::Ref<Engine::Animator> powerUpAnimator;

  Engine::Ref<QIV::Gameplay::PowerUp> powerUp;
  Supply supply = Supply::Locked;
  std::optional<int> tutorialUses;  // none: they have no end
  Place place = Place::Bar;
  bool showsUsesOnPanel = false;
  std::optional<Engine::Vec3> originalPosition;  // known once it has left it
  float infoIconTweenTimeInSeconds = 0;
  Engine::Tween move;
  Vexo::GCFree::Strings::StringBuilder remainingUsesStringBuilder{4};
};

}  // namespace QIV::Gameplay::UI
