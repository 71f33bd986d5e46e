#include "engine/system/http.h"

#include <curl/curl.h>

#include <algorithm>
#include <atomic>
#include <charconv>
#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <thread>

#include "engine/base/log.h"
#include "engine/base/stack.h"
#include "engine/base/state.h"
#include "engine/system/device.h"
#include "engine/system/files.h"
#include "engine/system/post.h"
#include "engine/system/simulation.h"

namespace Engine {

namespace {
constexpr const char* offlineError = "the device is offline";
constexpr std::size_t longestBody = 64 << 20, mostHeaders = 1000;  // more would only fill the memory

struct HttpRoutes {
  std::vector<Ref<HttpRoute>> all;
};

std::string_view FindHeader(const std::vector<HttpHeader>& headers, std::string_view name) {
  const auto same = [](char a, char b) { return (a | 32) == (b | 32); };
  for (auto& header : headers)
    if (std::equal(header.name.begin(), header.name.end(), name.begin(), name.end(), same))
      return header.value;
  return {};
}

/// Whether the host in this web address is this machine.
bool IsOnThisMachine(const std::string& address) {
  CURLU* parts = curl_url();
  char* found = nullptr;
  curl_url_set(parts, CURLUPART_URL, address.c_str(), 0);
  curl_url_get(parts, CURLUPART_HOST, &found, 0);
  const std::string host = found ? found : "";
  curl_free(found);
  curl_url_cleanup(parts);
  return host == "localhost" || host == "127.0.0.1" || host == "[::1]";
}

const char* ReasonPhrase(int status) {
  switch (status) {
    case 200: return "OK";
    case 400: return "Bad Request";
    case 401: return "Unauthorized";
    case 403: return "Forbidden";
    case 404: return "Not Found";
    case 405: return "Method Not Allowed";
    case 409: return "Conflict";
    case 413: return "Payload Too Large";
    case 429: return "Too Many Requests";
    case 500: return "Internal Server Error";
    case 503: return "Service Unavailable";
    default: return status < 400 ? "Success" : "Error";
  }
}
}  // namespace

/// A request and its reply.
struct HttpRequest::Exchange {
  bool ReadsFile() const { return call.address.starts_with("file:"); }
  bool Offline() const { return !ReadsFile() && Device::Network() == Reachability::None; }
  /// Called at the start of a frame. Only the first result counts.
  void End(HttpReply result) {
    if (done || cancelled) return;
    reply = Offline() ? HttpReply::Failure(offlineError) : std::move(result);
    progress = 1;
    done = true;
    CatchAndLog(then.Asker(), [&] { then(reply); });
  }

  HttpCall call;
  Answer<const HttpReply&> then;  // only for the main thread, like `reply` and `done`
  HttpReply reply;
  bool done = false;

  std::string package;             // set only if HttpThread handles the request
  std::shared_future<void> saved;  // ready when all files written before the request are on the disk
  std::atomic<float> progress = 0;
  std::atomic<bool> cancelled = false, returned = false;

  HttpReply incomingReply;  // only HttpThread uses this until it has called ReturnToMainThread
  curl_slist* headers = nullptr;
  char curlError[CURL_ERROR_SIZE] = "";
};

/// The thread that talks to servers. It starts with the first request and sleeps while there is none.
class HttpThread {
 public:
  using Exchange = HttpRequest::Exchange;

  HttpThread() {
    static const CURLcode initResult = curl_global_init(CURL_GLOBAL_DEFAULT);
    Require(initResult == CURLE_OK, "can't start libcurl");
    multiHandle = curl_multi_init();
    thread = StartWorker([this] { Run(); });
  }
  ~HttpThread() {
    ending = true;
    curl_multi_wakeup(multiHandle);
    thread.join();
    curl_multi_cleanup(multiHandle);
  }

  void Add(std::shared_ptr<Exchange> exchange) {
    {
      std::lock_guard lock(guard);
      newExchanges.push_back(std::move(exchange));
    }
    curl_multi_wakeup(multiHandle);
  }
  void Wake() { curl_multi_wakeup(multiHandle); }

 private:
  struct Transfer {
    CURL* easyHandle;
    std::shared_ptr<Exchange> exchange;
  };

