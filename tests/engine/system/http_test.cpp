/*
 * Sends requests to small servers on this machine, and checks which replies, errors and callbacks
 * come back. A test starts its requests and then keeps calling RunUntil, whose frames run what has
 * been posted, until a handle is done or an Asker holds a reply. Asker and RunUntil share a flag
 * that shows whether an answer has come from inside such a frame. For https, SafeServer makes its
 * own certificate, which a test may declare trusted or leave unknown.
 */
#include "engine/system/http.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>

#include <filesystem>

#include "engine/base/log.h"
#include "engine/base/state.h"
#include "engine/system/clock.h"
#include "engine/system/files.h"
#include "engine/system/post.h"
#include "local_server.h"

namespace Engine {
namespace {

// Collects the replies it is given. The lambda holds a plain `this`, so an answer must be tied to
// the life of its Asker: a reply that comes later must be dropped, not written into freed memory.
struct Asker : Tracked {
  std::vector<HttpReply> replies;
  // The return type needs `Engine::`, as the method has the same name and hides the type in here.
  Engine::Answer<const HttpReply&> Answer() {
    return {this, [this](const HttpReply& reply) {
              EXPECT_TRUE(inStepOne);
              replies.push_back(reply);
            }};
  }
  // True only while RunUntil is inside RunPosted. An answer called from elsewhere, such as
  // directly from Start or Cancel, fails the check in the lambda. It is static because RunUntil
  // does not know which askers are waiting.
  static inline bool inStepOne = false;
};

/// Runs frames of a millisecond until `done` returns true, for 20 s at most.
void RunUntil(const std::function<bool()>& done) {
  // `done` is asked before the first frame, too, so nothing runs if it is already true. A timeout
  // is not reported: the caller must check the outcome itself.
  for (const double end = Clock::RealSeconds() + 20; !done() && Clock::RealSeconds() < end;) {
    usleep(1000);
    Asker::inStepOne = true;
    RunPosted();
    Asker::inStepOne = false;
  }
}
// Lets frames pass after the expected answers, so that an unwanted one has a chance to show up.
// RunUntil cuts it off at 20 s.
void RunFor(double seconds) {
  RunUntil([end = Clock::RealSeconds() + seconds] { return Clock::RealSeconds() > end; });
}

/// A TLS server with a self-signed certificate.
class SafeServer {
 public:
  // The members are initialised before this body runs, so the server already exists here, but no
  // client can know its address until the constructor has returned. By then, the context has its
  // certificate and key.
  SafeServer() {
    EVP_PKEY* key = EVP_EC_gen("P-256");
    X509* paper = X509_new();
    // Versions count from zero: 2 means X.509 version 3, the one that has extensions.
    X509_set_version(paper, 2);
    ASN1_INTEGER_set(X509_get_serialNumber(paper), 1);
    X509_gmtime_adj(X509_getm_notBefore(paper), -3600);
    X509_gmtime_adj(X509_getm_notAfter(paper), 3600);
    X509_set_pubkey(paper, key);
    X509_NAME* name = X509_get_subject_name(paper);
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char*>("here"), -1,
                               -1, 0);
    // Subject and issuer are the same, and the certificate's own key signs it. So it is its own
    // root, and trusting this one file is enough.
    X509_set_issuer_name(paper, name);
    // The client compares the host of the address with this name, so it must match the one in
    // Address(). The common name "here" is no host at all.
    X509_EXTENSION* host = X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, "DNS:localhost");
    X509_add_ext(paper, host, -1);
    // Must come after all the fields have been set, as the signature covers them.
    X509_sign(paper, key, EVP_sha256());
    SSL_CTX_use_certificate(context, paper);
    SSL_CTX_use_PrivateKey(context, key);
    std::FILE* file = std::fopen(certificate.c_str(), "w");
    PEM_write_X509(file, paper);
    std::fclose(file);
    // The context keeps references of its own to certificate and key, and X509_add_ext has copied
    // the extension.
    X509_EXTENSION_free(host), X509_free(paper), EVP_PKEY_free(key);
  }
  ~SafeServer() { SSL_CTX_free(context); }

  // Two SafeServers with the same data folder would write to the same file.
  const std::string certificate = Files::DataFolder() + "/certificate.pem";
  std::string Address() const { return "https://localhost:" + std::to_string(server.Port()); }

