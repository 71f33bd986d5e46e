#include "game/core/time/time_exchange.h"

#include "engine/system/clock.h"
#include "engine/system/crypto.h"
#include "engine/system/post.h"
#include "engine/system/udp.h"

namespace com::kvib::lib::time {

namespace {
constexpr double socketTimeout = 0.25;  // seconds
// The layout of an SNTP packet, in bytes: where its fields begin, and their length.
constexpr std::size_t packetLength = 48, originTimeOffset = 24, transmitTimeOffset = 40, timeLength = 8;
constexpr int modeBits = 7, serverMode = 4, highestStratum = 15;

/// The most significant byte comes first.
std::uint64_t ToNumber(std::string_view bytes) {
  std::uint64_t number = 0;
  for (const char byte : bytes) number = number << 8 | static_cast<unsigned char>(byte);
  return number;
}

/// Whether the reply is a server's answer to the request with this id: stray packets must not set the time.
/// Servers copy the id from the request's transmit time to the reply's origin time.
bool IsReplyTo(std::string_view requestId, std::string_view reply) {
  return reply.size() >= packetLength && (reply[0] & modeBits) == serverMode && reply[1] >= 1 &&
         reply[1] <= highestStratum && reply.substr(originTimeOffset, timeLength) == requestId;
}

/// Reads the server's time from its reply, in milliseconds since 1900. Returns 0 if the server doesn't know
/// the time.
std::int64_t ReadServerTime(std::string_view reply) {
  std::uint64_t seconds = ToNumber(reply.substr(transmitTimeOffset, 4));
  const std::uint64_t fraction = ToNumber(reply.substr(transmitTimeOffset + 4, 4));  // in 1/2^32 s
  if (seconds == 0 && fraction == 0) return 0;
  // The 32-bit count of seconds starts again at 0 in 2036. So if its top bit isn't set, the date is after
  // that.
  constexpr std::uint64_t topBit = 0x80000000;
  if (!(seconds & topBit)) seconds += 2 * topBit;
  return static_cast<std::int64_t>(seconds * 1000 + (fraction * 1000 >> 32));
}

/// Sends a request to the time server, and waits for the reply. Returns nothing if no valid reply comes in
/// time.
std::optional<TimeExchange::Answer> AskServer(Engine::UdpSocket& socket) {
  const std::string requestId = Engine::Crypto::RandomBytes(timeLength);
  std::string request(packetLength, '\0');
  request[0] = 0x1b;  // version 3, from a client
  // The server copies this field into its reply. So a random id shows which reply belongs to the request.
  request.replace(transmitTimeOffset, timeLength, requestId);
  socket.SetTimeout(socketTimeout);
  if (!socket.Send(request)) return {};
  const double end = Engine::Clock::RealSeconds() + socketTimeout;
  while (Engine::Clock::RealSeconds() < end) {
    const auto reply = socket.Receive();
    if (!reply) return {};
    if (IsReplyTo(requestId, *reply))
      return TimeExchange::Answer{ReadServerTime(*reply), Engine::Clock::BootMilliseconds()};
  }
  return {};
}

struct Promises {
  std::promise<void> connectAttempted;
  std::promise<std::optional<TimeExchange::Answer>> answer;
};
}  // namespace

TimeExchange::TimeExchange(const std::string& host, int port) {
  const auto promises = std::make_shared<Promises>();
  connectAttempted = promises->connectAttempted.get_future();
  answer = promises->answer.get_future();
  Engine::StartWorker([promises, host, port] {
    Engine::UdpSocket socket;
    const bool isConnected = socket.Connect(host, port);  // may block for long
    promises->connectAttempted.set_value();
    promises->answer.set_value(isConnected ? AskServer(socket) : std::nullopt);
  }).detach();
}

void TimeExchange::Wait(double seconds) const {
  // Allow a third of the time for connecting, one for sending and one for receiving.
  const std::chrono::duration<double> third(seconds / 3);
  if (connectAttempted.wait_for(third) == std::future_status::ready) answer.wait_for(2 * third);
}

bool TimeExchange::Done() const {
  return answer.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

}  // namespace com::kvib::lib::time
