/*
 * Plays both sides of a support conversation inside the game: prompts show the questions and the
 * chat, and a keyword search over the terms writes the replies. A player's message is stored by
 * AddMessage, which also redraws an open chat, and then starts a timer whose callback answers the
 * text written since the last reply. The conversation is looked up by the current userId whenever
 * it is needed. News for the game goes through TellReceiver into a later frame, except the request
 * for metadata, which has to be met before the chat is built.
 */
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
constexpr std::size_t maxMessages = 40;
/// The answer of a window that was closed without a choice.
constexpr const char* closedWithoutChoice = "close";

struct Question {
  std::string question, answer;
  std::string keywords;  // lower case, separated by blanks
};

/// Reads the terms "Support/Question1", "Support/Question2" and so on, until one is missing.
std::vector<Question> LoadQuestions() {
  std::vector<Question> questions;
  for (;;) {
    const std::string number = std::to_string(questions.size() + 1);
    const std::string& question = Engine::Terms::Get("Support/Question" + number);
    if (question.empty()) return questions;
    questions.push_back({question, Engine::Terms::Get("Support/Answer" + number),
                         Engine::Terms::Get("Support/Keywords" + number)});
  }
}

/// Returns the answer with the most keywords that occur in the message.
std::string AutomaticReply(std::string message) {
  // The cast to unsigned char matters, as tolower is undefined for negative values, which the
  // bytes of a UTF-8 letter can have.
  for (char& c : message) c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
  std::string bestAnswer = Engine::Terms::Get("Support/NoAnswer");
  int mostMatches = 0;
  for (const Question& question : LoadQuestions()) {
    int matches = 0;
    // Keywords also match inside words: "ad" counts in "loading". A keyword listed twice counts
    // twice.
    std::istringstream keywords(question.keywords);
    for (std::string keyword; keywords >> keyword;)
      if (message.find(keyword) != std::string::npos) ++matches;
    // A question without a match can't win, so NoAnswer stays if no keyword occurs. On a tie the
    // earlier question wins: with 2, 3 and 3 matches, the second question's answer is returned.
    if (matches <= mostMatches) continue;
    mostMatches = matches;
    bestAnswer = question.answer;
  }
  return Engine::Terms::Get("Support/Automatic") + ' ' + bestAnswer;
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
    TellReceiver(&Receiver::SessionEnded);
  }
  userId.clear();
}

void EmbeddedSupportChat::ShowFaqs() {
  Prompt prompt{.kind = Prompt::Kind::Help,
                .choices = {{"contact"}},
                .defaultChoice = closedWithoutChoice,
                .backChoice = closedWithoutChoice};
  for (const Question& question : LoadQuestions())
    prompt.items.push_back({.title = question.question, .text = question.answer});
  TellReceiver(&Receiver::SessionBegan);
  Prompts::Post(this, std::move(prompt), [this](const Prompt::Answer& answer) {
    TellReceiver(&Receiver::SessionEnded);
    if (answer.choice != "contact") return;
    // Called directly instead of through TellReceiver, because OpenChat builds the prompt right
    // afterwards, and in debug builds that shows the metadata.
    if (receiver) receiver->MetadataWanted();  // the game now calls UpdateMetadata
    OpenChat();
  });
}

void EmbeddedSupportChat::ShowConversation(Metadata newMetadata) {
  metadata = std::move(newMetadata);
  OpenChat();
}

void EmbeddedSupportChat::UpdateMetadata(Metadata newMetadata) {
  metadata = std::move(newMetadata);
  if (IsChatOpen()) Prompts::Update(chatPrompt, MakeChatPrompt());
}

void EmbeddedSupportChat::AskConversationActive() {
  // The conversation is looked up when the later call runs, so the receiver hears the state of
  // that moment, not of the request.
  TellReceiver([this](Receiver& to) { to.CheckedConversationIsActive(FindOrAddConversation().active); });
}

void EmbeddedSupportChat::AskUnreadCount() {
  TellReceiver([this](Receiver& to) { to.ReceivedUnreadMessagesCount(FindOrAddConversation().unread); });
}

void EmbeddedSupportChat::Reply(const std::string& text) {
  if (!IsChatOpen()) {
    // The count is copied into the later call, so two replies to a closed chat report 1 and then
    // 2, even if both calls run after the second reply.
    const int unread = ++FindOrAddConversation().unread;  // AddMessage saves it
    TellReceiver([unread](Receiver& to) { to.ReceivedInAppNotificationCount(unread); });
  }
  AddMessage({.text = text});
}

void EmbeddedSupportChat::Resolve() {
  Conversation& conversation = FindOrAddConversation();
  // Without this check, resolving twice would report ConversationEnded twice.
  if (!conversation.active) return;
  conversation = {.userId = userId};  // the next conversation begins without messages
  conversations.Save();
  if (IsChatOpen()) Prompts::Update(chatPrompt, MakeChatPrompt());
  TellReceiver(&Receiver::ConversationEnded);
}

