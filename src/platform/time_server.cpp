#include "platform/time_server.h"

#include "engine/system/clock.h"

namespace Platform {

namespace {
constexpr std::size_t packetLength = 48, timeLength = 8;
constexpr std::size_t receiveTime = 32, originTime = 24, transmitTime = 40, referenceTime = 16;

/// Seconds since 1900 and their fraction, 32 bits each, big-endian. The seconds start over in 2036.
std::string Now() {
  const std::int64_t milliseconds = Engine::Clock::TrueUtcMilliseconds();
  const std::uint64_t seconds = static_cast<std::uint64_t>(milliseconds / 1000 + secondsFrom1900To1970);
  const std::uint64_t fraction = (static_cast<std::uint64_t>(milliseconds % 1000) << 32) / 1000;
  const std::uint64_t bits = seconds << 32 | fraction;
  std::string time;
  for (int shift = 56; shift >= 0; shift -= 8) time += static_cast<char>(bits >> shift);
  return time;
}
}  // namespace

std::string TimeServer::Answer(std::string_view request) {
  constexpr char client = 3, server = 4, mode = 7, version = 0x38;
  if (request.size() < packetLength || (request[0] & mode) != client) return {};
  std::string reply(packetLength, '\0');
  reply[0] = static_cast<char>((request[0] & version) | server);
  reply[1] = 1;                  // stratum: a primary time server
  reply[3] = -10;                // precision: about a millisecond
  reply.replace(12, 4, "LOCL");  // where the time comes from
  const std::string now = Now();
  for (const std::size_t at : {referenceTime, receiveTime, transmitTime}) reply.replace(at, timeLength, now);
  reply.replace(originTime, timeLength, request.substr(transmitTime, timeLength));
  return reply;
}

}  // namespace Platform
