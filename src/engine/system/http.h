// HTTP requests, run beside the frame.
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
  /// With a body it is a POST, else a GET.
  std::optional<std::string> body{};
  double secondsToConnect = 10, secondsInAll = 30;  // 0: as long as it takes
  /// To another server, too, which gets the same headers. Else the redirect itself is the reply.
  bool followsRedirects = true;
  /// The case of the name doesn't matter; empty when it is missing.
  std::string_view Header(std::string_view name) const;
};

struct HttpReply {
  /// As a server would send it: with its status line, and from 400 on with the error.
  static HttpReply WithStatus(int status, std::string body = {}, std::vector<HttpHeader> headers = {});
  /// No server has answered.
  static HttpReply Failure(std::string error) { return {std::move(error), {}, {}}; }

  /// What went wrong, also when the server says so: "503 Service Unavailable". Empty when all is well.
  std::string error;
  /// The status line is the one named "STATUS".
  std::vector<HttpHeader> headers;
  std::string body;
  /// The case of the name doesn't matter; empty when it is missing.
  std::string_view Header(std::string_view name) const;
  /// 200, 404 …; 0 when no server has answered.
  int Status() const;
};

class HttpRoute;

/// The handle of a request; it may be dropped. Answers from the network longer than 64 MB fail. Nothing about
/// it changes but its progress, except in step 1 of a frame.
class HttpRequest {
 public:
  HttpRequest() = default;
  /// The answer comes once, in step 1 of a later frame. While Device::Network() is None all but files fail,
  /// and so does a request whose answer arrives then.
  static HttpRequest Start(HttpCall call, Answer<const HttpReply&> then = {});

  /// For tools that watch what a program asks for.
  static Signal<const HttpCall&>& OnStart();

  bool Done() const;
  /// 0 to 1; moves as long as anything arrives, and is 1 only at the end.
  float Progress() const;
  /// Empty until it is done.
  const HttpReply& Reply() const;
  /// No answer comes any more, and it is never done.
  void GiveUp();

 private:
  friend class HttpThread;
  struct Exchange;
  struct Waiting;
  void AskRoute(HttpRoute& route);
  void AskThread();
  std::shared_ptr<Exchange> exchange;
};

/// Answers the addresses that begin with a prefix within the process, as long as it lives. Of several the
/// newest one answers.
class HttpRoute : public Tracked {
 public:
  /// To be called once, at once or later, from the main thread or a worker. Without it the request ends when
  /// its secondsInAll have passed in frames.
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

/// As a value in an address.
std::string EscapeForAddress(std::string_view text);

}  // namespace Engine