 private:
  // Must stay above `server`, whose handler uses it: members are initialised in the order of their
  // declaration.
  SSL_CTX* context = SSL_CTX_new(TLS_server_method());
  LocalServer server{[this](int client) {
    SSL* safe = SSL_new(context);
    SSL_set_fd(safe, client);
    char request[4096];
    // A client that rejects the certificate sends no request, so either the handshake or the read
    // fails and no reply is written.
    if (SSL_accept(safe) == 1 && SSL_read(safe, request, sizeof request) > 0) {
      const std::string_view reply = "HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\nsafe";
      SSL_write(safe, reply.data(), static_cast<int>(reply.size()));
      SSL_shutdown(safe);
    }
    SSL_free(safe);
  }};
};

TEST(Http, EveryRequestGetsOneAnswerInTimeWhateverGoesWrong) {
  // A proxy would look up hosts for us.
  for (const char* name : {"http_proxy", "all_proxy", "ALL_PROXY"}) unsetenv(name);
  LocalServer good("HTTP/1.1 200 OK\r\nContent-Length: 5\r\nX-Colour:  red \r\n\r\nhello");
  LocalServer busy("HTTP/1.1 503 Service Unavailable\r\nContent-Length: 4\r\n\r\nbusy");
  LocalServer silent([&](int client) {
    LocalServer::ReceiveRequest(client);
    LocalServer::ReceiveRequest(client);  // until the caller has gone
  });
  // Sends a dot every 10 ms, so the connection is never idle for long. Only a limit on the whole
  // request can end it.
  LocalServer slow([&](int client) {
    LocalServer::ReceiveRequest(client);
    for (LocalServer::Send(client, "HTTP/1.1 200 OK\r\n\r\n"); LocalServer::Send(client, ".");) usleep(10000);
  });
  // Announces 500 bytes but sends the 10 of "half of it", so the error must speak of the 490 that
  // are missing.
  LocalServer broken("HTTP/1.1 200 OK\r\nContent-Length: 500\r\n\r\nhalf of it");
  LocalServer elsewhere("HTTP/1.1 302 Found\r\nLocation: file:///etc/passwd\r\nContent-Length: 0\r\n\r\n");
  SafeServer stranger;  // its certificate is self-signed
  int nobody;
  { nobody = LocalServer("").Port(); }  // the server ends here, so nobody listens on its port

  // `error` and `body` need only be contained in the reply, while `status` must match exactly. The
  // unknown host has 64 letters, one more than a DNS label may have, so it cannot exist.
  struct {
    const char* name;
    std::string address;
    const char *error, *status, *body;
  } cases[] = {
      {"good", good.Address(), "", "HTTP/1.1 200 OK", "hello"},
      {"busy", busy.Address(), "503 Service Unavailable", "HTTP/1.1 503 Service Unavailable", "busy"},
      {"silent", silent.Address(), "timed out", "", ""},
      {"slow", slow.Address(), "timed out", "HTTP/1.1 200 OK", "."},
      {"connection cut", broken.Address(), "490 bytes", "HTTP/1.1 200 OK", "half"},
      {"redirect to a file", elsewhere.Address(), "Protocol \"file\"", "HTTP/1.1 302 Found", ""},
      {"wrong certificate", stranger.Address(), "certificate", "", ""},
      {"nobody there", "http://127.0.0.1:" + std::to_string(nobody), "connect", "", ""},
      {"unknown host", "http://" + std::string(64, 'x'), "resolve", "", ""},
      {"unknown protocol", "rack://1", "not supported", "", ""}};
  constexpr std::size_t count = std::size(cases);
  Asker askers[count];
  HttpRequest requests[count];
  const double start = Clock::RealSeconds();
  // All requests run at the same time, so the cases that time out take about 1.5 s together, not
  // each.
  for (std::size_t i = 0; i < count; ++i)
    requests[i] = HttpRequest::Start({.address = cases[i].address, .secondsInAll = 1.5}, askers[i].Answer());
  RunUntil([&] { return std::all_of(askers, askers + count, [](auto& a) { return !a.replies.empty(); }); });
  EXPECT_LT(Clock::RealSeconds() - start, 10);
  // The loop above ends with the first answer of each asker. A second one would arrive now, and
  // break the size check below.
  RunFor(0.05);
  for (std::size_t i = 0; i < count; ++i) {
    SCOPED_TRACE(cases[i].name);
    ASSERT_EQ(askers[i].replies.size(), 1u);
    const HttpReply& reply = askers[i].replies[0];
    // Needed besides the next check, as every text contains the empty one: a good reply must have
    // no error at all.
    EXPECT_EQ(reply.error.empty(), *cases[i].error == 0);
    EXPECT_THAT(reply.error, testing::HasSubstr(cases[i].error));
    EXPECT_EQ(reply.Header("Status"), cases[i].status);
    EXPECT_THAT(reply.body, testing::HasSubstr(cases[i].body));
    EXPECT_TRUE(requests[i].Done() && requests[i].Progress() == 1 &&
                requests[i].Reply().error == reply.error);
  }
  // The server wrote "X-Colour:  red ", so names are found in any case, and the spaces around a
  // value are cut off.
  EXPECT_EQ(askers[0].replies[0].Header("x-colour"), "red");
}

