// The screen before a level: its number and goal, the boosts to take along, and the play button.
//
//   game.UI()->GetUIContainer<PreGameUI>().Show(game, PreGameUI::PreGameUIState::Standard,
//   GameplayMode::Standard);
#pragma once
#include "engine/ui/control.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/gameplay/ui/game_mode_configuration.h"
#include "game/gameplay/ui/standard_hard_level_scene_objects.h"
#include "game/metagame/level_flow/collection_event_panels.h"
#include "game/metagame/level_flow/pre_game_boost_service.h"
#include "game/metagame/level_flow/pre_game_daily_challenge_ui.h"
#include "game/tutorial/ui_arrow_holder.h"
#include "game/ui/ui_container.h"
#include "game/ui/widgets/grouped_digits.h"
#include "game/util/string_builder.h"

namespace QIV::Gameplay {
class LevelData;
}

namespace QIV::Gameplay::UI {

/// A boost on the pre-game screen. A tap selects a boost that the player owns, and offers any other for sale.
class PreGameBoostButton : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<PreGameBoostButton>& d);

  EventList<PreGameBoostButton*> OnPurchaseWanted{1};

  struct Options {
    bool keepHighlight = false;
    bool hasTutorials = true;  // tutorials may point at the boost, and give one for free
  };
  /// Shows the boost as locked before its tutorial, and as free during the tutorial.
  void SetUp(ItemType boostType, const Engine::Asset<Engine::Sprite>& picture, int ownedCount,
             Options options);
  ItemType Boost() const { return boost; }
  bool IsSelected() const { return BigButtonHighlight->ActiveSelf(); }
  void SetSelected(bool isSelected);
  void Clicked();

 private:
  // ---- set up by content
  Engine::Ref<Engine::Image> BigButtonImage;
  Engine::Ref<Engine::SceneObject> BigButtonHighlight, tick, countContainer, buyIcon, lockIcon;
  Engine::Ref<Engine::Text> name, count;
  Engine::Ref<Engine::Button> bigPurchaseSelectButton;
  Engine::Ref<Vexo::FTUE::UIArrowHolder> ftueArrowHolder;

  ItemType boost = ItemType::Undefined;
  bool isFree = false, isForSale = false;
  Vexo::GCFree::Strings::StringBuilder countBuilder{4};
};

/// Levels 1 to 5 start as soon as the screen opens. After a lost level, the screen restarts that level
/// without loading, and offers a power-up to players who watch an ad. Closing the screen then leaves the
/// level.
class PreGameUI : public QIV::UI::UIContainer {
 public:
  enum class PreGameUIState {
    Standard,
    Retry,
    DailyChallengeStandard,
    DailyChallengeRetry,
    CollectionEventStandard
  };
  static void Describe(Engine::Description<PreGameUI>& d);
  /// The goal of the level to play, translated. With `forSwipe`, returns the short text for the objective
  /// banner.
  static const std::string& GetCurrentGameModeDescription(bool forSwipe, GameplayMode gameplayMode);

  using UIContainer::Show;
  /// Opens the screen for the next level of `mode`, or for the lost level if the state is Retry. Opens
  /// nothing if the level's event is over.
  void Show(IGameService& game, PreGameUIState reasonForPreGame, GameplayMode mode);
  void Close() override;
  void Update() override;
  const std::vector<Engine::Ref<PreGameBoostButton>>& CurrentBoosterButtons() const {
    return pregameBoosterChooseButtons;
  }
  /// Called when the account changes.
  void ForgetAdReward();

  // ---- buttons

  void StartLevel();
  void RestartLevel();
  void WatchAd();
  void OpenShop();
  void OpenLives();
  void CloseClicked();

 protected:
  void Closed() override;

 private:
  using AdId = QIV::AdId;

  /// After a lost level, this screen lies above that level, until the player starts again or leaves.
  bool IsLostLevelOpen() const { return shownAfterRetry; }

