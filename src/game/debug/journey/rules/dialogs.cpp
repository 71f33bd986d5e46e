// Notices and questions: the robot agrees, unless that would give up an account that it wants to keep.
#include "game/debug/journey/account_plan.h"
#include "game/debug/journey/rule.h"
#include "game/ui/confirm_ui.h"

namespace QIV::Debug {

static const ScreenRule<ConfirmUI> confirmRule([](Robot& robot, auto&) {
  const bool keepsAccount = robot.DeviceMemory<AccountPlan>().wantedPerson.empty();
  robot.Tap(keepsAccount && Sight::IsAccountChangeDialogOpen() ? "Cancel" : "Confirm");
});
static const ScreenRule<OfflineNoticeUI> offlineNoticeRule([](Robot& robot, auto&) { robot.Tap("Confirm"); });

}  // namespace QIV::Debug
