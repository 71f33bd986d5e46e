// The messages that the backend keeps for the player, and their payloads.
#pragma once
#include <any>

#include "engine/describe/description.h"
#include "engine/describe/json.h"

namespace com::kvib::gen::message::enums {
enum class MessageType : std::int32_t { SendLives, DailyChallenge, CollectionEvent };
Engine::Enum<MessageType::SendLives, MessageType::CollectionEvent> Names(MessageType);
}  // namespace com::kvib::gen::message::enums

namespace com::kvib::lib::message::vo {

struct MessagePayloadBaseVO {};

struct MessageVO {
  static void Describe(Engine::Description<MessageVO>& d);
  /// Throws if the type of the message is unknown.
  void AfterRead();

  const std::string& Id() const { return id; }
  gen::message::enums::MessageType MessageType() const { return type; }
  /// Parses the payload at the first call; null if it is empty or unreadable. Later calls with another T
  /// throw std::bad_any_cast.
  template <std::derived_from<MessagePayloadBaseVO> T>
  T* Payload() const {
    if (!deserializedPayload.has_value()) {
      T parsed;
      if (!ReadPayload(&parsed, Engine::TypeOf<T>())) return nullptr;
      deserializedPayload = std::move(parsed);
    }
    return &std::any_cast<T&>(deserializedPayload);
  }

 private:
  bool ReadPayload(void* record, const Engine::ValueType& payloadType) const;

  std::string messageType, id;
  std::string payload;  // JSON text
  gen::message::enums::MessageType type{};
  mutable std::any deserializedPayload;
};

}  // namespace com::kvib::lib::message::vo

namespace com::kvib::qiv::vo::message {

/// Names the friend who has sent a life.
struct SendLivesMessagePayloadVO : lib::message::vo::MessagePayloadBaseVO {
  static void Describe(Engine::Description<SendLivesMessagePayloadVO>& d);
  std::string facebookId, playfabId;
};

struct CollectionEventParticipantMessageVO {
  static void Describe(Engine::Description<CollectionEventParticipantMessageVO>& d);
  std::string ToString() const;
  std::string facebookId, playfabId;
  int collectedItems = 0;
};

/// The player's group in a collection event.
struct CollectionEventMessagePayloadVO : lib::message::vo::MessagePayloadBaseVO {
  static void Describe(Engine::Description<CollectionEventMessagePayloadVO>& d);
  std::string id;                                                 // of the event
  std::vector<int> collectedRewards;                              // indices into the event's rewards
  std::vector<CollectionEventParticipantMessageVO> participants;  // the other players
};

}  // namespace com::kvib::qiv::vo::message

namespace QIV {
using com::kvib::gen::message::enums::MessageType;
using com::kvib::qiv::vo::message::CollectionEventMessagePayloadVO;
using com::kvib::qiv::vo::message::SendLivesMessagePayloadVO;
}  // namespace QIV
