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
  /// A won level of the event brings ItemsPerLevel, however many collectibles it had or has left.
  void OnLevelEnded(bool won);

  /// What the finish of a group has granted. The finish mostly comes behind the loading bar, so they wait
  /// here until the island shows them.
  const std::vector<QIV::Reward>& RewardsToShow() const { return rewardsToShow; }
  std::vector<QIV::Reward> TakeRewardsToShow() { return std::exchange(rewardsToShow, {}); }

  /// An invitation came while the player may not play. The island warns until the player confirms that.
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
