// Connects levels with the player's account: chooses the next level, takes a life, and grants the rewards.
#pragma once
#include "game/backend/level_lists.h"
#include "game/core/i_game_service.h"
#include "game/core/ids/reward.h"
#include "game/core/scene_behaviour.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/metagame/level_flow/desperate_buy_offer.h"
#include "game/metagame/level_flow/gameplay_pet.h"
#include "game/metagame/level_flow/i_event_levels.h"
#include "game/metagame/level_flow/power_up_ui.h"
#include "game/metagame/level_flow/pre_game_boost_service.h"

namespace QIV::Gameplay {

/// The rewards of the last won standard level. Cleared after the island has shown them.
struct PostGameReward {
  bool HasPostGameReward() const { return rewards.has_value(); }
  void Clear() { *this = {}; }

  std::optional<std::vector<Reward>> rewards;
  int bonusCoins = -1;  // -1: none
};

}  // namespace QIV::Gameplay

namespace QIV {

/// A standard level takes a life when it begins. A win returns the life, grants rewards and unlocks the next
/// level. The life is also returned if the player leaves the level, or closes the game, before the first turn
/// is over.
class LevelPlay : public Vexo::SceneBehaviour, public Gameplay::ILevelHost {
 public:
  static void Describe(Engine::Description<LevelPlay>& d);
  /// Only valid after Initialize.
  static LevelPlay& Current();
  /// For `./play --level`, which saves nothing: starts the player at this level, counted from 1.
  static void BeginWith(int level);
  static bool HasLevelToBeginWith();
  static Gameplay::PostGameReward& CurrentPostGameReward();

  void Initialize(IGameService& gameService);
  void SetEventLevels(Engine::Ref<IEventLevels> levels) { eventLevels = levels; }

  /// Null in an event mode whose event is over.
  Engine::Asset<Gameplay::LevelData> GetCurrentLevelData(Gameplay::GameplayMode mode) const;
  Gameplay::GameplayService& Session() const { return *session; }
  Gameplay::PreGameBoostService& PreGameBoost() { return preGameBoosts; }
  Gameplay::UI::PowerUpUI& PowerUpUI() const { return *powerUpUI; }
  Gameplay::GameplayPet& Pet() const { return petOfBackdrop ? *petOfBackdrop : *pet; }
  Gameplay::DesperateBuyOffer& DesperateBuy() { return continueOffer; }
  /// Whether a popup or a tutorial pauses the level and covers it. Hints that let the player shoot don't
  /// count.
  bool IsCovered() const;
  /// Whether the current level took a life when it began: never in events or with unlimited lives.
  bool TookLife() const { return tookLife; }
  /// Gives the life back if the player left a level before its first turn was over.
  void ReturnLifeIfLeftEarly();

  // ---- ILevelHost

  Gameplay::LevelSetup LevelToPlay(Gameplay::GameplayMode mode) override;
  void LevelBegan(const Gameplay::LevelStart& start) override;
  Gameplay::ITutorialsInLevel* Tutorials() const override;
  Gameplay::ITriggerPreGameBoostAction& TriggerPreGameBoost() override { return preGameBoosts; }
  void OfferContinue(const Gameplay::ContinueOffer& offer) override;
  void LevelEnded(const Gameplay::LevelReport& report) override;
  void GrantWin(const Gameplay::LevelResult& result) override;
  Vexo::UIContainer* ShowResult(const Gameplay::LevelResult& result) override;

 private:
  Gameplay::LevelSetup StandardLevelToPlay() const;
  int HopperBonus(int levelId) const;
  void GrantStandardWin(const Gameplay::LevelResult& result);
  void TakeLife(Gameplay::GameplayMode mode);
  void FindPetOfBackdrop();
  void ShowPet();
  void ForfeitLifeAfterFirstTurn(int turn);
  void ReactivateSupershotFTUE();
  void ShowSettings();
  void QuitGameplay();
  void CleanUpAfterLevel();

  Engine::Asset<Backend::HopperABData> hopperABData;
  Engine::Ref<Gameplay::GameplayService> session;
  Engine::Ref<Gameplay::GameplayPet> pet;

  Engine::Ref<IGameService> game;
  Engine::Ref<Gameplay::GameplayPet> petOfBackdrop;  // used instead of `pet` if the backdrop has its own
  Engine::Ref<Gameplay::UI::PowerUpUI> powerUpUI;
  Engine::Ref<IEventLevels> eventLevels;
  Gameplay::PreGameBoostService preGameBoosts;
  Gameplay::DesperateBuyOffer continueOffer;
  bool tookLife = false;
};

}  // namespace QIV
