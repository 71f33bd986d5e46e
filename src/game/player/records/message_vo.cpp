/*
 * Describes messages and their payloads, which are read in two stages. AfterRead resolves the
 * type's name as soon as the message is read, but the payload stays JSON text until Payload asks
 * for it through ReadPayload.
 */
#include "game/player/records/message_vo.h"

#include <stdexcept>

#include "engine/base/log.h"

namespace com::kvib::lib::message::vo {

// Leaves out type and deserializedPayload, which are derived from messageType and payload.
void MessageVO::Describe(Engine::Description<MessageVO>& d) {
  using T = MessageVO;
  d.Fields<&T::messageType, &T::id, &T::payload>();
}

void MessageVO::AfterRead() {
  // The lookup goes by the enumerator's name, such as "SendLives", so renaming an enumerator
  // changes which messages are accepted.
  const auto knownType = Engine::NamesOf<gen::message::enums::MessageType>::Value(messageType);
  if (!knownType) throw std::runtime_error("Couldn't cast " + messageType + " to a MessageType enum");
  type = *knownType;
}

/// Parses the payload into `record`, an object of the type `payloadType`. Returns false if the payload is
/// empty or can't be read.
bool MessageVO::ReadPayload(void* record, const Engine::ValueType& payloadType) const {
  if (payload.empty()) return false;
  try {
    // A failure may leave the record partly filled. Payload therefore parses into a local object
    // and caches it only on success, so an unreadable payload is parsed, and logged, again at the
    // next call.
    Engine::Detail::FromJsonText(record, payloadType, payload);
    return true;
  } catch (const std::exception& fault) {
    Engine::Log::Warning("The payload of the message " + id + " can't be read: " + fault.what());
    return false;
  }
}

}  // namespace com::kvib::lib::message::vo

namespace com::kvib::qiv::vo::message {

void SendLivesMessagePayloadVO::Describe(Engine::Description<SendLivesMessagePayloadVO>& d) {
  using T = SendLivesMessagePayloadVO;
  d.Fields<&T::facebookId, &T::playfabId>();
}

void CollectionEventParticipantMessageVO::Describe(
    Engine::Description<CollectionEventParticipantMessageVO>& d) {
  using T = CollectionEventParticipantMessageVO;
  d.Fields<&T::facebookId, &T::playfabId, &T::collectedItems>();
}

std::string CollectionEventParticipantMessageVO::ToString() const {
  return "collectedEventItems: " + std::to_string(collectedItems) + ", playfabId: " + playfabId +
         ", facebookId: " + facebookId;
}

void CollectionEventMessagePayloadVO::Describe(Engine::Description<CollectionEventMessagePayloadVO>& d) {
  using T = CollectionEventMessagePayloadVO;
  d.Fields<&T::id, &T::collectedRewards, &T::participants>();
}

}  // namespace com::kvib::qiv::vo::message