  void Run() {
    while (!ending) {
      StartNewTransfers();
      int running = 0;
      curl_multi_perform(multiHandle, &running);
      int left = 0;
      while (const CURLMsg* message = curl_multi_info_read(multiHandle, &left))
        if (message->msg == CURLMSG_DONE) FinishTransfer(message->easy_handle, message->data.result);
      CloseCancelled();
      curl_multi_poll(multiHandle, nullptr, 0, 60000, nullptr);
    }
    while (!transfers.empty()) ReturnToMainThread(RemoveTransfer(transfers.size() - 1));
  }

  void StartNewTransfers() {
    std::vector<std::shared_ptr<Exchange>> startingExchanges;
    {
      std::lock_guard lock(guard);
      startingExchanges.swap(newExchanges);
    }
    for (auto& exchange : startingExchanges) {
      if (exchange->ReadsFile()) {
        ReadFromPackage(*exchange);
        ReturnToMainThread(std::move(exchange));
      } else {
        // Waits until all written files are on the disk. After a power cut, the game must still know
        // what it has told the server.
        exchange->saved.wait();
        transfers.push_back({CreateEasyHandle(*exchange), exchange});
        curl_multi_add_handle(multiHandle, transfers.back().easyHandle);
      }
    }
  }

  static CURL* CreateEasyHandle(Exchange& exchange) {
    const HttpCall& call = exchange.call;
    CURL* easyHandle = curl_easy_init();
    const auto set = [easyHandle](CURLoption option, auto value) {
      curl_easy_setopt(easyHandle, option, value);
    };
    set(CURLOPT_URL, call.address.c_str());
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_REDIR_PROTOCOLS_STR, call.address.starts_with("http:") ? "http,https" : "https");
    set(CURLOPT_FOLLOWLOCATION, call.followsRedirects ? 1L : 0L);
    set(CURLOPT_MAXREDIRS, 5L);
    // Like other programs, accepts a list of trusted certificates in place of the system's.
    if (const char* trusted = std::getenv("SSL_CERT_FILE")) set(CURLOPT_CAINFO, trusted);
    if (IsOnThisMachine(call.address)) set(CURLOPT_PROXY, "");  // a network's proxy can't reach it
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_QUICK_EXIT, 1L);  // else a slow name lookup would hold up other requests
    set(CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(call.secondsToConnect * 1000));
    set(CURLOPT_TIMEOUT_MS, static_cast<long>(call.secondsInAll * 1000));
    set(CURLOPT_ERRORBUFFER, exchange.curlError);

