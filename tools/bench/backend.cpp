// Measures the embedded backend in this process and over HTTP. Its database is among the temporary files.
#include <nlohmann/json.hpp>
#include <thread>

#include "backend/http_server.h"
#include "bench/bench.h"
#include "engine/app/content.h"
#include "engine/system/clock.h"
#include "engine/system/crypto.h"
#include "engine/system/files.h"
#include "engine/system/post.h"
#include "platform/addresses.h"
#include "platform/backend/account.h"

namespace {

using Engine::HttpCall, Engine::HttpRequest;

// `CreateAccount` lets a device number that is still unknown log in too. With an empty address
// only the path remains, which is enough for calls that go straight to `Answer`.
HttpCall LoginCall(const std::string& address, int device) {
  return {.address = address + "/Client/LoginWithAndroidDeviceID",
          .body = R"({"CreateAccount":true,"InfoRequestParameters":{},"AndroidDeviceId":")" +
                  std::to_string(device) + "\"}"};
}

// Turns a failed call into an exception, so that no figure counts it as work done. The result
// refers into `reply`, which must outlive its use.
const std::string& BodyOrThrow(const Engine::HttpReply& reply) {
  if (!reply.error.empty()) throw std::runtime_error(reply.error + ' ' + reply.body);
  return reply.body;
}

// Throws if the login failed or a field is missing. The ticket is a copy, so the reply may go
// afterwards.
std::string TicketOf(const Engine::HttpReply& login) {
  return nlohmann::json::parse(BodyOrThrow(login)).at("data").at("SessionTicket");
}

/// Each call has a new action id.
HttpCall AddCoinCall(const std::string& address, const std::string& ticket) {
  return {.address = address + "/Client/ExecuteCloudScript",
          .headers = {{"X-Authorization", ticket}, {"Content-Type", "application/json"}},
          .body = R"({"FunctionName":"addCurrencyV2","FunctionParameter":{"Currency":"CO","Amount":1},)"
                  R"("CustomTags":{"actionId":")" +
                  Engine::Crypto::Hex(Engine::Crypto::RandomBytes(16)) + "\"}}"};
}

void WaitALittle() {
  std::this_thread::sleep_for(std::chrono::microseconds(100));
  Engine::RunPosted();
}

// The reply belongs to `request`, so finish with it before assigning a new call to the same
// request.
const Engine::HttpReply& WaitForReply(const HttpRequest& request) {
  while (!request.Done()) WaitALittle();
  return request.Reply();
}

/// How long a frame waits while the first login starts the backend, with its catalog and its database.
const Bench::Figure backendInFrame(
    "backend: delay of the frame in which it starts", "ms", Bench::AtMost(2), [] {
      Engine::OpenContent();
      // Comes before the clock starts, so that making the keys doesn't count towards the delay.
      Platform::EmbeddedBackend::Options::For(Engine::Files::SharedFolder());  // creates the backend's keys
      const double start = Engine::Clock::RealSeconds();
      const HttpRequest login = HttpRequest::Start(LoginCall(Platform::Addresses::Backend(), 1));
      // Only starting the request is timed, as that is what holds up a frame. The wait for the
      // reply comes after, and `TicketOf` throws if the login failed, so a broken start can't pass
      // as a quick one.
      const double taken = Engine::Clock::RealSeconds() - start;
      TicketOf(WaitForReply(login));
      return taken * 1000;
    });

const Bench::Figure servedCalls(
    "backend: write requests from 8 clients at a time", "1/s", Bench::AtLeast(500), [] {
      constexpr int clients = 8, calls = 2000;
      Engine::OpenContent();
      const std::string& folder = Engine::Files::SharedFolder();
      const Served::HttpServer server(0, Platform::EmbeddedBackend::Options::For(folder), {});
      std::string tickets[clients];
      HttpRequest requests[clients];
      // Logs in one client after the other before the clock starts. Each slot then holds a
      // finished login, so the first wait on it in the loop below returns at once.
      for (int i = 0; i < clients; ++i) {
        requests[i] = HttpRequest::Start(LoginCall(server.Address(), i));
        tickets[i] = TicketOf(WaitForReply(requests[i]));
      }
      const double start = Engine::Clock::RealSeconds();
      // Clients take turns: calls 0 to 7 fill the eight slots, and call 8 waits for the reply to
      // call 0 before it reuses slot 0. So at most eight calls are under way, and each client
      // sends 250.
      for (int call = 0; call < calls; ++call) {
        BodyOrThrow(WaitForReply(requests[call % clients]));
        requests[call % clients] = HttpRequest::Start(AddCoinCall(server.Address(), tickets[call % clients]));
      }
      // Collects the last eight replies before the clock is read, so that all 2000 calls are
      // complete. The limit of 500 per second allows them 4 s.
      for (const HttpRequest& request : requests) BodyOrThrow(WaitForReply(request));
      return calls / (Engine::Clock::RealSeconds() - start);
    });

/// Adds accounts. Each account has a row in the tables `links`, `sessions` and `actions`.
void AddAccounts(const Platform::EmbeddedBackend::Options& options, int count) {
  const auto title = Platform::Backend::Title::Read(options.titleFiles);
  const auto database = Platform::EmbeddedBackend::OpenDatabase(options.databasePath);
  // One transaction for all rows, as committing each of up to 99,999 accounts separately would
  // take far longer.
  Engine::Database::Transaction transaction(*database);
  for (int i = 0; i < count; ++i) {
    const auto account = Platform::Backend::Account::Make(*database, title, /*now=*/0);
    const std::string id = account.PlayFabId();
    database->Run("INSERT INTO links VALUES ('android', ?, ?)", id, account.Number());
    database->Run("INSERT INTO sessions VALUES (?, ?, 0)", id, account.Number());
    database->Run("INSERT INTO actions VALUES (?, 1, ?, '{}')", account.Number(), id);
  }
  transaction.Commit();
}

const Bench::Figure manyAccounts(
    "backend: slowdown from 10 to 100,000 accounts", "times", Bench::AtMost(1.5), [] {
      Engine::OpenContent();
      struct MeasuredBackend {
        MeasuredBackend(const std::string& name, int accounts)
            : options(Platform::EmbeddedBackend::Options::For(Engine::Files::SharedFolder())) {
          // Gives each of the two backends a database file of its own in the shared folder.
          options.databasePath += name;
          // The login below adds the last account, hence one fewer here: 9 + 1 or 99,999 + 1. The
          // rows are written before the backend is created, which is why `backend` is optional.
          AddAccounts(options, accounts - 1);
          backend.emplace(options);
          ticket = TicketOf(backend->Answer(LoginCall("", 1)));
        }
        void Measure() {
          // Calls `Answer` directly, so HTTP doesn't blur the ratio. The best of five turns
          // counts, each with seven runs of 20 calls.
          best = std::min(best,
                          Bench::MicrosecondsPerCall(
                              /*calls=*/20, [&] { BodyOrThrow(backend->Answer(AddCoinCall("", ticket))); }));
        }
        Platform::EmbeddedBackend::Options options;
        std::optional<Platform::EmbeddedBackend> backend;
        std::string ticket;
        double best = 1e30;
      } few("few", 10), many("many", 100'000);
      // Measure both in turn, so that other programs slow both down equally.
      for (int turn = 0; turn < 5; ++turn) few.Measure(), many.Measure();
      return many.best / few.best;
    });

}  // namespace
