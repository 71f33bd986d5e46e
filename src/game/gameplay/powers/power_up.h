// A power-up in a level: a special bubble in the front of the launcher. PowerUpUI knows how many the player
// owns and what they cost.
#pragma once
#include "game/core/ids/item_type.h"
#include "game/gameplay/contracts/bubble_data.h"
#include "game/gameplay/contracts/i_bubble.h"
#include "game/gameplay/powers/special_bubble.h"

namespace QIV::Gameplay {

/// Loads its bubble into the launcher when OnPowerUpIsRequired is called. Calls OnFinished when this bubble
/// is shot or when the level ends, but not when the player takes the bubble back.
class PowerUp : public SpecialBubble {
 public:
  static void Describe(Engine::Description<PowerUp>& d);

  /// Called when the power-up's bubble returns to its pool: after its effect, or when the player takes the
  /// power-up back.
  EventList<> OnPowerUpBubbleDespawned{1};

  QIV::ItemType ItemType() const { return itemType; }
  const BubbleData& PowerUpBubbleData() const { return powerUpBubbleData; }

  /// Called once, not for each level.
  void Initialize() override;
  void Deactivate() override;
  void Clear() override;

 private:
  void LoadBubble(PowerUpRequest request);
  void AnnounceUse() { gameplayService->OnPowerUpGotRemoved().CallListeners(itemType); }
  void DeactivateAfterUse(QIV::ItemType type);
  void TakeBubbleBack(QIV::ItemType type);
  void BubbleDespawned(IBubble*);
  void StopWatchingBubble();

  QIV::ItemType itemType = QIV::ItemType::Undefined;
  BubbleData powerUpBubbleData;
  bool shootThree = false;

  Engine::Ref<ILaunchableBubble> powerUpBubble;
};

/// All power-ups, in the order of their buttons.
class AllPowerUps : public Engine::Resource {
 public:
  static void Describe(Engine::Description<AllPowerUps>& d);
  const std::vector<Engine::Asset<PowerUp>>& PowerUps() const { return powerUps; }

 private:
  std::vector<Engine::Asset<PowerUp>> powerUps;
};

}  // namespace QIV::Gameplay
