// The island screen: counters, the play button, and buttons that open other screens.
#pragma once
#include <optional>

#include "engine/ui/control.h"
#include "engine/ui/text.h"
#include "game/core/i_game_service.h"
#include "game/core/ids/item_type.h"
#include "game/core/time/duration.h"
#include "game/gameplay/ui/standard_hard_level_scene_objects.h"
#include "game/metagame/islands/i_metagame_service.h"
#include "game/metagame/screens/helpshift_conversation_icon_view.h"
#include "game/metagame/screens/metagame_progress_bar.h"
#include "game/player/records/promotion_data.h"
#include "game/ui/animation/swarm_lerper.h"
#include "game/ui/ui_container.h"
#include "game/ui/ui_mask.h"
#include "game/ui/value_holder_pool.h"
#include "game/ui/widgets/grouped_digits.h"

namespace QIV::Metagame {
enum class ParticleKind : std::int32_t;
}

namespace QIV::Metagame::UI {

/// Laid out in content/game/screens/MetagameUI.tree, and owned by the MetagameService. Each heading below
/// names the source file of its functions.
class MetagameUI : public Vexo::UIContainer {
 public:
  /// An offer may open by itself only in the state NotYetShown.
  enum class PromotionState { NotYetShown, DelayedUntilReenteringMeta, AlreadyShownPromotion };
  struct PromotionButton {
    static void Describe(Engine::Description<PromotionButton>& d);
    Promotion promotionKind = Promotion::None;
    Engine::Ref<Engine::SceneObject> highestInHierarchy;
    Engine::Ref<Engine::Button> button;
    Engine::Ref<Engine::Text> timerText;
    Engine::Ref<Engine::Image> eventItemIcon;  // shows what the running event collects; may be missing
  };
  static constexpr const char* IslandImageName = "IslandImage.png";

  static void Describe(Engine::Description<MetagameUI>& d);

  EventList<> OnCheatsWanted{1};

  // ---- Showing, counters and rewards: metagame_ui.cpp

  using UIContainer::Show;
  /// Called whenever the island view opens. Hands a won level's reward to the banner.
  void Show(IMetagameServiceForUI& metagame, IGameService& game);
  void Hide(IMetagameService&);
  bool IsHomeScreen() const override { return true; }
  void BackButtonPressed() override;
  void Update() override;

  MetagameProgressBar& ProgressBar() const { return *progressBar; }
  /// Shows the number of the next level on the play button. For a hard level, the button looks different.
  void UpdatePlayButtonText();
  /// Shows the balance, even while a won level's reward is pending.
  void UpdateCoinCounter();
  /// Does nothing while a won level's reward is pending, unless forced.
  void UpdateCoinCounter(int coins, bool forceUpdate);
  /// Lets coins, XP or the collection event's items (ItemType::CI) fly to their counter. Does nothing for
  /// other items.
  void SpawnItemParticles(ItemType itemType, Engine::Vec3 position, int amount);
  void TogglePetListHighlighter(bool enable) { PetListHighlighter->SetActive(enable); }
  void EnablePetShopHighlighter() { TogglePetListHighlighter(true); }
  void DisablePetShopHighlighter() { TogglePetListHighlighter(false); }

  // ---- From the buttons: metagame_ui_buttons.cpp

  void StartLevel();
  void FeedPets();
  void ShowPetShop();
  void ShowOrderBoard();
  void ShowShop();
  void ShowSettings();
  void ShowIslandSelection();
  void ShowAskForLives(bool openedFromNotifictions);
  void ShowCheatMenu() { OnCheatsWanted.CallListeners(); }

  // ---- Offers: metagame_ui_promotions.cpp

  /// Shows the button of the first running promotion that has one, and hides the others.
  void UpdatePromotionButtons();
  bool HasPromotionButton() const { return shownPromotion.has_value(); }
  /// Whether an offer may open by itself: once after the start of the game, and then every eight hours.
  bool IsAllowedToShowPromotionPopup() const {
    return stateOfCurrentPormotionPopup == PromotionState::NotYetShown;
  }
  /// Opens the offer without a tap on its button, if nothing else is going on.
  void ShowPromotion();

  // ---- The picture of the island, and the colour picker: metagame_ui_modes.cpp

  bool IsCinematicModeActive() const { return isCinematicModeActive; }
  void ToggleCinematicMode(bool state);
  void ShareIsland();
  void ToggleColorPickerMode(bool state);

