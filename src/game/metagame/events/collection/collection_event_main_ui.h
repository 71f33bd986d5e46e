// The main screen of a collection event: the group's progress, its rewards, and the way to the next level.
#pragma once
#include "game/core/i_game_service.h"
#include "game/events/collection/collection_event_service.h"
#include "game/metagame/events/collection/collection_event_doobering.h"
#include "game/metagame/events/collection/collection_event_reward_entry.h"
#include "game/ui/widgets/multi_area_progress_bar.h"

namespace QIV::Metagame {

/// When the screen opens, the items collected since its last opening fly into the bar. After an event level
/// it opens over that level, and closing it leads to the island.
class CollectionEventMainUI : public QIV::UI::UIContainer, public IReskinnable {
 public:
  using RewardVO = CollectionEventRewardEntry::Record;
  static void Describe(Engine::Description<CollectionEventMainUI>& d);

  /// Call this instead of Show. If the player hasn't seen the event's introduction (the "Ftue") yet, first
  /// opens that: the welcome popup. Returns false and opens nothing if the event can't be played.
  bool ShowMainScreenIfFtueIsFinished(IGameService& game);
  void Reskin(CollectionEventThemeId themeId) override;

  /// The number of items that the bar shows now, and how full the bar is, from 0 to 1.
  int DisplayedPointValue() const { return static_cast<int>(progressBar->CurrentDisplayedPointValue()); }
  float BarFill() const { return progressBar->CurrentSliderValue(); }

  // ---- called by the buttons and by `doobering`
  void FacebookButtonAction();
  void TopCollectorEvent();
  void InformationButtonEvent();
  void PlayNextLevel();
  void OnCloseButtonClicked();
  void OnSingleDooberComplete(int arrivedItems);
  void OnDooberingComplete();

  float PhysicalThickness() const override { return physicalThickness; }
  void Close() override;
  void Update() override;
  void Disabled() override;

 protected:
  void Closed() override;

 private:
  using PetId = QIV::UI::PetUIDisplay::PetId;

  bool IsOpenOrOpening() const { return InitializedOrOpen(); }
  void OpenMainScreen();
  void Prepare();
  void ShowWelcome();
  void OnWelcomeClosed(Vexo::UIContainer*) { LeaveFinishedLevel(); }
  void LeaveFinishedLevel();
  bool CloseIfEventIsOver();
  void OpenNextLevel();

  void UpdateProgressBar();
  void UpdateRewardsArea();
  void UpdateTopCollectorsArea();
  Engine::Routine PlayDooberAnimation(int newItems, float delay);
  void DrawCounter(int items);
  void EndCounterAnimation();
  void OnProgressbarReachedArea(int fullAreas);

  void ClaimButtonAction(const RewardVO& reward);
  void OnRewardGranted(const RewardVO& reward);
  void OnRewardPopupClosed(Vexo::UIContainer* popup);
  Engine::Routine PlayDelayedClaimButtonTransition(Engine::Ref<CollectionEventRewardEntry> entry);

  // ---- set up by content
  Engine::Ref<Vexo::UI::MultiAreaProgressBar> progressBar;
  Engine::Ref<CollectionEventDoobering> doobering;
  Engine::Ref<Engine::SceneObject> counter, rewardEntriesParent;
  std::vector<Engine::Ref<Engine::SceneObject>> honours;  // crown and title of the top collector, if any
  Engine::Ref<Engine::SceneObject> noTopCollectorYet;     // shown instead until somebody has found an item
  Engine::Ref<Engine::Text> itemCounterText, facebookButtonText;
  Engine::Ref<Engine::Image> topCollectorPicture;
  Engine::Template<CollectionEventRewardEntry> rewardEntryTemplate;
  float physicalThickness = 1.2f;

  Engine::Ref<IGameService> gameService;
  std::string shownEventId;
  std::vector<RewardVO> rewards;                                       // cheapest first
  std::vector<Engine::Ref<CollectionEventRewardEntry>> rewardEntries;  // spare ones are hidden
  Engine::Ref<CollectionEventRewardEntry> claimedEntry;                // while the reward popup is open
  int groupItems = 0;      // how many items the player's group has collected
  int displayedItems = 0;  // how many of them the counter shows
  bool pausesUI = false;
};

}  // namespace QIV::Metagame
