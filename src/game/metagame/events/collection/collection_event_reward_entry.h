// One reward on the main screen of a collection event.
#pragma once
#include <functional>

#include "engine/animate/animator.h"
#include "engine/ui/control.h"
#include "engine/ui/text.h"
#include "game/events/collection/collection_event_records.h"
#include "game/metagame/pets/pet_ui_display.h"

namespace QIV::Metagame {

class CollectionEventMainUI;

/// The player can claim a reward once the screen's bar has filled up to the reward's cost.
class CollectionEventRewardEntry : public Vexo::SceneBehaviour {
 public:
  using Record = CollectionEventConfigRewardVO;
  static void Describe(Engine::Description<CollectionEventRewardEntry>& d);

  void Setup(CollectionEventMainUI& mainUI, const Record& reward, std::function<void()> claim);
  const Record& RewardVO() const { return rewardVO; }
  /// Shows whether the reward is locked, reached or claimed, without an animation.
  void UpdateEntry();
  /// Marks the reward as claimed or reached, with an animation. Does nothing if it is already marked as
  /// claimed.
  void Unlock(bool claimed);
  void ToggleClaimButton(bool on) { claimButton->SetInteractable(on); }
  void ClaimButtonClicked() { claimCallback(); }

 private:
  bool IsReached() const;
  bool IsPetReward() const;
  void UpdatePet();

  Engine::Ref<Engine::Text> costText, rewardNameText, rewardAmountText;
  Engine::Ref<Engine::Image> rewardImage, petFallbackImage;
  Engine::Ref<Engine::Button> claimButton;
  Engine::Ref<Engine::SceneObject> itemHolder, petHolder, lockedImage, alreadyClaimedImage;
  Engine::Ref<QIV::UI::PetUIDisplay> petDisplay;
  Engine::Ref<Engine::Rect> petAnchor;
  Engine::Ref<Engine::Animator> claimAnimation, glowEffect, trailEffect;

  Engine::Ref<CollectionEventMainUI> parentMainUI;
  Record rewardVO;
  std::function<void()> claimCallback;
  std::optional<Engine::Vec2> petAnchorInTemplate;
  bool unlockedState = false;  // the reward is marked as claimed
};

}  // namespace QIV::Metagame
