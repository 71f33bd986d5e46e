// A level that a robot plays; a judge checks each turn.
#pragma once
#include <fstream>
#include <memory>

#include "engine/base/random.h"
#include "game/debug/robot_player.h"

namespace Bot {

struct Result {
  int games = 0, won = 0, shots = 0, disagreements = 0, errors = 0, stuck = 0;
  double time = 0, longestTurn = 0;  // seconds of game time, of all turns and of the longest
  Result& operator+=(const Result& other);
};

class Game : public Engine::Tracked {
 public:
  explicit Game(double frame);
  ~Game() override;
  /// By their numbers.
  static std::vector<std::string> AllLevels();

  void WriteTo(const std::string& file);
  void PlayAngles(const std::string& file);
  /// Without a seed (-1) the level draws one of its own.
  Result Play(const Engine::Asset<QIV::Gameplay::LevelData>& data, int seed, int shots);

 private:
  using Field = QIV::Gameplay::RackHexField;
  /// False when nothing has come to an end after 30 seconds of game time.
  bool StepUntilReadyOrOver();
  bool Over() const;
  void WatchShot();
  void ShotLanded(QIV::Gameplay::IBubble* bubble);
  void LogTurn(float degrees);
  void BubbleGone(Field* field, QIV::Gameplay::IBubble* bubble);

  using Place = std::pair<int, int>;  // column and row
  struct Happened {
    QIV::Gameplay::BubbleColor colour = QIV::Gameplay::BubbleColor::None;
    int bounces = 0;
    Place landed{-1, -1};
    std::vector<Place> matched, destroyed, dropped;
  };

  double frame, turnTime = 0;
  Happened happened;  // in this turn
  QIV::Debug::RobotHand hand;
  QIV::Gameplay::GameplayService* level = nullptr;
  std::unique_ptr<QIV::Debug::RobotPlayer> player;
  std::ofstream log;
  std::vector<float> angles;
  int turn = 0, games = 0;
  Engine::Random tremble;
};

}  // namespace Bot
