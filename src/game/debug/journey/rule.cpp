#include "game/debug/journey/rule.h"

#include <algorithm>
#include <charconv>

namespace QIV::Debug {

namespace {
template <class T>
std::vector<const T*>& Registered() {
  static std::vector<const T*> all;
  return all;
}

/// Keeps the entries sorted, since the order in which static objects are created may differ between builds.
template <class T, class Key>
void RegisterSorted(const T* entry, Key key) {
  auto& all = Registered<T>();
  all.insert(std::ranges::upper_bound(all, key(entry), {}, key), entry);
}
}  // namespace

Rule::Rule(Rank rank, std::string name, Follow follow)
    : rank(rank), name(std::move(name)), follow(std::move(follow)) {
  RegisterSorted(this, [](const Rule* rule) { return std::pair(rule->rank, rule->name); });
}
const std::vector<const Rule*>& Rule::All() { return Registered<Rule>(); }

Check::Check(std::string name, Run run, Settled settled)
    : name(std::move(name)), run(std::move(run)), settled(std::move(settled)) {
  RegisterSorted(this, [](const Check* check) { return check->name; });
}
const std::vector<const Check*>& Check::All() { return Registered<Check>(); }

Goal::Goal(std::string name, bool takesNumber, Reached reached)
    : name(std::move(name)), takesNumber(takesNumber), reached(std::move(reached)) {
  RegisterSorted(this, [](const Goal* goal) { return goal->name; });
}

std::function<bool(Robot&)> Goal::Parse(const std::string& text) {
  // `text` is the name of a goal, such as "tutorial", or a name and a number, such as "level:10".
  std::string goalNames;  // for the error
  for (const Goal* goal : Registered<Goal>()) {
    goalNames += (goalNames.empty() ? "" : ", ") + goal->name + (goal->takesNumber ? ":N" : "");
    int number = 0;
    if (goal->takesNumber) {
      if (!text.starts_with(goal->name + ':')) continue;
      const char* end = text.data() + text.size();
      if (std::from_chars(text.data() + goal->name.size() + 1, end, number).ptr != end || number < 1)
        continue;
    } else if (text != goal->name) {
      continue;
    }
    return [goal, number](Robot& robot) { return goal->reached(robot, number); };
  }
  if (text == "help") throw std::invalid_argument("goals: " + goalNames);
  throw std::invalid_argument("unknown goal \"" + text + "\", expected one of: " + goalNames);
}

}  // namespace QIV::Debug