    for (auto& header : call.headers)
      exchange.headers = curl_slist_append(exchange.headers, (header.name + ": " + header.value).c_str());
    if (call.body) {
      set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(call.body->size()));
      set(CURLOPT_POSTFIELDS, call.body->data());
      exchange.headers =
          curl_slist_append(exchange.headers, "Expect:");  // so that curl doesn't wait for "100 Continue"
    }
    set(CURLOPT_HTTPHEADER, exchange.headers);

    set(CURLOPT_HEADERFUNCTION, &OnHeader);
    set(CURLOPT_HEADERDATA, &exchange);
    set(CURLOPT_WRITEFUNCTION, &OnBody);
    set(CURLOPT_WRITEDATA, &exchange);
    set(CURLOPT_NOPROGRESS, 0L);
    set(CURLOPT_XFERINFOFUNCTION, &OnProgress);
    set(CURLOPT_XFERINFODATA, &exchange);
    return easyHandle;
  }

  static std::size_t OnHeader(const char* text, std::size_t, std::size_t length, void* to) {
    auto& reply = static_cast<Exchange*>(to)->incomingReply;
    std::string_view line(text, length);
    line = line.substr(0, line.find_last_not_of(" \t\r\n") + 1);
    if (line.starts_with("HTTP/")) {  // after a redirect, only keeps the headers of the last reply
      reply.headers.assign(1, {"STATUS", std::string(line)});
    } else if (reply.headers.size() == mostHeaders) {
      return 0;
    } else if (const auto colon = line.find(':'); colon != line.npos) {
      const auto value = line.find_first_not_of(" \t", colon + 1);
      reply.headers.push_back(
          {std::string(line.substr(0, colon)), std::string(value == line.npos ? "" : line.substr(value))});
    }
    return length;
  }
  static std::size_t OnBody(const char* bytes, std::size_t, std::size_t length, void* to) {
    std::string& body = static_cast<Exchange*>(to)->incomingReply.body;
    if (length > longestBody - body.size()) return 0;  // ends the transfer with an error
    body.append(bytes, length);
    return length;
  }
  static int OnProgress(void* to, curl_off_t expected, curl_off_t arrived, curl_off_t, curl_off_t) {
    // Without a length from the server, progress comes ever closer to the end but never reaches it.
    const double whole = expected > 0 ? static_cast<double>(expected) : static_cast<double>(arrived) + 65536;
    auto& exchange = *static_cast<Exchange*>(to);
    exchange.progress = std::min(0.99f, static_cast<float>(static_cast<double>(arrived) / whole));
    return exchange.cancelled;
  }

  void FinishTransfer(CURL* easyHandle, CURLcode result) {
    std::size_t i = 0;
    while (transfers[i].easyHandle != easyHandle) ++i;
    const Exchange& exchange = *transfers[i].exchange;
    HttpReply& reply = transfers[i].exchange->incomingReply;
    long status = 0;
    curl_easy_getinfo(easyHandle, CURLINFO_RESPONSE_CODE, &status);
    if (result != CURLE_OK)
      reply.error = *exchange.curlError ? exchange.curlError : curl_easy_strerror(result);
    else if (status >= 400)
      reply.error = reply.Header("STATUS").substr(reply.Header("STATUS").find(' ') + 1);
    ReturnToMainThread(RemoveTransfer(i));
  }

  void CloseCancelled() {
    for (std::size_t i = transfers.size(); i-- > 0;)
      if (transfers[i].exchange->cancelled) ReturnToMainThread(RemoveTransfer(i));
  }

  std::shared_ptr<Exchange> RemoveTransfer(std::size_t i) {
    const Transfer ended = std::move(transfers[i]);
    transfers.erase(transfers.begin() + static_cast<std::ptrdiff_t>(i));
    curl_multi_remove_handle(multiHandle, ended.easyHandle);
    curl_easy_cleanup(ended.easyHandle);
    curl_slist_free_all(ended.exchange->headers);
    return ended.exchange;
  }

  static void ReadFromPackage(Exchange& exchange) {
    namespace fs = std::filesystem;
    std::string_view path = exchange.call.address;
    path.remove_prefix(path.starts_with("file://") ? 7 : 5);
    std::error_code ignored;
    const fs::path package = fs::canonical(exchange.package, ignored), file = fs::canonical(path, ignored);
    const bool isInPackage =
        !package.empty() &&
        std::mismatch(package.begin(), package.end(), file.begin(), file.end()).first == package.end();
    auto bytes = isInPackage ? Files::Read(file) : std::nullopt;
    if (bytes)
      exchange.incomingReply.body = *std::move(bytes);
    else
      exchange.incomingReply.error = "the package has no file " + std::string(path);
  }

  /// Hands the exchange back to the main thread, where the objects that its callback holds must be destroyed.
  static void ReturnToMainThread(std::shared_ptr<Exchange> exchange) {
    Post([exchange] { exchange->End(std::move(exchange->incomingReply)); });
    exchange->returned = true;
    exchange->returned.notify_all();
  }

  CURLM* multiHandle;
  std::thread thread;
  std::atomic<bool> ending = false;
  std::mutex guard;
  std::vector<std::shared_ptr<Exchange>> newExchanges;  // protected by `guard`
  std::vector<Transfer> transfers;                      // only used by `thread`
};

struct HttpRequest::RoutedRequests {
  std::vector<std::shared_ptr<Exchange>> exchanges;
};

Signal<const HttpCall&>& HttpRequest::OnStart() {
  struct Watchers {
    Signal<const HttpCall&> signal;
  };
  return State::Get<Watchers>().signal;
}

HttpRequest HttpRequest::Start(HttpCall call, Answer<const HttpReply&> then) {
  const auto exchange = std::make_shared<Exchange>();
  exchange->call = std::move(call);
  exchange->then = std::move(then);
  HttpRequest request;
  request.exchange = exchange;
  // A simulation can kill the game. From then on, requests are neither sent nor answered.
  if (Simulation::Killed()) return request;
  OnStart()(exchange->call);  // for tools that watch requests
  if (exchange->Offline()) {
    Post([exchange] { exchange->End(HttpReply::Failure(offlineError)); });
    return request;
  }
  // A route stands for a server inside this program, such as the embedded backend.
  if (HttpRoute* route = HttpRoute::Find(exchange->call.address))
    request.SendToRoute(*route);
  else
    request.SendToThread();
  return request;
}

