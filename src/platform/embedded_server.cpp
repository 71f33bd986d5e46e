#include "platform/embedded_server.h"

#include "engine/base/log.h"
#include "engine/system/files.h"
#include "engine/system/post.h"

namespace Platform {

using Engine::HttpCall, Engine::HttpReply, Engine::HttpRoute;

namespace {
/// What a public Wi-Fi network answers to all requests until the user has logged in there.
constexpr const char* loginPage = "<!DOCTYPE html><html><body><h1>Welcome to our network</h1></body></html>";

/// Returns what the caller gets if the call fails with this status. 0 stands for a lost connection.
HttpReply FailedReply(int status) {
  if (status == 0) return HttpReply::Failure("no connection");
  return HttpReply::WithStatus(status, loginPage);  // with status 200, like a Wi-Fi network before the login
}

/// Returns what of the reply reaches the caller.
HttpReply WithFault(HttpReply reply, Fault::Kind kind) {
  if (kind == Fault::Kind::LosesAnswer) return HttpReply::Failure("the connection broke");
  if (kind == Fault::Kind::CutsAnswer) reply.body.resize(reply.body.size() / 2);
  return reply;
}

/// Any thread may call this. The reply arrives on the main thread, as only that can call PostAfter.
void RespondAfter(double seconds, const HttpReply& reply, const HttpRoute::Respond& respond) {
  Engine::Post(
      [reply, respond, seconds] { Engine::PostAfter(seconds, [reply, respond] { respond(reply); }); });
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

/// Lets the handler answer the call, on the main thread or on the worker. If `fault` is a failure, the
/// handler isn't called. Other faults lose, cut or delay its answer.
void EmbeddedServer::CarryOut(const HttpCall& call, const Fault& fault, const HttpRoute::Respond& respond) {
  if (fault.kind == Fault::Kind::Fails) return respond(FailedReply(fault.status));
  auto answerCall = [this, call, fault, respond] {
    HttpReply reply = HttpReply::WithStatus(500);  // stays if the handler throws
    Engine::CatchAndLog(/*who=*/nullptr, [&] { reply = handler(call); });
    reply = WithFault(std::move(reply), fault.kind);
    if (fault.answerDelay > 0)
      RespondAfter(fault.answerDelay, reply, respond);
    else
      respond(std::move(reply));
  };
  if (thread == Thread::Main) return answerCall();
  worker.Run([answerCall = std::move(answerCall), filesSaved = Engine::Files::WhenSaved()] {
    filesSaved.wait();  // else a power cut could make the game forget what it has told the server
    answerCall();
  });
}

}  // namespace Platform
