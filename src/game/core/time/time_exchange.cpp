#include "game/core/time/time_exchange.h"

#include "engine/system/clock.h"
#include "engine/system/crypto.h"
#include "engine/system/post.h"
#include "engine/system/udp.h"

namespace com::kvib::lib::time {

namespace {
constexpr double socketTimeout = 0.25;
constexpr std::size_t packetLength = 48, originTime = 24, transmitTime = 40, timeLength = 8;
constexpr int modeBits = 7, serverMode = 4, highestStratum = 15;

std::uint64_t Number(std::string_view bytes) {
  std::uint64_t number = 0;
  for (const char byte : bytes) number = number << 8 | static_cast<unsigned char>(byte);
  return number;
}

/// Whether the reply is a server's answer to this question: stray packets must not set the time.
bool Answers(std::string_view reply, std::string_view question) {
  return reply.size() >= packetLength && (reply[0] & modeBits) == serverMode && reply[1] >= 1 &&
         reply[1] <= highestStratum && reply.substr(originTime, timeLength) == question;
}

std::int64_t Milliseconds(std::string_view reply) {
  std::uint64_t seconds = Number(reply.substr(transmitTime, 4));
  const std::uint64_t fraction = Number(reply.substr(transmitTime + 4, 4));
  if (seconds == 0 && fraction == 0) return 0;
  constexpr std::uint64_t topBit = 0x80000000;
  if (!(seconds & topBit)) seconds += 2 * topBit;  // the count starts again at 0 in 2036
  return static_cast<std::int64_t>(seconds * 1000 + (fraction * 1000 >> 32));
}

std::optional<TimeExchange::Answer> Ask(Engine::UdpSocket& socket) {
  const std::string question = Engine::Crypto::RandomBytes(timeLength);
  std::string request(packetLength, '\0');
  request[0] = 0x1b;  // version 3, from a client
  request.replace(transmitTime, timeLength, question);
  socket.SetTimeout(socketTimeout);
  if (!socket.Send(request)) return {};
  const double end = Engine::Clock::RealSeconds() + socketTimeout;
  while (Engine::Clock::RealSeconds() < end) {
    const auto reply = socket.Receive();
    if (!reply) return {};
    if (Answers(*reply, question))
      return TimeExchange::Answer{Milliseconds(*reply), Engine::Clock::BootMilliseconds()};
  }
  return {};
}

struct Promises {
  std::promise<void> connected;
  std::promise<std::optional<TimeExchange::Answer>> answer;
};
}  // namespace

TimeExchange::TimeExchange(const std::string& host, int port) {
  const auto promises = std::make_shared<Promises>();
  connected = promises->connected.get_future();
  answer = promises->answer.get_future();
  Engine::StartWorker([promises, host, port] {
    Engine::UdpSocket socket;
    const bool found = socket.Connect(host, port);  // may block for long
    promises->connected.set_value();
    promises->answer.set_value(found ? Ask(socket) : std::nullopt);
  }).detach();
}

void TimeExchange::Wait(double secondsForEachStep) const {
  const std::chrono::duration<double> step(secondsForEachStep);
  // Allows one step for connecting, one for sending and one for receiving.
  if (connected.wait_for(step) == std::future_status::ready) answer.wait_for(2 * step);
}

bool TimeExchange::Done() const {
  return answer.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

}  // namespace com::kvib::lib::time