  void InitializeOnce(IGameService& game);
  void ShowLevel(const LevelData& levelData, PreGameUIState state);
  void ShowPanelOf(PreGameUIState state);
  void DrawLevel(const LevelData& levelData);
  void DrawNumberAndGoal(const LevelData& levelData);
  void ShowLookOfMode(int levelId);
  void NoteNotificationOffer();
  void DrawGems(int gems) { QIV::UI::AppendGrouped(numberBuilder.Clear(), gems).Draw(*gemAmount); }
  void DrawLives(int lives) { numberBuilder.Overwrite(lives).Draw(*lifeAmount); }
  void DrawLifeTimer();

  // boosts (these functions are in pre_game_ui_boosts.cpp)

  void InitPreGameBoostHighlightButtons(bool keepHighlight);
  void OfferBoost(PreGameBoostButton* button);
  void BuyBoost(const PreGameBoostService::PreGameBoost& offer, Vexo::UIContainer& dialog);
  void SelectBoughtBoost(const PreGameBoostService::PreGameBoost& offer);
  void SelectPreGameBoosts();

  // starting the level

  void StartWithBoosts();
  bool IsShownLevelOutdated() const;
  void CloseOutdatedLevel();
  void StartGameplay(bool immediately);
  void RestartLostLevel(bool immediately);
  void LoadLevel();
  void CloseCoveredScreensAndLevel();
  void OnStartGameplay();

  // the ad after a lost level

  void UpdateButtonSetup();
  void PlayAd();
  void ExplainMissingAd();
  void StopListeningToAd();
  void AdFailed();
  void AdClosed(AdId placement);
  void GrantAdReward();
  void GivePowerUpOfAd();
  void RepeatUnusedAdReward();
  void StopListeningToLastLevel();
  void MarkAdRewardUsed() { adRewardIsUnused = false; }

  // ---- set up by content
  Engine::Ref<Engine::Text> levelObjective;  // may be null, as the goal's picture says the same
  Engine::Ref<Engine::Text> level, lifeAmount, lifeDuration, gemAmount, noAdAvailableText;
  Engine::Ref<Metagame::PreGameDailyChallengeUI> dailyChallengeUIBehaviour;
  Engine::Ref<Engine::Image> goal;
  Engine::Ref<Engine::Image> headerBanner;  // not in use: standardHardLevelSceneObjects has other banners
  Engine::Asset<GameModeConfiguration> gameModeConfiguration;
  std::vector<Engine::Ref<PreGameBoostButton>> pregameBoosterChooseButtons;
  Engine::Asset<AllPreGameBoostSettings> pregameBoostSettings;
  Engine::Ref<Engine::SceneObject> lifeUnlimitedSymbol, adButtonGroup, adButton, noAdButton, adText;
  Engine::Ref<Metagame::PreGameCollectionEventUI> collectionEventUI;
  StandardHardLevelSceneObjects standardHardLevelSceneObjects;
  // The panel that is shown in each state.
  Vexo::GCFree::Dictionary<PreGameUIState, Engine::Ref<Engine::SceneObject>> dictionary;

  Engine::Ref<IGameService> gameService;
  GameplayMode gameplayMode = GameplayMode::Standard;
  int shownLevelId = 0;
  bool shownAfterRetry = false;
  bool isStartingGameplay = false;  // from StartGameplay until the next Show
  bool isLevelLoading = false;      // while a new level is loading
  bool isAdPlaying = false;
  GameplayMode modeOfLostLevel = GameplayMode::Standard;  // of the lost level that offered the last ad
  bool adRewardIsUnused = false;  // if the player leaves before the first shot, the next level gets it
  float updateUICooldown = 0;     // seconds
  Vexo::GCFree::Strings::StringBuilder numberBuilder{7}, textBuilder{64};
};
Engine::Enum<PreGameUI::PreGameUIState::Standard, PreGameUI::PreGameUIState::CollectionEventStandard> Names(
    PreGameUI::PreGameUIState);

}  // namespace QIV::Gameplay::UI