 private:
  void InitializeOnFirstShow();
  void HandOverPostGameReward();
  void OnPostGameBannerClosed(Vexo::UIContainer*);
  void MaskGemsForTutorial(Vexo::UIContainer*, Vexo::UIContainer* popup);
  void DrawNumber(Engine::Text& text, int value) {
    QIV::UI::AppendGrouped(numberText.Clear(), value).Draw(text);
  }
  void DrawLives(int lives);
  void DrawGems(int gems) { DrawNumber(*gemCounterText, gems); }
  void OnCoinsChanged(int coins) { UpdateCoinCounter(coins, /*forceUpdate=*/false); }
  void DrawLivesTimer();
  void OnMessagesUpdated();
  void UpdateLivesNotification();
  void OnProgressLoaded();
  void OnInventoryOfLoadedProgress();
  void FlyToCounter(ParticleKind kind, Vexo::SwarmLerperAnimation& swarm, Engine::Vec3 start,
                    ItemType itemType, int amount);
  void OnParticleArrived(Engine::SceneObject*, Engine::Tracked* reference1, Engine::Tracked* reference2);
  void ShowArrivedCoins();
  void OnIslandLoad(IslandData& island);
  void UpdateOrderBoardHighlighter();

  void UpdateFeedButton();
  void ToggleFeedButton(bool enable);
  void OnPetFed() { ToggleFeedButton(false); }
  void OnIslandInitialized(IIslandService&);
  void EndFeedingTutorial();
  void TravelToIslandWithPets();
  void FeedAfterTravel();

  PromotionButton* FindPromotionButton(Promotion kind);
  const PromotionBundleData* ChoosePromotion();
  void ShowOnlyPromotionButton(const PromotionButton* shownButton);
  void UpdatePromotionTimers();
  void OpenPromotion();

  void UpdateVisibleGroups();
  void PauseOrbiting();
  void TakePicture();
  void OnPictureTaken(const Engine::Asset<Engine::Sprite>& picture);
  void ShowScreenShotConfirm();
  void SharePicture();
  void OnPictureFailed();
  void OnShareDialogClosed(Vexo::UIContainer*) { UpdateVisibleGroups(); }

  Engine::Ref<Engine::Text> nextLevelButtonText, coinCounterText, gemCounterText, livesCounterText,
      livesTimerText, feedTimerText;
  Engine::Ref<Engine::SceneObject> unlimitedLivesSymbol, FeedButtonHighlighter, PetListHighlighter,
      xpButtonHighlighter, livesNotifiation, shareButtonGroup;
  Engine::Ref<Engine::Button> feedButton;
  std::vector<Engine::Ref<Engine::SceneObject>> standardUIGroups;
  std::vector<Engine::Ref<Engine::Button>> buttons;  // those with a click sound
  Engine::Ref<Engine::Rect> frameImage;              // the frame in screenshots of the island
  std::vector<PromotionButton> promotionButtons;
  Gameplay::UI::StandardHardLevelSceneObjects standardHardLevelSceneObjects;  // parts of the play button
  Engine::Ref<Vexo::SwarmLerperAnimation> swarmLerperForXPParticles, swarmLerperForCoinParticles,
      swarmLerperForCollectionEventParticles;
  Engine::Ref<HelpshiftConversationIconView> helpshiftConversationView;  // may be null
  Engine::Ref<Vexo::UIMask> gemsUiMask;
  Engine::Ref<MetagameProgressBar> progressBar;

  IMetagameServiceForUI* metagameService = nullptr;
  Engine::Ref<IGameService> gameService;
  bool initialized = false;
  bool feedPetsButtonAvailable = false, triggerPetFeeding = false;
  std::int64_t shownFeedSeconds = -1;
  bool isLiveNotificationAvailable = false, isCinematicModeActive = false, isColorPickerModeActive = false;
  Engine::Asset<Engine::Sprite> sharedImage;
  float updateCounter = 0;
  PromotionState stateOfCurrentPormotionPopup = PromotionState::NotYetShown;
  Vexo::DurationUI delayBetweenForceOpeningPromoPopup{8 * 3600};
  std::optional<PromotionBundleData> shownPromotion;  // a copy: the player's list changes with every pull
  ValueHolderPool valueHolderPool;
  Vexo::GCFree::Strings::StringBuilder numberText{24};
};

}  // namespace QIV::Metagame::UI