/// Lets the route answer the request. If it doesn't respond in time, the request fails.
void HttpRequest::SendToRoute(HttpRoute& route) {
  // The time-out and the route may keep this function long after the request is done, so it doesn't own the
  // exchange. If both call it, only the first call counts.
  const auto end = [weakExchange = std::weak_ptr(exchange)](HttpReply reply) {
    if (const auto existing = weakExchange.lock()) existing->End(std::move(reply));
  };
  const double timeLimit = exchange->call.secondsInAll;
  if (timeLimit > 0) PostAfter(timeLimit, [end] { end(HttpReply::Failure("timed out")); });
  KeepExchangeUntilDone();
  const auto respond = [end](HttpReply reply) {
    // The route may respond from any thread, but a request must end on the main thread.
    Post([end, reply = std::move(reply)]() mutable { end(std::move(reply)); });
  };
  route.handler(exchange->call, respond);
}

/// Keeps the exchange alive until it is answered, even if the caller drops the request.
void HttpRequest::KeepExchangeUntilDone() {
  auto& exchanges = State::Get<RoutedRequests>().exchanges;
  std::erase_if(exchanges, [](const auto& other) { return other->done || other->cancelled; });
  exchanges.push_back(exchange);
}

void HttpRequest::SendToThread() {
  exchange->package = Files::Package();
  exchange->saved = Files::WhenSaved();
  State::Get<HttpThread>().Add(exchange);
  if (Simulation::Running()) exchange->returned.wait(false);  // until the reply has arrived
}

bool HttpRequest::Done() const { return exchange && exchange->done; }
float HttpRequest::Progress() const { return exchange ? exchange->progress.load() : 0; }

const HttpReply& HttpRequest::Reply() const {
  static const HttpReply none;
  return exchange ? exchange->reply : none;
}

void HttpRequest::Cancel() {
  if (!exchange || exchange->done) return;
  exchange->cancelled = true;
  exchange->then = {};
  if (!exchange->package.empty()) State::Get<HttpThread>().Wake();
}

std::string_view HttpCall::Header(std::string_view name) const { return FindHeader(headers, name); }
std::string_view HttpReply::Header(std::string_view name) const { return FindHeader(headers, name); }

HttpReply HttpReply::WithStatus(int status, std::string body, std::vector<HttpHeader> headers) {
  const std::string line = std::to_string(status) + ' ' + ReasonPhrase(status);
  headers.insert(headers.begin(), {"STATUS", "HTTP/1.1 " + line});
  return {status >= 400 ? line : "", std::move(headers), std::move(body)};
}

int HttpReply::Status() const {
  std::string_view line = Header("STATUS");
  line.remove_prefix(line.find(' ') + 1);
  int status = 0;
  std::from_chars(line.data(), line.data() + line.size(), status);
  return status;
}

HttpRoute::HttpRoute(std::string addressPrefix, Handler handler)
    : addressPrefix(std::move(addressPrefix)), handler(std::move(handler)) {
  State::Get<HttpRoutes>().all.emplace_back(this);
}

HttpRoute* HttpRoute::Find(std::string_view address) {
  auto& routes = State::Get<HttpRoutes>().all;
  std::erase_if(routes, [](const Ref<HttpRoute>& route) { return !route; });
  for (std::size_t i = routes.size(); i-- > 0;)
    if (address.starts_with(routes[i]->addressPrefix)) return routes[i].Get();
  return nullptr;
}

std::string EscapeForAddress(std::string_view text) {
  constexpr std::string_view unreserved =
      "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-._~";
  std::string escaped;
  for (const char c : text) {
    if (unreserved.find(c) != unreserved.npos) {
      escaped += c;
    } else {
      escaped += '%';
      escaped += "0123456789ABCDEF"[static_cast<unsigned char>(c) >> 4];
      escaped += "0123456789ABCDEF"[c & 15];
    }
  }
  return escaped;
}

}  // namespace Engine
