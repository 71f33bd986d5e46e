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
  /// Where the uses of the power-up come from.
  enum class Supply {
    Locked,    // its tutorial is still ahead
    Tutorial,  // its tutorial lets the player use it for free
    Inventory,
  };
  static void Describe(Engine::Description<PowerUpItemUI>& d);

  EventList<PowerUpItemUI*> OnClick{1};

  /// `panelTweenSeconds` is how long the button moves to the panel that explains the power-up, or back.
  void Initialize(QIV::Gameplay::PowerUp& newPowerUp, Supply newSupply, float panelTweenSeconds);
  QIV::Gameplay::PowerUp* PowerUp() const { return powerUp.Get(); }
  Supply CurrentSupply() const { return supply; }
  /// Returns how many uses the inventory holds.
  int RemainingUses() const;
  Vexo::UIMask* Mask() const { return uiMask.Get(); }

  /// Sets how often the player can still use the power-up for free in a tutorial. At 0, the player needs
  /// power-ups from the inventory.
  void SetTutorialUses(int uses);
  /// Draws the number of uses, or the icon that replaces it: a lock, an infinity sign or a plus to buy some.
  void UpdateRemainingUses();
  void EnableButton() { button->SetInteractable(supply != Supply::Locked); }
  void DisableButton() { button->SetInteractable(false); }

  /// Called when the button's power-up is armed. Moves the button onto the panel that explains the power-up.
  /// `showUses` keeps the number of uses visible.
  void ShowPowerUpInfo(bool showUses);
  /// Hides the button while another power-up is armed.
  void HideFromPowerUpInfo();
  /// Called when the panel that explains the armed power-up closes. Shows the button in the bar again.
  void ReturnFromPowerUpInfo();
  /// Moves the button back to its place in the bar, without animation.
  void Clear();
  void Clicked();

 private:
  enum class Place {
    Bar,
    Panel,   // the panel that explains the armed power-up
    Hidden,  // while another power-up is armed
  };

  int AvailableUses() const;
  void MoveTo(Engine::Vec3 position);

  // ---- set up by content
  Engine::Ref<Engine::Button> button;
  Engine::Ref<Engine::Image> image;
  Engine::Ref<Engine::Text> remainingUses;
  Engine::Ref<Engine::SceneObject> remainingUsesBackground, lockImage, infinitySymbol, plusIcon;
  Engine::Ref<Engine::SceneObject> infoIconPosition;  // a sibling of this object
  Engine::Ref<Vexo::UIMask> uiMask;
  Engine::Ref<Engine::Animator> powerUpAnimator;

  Engine::Ref<QIV::Gameplay::PowerUp> powerUp;
  Supply supply = Supply::Locked;
  static constexpr int unlimited = -1;
  int tutorialUses = unlimited;
  Place place = Place::Bar;
  bool showsUsesOnPanel = false;
  std::optional<Engine::Vec3> originalPosition;  // set when the button first moves
  float infoIconTweenTimeInSeconds = 0;
  Engine::Tween moveTween;
  Vexo::GCFree::Strings::StringBuilder remainingUsesStringBuilder{4};
};

}  // namespace QIV::Gameplay::UI
