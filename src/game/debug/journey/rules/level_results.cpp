// The robot closes the screens that follow a level.
#include "game/debug/journey/rule.h"
#include "game/metagame/level_flow/confirm_level_fail_ui.h"
#include "game/metagame/level_flow/post_game_ui.h"

namespace QIV::Debug {

static const ScreenRule<Gameplay::UI::PostGameUI> postGameRule([](Robot& robot, auto&) {
  robot.Tap("Continue");
});
static const ScreenRule<Gameplay::UI::ConfirmLevelFailUI> levelFailRule([](Robot& robot, auto&) {
  robot.Tap("Anywhere");
});

}  // namespace QIV::Debug
