#include "game/metagame/screens/helpshift_conversation_icon_view.h"

#include "game/core/service_locator.h"
#include "game/player/user_service/user_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/ui_service.h"
#include "platform/crash_reports.h"

namespace QIV::Metagame::UI {

ENGINE_REGISTER(HelpshiftConversationIconView);

void HelpshiftConversationIconView::Describe(Engine::Description<HelpshiftConversationIconView>& d) {
  using V = HelpshiftConversationIconView;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&V::BadgeIcon, &V::HelpshiftButton, &V::helpshiftPollIntervalInSeconds>()
      .Operations<&V::OnViewTapped>();
}

void HelpshiftConversationIconView::SetViewStatus(bool isActive) {
  HelpshiftService& support = HelpshiftService::Instance();
  const auto onUpdate = Engine::Listen<&HelpshiftConversationIconView::OnUpdateConversationStatus>(this);
  isViewActive = isActive;
  if (!isActive) {
    support.OnConversationUpdated.DeregisterListener(onUpdate);
    return ShowButton(false);
  }
  try {
    support.CheckForActiveConversation(
        [view = Engine::Ref<HelpshiftConversationIconView>(this)](bool active) {
          // ShowButton also begins to ask for new messages regularly.
          if (view && view->isViewActive && active) view->ShowButton(true);
        });
  } catch (const std::exception& error) {
    Platform::ReportCrash("Helpshift conversation check failed.", error.what(), Engine::StackOfThrow());
  }
  support.OnConversationUpdated.RegisterListener(onUpdate);
}

// While the button is shown, Poll is called regularly, even if a camera flight hides this screen.
void HelpshiftConversationIconView::ShowButton(bool show) {
  HelpshiftButton->SetActive(show);
  if (polling == show) return;
  polling = show;
  if (show)
    CallLater(Engine::Listen<&HelpshiftConversationIconView::Poll>(this), /*seconds=*/0,
              /*repeatInterval=*/helpshiftPollIntervalInSeconds);
  else
    CancelDelayedCalls();
}

void HelpshiftConversationIconView::Poll() { HelpshiftService::Instance().GetConversationStatusAsync(); }

// When a new conversation begins, also asks whether notifications are allowed, if the player was never asked.
void HelpshiftConversationIconView::OnUpdateConversationStatus(ConversationStatus status) {
  ShowButton(status.active);
  if (status.active) BadgeIcon->SetActive(status.unreadCount > 0);

  if (!status.isNew ||
      Backend::UserService::Instance().softNotificationOptIn != SoftNotificationOptIn::notYetAsked)
    return;
  ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>().ShowGenericRegisterForPushNotifDialog(
      // Both arguments say the same: `softOptIn` is a yes to our own dialog, not to that of the device.
      [](bool accepted, SoftNotificationOptIn choice) {
        if (accepted && choice == SoftNotificationOptIn::softOptIn)
          HelpshiftService::Instance().UpdateDeviceTokensForPushNotifs();
      });
}

void HelpshiftConversationIconView::OnViewTapped() {
  BadgeIcon->SetActive(false);
  HelpshiftService::Instance().ShowConversation();
}

}  // namespace QIV::Metagame::UI
