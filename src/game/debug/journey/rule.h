// How the journey robot plays, and what it checks. A screen has its rule in one of the files in rules/:
//
//   static const ScreenRule<ShopUI> shopRule([](Robot& robot, ShopUI&) { robot.Tap("Close"); });
//
// The files in checks/ check what must always be true. Rules and checks register themselves.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "game/debug/journey/robot.h"
#include "game/debug/journey/sight.h"

namespace QIV::Debug {

/// In each frame the robot follows the first rule that applies. Rules are sorted by rank, and within a rank
/// by name.
struct Rule {
  enum class Rank {
    Prompt,    // a window of an embedded service
    Tutorial,  // an arrow, a finger or a text of a tutorial
    Shot,
    Popup,   // the top popup, and whatever else covers the game
    Errand,  // what the robot sets out to do by itself: play, build, shop
  };
  /// Returns false if the rule doesn't apply, so that the robot tries the next one. Returns true if the robot
  /// has acted, or should wait.
  using Follow = std::function<bool(Robot&)>;
  Rule(Rank rank, std::string name, Follow follow);
  static const std::vector<const Rule*>& All();

  const Rank rank;
  const std::string name;
  const Follow follow;
};

/// A rule for one class of screens, without its derived classes. It applies while such a screen is on top,
/// and neither the loading screen nor the spinner covers it.
template <class Screen>
struct ScreenRule : Rule {
  explicit ScreenRule(void (*act)(Robot&, Screen&), Rank rank = Rank::Popup)
      : Rule(rank, std::string(Engine::Detail::TypeName<Screen>()), [act](Robot& robot) {
          Vexo::UIContainer* top = Sight::TopScreen();
          if (!top || typeid(*top) != typeid(Screen)) return false;
          act(robot, static_cast<Screen&>(*top));
          return true;
        }) {}
};

/// Runs after every frame, even the one in which the game is killed, and calls Robot::Fail for a fault.
struct Check {
  using Run = std::function<void(Robot&)>;
  using Settled = std::function<bool(Robot&)>;
  /// At the end of a journey, the game runs once more, without mishaps, until every check is `settled`.
  Check(std::string name, Run run, Settled settled = {});
  static const std::vector<const Check*>& All();

  const std::string name;
  const Run run;
  const Settled settled;
};

/// Where a journey ends: "level:10" is the goal "level" with the number 10.
struct Goal {
  using Reached = std::function<bool(Robot&, int number)>;
  Goal(std::string name, bool takesNumber, Reached reached);
  /// Throws if there is no such goal. The error lists all goals.
  static std::function<bool(Robot&)> Parse(const std::string& text);

  const std::string name;
  const bool takesNumber;
  const Reached reached;
};

}  // namespace QIV::Debug
