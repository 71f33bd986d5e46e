#include "platform/time_server.h"

#include "engine/system/clock.h"

namespace Platform {

namespace {
// The lengths and places of an SNTP packet's fields, in bytes.
constexpr std::size_t packetLength = 48, timeLength = 8;
constexpr std::size_t referenceTimeAt = 16, originTimeAt = 24, receiveTimeAt = 32, transmitTimeAt = 40;

/// The time as packets contain it: seconds since 1900 and their fraction, 32 bits each, big-endian. The
/// seconds start over in 2036.
std::string PacketTime() {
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
  constexpr char modeBits = 0x07, versionBits = 0x38;
  constexpr char clientMode = 3, serverMode = 4;
  if (request.size() < packetLength || (request[0] & modeBits) != clientMode) return {};
  std::string reply(packetLength, '\0');
  reply[0] = static_cast<char>((request[0] & versionBits) | serverMode);
  reply[1] = 1;                  // stratum: a primary time server
  reply[3] = -10;                // precision: about a millisecond
  reply.replace(12, 4, "LOCL");  // where the time comes from
  const std::string now = PacketTime();
  for (const std::size_t offset : {referenceTimeAt, receiveTimeAt, transmitTimeAt})
    reply.replace(offset, timeLength, now);
  // The client recognises the reply to its request by this field.
  reply.replace(originTimeAt, timeLength, request.substr(transmitTimeAt, timeLength));
  return reply;
}

}  // namespace Platform
