// The backend's messages to the player, such as lives that friends have sent.
#pragma once
#include <functional>
#include <list>
#include <memory>

#include "game/core/listeners/event_list.h"
#include "game/core/singleton.h"
#include "game/player/records/message_vo.h"
#include "game/services/messages/i_message_dao.h"

namespace com::kvib::lib::message {

/// The messages in the backend's format.
struct MessageModel {
  static void Describe(Engine::Description<MessageModel>& d);
  std::vector<vo::MessageVO> messages;
};

/// A pointer to a message is valid until that message is removed, or until the next Load or Clear.
class MessageService : public Vexo::Singleton<MessageService> {
 public:
  using MessageType = gen::message::enums::MessageType;

  EventList<> OnMessagesUpdated;

  /// Only the first call counts.
  void Initialize(std::unique_ptr<IMessageDAO> dao);
  /// A list that can't be read is reported, and the old one stays.
  void Load();
  void Clear() { messages.clear(); }

  const std::list<vo::MessageVO>& GetMessages() const { return messages; }
  std::vector<const vo::MessageVO*> GetMessages(MessageType type) const;
  const vo::MessageVO* GetFirstMessage(MessageType type) const;
  bool HasMessageOfType(MessageType type) const { return GetFirstMessage(type); }

  /// Removes messages from the list, then from the backend, and then calls `onDone`. Does nothing if they
  /// aren't in the list.
  void Remove(const vo::MessageVO* message, std::function<void()> onDone);
  void Remove(const std::vector<const vo::MessageVO*>& toRemove, std::function<void()> onDone);
  /// Removes the message until the next Load.
  void RemoveLocally(const vo::MessageVO* message);

 private:
  /// Removes `toRemove` from `messages`, and returns the ids of the removed messages.
  std::vector<std::string> RemoveFromList(const std::vector<const vo::MessageVO*>& toRemove);

  std::unique_ptr<IMessageDAO> messageDAO;
  std::list<vo::MessageVO> messages;
};

}  // namespace com::kvib::lib::message

namespace QIV {
using com::kvib::lib::message::MessageService;
}  // namespace QIV
