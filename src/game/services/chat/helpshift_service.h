// Customer support: the FAQ, and the player's conversation.
#pragma once
#include <functional>

#include "game/core/listeners/event_list.h"
#include "game/core/singleton.h"
#include "platform/chat/support_chat.h"

namespace com::kvib::lib::helpshift {

struct ConversationStatus {
  bool active = false;
  int unreadCount = 0;
  bool isNew = false;  // the player has just started the conversation
};

/// Before Init and after OnApplicationQuit every operation does nothing.
class HelpshiftService : public Vexo::Singleton<HelpshiftService>, public Platform::ISupportChat::Receiver {
 public:
  /// Init removes all listeners.
  EventList<ConversationStatus> OnConversationUpdated{1};

  void Init();
  void LoginPlayer(const std::string& userId, const std::string& userName);
  void LogoutPlayer();
  void SetLanguage(std::string_view languageCode);
  /// These two functions show the offline notice if the device is offline.
  void ShowFAQ();
  void ShowConversation();
  /// Asks the support chat whether a conversation is active, and passes the answer to `callback`.
  void CheckForActiveConversation(std::function<void(bool active)> callback);
  /// The answer arrives through OnConversationUpdated.
  void GetConversationStatusAsync();
  void UpdateDeviceTokensForPushNotifs();
  void OnApplicationQuit();

 private:
  void MetadataWanted() override;
  void NewConversationStarted() override;
  void ConversationEnded() override;
  void ReceivedUnreadMessagesCount(int count) override;
  void CheckedConversationIsActive(bool active) override;
  void SessionBegan() override;
  void SessionEnded() override;
  void UserReplied() override;
  void ReceivedInAppNotificationCount(int count) override;
  void RateAppAlertAnswered(const std::string& result) override;
  void SatisfactionSurveyCompleted(const std::string& json) override;

  void ReportConversation(int unreadCount, bool isNew);
  void OnPushToken(const std::string&) { UpdateDeviceTokensForPushNotifs(); }

  Platform::ISupportChat* helpshift = nullptr;
  std::vector<std::function<void(bool)>> onConversationActiveCheck;
};

}  // namespace com::kvib::lib::helpshift

namespace QIV {
using com::kvib::lib::helpshift::ConversationStatus;
using com::kvib::lib::helpshift::HelpshiftService;
}  // namespace QIV
