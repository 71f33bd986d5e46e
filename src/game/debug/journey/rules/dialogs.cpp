// Notices and questions: the robot agrees, unless that would give up its account.
#include "game/debug/journey/rule.h"
#include "game/ui/confirm_ui.h"

namespace QIV::Debug {

static const ScreenRule<ConfirmUI> confirmRule([](Robot& robot, auto&) {
  robot.Tap(Sight::AsksWhetherToStartOver() ? "Cancel" : "Confirm");
});
static const ScreenRule<OfflineNoticeUI> offlineNoticeRule([](Robot& robot, auto&) { robot.Tap("Confirm"); });

}  // namespace QIV::Debug