/// Returns the conversation of the player who is logged in.
EmbeddedSupportChat::Conversation& EmbeddedSupportChat::FindOrAddConversation() {
  // The returned reference points into a vector, so adding a conversation for another id can
  // invalidate it. A new entry isn't saved here; it reaches the file with the next Save.
  auto& all = conversations->all;
  const auto found = std::ranges::find(all, userId, &Conversation::userId);
  return found != all.end() ? *found : all.emplace_back(Conversation{.userId = userId});
}

Prompt EmbeddedSupportChat::MakeChatPrompt() {
  // Builds the whole window from the current state, so callers must change the conversation or
  // metadata first and then pass the result to Prompts::Post or Prompts::Update.
  Prompt prompt{.kind = Prompt::Kind::Chat,
                .hasField = true,
                .choices = {{.name = "send", .closes = false}},
                .defaultChoice = closedWithoutChoice,
                .backChoice = closedWithoutChoice};
  if (Engine::App::DebugBuild())  // players needn't see the metadata
    for (const auto& [key, value] : metadata)
      prompt.detail += (prompt.detail.empty() ? "" : "\n") + key + ": " + value;
  const Conversation& conversation = FindOrAddConversation();
  for (const Message& message : conversation.messages)
    prompt.items.push_back({.text = message.text, .isFromPlayer = message.own});
  // Offered just for an active conversation, as Resolve ignores others.
  if (conversation.active) prompt.choices.push_back({"resolve"});
  return prompt;
}

void EmbeddedSupportChat::OpenChat() {
  // A second prompt would overwrite chatPrompt, and the first could then no longer be updated or
  // withdrawn.
  if (IsChatOpen()) return;
  int& unread = FindOrAddConversation().unread;
  if (unread > 0) {
    unread = 0;
    conversations.Save();
    AskUnreadCount();  // tells the game that no message is unread
  }
  TellReceiver(&Receiver::SessionBegan);
  chatPrompt = Prompts::Post(this, MakeChatPrompt(), [this](const Prompt::Answer& answer) {
    if (answer.choice == "send") return SendPlayerMessage(answer.text);  // the chat stays open
    TellReceiver(&Receiver::SessionEnded);
    if (answer.choice == "resolve") Resolve();
  });
}

void EmbeddedSupportChat::AddMessage(Message message) {
  auto& messages = FindOrAddConversation().messages;
  messages.push_back(std::move(message));
  // Each call adds one message and removes at most one: the 41st pushes out the first.
  if (messages.size() > maxMessages) messages.erase(messages.begin());
  conversations.Save();
  if (IsChatOpen()) Prompts::Update(chatPrompt, MakeChatPrompt());
}

void EmbeddedSupportChat::SendPlayerMessage(const std::string& text) {
  // Blank messages are dropped before they can start a conversation or a reply.
  if (text.find_first_not_of(" \t\n") == std::string::npos) return;
  Conversation& conversation = FindOrAddConversation();
  // Must read `active` before it is set below, as the old value tells whether this message begins
  // a conversation.
  TellReceiver(conversation.active ? &Receiver::UserReplied : &Receiver::NewConversationStarted);
  // Set before AddMessage, which saves the record and redraws the chat, now with the choice
  // "resolve".
  conversation.active = true;
  AddMessage({.text = text, .own = true});
  ReplyLater();  // with an automatic reply
}

/// Returns what the player has written since the last reply.
std::string EmbeddedSupportChat::UnansweredText() {
  std::string text;
  for (const Message& message : FindOrAddConversation().messages) {
    const bool isReply = !message.own;
    // A reply discards what came before it: "hi", a reply, "no sound", "help" gives " no sound
    // help". The blank keeps the words of two messages apart. The result is empty exactly when the
    // last message is a reply or there are no messages.
    text = isReply ? "" : text + ' ' + message.text;
  }
  return text;
}

/// Messages that follow each other closely get one reply.
void EmbeddedSupportChat::ReplyLater() {
  if (UnansweredText().empty()) return;
  // Each message starts its own timer. Without a fault delay, messages at seconds 0 and 4 are both
  // answered at second 6, and the timer that ends at second 10 finds no text left.
  CallAfter(this, replySeconds + Faults::Of(Service::Chat).Delay(), [this] {
    // An earlier call may have replied already.
    if (const std::string text = UnansweredText(); !text.empty()) Reply(AutomaticReply(text));
  });
}

/// Calls a function of the receiver in a later frame.
void EmbeddedSupportChat::TellReceiver(std::function<void(Receiver&)> call) {
  // The receiver is checked when the call runs, so calls still waiting when AppQuit clears it are
  // dropped.
  CallLater(this, [this, call = std::move(call)] {
    if (receiver) call(*receiver);
  });
}

}  // namespace Platform