TEST(Http, AnEndlessAnswerFailsBeforeItFillsTheMemory) {
  // The inner lambda must copy both texts: they are temporaries that are gone before the first
  // client connects.
  const auto serve = [](const std::string& start, const std::string& piece) {
    return [=](int client) {
      LocalServer::ReceiveRequest(client);
      LocalServer::Send(client, start);
      while (LocalServer::Send(client, piece)) continue;
    };
  };
  LocalServer body(serve("HTTP/1.1 200 OK\r\n\r\n", std::string(1 << 20, '.')));
  LocalServer head(serve("HTTP/1.1 200 OK\r\n", "X-More: and more\r\n"));
  for (const LocalServer* server : {&body, &head}) {
    Asker asker;
    // The returned handle is dropped at once. That must not cancel the request, as the answer is
    // still expected.
    HttpRequest::Start({.address = server->Address(), .secondsInAll = 0}, asker.Answer());  // no time limit
    RunUntil([&] { return !asker.replies.empty(); });
    ASSERT_EQ(asker.replies.size(), 1u);
    EXPECT_NE(asker.replies[0].error, "");
    EXPECT_LE(asker.replies[0].body.size(), 64u << 20) << "a reply may have 64 MiB at most";
  }
}

// Three requests must stay without an answer: one whose caller is destroyed, one that is cancelled after its
// reply has arrived, and one that is cancelled before.
TEST(Http, NoAnswerComesAfterCancelOrForADestroyedCaller) {
  // Declared before `silent`, so that it outlives the server whose handler counts in it.
  std::atomic<int> closedConnections = 0;
  LocalServer silent([&](int client) {
    LocalServer::ReceiveRequest(client);
    LocalServer::ReceiveRequest(client);  // never replies, and waits until the caller hangs up
    ++closedConnections;
  });
  LocalServer good("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello");
  Asker caller;
  auto destroyedCaller = std::make_unique<Asker>();
  auto withoutCaller = HttpRequest::Start({.address = good.Address()}, destroyedCaller->Answer());
  destroyedCaller.reset();
  auto cancelledLate = HttpRequest::Start({.address = good.Address()}, caller.Answer());
  auto cancelledEarly = HttpRequest::Start({.address = silent.Address()}, caller.Answer());
  // Sleeps instead of calling RunUntil, as a frame would deliver the reply that `cancelledLate` is
  // meant to drop.
  usleep(200000);  // by now, both replies of `good` have arrived, and wait for the next frame
  cancelledLate.Cancel();
  cancelledEarly.Cancel();
  // A request whose caller is gone still becomes done, unlike a cancelled one.
  RunUntil([&] { return withoutCaller.Done() && closedConnections == 1; });
  RunFor(0.05);
  EXPECT_TRUE(caller.replies.empty() && !cancelledLate.Done() && !cancelledEarly.Done())
      << "a cancelled request was answered";
  EXPECT_EQ(closedConnections, 1) << "Cancel must close the connection";
}

TEST(Http, TakesACertificateThatIsTrusted) {
  SafeServer server;
  setenv("SSL_CERT_FILE", server.certificate.c_str(), 1);
  Asker asker;
  HttpRequest::Start({.address = server.Address()}, asker.Answer());
  RunUntil([&] { return !asker.replies.empty(); });
  // Comes before the ASSERT, which would leave the test and keep the variable set for later tests.
  unsetenv("SSL_CERT_FILE");
  ASSERT_EQ(asker.replies.size(), 1u);
  EXPECT_EQ(asker.replies[0].error, "");
  EXPECT_EQ(asker.replies[0].body, "safe");
}

TEST(Http, FollowsARedirectUnlessTheCallIsForOneServerAlone) {
  LocalServer other("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello");
  LocalServer moved("HTTP/1.1 307 Temporary Redirect\r\nLocation: " + other.Address() +
                    "\r\nContent-Length: 0\r\n\r\n");
  for (const bool follows : {true, false}) {
    // Without an Answer, the handle is the only way to the reply, so it is kept and asked in each
    // frame.
    const auto request = HttpRequest::Start({.address = moved.Address(), .followsRedirects = follows});
    RunUntil([&] { return request.Done(); });
    EXPECT_EQ(request.Reply().Status(), follows ? 200 : 307);
  }
}

