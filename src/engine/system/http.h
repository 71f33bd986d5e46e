// HTTP requests that run in the background.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/answer.h"
#include "engine/base/listener.h"

namespace Engine {

struct HttpHeader {
  std::string name, value;
};

struct HttpCall {
  /// http or https; or "file://" and the path of a file in the package.
  std::string address;
  std::vector<HttpHeader> headers{};
  /// Requests with a body are sent as POST, all others as GET.
  std::optional<std::string> body{};
  double secondsToConnect = 10, secondsInAll = 30;  // 0: as long as it takes
  /// Follows redirects even to another server, which gets the same headers. If false, the redirect itself is
  /// the reply.
  bool followsRedirects = true;
  /// Returns the value of a header, or an empty text. The case of the name doesn't matter.
  std::string_view Header(std::string_view name) const;
};

struct HttpReply {
  /// Makes a reply as a server would send it, with a status line and, from 400 on, an error.
  static HttpReply WithStatus(int status, std::string body = {}, std::vector<HttpHeader> headers = {});
  /// Makes the reply for a request that no server has answered.
  static HttpReply Failure(std::string error) { return {std::move(error), {}, {}}; }

  /// What went wrong, including errors from the server, such as "503 Service Unavailable". Empty when all is
  /// well.
  std::string error;
  /// The header "STATUS" contains the status line.
  std::vector<HttpHeader> headers;
  std::string body;
  /// Returns the value of a header, or an empty text. The case of the name doesn't matter.
  std::string_view Header(std::string_view name) const;
  /// 200, 404 …; 0 when no server has answered.
  int Status() const;
};

class HttpRoute;

/// The handle of a request. The request goes on even if the handle is destroyed. It fails if a server's reply
/// is longer than 64 MB. Progress() can change at any time, everything else only at the start of a frame.
class HttpRequest {
 public:
  HttpRequest() = default;
  /// Calls `then` once, at the start of a later frame. While Device::Network() is None, requests fail, even
  /// those that were sent before. Only "file://" addresses still work.
  static HttpRequest Start(HttpCall call, Answer<const HttpReply&> then = {});

  /// Called with each new request, for tools that watch them.
  static Signal<const HttpCall&>& OnStart();

  bool Done() const;
  /// 0 to 1; moves as long as anything arrives, and is 1 only at the end.
  float Progress() const;
  /// Empty until the request is done.
  const HttpReply& Reply() const;
  /// Cancels the request: no answer will come, and Done() stays false.
  void Cancel();

 private:
  friend class HttpThread;
  struct Exchange;
  struct RoutedRequests;
  void SendToRoute(HttpRoute& route);
  void KeepExchangeUntilDone();
  void SendToThread();
  std::shared_ptr<Exchange> exchange;
};

/// While a route exists, it answers all requests to addresses that begin with its prefix, without using the
/// network. If several routes match, the newest one answers.
class HttpRoute : public Tracked {
 public:
  /// Sends the reply. The handler must call this function once, now or later, from the main thread or a
  /// worker. Otherwise the request times out after HttpCall::secondsInAll.
  using Respond = std::function<void(HttpReply)>;
  /// Called inside HttpRequest::Start.
  using Handler = std::function<void(const HttpCall&, Respond)>;
  HttpRoute(std::string addressPrefix, Handler handler);

 private:
  friend class HttpRequest;
  static HttpRoute* Find(std::string_view address);
  std::string addressPrefix;
  Handler handler;
};

/// Replaces all characters that have a meaning in a web address, such as "&", by "%" and two hexadecimal
/// digits.
std::string EscapeForAddress(std::string_view text);

}  // namespace Engine
