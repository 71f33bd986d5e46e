// The interface between a level and the rest of the game. A level knows nothing of the player's account. Its
// host handles lives, tuning, analytics, purchases, rewards and the screens after the level.
#pragma once
#include <span>

#include "game/gameplay/contracts/i_desperate_buy_callback.h"
#include "game/gameplay/contracts/i_trigger_pre_game_boost_action.h"
#include "game/gameplay/level/level_data.h"

namespace Vexo {
class UIContainer;
}

namespace QIV::Gameplay {

class ITutorialsInLevel;

/// A level, and what is special about it for this player.
struct LevelSetup {
  Engine::Asset<LevelData> level{};  // null if there is none to play
  int number = 0;                    // the player sees this number, not the level's id; 0 for none
  int tunedHopperSize = 0;           // if not 0, replaces the level's hopper size in Standard mode
  int hopperBonus = 0;               // bubbles added by the hopper experiment, in every mode
  bool hard = false;                 // shows the backdrop and the banner of hard levels
  int dailyChallengeLevelIndex = 0;
  float delayDesperateBuy = 0.5f;  // seconds between the last movement and the continue offer
};

struct LevelStart {
  Engine::Asset<LevelData> level;
  GameplayMode mode;
  bool restart;
};

struct ContinueOffer {
  const LevelData& level;
  GameplayMode mode;
  int objectiveValue, objectiveTarget;  // the player's progress, and the level's goal
  bool cheated;                         // opened by CheatDesperateBuy: a purchase is not reported
  /// Waits for the player's answer. Call its DesperateAction if the player buys the offer, and the listeners
  /// of its OnCanceledDesperateBuy if not.
  IDesperateBuyCallback& waitingLevel;
};

struct PowerUpUse {
  ItemType type;
  int count;
};

/// For analytics and the level server. The spans are only valid while LevelEnded is running.
struct LevelReport {
  const LevelData& level;  // its LevelSeedInfo has the seed that was played
  GameplayMode mode;
  int dailyChallengeLevelIndex;
  bool won;
  int score;             // includes points for remaining bubbles. Those in the launcher count twice
  int remainingBubbles;  // in hopper and launcher
  std::int64_t seconds;  // from the start of the level to its end
  int desperateBuys;
  std::span<const PowerUpUse> powerUpsUsed;
  std::span<const ItemType> preGameBoostersUsed;
};

struct LevelResult {
  const LevelData& level;
  GameplayMode mode;
  bool won;
  int finalScore;  // with points for the bubbles left in the hopper
};

/// If the player quits a level before its end, neither LevelEnded nor ShowResult is called.
class ILevelHost {
 public:
  virtual ~ILevelHost() = default;

  /// Called whenever a level starts or restarts.
  virtual LevelSetup LevelToPlay(GameplayMode mode) = 0;
  /// Called when the rack has been built. This is the time to take a life and to report the start.
  virtual void LevelBegan(const LevelStart& start) = 0;

  /// Returns null if there are no tutorials.
  virtual ITutorialsInLevel* Tutorials() const = 0;
  /// Returns the object that announces the boosts picked for a level. It is always the same object.
  virtual ITriggerPreGameBoostAction& TriggerPreGameBoost() = 0;
  /// Called when the bubbles have run out. The launcher takes no input until the offer is answered.
  virtual void OfferContinue(const ContinueOffer& offer) = 0;

  /// Called when the level is won or lost.
  virtual void LevelEnded(const LevelReport& report) = 0;
  /// Grants the rewards and the next level, gives the life back, and saves. Called once for each win: when
  /// the celebration starts, or earlier if the game is paused or quit. An early call may lack the final
  /// score.
  virtual void GrantWin(const LevelResult& result) = 0;
  /// Called immediately after a loss, or when the objective banner has closed after a win. Returns the screen
  /// that shows the result, or null. After a win, the input stays paused until this screen is open.
  virtual Vexo::UIContainer* ShowResult(const LevelResult& result) = 0;
};

}  // namespace QIV::Gameplay
