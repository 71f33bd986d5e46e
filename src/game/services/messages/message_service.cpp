/*
 * Keeps the player's messages in memory and in step with the store behind IMessageDAO. Load
 * replaces the whole list, the getters give access to it, and both Remove overloads take messages
 * out of it before asking the store to do the same. OnMessagesUpdated fires after a successful
 * load, and after a removal once the store has called back.
 */
#include "game/services/messages/message_service.h"

#include <algorithm>

#include "engine/base/stack.h"
#include "platform/crash_reports.h"

namespace com::kvib::lib::message {

void MessageModel::Describe(Engine::Description<MessageModel>& d) { d.Fields<&MessageModel::messages>(); }

void MessageService::Initialize(std::unique_ptr<IMessageDAO> dao) {
  if (!messageDAO) messageDAO = std::move(dao);
}

void MessageService::Load() {
  if (!messageDAO) return;
  // Parsing goes into a local model, so an exception leaves `messages` as it was. An empty text
  // isn't an error: it empties the list.
  MessageModel loaded;
  try {
    if (const std::string json = messageDAO->Load(); !json.empty()) Engine::FromJsonText(loaded, json);
  } catch (const std::exception& fault) {
    return Platform::ReportCrash("Was not able to load the messages", fault.what(), Engine::StackOfThrow());
  }
  messages.assign(std::move_iterator(loaded.messages.begin()), std::move_iterator(loaded.messages.end()));
  OnMessagesUpdated.CallListeners();
}

std::vector<const vo::MessageVO*> MessageService::GetMessages(MessageType type) const {
  std::vector<const vo::MessageVO*> found;
  for (const vo::MessageVO& message : messages)
    if (message.MessageType() == type) found.push_back(&message);
  return found;
}

const vo::MessageVO* MessageService::GetFirstMessage(MessageType type) const {
  const auto found = std::ranges::find(messages, type, &vo::MessageVO::MessageType);
  return found == messages.end() ? nullptr : &*found;
}

void MessageService::Remove(const vo::MessageVO* message, std::function<void()> onDone) {
  Remove(std::vector{message}, std::move(onDone));
}

void MessageService::Remove(const std::vector<const vo::MessageVO*>& toRemove, std::function<void()> onDone) {
  std::vector<std::string> ids = RemoveFromList(toRemove);
  if (ids.empty()) return;
  // `messageDAO` can't be null here: there are ids only if Load has filled the list, which needs
  // it.
  messageDAO->Remove(std::move(ids), [this, onDone = std::move(onDone)] {
    OnMessagesUpdated.CallListeners();
    if (onDone) onDone();
  });
}

// The returned ids are dropped, so the store isn't told and OnMessagesUpdated doesn't fire.
void MessageService::RemoveLocally(const vo::MessageVO* message) { RemoveFromList({message}); }

std::vector<std::string> MessageService::RemoveFromList(const std::vector<const vo::MessageVO*>& toRemove) {
  std::vector<std::string> ids;
  for (const vo::MessageVO* message : toRemove) {
    // Only compare addresses: the message may already have been deleted. Removing one message doesn't move
    // the others, as `messages` is a std::list.
    const auto found =
        std::ranges::find_if(messages, [message](const vo::MessageVO& listed) { return &listed == message; });
    if (found == messages.end()) continue;
    // Copied, because the erase destroys the message that `found` points to. If two messages share
    // the id "a" and both are to be removed, the first pass erases both, the second finds nothing,
    // and "a" is returned once.
    const std::string id = found->Id();
    // The backend removes all messages with this id, so do the same here.
    std::erase_if(messages, [&id](const vo::MessageVO& listed) { return listed.Id() == id; });
    ids.push_back(id);
  }
  return ids;
}

}  // namespace com::kvib::lib::message
