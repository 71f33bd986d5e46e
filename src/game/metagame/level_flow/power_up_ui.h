// The power-up bar of the HUD: it arms, sells and consumes power-ups, and explains the armed one on a panel.
//
//   armed                                   costs when it finishes     can be taken back
//   from the inventory, or just bought      one use                    yes
//   in its tutorial level                   nothing                    from the second on
//   by the pet, the continue offer, an ad   nothing                    no
#pragma once
#include "game/core/i_game_service.h"
#include "game/core/time/duration.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/metagame/level_flow/power_up_item_ui.h"
#include "game/player/economy/inventory_service.h"

namespace QIV::Gameplay::UI {

/// Hidden until Initialize, so a level without an account has no bar.
class PowerUpUI : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<PowerUpUI>& d);
  static constexpr int amountOfFreeFTUEItemsToGrant = 3;

  EventList<> OnInformationUIGotHidden{1};
  /// Or else a power-up's tutorial gives that many uses, and then the player's own are spent.
  bool grantInfinitAmountofFreePowerupsForFTUE = true;

  /// At every start of a level. Whoever has fired a tutorial's use may put the next one back, also after a
  /// restart.
  void Initialize(IGameService& game, GameplayService& session, bool restart);
  /// From arming until the bubble is gone and the rack is at rest.
  bool HasActivePowerup() const { return panelIsOpen; }
  PowerUpItemUI* FindPowerUpDataByItemType(ItemType type) const;

  /// A free use. It waits until the launcher is ready and nothing covers it, bought bubbles have arrived, and
  /// no other power-up is armed or being explained; the end of the level drops it.
  void ActivatePowerUp(ItemType type);
  /// Opens the panel for the armed power-up. For the special power the bar only steps aside, and nothing can
  /// be armed until HidePowerUpInfo.
  void ShowPowerUpInfo(bool isSpecialPower);
  void HidePowerUpInfo();
  /// The take-back button.
  void Abort();
  void UpdateAllRemainingUsesForPowerUps();
  /// Nothing can be armed until UnPause, or the next level. Gifts wait.
  void Pause() { pause = true; }
  void UnPause() { pause = false; }
  void Clear();
  void Update() override;

 private:
  enum class Source { Inventory, Purchase, Tutorial, Gift };

  void RegisterForGood(IGameService& game, GameplayService& session);
  void InitializeUI();
  void ShowFreeFTUEUses();
  void EnableButtons();
  void DisableButtons();
  void LevelEnded(bool won);
  void InventoryUpdated(InventoryService::Update) { UpdateAllRemainingUsesForPowerUps(); }
  void BubblesBought(const BoughtBubbles& bought);

  bool CanArm() const;
  bool LessonComesFirst() const;
  void OnPowerUpClick(PowerUpItemUI* button);
  void Arm(PowerUpItemUI& button, Source from);
  void ActivatePowerUpUI(PowerUpRequest request);
  void PowerUpFinished();
  void PowerUpBubbleDespawned();

  void HandlePowerUpPurchase(PowerUpItemUI& button);
  void BuyPowerUp(ItemType type, ItemPriceCurrency cost);
  void PowerUpPruchaseSucccessful(ItemType type, int price, bool inSameLevel);
  static void PowerUpPruchaseError();

  // ---- set up by content
  std::vector<Engine::Ref<PowerUpItemUI>> powerUpItemUIList;   // in the order of AllPowerUps
  Engine::Ref<Engine::SceneObject> abortUIContainer, giftTag;  // one or the other, or none
  Engine::Ref<Engine::Animator> powerUpItemContainer;
  Engine::Ref<Engine::Text> powerUpTitle, powerUpDescription;
  float infoIconTweenTimeInSeconds = 0.5f;

  Engine::Ref<IGameService> gameService;
  Engine::Ref<GameplayService> level;
  Engine::Ref<PowerUpItemUI> activeButton;
  Source source = Source::Gift;                     // of the armed one
  std::vector<ItemType> gifts;                      // that wait
  Vexo::DurationGamePlay beforeGift{0.3f};          // uncovered; a lesson's text opens just after the banner
  int freeFTUEUses = amountOfFreeFTUEItemsToGrant;  // that are left, if they are counted
  bool pause = true, panelIsOpen = false, showsSpecialPower = false;
  bool panelHasClosed = false;  // in this attempt at the level
  int levelsStarted = 0;
};

}  // namespace QIV::Gameplay::UI
