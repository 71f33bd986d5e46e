// The settings screen: the robot taps a switch, asks for help, leaves the level or closes the screen.
#include "game/debug/journey/rule.h"
#include "game/metagame/dialogs/settings_ui.h"

namespace QIV::Debug {

static const ScreenRule<SettingsUI> settingsRule([](Robot& robot, auto&) {
  constexpr const char* controls[] = {"Music/Switch", "Effects/Switch", "Help", "Contact",
                                      "Leave",        "Close",          "Close"};
  if (robot.Chance(0.25f) || !robot.Tap(PickRandom(robot.Random(), controls))) robot.PressBackKey();
});

}  // namespace QIV::Debug
