/*
 * Checks that the analytics service starts its client exactly once, with the first configuration
 * and the first player id that count. A fake client appends its starts and stops to a string, so
 * one comparison at the end covers their number, order and arguments. Each case stores an id or an
 * empty text, initializes the service twice, announces further ids and then quits the app.
 */
#include "game/services/delta_dna_service.h"

#include <gtest/gtest.h>

#include "engine/app/app.h"
#include "engine/system/settings.h"
#include "game/player/records/user_data.h"

namespace com::kvib::lib::deltadna {
namespace {

struct Client : Platform::IAnalytics {
  explicit Client(std::string& said) : said(said) {}
  bool HasStarted() const override { return started; }
  void Start(const Configuration& configuration, const std::string& playerId) override {
    started = true;
    said += "starts " + configuration.developmentKey + " for " + playerId + ' ';
  }
  void Record(const Event&) override {}
  void Stop() override { started = false, said += "stops "; }
  // Refers to the test's own string, which stays readable after the client is handed over and so
  // must outlive it.
  std::string& said;
  bool started = false;
};

// The client of this analytics service notes its calls in `said`.
TEST(DeltaDNAService, StartsOnceThePlayersIdIsKnown) {
  const struct {
    const char* name;
    const char *storedId, *expectedCalls;
  } cases[] = {{"a player from an earlier run", "A1", "starts key for A1 stops "},
               {"a new player", "", "starts key for B2 stops "}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Engine::State state;
    std::string said;
    Platform::Provided<Platform::IAnalytics>::Use(std::make_unique<Client>(said));
    Engine::Settings::SetText("PlayfabId", c.storedId);
    auto& service = DeltaDNAService::Instance();
    // Comes before any configuration, so this id must leave no trace: the new player starts as B2.
    QIV::Backend::UserData::OnPlayfabIdSet().CallListeners("too early");
    service.Initialize({.developmentKey = "key", .liveKey = {}, .collectAddress = {}});
    // Neither a second start nor another player may start the client again.
    service.Initialize({.developmentKey = "another", .liveKey = {}, .collectAddress = {}});
    QIV::Backend::UserData::OnPlayfabIdSet().CallListeners("B2");
    QIV::Backend::UserData::OnPlayfabIdSet().CallListeners("C3");
    // Quitting must add the single "stops " that ends both expected texts.
    Engine::App::OnQuit()();
    EXPECT_EQ(said, c.expectedCalls);
  }
}

}  // namespace
}  // namespace com::kvib::lib::deltadna
