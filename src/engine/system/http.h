// Questions to servers, beside the frame.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/answer.h"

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
};

struct HttpReply {
  /// What went wrong, also when the server says so: "503 Service Unavailable". Empty when all is well.
  std::string error;
  /// The status line is the one named "STATUS".
  std::vector<HttpHeader> headers;
  std::string body;
  /// Small and capital letters are the same; empty when it is missing.
  std::string_view Header(std::string_view name) const;
};

/// A request on its way: a handle that may be dropped. Nothing about it changes but its progress, except in
/// step 1 of a frame.
class HttpRequest {
 public:
  HttpRequest() = default;
  /// The answer comes once, in step 1 of a later frame.
  static HttpRequest Start(HttpCall call, Answer<const HttpReply&> then = {});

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
  std::shared_ptr<Exchange> exchange;
};

/// As a value in an address.
std::string EscapeForAddress(std::string_view text);

}  // namespace Engine
