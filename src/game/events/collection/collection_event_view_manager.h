// The collection event in a level: its collectibles, and the items that a win brings.
#pragma once
#include "engine/scene/template.h"
#include "game/core/ids/reward.h"
#include "game/core/singleton.h"
#include "game/gameplay/bubbles/visuals/bubble_animation_skin_setter.h"

namespace QIV::Gameplay {
class IBubble;
class IGameplayService;
class Rack;
}  // namespace QIV::Gameplay

namespace com::kvib::qiv::manager {

class CollectionEventViewManager : public Vexo::Singleton<CollectionEventViewManager> {
 public:
  CollectionEventViewManager();

  /// Only the first call counts.
  void Init(QIV::Gameplay::Rack& rack, QIV::Gameplay::IGameplayService& gameplayService);

  /// Collectibles that have not left the level yet.
  int RemaingPumpkinsInLevel() const { return static_cast<int>(collectibleBubblesInLevel.size()); }
  /// After a win in an event level, submits ItemsPerLevel items, even if the level had fewer collectibles.
  void OnLevelEnded(bool won);

  /// Rewards of a finished event. They are kept until the island can show them, even after a restart.
  const std::vector<QIV::Reward>& RewardsToShow() const { return rewardsToShow; }
  std::vector<QIV::Reward> TakeRewardsToShow();

  /// Set when an invitation arrives that the player can't accept yet, until the island shows a warning.
  bool ShowLevelNotReachedWarningPopup = false;

 private:
  bool IsEventLevel() const;
  void ReSkin();
  void CreateBubblesForCollectionEvent();
  void DeregisterBubble(QIV::Gameplay::IBubble* bubble);
  void OnFinishedCollectionEventAndGrantedRewards(const std::vector<QIV::Reward>& rewards);

  bool initialised = false;
  Engine::Ref<QIV::Gameplay::Rack> rack;
  QIV::Gameplay::IGameplayService* gameplayService = nullptr;
  Engine::Template<QIV::Gameplay::CollectibleBubbleSkin> currentBubbleSkin;
  std::vector<QIV::Gameplay::IBubble*> collectibleBubblesInLevel;
  std::vector<QIV::Reward> rewardsToShow;
};

}  // namespace com::kvib::qiv::manager

namespace QIV {
using com::kvib::qiv::manager::CollectionEventViewManager;
}
