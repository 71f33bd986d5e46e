// How the robot answers the windows of the embedded services, such as the store: it taps a random button.
// Sometimes it logs in as another person, so that the game asks which account to keep.
#include "game/debug/journey/rule.h"
#include "platform/prompt.h"

namespace QIV::Debug {

static const Rule promptRule(Rule::Rank::Prompt, "prompt", [](Robot& robot) {
  const Platform::Prompts::Shown* shown = Platform::Prompts::Current();
  if (!shown) return false;
  const Platform::Prompt& prompt = shown->prompt;
  if (prompt.seconds > 0) return true;
  const auto any = [&robot](const auto& list) {
    return robot.Random().Int(0, static_cast<int>(list.size()));
  };
  if (prompt.hasField && robot.Chance(0.4f))
    robot.Type("Where is my cat? ");
  else if (!prompt.items.empty() && robot.Chance(prompt.pick == Platform::Prompt::Pick::Many ? 0.5f : 0.25f))
    robot.Tap("Prompts/Item" + std::to_string(any(prompt.items)));
  else if (prompt.choices.empty() || (!prompt.backChoice.empty() && robot.Chance(0.25f)))
    robot.PressBackKey();
  else if (robot.Tap("Prompts/" + prompt.choices[static_cast<std::size_t>(any(prompt.choices))].name))
    robot.NoteDelicateMoment();
  return true;
});

}  // namespace QIV::Debug
