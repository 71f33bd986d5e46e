// Customer support: common questions, and one conversation for each player.
#pragma once
#include <string>
#include <utility>
#include <vector>

#include "engine/base/tracked.h"
#include "platform/provided.h"

namespace Platform {

class ISupportChat {
 public:
  /// These functions are called in a later frame, never inside a call to ISupportChat.
  class Receiver {
   public:
    /// Asks the receiver to call UpdateMetadata.
    virtual void MetadataWanted() = 0;
    virtual void NewConversationStarted() = 0;
    virtual void ConversationEnded() = 0;
    virtual void CheckedConversationIsActive(bool active) = 0;
    virtual void ReceivedUnreadMessagesCount(int count) = 0;

    // The receiver only logs these calls:
    virtual void SessionBegan() = 0;
    virtual void SessionEnded() = 0;
    virtual void UserReplied() = 0;
    /// `count` messages have arrived while the chat was closed.
    virtual void ReceivedInAppNotificationCount(int count) = 0;
    virtual void RateAppAlertAnswered(const std::string& result) = 0;
    virtual void SatisfactionSurveyCompleted(const std::string& json) = 0;

   protected:
    ~Receiver() = default;
  };
  struct User {
    std::string id{}, email{}, name{};
  };
  /// Facts about the player that the support staff sees beside the conversation, in this order.
  using Metadata = std::vector<std::pair<std::string, std::string>>;

  virtual ~ISupportChat() = default;
  /// If called again, replaces the receiver.
  virtual void Install(Engine::Ref<Receiver> receiver) = 0;
  /// The receiver gets no more calls.
  virtual void AppQuit() = 0;
  virtual void SetLanguage(std::string_view code) = 0;
  virtual void RegisterPushToken(const std::string& token) = 0;
  virtual void LogIn(const User& user) = 0;
  virtual void LogOut() = 0;

  virtual void ShowFaqs() = 0;
  virtual void ShowConversation(Metadata metadata) = 0;
  virtual void UpdateMetadata(Metadata metadata) = 0;
  /// The Receiver gets one answer for each call of AskConversationActive or AskUnreadCount.
  virtual void AskConversationActive() = 0;
  virtual void AskUnreadCount() = 0;

  /// See EmbeddedSupportChat.
  static std::unique_ptr<ISupportChat> Embedded();
};

}  // namespace Platform
