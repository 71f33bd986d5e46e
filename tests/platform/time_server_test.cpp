#include "platform/time_server.h"

#include <gtest/gtest.h>

#include "engine/system/clock.h"

namespace Platform {
namespace {

TEST(TimeServer, TellsTheRightTimeWhenTheDevicesClockIsWrong) {
  const TimeServer server;
  Engine::UdpSocket socket;
  ASSERT_TRUE(socket.Connect("127.0.0.1", server.Port()));
  socket.SetTimeout(5);
  // The first byte of a message has the protocol's version, which is 3, and who sends it. The second byte of
  // a reply has the distance to a reference clock.
  constexpr char fromClient = 0x1b, fromServer = 0x1c, hasReferenceClock = 1;
  const auto ask = [&] {
    // A request of the network time protocol: 48 bytes, of which the server repeats the last 8.
    std::string request(48, '\0');
    request[0] = fromClient;
    request.replace(40, 8, "question");
    EXPECT_TRUE(socket.Send(request));
    const std::string reply = socket.Receive().value_or("");
    EXPECT_EQ(reply.size(), 48u);
    EXPECT_EQ(reply[0], fromServer);
    EXPECT_EQ(reply[1], hasReferenceClock);
    EXPECT_EQ(reply.substr(24, 8), "question");
    std::uint64_t time = 0;
    for (int i = 40; i < 48; ++i) time = time << 8 | static_cast<unsigned char>(reply[std::size_t(i)]);
    return static_cast<std::int64_t>(time >> 32) * 1000 +
           static_cast<std::int64_t>((time & 0xffffffff) * 1000 >> 32);
  };
  // The protocol counts from 1900, and the game from 1970.
  const std::int64_t from1900To1970 = 2208988800000;
  EXPECT_NEAR(double(ask() - from1900To1970), double(Engine::Clock::UtcMilliseconds()), 5000);
  // The device's clock is 1000 seconds behind.
  Engine::Clock::SetDeviceError(-1000000, 0);
  EXPECT_NEAR(double(ask() - from1900To1970), double(Engine::Clock::UtcMilliseconds() + 1000000), 5000);
  Engine::Clock::Skip(3600);
  EXPECT_NEAR(double(ask() - from1900To1970), double(Engine::Clock::UtcMilliseconds() + 1000000), 5000);

  socket.SetTimeout(0.1);
  for (const std::string& nonsense : {std::string("hello"), std::string(48, '\0')}) {
    EXPECT_TRUE(socket.Send(nonsense));
    EXPECT_FALSE(socket.Receive());
  }
}

}  // namespace
}  // namespace Platform
