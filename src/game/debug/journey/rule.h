// What the journey robot knows about the game. A screen brings its rule in a file of rules/:
//
//   static const ScreenRule<ShopUI> shopRule([](Robot& robot, ShopUI&) { robot.Tap("Close"); });
//
// and what must stay true brings a Check in a file of checks/. Nothing has to be entered anywhere else.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "game/debug/journey/robot.h"
#include "game/debug/journey/sight.h"

namespace QIV::Debug {

/// In each frame the robot follows the first rule that fits: by rank, and within a rank by name.
struct Rule {
  enum class Rank {
    Prompt,    // a window of an embedded service
    Tutorial,  // an arrow that points somewhere
    Shot,
    Popup,   // the top one, and whatever else covers the game
    Errand,  // what the robot sets out to do by itself: play, build, shop
  };
  /// True when it fits, also when it only waits.
  using Follow = std::function<bool(Robot&)>;
  Rule(Rank rank, std::string name, Follow follow);
  static const std::vector<const Rule*>& All();

  const Rank rank;
  const std::string name;
  const Follow follow;
};

/// Fits while the top screen is open, is of exactly this class, and no curtain covers it.
template <class Screen>
struct ScreenRule : Rule {
  explicit ScreenRule(void (*act)(Robot&, Screen&), Rank rank = Rank::Popup)
      : Rule(rank, std::string(Engine::Detail::TypeName<Screen>()), [act](Robot& robot) {
          Vexo::UIContainer* top = Sight::StandingScreen();
          if (!top || typeid(*top) != typeid(Screen)) return false;
          act(robot, static_cast<Screen&>(*top));
          return true;
        }) {}
};

/// Looks at the game after every frame, also after the one in which it is killed, and calls Robot::Fail.
struct Check {
  using Look = std::function<void(Robot&)>;
  using Settled = std::function<bool(Robot&)>;
  /// A journey ends with a start without mishaps, which lasts until every check is `settled`.
  Check(std::string name, Look look, Settled settled = {});
  static const std::vector<const Check*>& All();

  const std::string name;
  const Look look;
  const Settled settled;
};

/// Where a journey ends: "level:10" is the goal "level" with the number 10.
struct Goal {
  using Reached = std::function<bool(Robot&, int number)>;
  Goal(std::string name, bool takesNumber, Reached reached);
  /// Throws, with the list of goals, when the text names none.
  static std::function<bool(Robot&)> Parse(const std::string& text);

  const std::string name;
  const bool takesNumber;
  const Reached reached;
};

}  // namespace QIV::Debug
