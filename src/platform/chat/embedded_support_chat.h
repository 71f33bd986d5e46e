// A support chat without staff: shows common questions, and replies automatically.
#pragma once
#include <optional>

#include "platform/chat/support_chat.h"
#include "platform/prompt.h"
#include "platform/stored_record.h"

namespace Platform {

/// Questions, answers and keywords are the terms "Support/Question1", "Support/Answer1", "Support/Keywords1",
/// and so on. A message gets the answer with the most matching keywords. Conversations are kept in
/// support.json. The Faults of Service::Chat can delay the answers, but not make them fail.
class EmbeddedSupportChat : public Engine::Tracked, public ISupportChat {
 public:
  static constexpr double replySeconds = 6;
  /// Null when another provider is in use.
  static EmbeddedSupportChat* Current();

  void Install(Engine::Ref<Receiver> newReceiver) override { receiver = newReceiver; }
  void AppQuit() override { receiver = nullptr; }
  /// Nothing to do: the terms follow the game's language.
  void SetLanguage(std::string_view) override {}
  /// Nothing to do: a desktop gets no push notifications.
  void RegisterPushToken(const std::string&) override {}
  void LogIn(const User& user) override;
  void LogOut() override;

  void ShowFaqs() override;
  void ShowConversation(Metadata newMetadata) override;
  void UpdateMetadata(Metadata newMetadata) override;
  void AskConversationActive() override;
  void AskUnreadCount() override;

  // For tests and the debug menu, which act as the support team:
  void Reply(const std::string& text);
  /// Ends the conversation.
  void Resolve();

 private:
  struct Message {
    static void Describe(Engine::Description<Message>& d) { d.Fields<&Message::text, &Message::own>(); }
    std::string text;
    bool own = false;  // written by the player
  };
  struct Conversation {
    static void Describe(Engine::Description<Conversation>& d) {
      using C = Conversation;
      d.Fields<&C::userId, &C::messages, &C::unread, &C::active>();
    }
    std::string userId{};
    std::vector<Message> messages{};
    int unread = 0;
    bool active = false;
  };
  struct Conversations {
    static void Describe(Engine::Description<Conversations>& d) { d.Fields<&Conversations::all>(); }
    std::vector<Conversation> all;
  };

  Conversation& FindOrAddConversation();
  bool IsChatOpen() const { return chatPrompt && Prompts::IsOpen(chatPrompt); }
  Prompt MakeChatPrompt();
  void OpenChat();
  void AddMessage(Message message);
  void SendPlayerMessage(const std::string& text);
  std::string UnansweredText();
  void ReplyLater();
  void TellReceiver(std::function<void(Receiver&)> call);

  Engine::Ref<Receiver> receiver;
  std::string userId;
  Metadata metadata;
  StoredRecord<Conversations> conversations{"support.json"};
  Prompts::Id chatPrompt = 0;
};

}  // namespace Platform
