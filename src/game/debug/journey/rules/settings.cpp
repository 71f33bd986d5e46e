// The settings: the robot plays with a switch, leaves the level, or closes them in either way.
#include "game/debug/journey/rule.h"
#include "game/metagame/dialogs/settings_ui.h"

namespace QIV::Debug {

static const ScreenRule<SettingsUI> settingsRule([](Robot& robot, auto&) {
  constexpr const char* controls[] = {"Music/Switch", "Effects/Switch", "Leave", "Close", "Close", "Close"};
  if (robot.Chance(0.2f) || !robot.Tap(controls[robot.Random().Int(0, std::size(controls))]))
    robot.PressBackKey();
});

}  // namespace QIV::Debug
