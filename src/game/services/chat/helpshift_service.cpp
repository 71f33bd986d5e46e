/*
 * Connects the game to the platform's support chat in both directions. Init obtains the chat and
 * installs the service as its receiver, so it must come before the other calls; until then, and
 * again after OnApplicationQuit, `helpshift` is null and requests are dropped. Requests such as
 * ShowConversation go out through that pointer, and the chat's answers come back through the
 * receiver methods. News of a conversation takes a second round trip: ReportConversation asks
 * whether it is active, and only that answer reaches the listeners of OnConversationUpdated.
 */
#include "game/services/chat/helpshift_service.h"

#include "engine/system/device.h"
#include "engine/text/terms.h"
#include "game/core/build_info.h"
#include "game/core/service_locator.h"
#include "game/player/user_service/user_service.h"
#include "game/services/notifications/notification_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/ui_service.h"
#include "game/util/log_helper.h"
#include "platform/crash_reports.h"
#include "platform/permissions.h"

namespace com::kvib::lib::helpshift {

using notification::NotificationService;

namespace {
/// What the support staff sees beside the conversation.
Platform::ISupportChat::Metadata PlayerFacts() {
  using std::to_string;
  const auto& user = QIV::Backend::UserService::Instance();
  Platform::ISupportChat::Metadata facts{
      {"Last Login", user.LastLogin},
      {"Current Level", to_string(user.CurrentLevel)},
      {"Current Island", "Island Number: '" + to_string(user.CurrentIsland) + "' | Island Id: '" +
                             to_string(user.CurrentIslandId) + "'"},
      {"Virtual Currencies", "Gems: '" + to_string(user.Gems.Value()) + "' | Stars: '" +
                                 to_string(user.XP.Value()) + "' | Coins: '" + to_string(user.Coins.Value()) +
                                 "'"}};
  // The two Facebook facts are added only with an id, so the list has four entries or six.
  if (!user.PlayFabFacebookId.empty()) {
    facts.emplace_back("Facebook Id", user.PlayFabFacebookId);
    facts.emplace_back("Facebook Name", user.FacebookName);
  }
  return facts;
}

/// If the device is offline, tells the player so.
bool IsOnlineOrShowNotice() {
  if (Engine::Device::Network() != Engine::Reachability::None) return true;
  QIV::ServiceLocator::GetUIService()->GetUIContainer<QIV::OfflineNoticeUI>().ShowOfflineNotice();
  return false;
}
}  // namespace

void HelpshiftService::Init() {
  OnConversationUpdated.Clear();
  helpshift = &Platform::Provided<Platform::ISupportChat>::Get();
  helpshift->Install(this);
  // OnPushToken ignores the token it is given and reads the current one from NotificationService.
  NotificationService::SubscribeForAndroidTokenUpdate(Engine::Listen<&HelpshiftService::OnPushToken>(this));
  SetLanguage(Engine::Terms::Code());
}

void HelpshiftService::LoginPlayer(const std::string& userId, const std::string& userName) {
  if (!helpshift || userId.empty()) return;
  const std::string name = userName.empty() ? "Pufflewick Player" : userName;
  // A failed login is reported as a crash and goes no further, so the caller carries on without
  // being told.
  try {
    helpshift->LogIn({.id = userId, .name = name});
    util::LogHelper::Log("HelpshiftService.LoginPlayer",
                         "Login info User ID: '" + userId + "' | Username: '" + name + "'");
  } catch (const std::exception& error) {
    Platform::ReportCrash("Helpshift login exception", error.what(), Engine::StackOfThrow());
  }
}

void HelpshiftService::LogoutPlayer() {
  if (helpshift) helpshift->LogOut();
}

void HelpshiftService::SetLanguage(std::string_view languageCode) {
  if (helpshift) helpshift->SetLanguage(languageCode);
}

void HelpshiftService::ShowFAQ() {
  // The null check comes first, so before Init not even the offline notice appears.
  if (helpshift && IsOnlineOrShowNotice()) helpshift->ShowFaqs();
}

void HelpshiftService::ShowConversation() {
  if (!helpshift || !IsOnlineOrShowNotice()) return;
  // The answer to the permission request may come after OnApplicationQuit has cleared `helpshift`,
  // so the pointer is checked again here. The facts are gathered only at this point, so they are
  // current when the chat opens. A refusal shows nothing.
  const auto showIfGranted = [this](bool granted) {
    if (granted && helpshift) helpshift->ShowConversation(PlayerFacts());
  };
  // The chat may only open if it is allowed to store files.
  auto& permissions = Platform::Provided<Platform::IPermissions>::Get();
  if (permissions.IsGranted(permissions.writeStorage)) return showIfGranted(true);
  permissions.Request(permissions.writeStorage, {this, showIfGranted});
}

// Callbacks wait in a queue because the chat's answer arrives separately, in
// CheckedConversationIsActive. Before Init the callback is discarded without being called.
void HelpshiftService::CheckForActiveConversation(std::function<void(bool)> callback) {
  if (!helpshift) return;
  onConversationActiveCheck.push_back(std::move(callback));
  helpshift->AskConversationActive();
}

/// The chat answers with ReceivedUnreadMessagesCount.
void HelpshiftService::GetConversationStatusAsync() {
  if (helpshift) helpshift->AskUnreadCount();
}

void HelpshiftService::UpdateDeviceTokensForPushNotifs() {
  if (!helpshift) return;
  const std::string& token = NotificationService::AndroidDeviceToken();
  Engine::Log::Info(std::string("Device Token for HelpShift: ") + (token.empty() ? "none" : "present"));
  // Without a token nothing is registered; a later token update runs this method again through
  // OnPushToken.
  if (!token.empty()) helpshift->RegisterPushToken(token);
}

void HelpshiftService::OnApplicationQuit() {
  // Logging out needs the pointer, so it comes before the pointer is cleared.
  LogoutPlayer();
  if (helpshift) helpshift->AppQuit();
  helpshift = nullptr;
}

// ---- from the chat

namespace {
/// `name` is the callback's name in the support provider's manual. Never log the text of a conversation.
void LogCallback(std::string_view name, const std::string& message = {}) {
  if (QIV::BuildInfo::Environment() != QIV::BuildEnvironment::Store)
    Engine::Log::Info("[HelpshiftCallbackReceiver] (" + std::string(name) + ") " + message);
}
}  // namespace

void HelpshiftService::SessionBegan() { LogCallback("helpshiftSessionBegan"); }
void HelpshiftService::SessionEnded() { LogCallback("helpshiftSessionEnded"); }
void HelpshiftService::UserReplied() { LogCallback("userRepliedToConversation"); }
void HelpshiftService::ReceivedInAppNotificationCount(int count) {
  LogCallback("didReceiveInAppNotificationCount", "Count: " + std::to_string(count));
}
void HelpshiftService::RateAppAlertAnswered(const std::string& result) {
  LogCallback("alertToRateAppAction", "Result: " + result);
}
void HelpshiftService::SatisfactionSurveyCompleted(const std::string& json) {
  LogCallback("userCompletedCustomerSatisfactionSurvey", "Data: " + json);
}

void HelpshiftService::NewConversationStarted() {
  LogCallback("newConversationStarted");
  ReportConversation(/*unreadCount=*/0, /*isNew=*/true);
}

void HelpshiftService::ConversationEnded() {
  LogCallback("conversationEnded", "Conversation has Ended");
  ReportConversation(/*unreadCount=*/0, /*isNew=*/false);
}

// With a count of 3, the listeners get unreadCount 3 and isNew false once the chat has said
// whether the conversation is active.
void HelpshiftService::ReceivedUnreadMessagesCount(int count) {
  LogCallback("didReceiveNotificationCount", "Count: " + std::to_string(count));
  ReportConversation(count, /*isNew=*/false);
}

/// The chat asks for facts about the player, to show them to the support staff.
void HelpshiftService::MetadataWanted() {
  LogCallback("updateMetaData");
  if (helpshift) helpshift->UpdateMetadata(PlayerFacts());
}

// One answer serves all waiting callbacks: if two checks were made before the first answer, both
// callbacks run on it, and the second answer finds the queue empty.
void HelpshiftService::CheckedConversationIsActive(bool active) {
  // The queue is emptied before the calls, so a callback may start another check: its entry waits
  // for the next answer and doesn't disturb this loop.
  for (const auto& callback : std::exchange(onConversationActiveCheck, {})) callback(active);
}

/// Asks the chat whether the conversation is active, then passes its status to the listeners.
void HelpshiftService::ReportConversation(int unreadCount, bool isNew) {
  CheckForActiveConversation([this, unreadCount, isNew](bool active) {
    OnConversationUpdated.CallListeners({.active = active, .unreadCount = unreadCount, .isNew = isNew});
  });
}

}  // namespace com::kvib::lib::helpshift
