// How the robot answers the windows of the embedded services, such as the store: it taps a random button.
// Sometimes it logs in as another person, so that the game asks which account to keep.
#include "game/debug/journey/rule.h"
#include "platform/prompt.h"

namespace QIV::Debug {

/// Answers a window of an embedded service, such as the store, at random.
static const Rule promptRule(Rule::Rank::Prompt, "prompt", [](Robot& robot) {
  const Platform::Prompts::Shown* shown = Platform::Prompts::Current();
  if (!shown) return false;
  const Platform::Prompt& prompt = shown->prompt;
  if (prompt.seconds > 0) return true;  // an ad, which ends by itself
  constexpr float chanceOfTyping = 0.4f, chanceOfBackKey = 0.25f;
  const bool canPickSeveralItems = prompt.pick == Platform::Prompt::Pick::Many;
  const float chanceOfItem = canPickSeveralItems ? 0.5f : 0.25f;
  if (prompt.hasField && robot.Chance(chanceOfTyping))
    robot.Type("Where is my cat? ");
  else if (!prompt.items.empty() && robot.Chance(chanceOfItem))
    robot.Tap("Prompts/Item" + std::to_string(robot.Random().Int(0, static_cast<int>(prompt.items.size()))));
  else if (prompt.choices.empty() || (!prompt.backChoice.empty() && robot.Chance(chanceOfBackKey)))
    robot.PressBackKey();
  else if (robot.Tap("Prompts/" + PickRandom(robot.Random(), prompt.choices).name))
    robot.RequestMishap();  // a lost connection or a kill now could reveal a fault
  return true;
});

}  // namespace QIV::Debug
