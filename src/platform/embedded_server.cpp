#include "platform/embedded_server.h"

#include "engine/base/log.h"
#include "engine/system/files.h"
#include "engine/system/post.h"

namespace Platform {

using Engine::HttpCall, Engine::HttpReply, Engine::HttpRoute;

namespace {
/// What a public Wi-Fi network answers to all requests until the user has logged in there.
constexpr const char* loginPage = "<!DOCTYPE html><html><body><h1>Welcome to our network</h1></body></html>";

/// Returns what of the reply reaches the caller.
HttpReply WithFault(HttpReply reply, Fault::Kind kind) {
  if (kind == Fault::Kind::LosesAnswer) return HttpReply::Failure("the connection broke");
  if (kind == Fault::Kind::CutsAnswer) reply.body.resize(reply.body.size() / 2);
  return reply;
}
}  // namespace

EmbeddedServer::EmbeddedServer(Service service, std::string addressPrefix, Handler handler, Thread thread)
    : service(service),
      handler(std::move(handler)),
      thread(thread),
      route(std::move(addressPrefix),
            [this](const HttpCall& call, HttpRoute::Respond respond) { Receive(call, std::move(respond)); }) {
}

void EmbeddedServer::Receive(const HttpCall& call, HttpRoute::Respond respond) {
  const Fault fault = Faults::Of(service).TakeNext();
  if (fault.delay <= 0) return CarryOut(call, fault, respond);
  Engine::PostAfter(fault.delay, [self = Engine::Ref<EmbeddedServer>(this), call, fault, respond] {
    if (self) self->CarryOut(call, fault, respond);
  });
}

/// Lets the handler answer the call, unless `fault` is a failure. Other faults lose, cut or delay the answer.
void EmbeddedServer::CarryOut(const HttpCall& call, const Fault& fault, const HttpRoute::Respond& respond) {
  if (fault.kind == Fault::Kind::Fails) {
    // Status 200 with `loginPage` imitates a public Wi-Fi network before the user has logged in there.
    const bool isConnected = fault.status != 0;
    return respond(isConnected ? HttpReply::WithStatus(fault.status, loginPage)
                               : HttpReply::Failure("no connection"));
  }
  auto answerCall = [this, call, fault, respond] {
    HttpReply reply = HttpReply::WithStatus(500);  // stays if the handler throws
    Engine::CatchAndLog(/*who=*/nullptr, [&] { reply = handler(call); });
    reply = WithFault(std::move(reply), fault.kind);
    if (fault.answerDelay <= 0) return respond(std::move(reply));
    // A worker can't call PostAfter, so let the main thread do it.
    Engine::Post([reply, respond, seconds = fault.answerDelay] {
      Engine::PostAfter(seconds, [reply, respond] { respond(reply); });
    });
  };
  if (thread == Thread::Main) return answerCall();
  worker.Run([answerCall = std::move(answerCall), filesSaved = Engine::Files::WhenSaved()] {
    filesSaved.wait();  // else a power cut could make the game forget what it has told the server
    answerCall();
  });
}

}  // namespace Platform
