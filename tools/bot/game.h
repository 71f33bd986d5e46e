// A level that a robot plays; a judge checks each turn.
#pragma once
#include <fstream>
#include <limits>
#include <memory>

#include "engine/base/random.h"
#include "game/debug/rack_judge.h"
#include "game/debug/robot_player.h"

namespace Bot {

struct Result {
  int games = 0, won = 0;
  int shots = 0, swaps = 0, sacrifices = 0;  // sacrifice: a bubble that is put into the charge bar
  int hopperNeeded = 0;      // how many bubbles the hopper had to hold for the moves that the robot made
  int deadColors = 0;        // turns in which the loaded bubble's colour was no longer in the rack
  int dropMistakes = 0;      // bubbles that fell by mistake, and turns after which a bubble stayed by mistake
  int errors = 0;            // warnings and errors in the log
  int incompleteBlasts = 0;  // blasts that missed a bubble in their radius
  int stuck = 0;             // a turn waited for ever, or a move did nothing
  double fractionFreedByThreeTurns = 0;  // of the level's bubbles, by the first three turns
  int turnsWhenNearlyWon = 0;            // turns that began when the level was nearly won: see IsNearlyWon
  int idleTurnsInARow = 0;               // length of the longest series of turns that freed nothing

  struct Turn {
    double seconds;  // of game time, from the shot until the launcher is ready again
    int freed;       // bubbles that left the rack
  };
  std::vector<Turn> turns;  // shots that didn't end the game

  Result& operator+=(const Result& other);
  /// Returns the median length of a turn in seconds. Only counts turns in which at least `minFreed` and at
  /// most `maxFreed` bubbles left the rack.
  double MedianTurn(int minFreed = 0, int maxFreed = std::numeric_limits<int>::max()) const;
  double LongestTurn() const;
  double DeadColorPercent() const { return 100. * deadColors / std::max(1, shots + sacrifices); }
};

class Game : public Engine::Tracked {
 public:
  explicit Game(double secondsPerFrame, const QIV::Debug::Handicap& handicap = {});
  ~Game() override;
  /// The names of all levels, in order of their numbers.
  static std::vector<std::string> AllLevels();

  /// Writes a line for each turn into this file.
  void OpenLog(const std::string& file);
  /// Makes all further games shoot at the angles in this file.
  void ReadAngles(const std::string& file);
  /// Plays the level once, with at most `maxTurns` moves, and counts what happens. `levelSeed` decides the
  /// level's random choices, such as the colours of its bubbles. If it is -1, the level picks one of its own
  /// seeds.
  Result Play(const Engine::Asset<QIV::Gameplay::LevelData>& data, int levelSeed, int maxTurns);

 private:
  using Field = QIV::Gameplay::RackHexField;
  using Move = QIV::Debug::RobotPlayer::Move;
  /// Runs the game until the next move can be made, or until the level is over. Returns false if neither
  /// happens within 30 seconds of game time.
  bool StepUntilReadyOrOver();
  bool IsOver() const;
  /// Whether the level is nearly won: at most a quarter of its goal is left. If the goal is to clear the top
  /// row, at most three fields are left to clear.
  bool IsNearlyWon() const;
  int BubblesInRack() const;
  /// Plays until the level is over, or until `maxTurns` is reached. Returns false when the game is stuck.
  bool PlayTurns(int maxTurns, Result& result);
  /// Makes swaps, then shoots the bubble or puts it into the charge bar. Returns false when the game is
  /// stuck.
  bool PlayTurn(Result& result);
  std::optional<Move> SwapAndDecide();
  Move ShotFromFile() const;
  void CountTakenBubbles(const QIV::Gameplay::ILaunchableBubble* oldestBubble, Result& result);
  void PlaceEventItems();
  void WatchForMistakes();
  void RecordNextMove();
  void RecordLanding(QIV::Gameplay::IBubble* bubble);
  void LogTurn();
  void RecordRemoval(Field* field, QIV::Gameplay::IBubble* bubble);

  using Place = std::pair<int, int>;  // column and row
  struct TurnRecord {
    QIV::Gameplay::BubbleColor colour = QIV::Gameplay::BubbleColor::None;
    int bounces = 0, swaps = 0;
    float degrees = 0;
    bool sacrificed = false;
    Place landed{-1, -1};
    std::vector<Place> matched, destroyed, dropped;
    std::vector<std::pair<Place, const QIV::Gameplay::IBubble*>> otherRemovals;  // destroyed, or only moved
    int Freed() const { return static_cast<int>(matched.size() + destroyed.size() + dropped.size()); }
  };

  double secondsPerFrame, secondsOfTurn = 0;
  TurnRecord thisTurn;
  QIV::Debug::RobotHand hand;
  QIV::Gameplay::GameplayService* level = nullptr;
  std::unique_ptr<QIV::Debug::RobotPlayer> player;
  QIV::Debug::DropJudge dropJudge;
  QIV::Debug::BlastJudge blastJudge;
  int bubblesTaken = 0;  // from the hopper, in this game
  std::ofstream log;
  std::vector<float> angles;
  int turnsPlayed = 0;  // in this game
  int games = 0;
  Engine::Random aimingErrors;
};

}  // namespace Bot
