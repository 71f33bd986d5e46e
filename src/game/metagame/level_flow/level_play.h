// A level on the player's account: which one is played, what it costs, and what a win brings.
#pragma once
#include "game/backend/level_lists.h"
#include "game/core/i_game_service.h"
#include "game/core/ids/reward.h"
#include "game/core/scene_behaviour.h"
#include "game/gameplay/level/i_level_host.h"

namespace QIV::Gameplay {

/// What the last won standard level has brought, until the metagame has shown it.
struct PostGameReward {
  bool HasPostGameReward() const { return rewards.has_value(); }
  void Clear() { *this = {}; }

  std::optional<std::vector<Reward>> rewards;
  int bonusCoins = -1;  // -1: none
};

}  // namespace QIV::Gameplay

namespace QIV {

/// A standard level takes a life when it begins. Its win gives that back, pays, and leads to the next.
class LevelPlay : public Vexo::SceneBehaviour, public Gameplay::ILevelHost {
 public:
  static void Describe(Engine::Description<LevelPlay>& d) {
    d.Base<Vexo::SceneBehaviour>().Fields<&LevelPlay::hopperABData>();
  }
  /// For developers, on a data folder of its own: the player is put at this level, counted from 1.
  static void BeginWith(int level);
  static bool HasLevelToBeginWith();
  static Gameplay::PostGameReward& CurrentPostGameReward();

  void Initialize(IGameService& game);

  // ---- ILevelHost
  Gameplay::LevelSetup LevelToPlay(Gameplay::GameplayMode mode) override;
  void LevelBegan(const Gameplay::LevelStart& start) override;
  Gameplay::ITutorialsInLevel* Tutorials() const override;
  int GrantedInGamePlus(ItemType boost) const override;
  void OfferContinue(const Gameplay::ContinueOffer& offer) override;
  void LevelEnded(const Gameplay::LevelReport& report) override;
  void GrantWin(const Gameplay::LevelResult& result) override;
  Vexo::UIContainer* ShowResult(const Gameplay::LevelResult& result) override;

 private:
  int HopperBonus(int levelId) const;
  void GrantStandardWin(const Gameplay::LevelResult& result);
  void ShowSettings();
  void QuitGameplay();
  void MetagameStarted();

  Engine::Asset<Backend::HopperABData> hopperABData;
  Engine::Ref<IGameService> game;
};

}  // namespace QIV
