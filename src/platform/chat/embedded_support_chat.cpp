#include "platform/chat/embedded_support_chat.h"

#include <algorithm>
#include <cctype>
#include <sstream>

#include "engine/app/app.h"
#include "engine/text/terms.h"
#include "platform/faults.h"
#include "platform/later.h"

namespace Platform {

namespace {
constexpr std::size_t keptMessages = 40;

struct Question {
  std::string question, answer;
  std::string keywords;  // lower case, separated by blanks
};

std::vector<Question> Questions() {
  std::vector<Question> questions;
  for (;;) {
    const std::string number = std::to_string(questions.size() + 1);
    const std::string& question = Engine::Terms::Get("Support/Question" + number);
    if (question.empty()) return questions;
    questions.push_back({question, Engine::Terms::Get("Support/Answer" + number),
                         Engine::Terms::Get("Support/Keywords" + number)});
  }
}

std::string AutomaticReply(std::string message) {
  for (char& c : message) c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
  std::string best = Engine::Terms::Get("Support/NoAnswer");
  int mostKeywords = 0;
  for (const Question& question : Questions()) {
    int found = 0;
    std::istringstream keywords(question.keywords);
    for (std::string keyword; keywords >> keyword;) found += message.find(keyword) != std::string::npos;
    if (found > mostKeywords) mostKeywords = found, best = question.answer;
  }
  return Engine::Terms::Get("Support/Automatic") + ' ' + best;
}
}  // namespace

std::unique_ptr<ISupportChat> ISupportChat::Embedded() { return std::make_unique<EmbeddedSupportChat>(); }

EmbeddedSupportChat* EmbeddedSupportChat::Current() {
  return dynamic_cast<EmbeddedSupportChat*>(&Provided<ISupportChat>::Get());
}

void EmbeddedSupportChat::LogIn(const User& user) {
  userId = user.id;
  ReplyLater();  // the last message may have no reply yet
}

void EmbeddedSupportChat::LogOut() {
  if (IsChatOpen()) {
    Prompts::Withdraw(chatPrompt);
    Tell(&Receiver::SessionEnded);
  }
  userId.clear();
}

void EmbeddedSupportChat::ShowFaqs() {
  Prompt prompt{
      .kind = Prompt::Kind::Help, .choices = {{"contact"}}, .defaultChoice = "close", .backChoice = "close"};
  for (const Question& one : Questions()) prompt.items.push_back({.title = one.question, .text = one.answer});
  Tell(&Receiver::SessionBegan);
  Prompts::Post(this, std::move(prompt), [this](const Prompt::Answer& answer) {
    Tell(&Receiver::SessionEnded);
    if (answer.choice != "contact") return;
    if (receiver) receiver->MetadataWanted();
    OpenChat();
  });
}

void EmbeddedSupportChat::ShowConversation(Metadata facts) {
  metadata = std::move(facts);
  OpenChat();
}

void EmbeddedSupportChat::UpdateMetadata(Metadata facts) {
  metadata = std::move(facts);
  if (IsChatOpen()) Prompts::Update(chatPrompt, ChatPrompt());
}

void EmbeddedSupportChat::AskConversationActive() {
  Tell([this](Receiver& to) { to.CheckedConversationIsActive(OwnConversation().active); });
}

void EmbeddedSupportChat::AskUnreadCount() {
  Tell([this](Receiver& to) { to.ReceivedUnreadMessagesCount(OwnConversation().unread); });
}

void EmbeddedSupportChat::Reply(const std::string& text) {
  if (!IsChatOpen())
    Tell([count = ++OwnConversation().unread](Receiver& to) { to.ReceivedInAppNotificationCount(count); });
  Add({.text = text});
}

void EmbeddedSupportChat::Resolve() {
  Conversation& conversation = OwnConversation();
  if (!conversation.active) return;
  conversation = {.userId = userId};
  conversations.Save();
  if (IsChatOpen()) Prompts::Update(chatPrompt, ChatPrompt());
  Tell(&Receiver::ConversationEnded);
}

EmbeddedSupportChat::Conversation& EmbeddedSupportChat::OwnConversation() {
  auto& all = conversations->all;
  const auto found = std::ranges::find(all, userId, &Conversation::userId);
  return found != all.end() ? *found : all.emplace_back(Conversation{.userId = userId});
}

Prompt EmbeddedSupportChat::ChatPrompt() {
  Prompt prompt{.kind = Prompt::Kind::Chat,
                .hasField = true,
                .choices = {{.name = "send", .closes = false}},
                .defaultChoice = "close",
                .backChoice = "close"};
  if (Engine::App::DebugBuild())  // players needn't see the metadata
    for (const auto& [key, value] : metadata)
      prompt.detail += (prompt.detail.empty() ? "" : "\n") + key + ": " + value;
  const Conversation& conversation = OwnConversation();
  for (const Message& message : conversation.messages)
    prompt.items.push_back({.text = message.text, .own = message.own});
  if (conversation.active) prompt.choices.push_back({"resolve"});
  return prompt;
}

void EmbeddedSupportChat::OpenChat() {
  if (IsChatOpen()) return;
  if (std::exchange(OwnConversation().unread, 0) > 0) {
    conversations.Save();
    AskUnreadCount();
  }
  Tell(&Receiver::SessionBegan);
  chatPrompt = Prompts::Post(this, ChatPrompt(), [this](const Prompt::Answer& answer) {
    if (answer.choice == "send") return Send(answer.text);
    Tell(&Receiver::SessionEnded);
    if (answer.choice == "resolve") Resolve();
  });
}

void EmbeddedSupportChat::Add(Message message) {
  auto& messages = OwnConversation().messages;
  messages.push_back(std::move(message));
  if (messages.size() > keptMessages) messages.erase(messages.begin());
  conversations.Save();
  if (IsChatOpen()) Prompts::Update(chatPrompt, ChatPrompt());
}

void EmbeddedSupportChat::Send(const std::string& text) {
  if (text.find_first_not_of(" \t\n") == std::string::npos) return;
  const bool continues = std::exchange(OwnConversation().active, true);
  Tell(continues ? &Receiver::UserReplied : &Receiver::NewConversationStarted);
  Add({.text = text, .own = true});
  ReplyLater();
}

/// Messages that follow each other closely get one reply.
void EmbeddedSupportChat::ReplyLater() {
  const auto unanswered = [this] {
    std::string text;
    for (const Message& message : OwnConversation().messages)
      text = message.own ? text + ' ' + message.text : "";
    return text;
  };
  if (unanswered().empty()) return;
  Later(this, replySeconds + Faults::Of(Service::Chat).Delay(), [this, unanswered] {
    if (const std::string text = unanswered(); !text.empty()) Reply(AutomaticReply(text));
  });
}

void EmbeddedSupportChat::Tell(std::function<void(Receiver&)> call) {
  Later(this, 0, [this, call = std::move(call)] {
    if (receiver) call(*receiver);
  });
}

}  // namespace Platform
