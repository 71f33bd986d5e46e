// A conflict of accounts: the robot keeps what it has played for.
#include "game/debug/journey/rule.h"
#include "game/metagame/dialogs/facebook_conflict_ui.h"

namespace QIV::Debug {

static const ScreenRule<FacebookConflictUI> conflictRule([](Robot& robot, auto&) { robot.Tap("Continue"); });

}  // namespace QIV::Debug
