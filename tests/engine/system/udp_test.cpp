/*
 * Sends packets from a UdpSocket to a UdpServer on the same machine and checks answers, timeouts
 * and refusals.
 */
#include "engine/system/udp.h"

#include <gtest/gtest.h>

#include "engine/system/clock.h"

namespace Engine {
namespace {

TEST(Udp, AsksAServerAndGivesUpInTime) {
  // Port 0 lets the system choose a free port, which Port() then returns.
  UdpServer server(
      0, [](std::string_view packet) { return packet == "quiet" ? "" : "you said " + std::string(packet); });
  ASSERT_NE(server.Port(), 0);
  EXPECT_EQ(UdpServer(server.Port(), {}).Port(), 0) << "a port that is in use must be refused";

  UdpSocket socket;
  ASSERT_TRUE(socket.Connect("127.0.0.1", server.Port()));
  socket.SetTimeout(5);
  EXPECT_TRUE(socket.Send("hello"));
  EXPECT_EQ(socket.Receive(), "you said hello");
  const std::string large(20000, 'x');
  EXPECT_TRUE(socket.Send(large));
  EXPECT_EQ(socket.Receive(), "you said " + large);

  // Short, because Receive() must wait all of it for an answer that never comes; the bounds below
  // leave room for inexact timers.
  socket.SetTimeout(0.25);
  const double start = Clock::RealSeconds();
  EXPECT_TRUE(socket.Send("quiet"));
  EXPECT_FALSE(socket.Receive());
  EXPECT_GE(Clock::RealSeconds() - start, 0.2);
  EXPECT_LT(Clock::RealSeconds() - start, 3);

  EXPECT_FALSE(socket.Connect(std::string(64, 'x'), 123)) << "a host name of 64 letters must be refused";
  // The failed Connect() must also have ended the earlier connection.
  EXPECT_FALSE(socket.Connected() || socket.Send("hello") || socket.Receive());
}

}  // namespace
}  // namespace Engine