TEST(Http, AsksNoProxyForAServerOfThisMachine) {
  LocalServer proxy("HTTP/1.1 403 Forbidden\r\nContent-Length: 0\r\n\r\n");
  LocalServer server("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello");
  // Either variable could exempt hosts from the proxy and so decide the outcome.
  for (const char* name : {"no_proxy", "NO_PROXY"}) unsetenv(name);
  setenv("http_proxy", proxy.Address().c_str(), 1);
  const auto near = HttpRequest::Start({.address = server.Address()});
  // Begins like localhost but is another host, so comparing only the start of the name would be
  // wrong. Its domain is reserved and never resolves: only the proxy can answer.
  const auto far = HttpRequest::Start({.address = "http://localhost.invalid"});
  RunUntil([&] { return near.Done() && far.Done(); });
  unsetenv("http_proxy");
  EXPECT_EQ(near.Reply().Status(), 200) << "the server itself must answer";
  EXPECT_EQ(far.Reply().Status(), 403) << "the proxy must answer for a server elsewhere";
}

TEST(Http, PostsItsBodyAsItIs) {
  LocalServer echo([](int client) {
    const std::string request = LocalServer::ReceiveRequest(client);
    LocalServer::Send(client, "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(request.size()) +
                                  "\r\n\r\n" + request);
  });
  // The length is given because the text holds a zero byte, where a plain C string would end. The
  // 14 bytes are 8 of JSON, the zero, 4 of line ends and the literal's closing zero. The blank
  // line inside must not be taken for the end of the headers.
  const std::string body = std::string("{\"a\": 1}\0\r\n\r\n", 14) + std::string(5000, 'x');
  const auto request =
      HttpRequest::Start({.address = echo.Address() + "/1/track?time=" + EscapeForAddress("10:30 Ü"),
                          .headers = {{"Content-Type", "application/json"}},
                          .body = body});
  RunUntil([&] { return request.Done(); });
  // The request names no method; having a body makes it a POST. The colon becomes %3A, the space
  // %20, and Ü its two UTF-8 bytes, %C3%9C.
  EXPECT_THAT(request.Reply().body, testing::StartsWith("POST /1/track?time=10%3A30%20%C3%9C HTTP/1.1\r\n"));
  EXPECT_THAT(request.Reply().body, testing::HasSubstr("Content-Type: application/json\r\n"));
  EXPECT_THAT(request.Reply().body, testing::EndsWith("\r\n\r\n" + body));
}

TEST(Http, ReadsFilesOfThePackageAndNoOthers) {
  const std::string folder = Files::DataFolder();
  std::filesystem::create_directories(folder + "/package/android");
  Files::SetPackage(folder + "/package");
  Files::Write(folder + "/package/android/list.json", "{}");
  Files::Write(folder + "/player.dat", "secret");
  // Only the first path may be read. The last one begins with the package folder but leads out of
  // it, so comparing the beginnings of unresolved paths would not do.
  struct {
    const char *path, *body;
  } cases[] = {{"/package/android/list.json", "{}"},
               {"/package/android/none", ""},
               {"/package", ""},
               {"/player.dat", ""},
               {"/package/../player.dat", ""}};
  for (auto& c : cases) {
    SCOPED_TRACE(c.path);
    const auto request = HttpRequest::Start({.address = "file://" + folder + c.path});
    RunUntil([&] { return request.Done(); });
    EXPECT_EQ(request.Reply().body, c.body);
    EXPECT_EQ(request.Reply().error.empty(), *c.body != 0);
  }
  // A package folder that does not exist must not open up all other files.
  Files::SetPackage(folder + "/nowhere");
  const auto request = HttpRequest::Start({.address = "file://" + folder + "/player.dat"});
  RunUntil([&] { return request.Done(); });
  EXPECT_EQ(request.Reply().body, "");
}

TEST(Http, TheEngineEndsWithoutWaitingForReplies) {
  std::atomic<bool> asked = false;
  // Lives longer than the engine below, so it cannot be the server that ends the connection.
  LocalServer silent([&](int client) {
    LocalServer::ReceiveRequest(client);
    asked = true;
    LocalServer::ReceiveRequest(client);  // never replies, and waits until the caller hangs up
  });
  const double start = Clock::RealSeconds();
  {
    const State engine;
    // The loop after it waits until the server has the request, so the engine ends while a reply
    // is really outstanding.
    HttpRequest::Start({.address = silent.Address()});
    while (!asked) usleep(1000);
    // ~State() ends the engine
  }
  EXPECT_LT(Clock::RealSeconds() - start, 5) << "the engine must not wait for the reply";
}

}  // namespace
}  // namespace Engine
