#include "game/services/messages/message_service.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "platform/crash_reports_for_tests.h"

namespace com::kvib::lib::message {
namespace {

class Messages : public testing::Test {
 protected:
  using Type = MessageService::MessageType;
  struct Store : IMessageDAO {
    std::string Load() override { return json; }
    void Remove(std::vector<std::string> ids, std::function<void()> onDone) override {
      removals.push_back(ids), done = onDone;
    }
    std::string json =
        R"({"messages":[{"messageType":"SendLives","id":"1","payload":"{\"playfabId\":\"ADA\"}"},
      {"messageType":"CollectionEvent","id":"2","payload":"{broken"},{"messageType":"SendLives","id":"3"}]})";
    std::vector<std::vector<std::string>> removals;
    std::function<void()> done;
  };

  Messages() {
    messages.Initialize(std::unique_ptr<IMessageDAO>(store));
    messages.Load();
    messages.OnMessagesUpdated.RegisterListener(Engine::Listen<&Messages::Updated>(this));
  }
  void Updated() { calls += "updated "; }

  Engine::TestWorld world;
  MessageService& messages = MessageService::Instance();
  Store* store = new Store;  // the service owns it
  std::string calls;
};

// Messages 1 and 3 are lives from friends, and 2 is about an event and has a payload that can't be read.
TEST_F(Messages, APayloadKeepsTheTypeThatItWasFirstReadAs) {
  using qiv::vo::message::CollectionEventMessagePayloadVO, qiv::vo::message::SendLivesMessagePayloadVO;
  const auto* gift = messages.GetFirstMessage(Type::SendLives);
  EXPECT_EQ(gift->Payload<SendLivesMessagePayloadVO>()->playfabId, "ADA");
  EXPECT_THROW(gift->Payload<CollectionEventMessagePayloadVO>(), std::bad_any_cast);
  EXPECT_FALSE(messages.GetFirstMessage(Type::CollectionEvent)->Payload<CollectionEventMessagePayloadVO>());
}

// At each call of OnMessagesUpdated, the fixture adds "updated " to `calls`.
TEST_F(Messages, AMessageOfUnknownTypeChangesNothingAndAnEmptyTextRemovesAll) {
  CrashReportsForTests reports;
  // The type is unknown because of its small letters: it should be "SendLives".
  store->json = R"({"messages":[{"messageType":"sendlives","id":"4"}]})";
  messages.Load();
  EXPECT_EQ(messages.GetMessages().size(), 3u) << "the three messages from before must stay";
  EXPECT_EQ(calls, "");
  EXPECT_TRUE(reports.Take().at(0).ends_with("Couldn't cast sendlives to a MessageType enum"));
  store->json = "";
  messages.Load();
  EXPECT_FALSE(messages.HasMessageOfType(Type::SendLives));
  EXPECT_EQ(calls, "updated ");
}

// Messages 1 and 3 are lives from friends, and 2 is about an event. At each call of OnMessagesUpdated, the
// fixture adds "updated " to `calls`.
TEST_F(Messages, SeveralMessagesAreRemovedFromTheBackendInOneCall) {
  const vo::MessageVO copy = *messages.GetFirstMessage(Type::CollectionEvent);
  // A copy isn't in the list, so it is ignored, here and below.
  messages.Remove(&copy, [&] { calls += "never "; });
  const auto gifts = messages.GetMessages(Type::SendLives);
  messages.Remove({gifts[1], &copy, nullptr, gifts[0]}, [&] { calls += "done"; });
  EXPECT_EQ(store->removals, (std::vector<std::vector<std::string>>{{"3", "1"}}));
  EXPECT_EQ(messages.GetMessages().size(), 1u);
  EXPECT_EQ(calls, "");
  store->done();
  EXPECT_EQ(calls, "updated done");
}

TEST_F(Messages, APointerToAMessageStaysValidWhenAnotherMessageIsRemoved) {
  const auto* eventMessage = messages.GetFirstMessage(Type::CollectionEvent);
  messages.RemoveLocally(messages.GetFirstMessage(Type::SendLives));
  messages.Remove(eventMessage, {});
  EXPECT_EQ(store->removals, (std::vector<std::vector<std::string>>{{"2"}}))
      << "the event's message must be removed, though the one before it is gone";
  EXPECT_EQ(messages.GetMessages().size(), 1u);
}

}  // namespace
}  // namespace com::kvib::lib::message
