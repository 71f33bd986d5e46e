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
  bool HasActivePowerup() const { return panelIsOpen; }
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
  Engine::Ref<Engine::SceneObject> abortUIContainer, giftTag;  // never shown together
  Engine::Ref<Engine::Animator> powerUpItemContainer;
  Engine::Ref<Engine::Text> powerUpTitle, powerUpDescription;
  float infoIconTweenTimeInSeconds = 0.5f;

  Engine::Ref<IGameService> gameService;
  Engine::Ref<GameplayService> level;
  Engine::Ref<PowerUpItemUI> activeButton;
  Source source = Source::Gift;                     // where the armed power-up comes from
  std::vector<ItemType> gifts;                      // waiting to be armed
  Vexo::DurationGamePlay beforeGift{0.3f};          // seconds before arming a gift: a tutorial may open first
  int freeFTUEUses = amountOfFreeFTUEItemsToGrant;  // uses left, unless unlimited
  bool pause = true, panelIsOpen = false, showsSpecialPower = false;
  bool panelHasClosed = false;  // in this attempt at the level
  int levelsStarted = 0;
};

}  // namespace QIV::Gameplay::UI
