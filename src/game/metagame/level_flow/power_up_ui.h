// The power-up bar of the HUD: it arms, sells and consumes power-ups, and explains the armed one on a panel.
//
//   origin of the armed power-up            uses consumed   the player can put it back
//   the inventory, or just bought           one             yes
//   the free uses in its tutorial           none            yes, except for the first free use
//   a gift (pet, continue offer, ad)        none            no
#pragma once
#include "game/core/i_game_service.h"
#include "game/core/time/duration.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/metagame/level_flow/power_up_item_ui.h"
#include "game/player/economy/inventory_service.h"

namespace QIV::Gameplay::UI {

/// Hidden until LevelPlay calls Initialize.
class PowerUpUI : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<PowerUpUI>& d);
  static constexpr int amountOfFreeFTUEItemsToGrant = 3;

  EventList<> OnInformationUIGotHidden{1};
  /// If false, a power-up's tutorial gives only amountOfFreeFTUEItemsToGrant uses for free.
  bool grantInfinitAmountofFreePowerupsForFTUE = true;

  /// Called at every start of a level. With `restart`, the free uses of a tutorial aren't refilled.
  void Initialize(IGameService& game, GameplayService& session, bool restart);
  /// True from arming until the power-up's bubble is gone and the rack is at rest.
  bool HasActivePowerup() const { return isPowerUpActive; }
  PowerUpItemUI* FindPowerUpDataByItemType(ItemType type) const;

  /// Arms a free power-up as soon as the player can use it, unless the level ends first.
  void ActivatePowerUp(ItemType type);
  /// Opens the panel that explains the armed power-up. If `isSpecialPower` is true, hides the bar with
  /// power-ups instead. No other power-up can be armed until HidePowerUpInfo is called.
  void ShowPowerUpInfo(bool isSpecialPower);
  void HidePowerUpInfo();
  /// Called by the take-back button.
  void Abort();
  void UpdateAllRemainingUsesForPowerUps();
  /// No power-up can be armed until UnPause or the next level.
  void Pause() { isPaused = true; }
  void UnPause() { isPaused = false; }
  void Clear();
  void Update() override;

 private:
  /// Where an armed power-up comes from. The table at the top of this file shows what depends on this.
  enum class Source { Inventory, Purchase, Tutorial, Gift };

  void SetUpOnce(IGameService& game, GameplayService& session);
  void RemoveButtonsWithoutPowerUp(std::size_t powerUpCount);
  void PrepareForTutorial();
  void InitializeUI();
  void ShowFreeUsesLeft();
  void HideBar() { powerUpItemContainer->SetTrigger("out"); }
  void ShowHiddenBar() { powerUpItemContainer->SetTrigger("in"); }
  void EnableButtons();
  void DisableButtons();
  void LevelEnded(bool won);
  void InventoryUpdated(InventoryService::Update) { UpdateAllRemainingUsesForPowerUps(); }
  void ContinueAfterOffer(const BoughtBubbles& bought);

  bool CanArm() const;
  bool MustGiftsWaitForTutorial() const;
  void OnPowerUpClick(PowerUpItemUI* button);
  void Arm(PowerUpItemUI& button, Source source);
  void ActivatePowerUpUI(PowerUpRequest request);
  void OpenPanel();
  void ClosePanel() { powerUpItemContainer->SetTrigger("info_out"); }
  void ReturnToBar();
  void PowerUpFinished();
  void PowerUpBubbleDespawned();

  void HandlePowerUpPurchase(PowerUpItemUI& button);
  void BuyPowerUp(ItemType type, ItemPriceCurrency cost);
  void PowerUpPruchaseSucccessful(ItemType type, int price, bool inSameLevel);
  static void PowerUpPruchaseError();

  // ---- set up by content
  std::vector<Engine::Ref<PowerUpItemUI>> powerUpItemUIList;   // in the order of AllPowerUps
  Engine::Ref<Engine::SceneObject> abortUIContainer, giftTag;  // never shown together
  Engine::Ref<Engine::Animator> powerUpItemContainer;
  Engine::Ref<Engine::Text> powerUpTitle, powerUpDescription;
  float infoIconTweenTimeInSeconds = 0.5f;

  Engine::Ref<IGameService> gameService;
  Engine::Ref<GameplayService> level;
  Engine::Ref<PowerUpItemUI> activeButton;
  Source armedSource = Source::Gift;
  std::vector<ItemType> waitingGifts;               // free power-ups that are armed as soon as possible
  Vexo::DurationGamePlay giftDelay{0.3f};           // seconds before arming a gift: a tutorial may open first
  int freeUsesLeft = amountOfFreeFTUEItemsToGrant;  // of a tutorial, unless unlimited
  bool isPaused = true, isPowerUpActive = false, showsSpecialPower = false;
  bool hasSeenPanel = false;  // whether the panel has opened and closed in this attempt at the level
  int levelsStarted = 0;
};

}  // namespace QIV::Gameplay::UI
