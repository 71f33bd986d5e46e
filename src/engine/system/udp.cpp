/*
 * Exchanges UDP packets through blocking sockets. Connect ties a UdpSocket to one host, after
 * which Send and Receive need no address. A UdpServer binds a loopback port and starts a thread
 * that waits for a packet, passes it to the reply function and sends the answer back. Its
 * destructor sets `ending` and then sends a packet to its own port, since the flag alone can't
 * interrupt the wait.
 */
#include "engine/system/udp.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <unistd.h>

#include <cmath>
#include <memory>
#include <utility>

#include "engine/system/post.h"

namespace Engine {

namespace {
// The length field of UDP has 16 bits, so a buffer of this size holds any packet uncut.
constexpr std::size_t largestPacket = 65536;
}

bool UdpSocket::Connect(const std::string& host, int port) {
  Close();
  addrinfo hints{};
  hints.ai_socktype = SOCK_DGRAM;
  addrinfo* found = nullptr;
  if (getaddrinfo(host.c_str(), std::to_string(port).c_str(), &hints, &found) != 0) return false;
  const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> addresses(found, &freeaddrinfo);
  // Connecting a UDP socket sends nothing, so success doesn't show that anyone listens there.
  for (const addrinfo* a = found; a && !Connected(); a = a->ai_next) {
    // Connected() is true as soon as there is a socket. Close() ends that if the host can't be reached.
    socket = ::socket(a->ai_family, a->ai_socktype | SOCK_CLOEXEC, a->ai_protocol);
    if (Connected() && connect(socket, a->ai_addr, a->ai_addrlen) != 0) Close();
  }
  return Connected();
}

// Applies to the present socket only, so call it after each Connect. 2.5 becomes 2 s and 500,000
// µs; 0 means no limit.
void UdpSocket::SetTimeout(double seconds) {
  timeval time{};
  time.tv_sec = static_cast<time_t>(seconds);
  time.tv_usec = static_cast<suseconds_t>((seconds - std::floor(seconds)) * 1e6);
  setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &time, sizeof time);
  setsockopt(socket, SOL_SOCKET, SO_SNDTIMEO, &time, sizeof time);
}

bool UdpSocket::Send(std::string_view packet) {
  return send(socket, packet.data(), packet.size(), MSG_NOSIGNAL) == static_cast<ssize_t>(packet.size());
}

std::optional<std::string> UdpSocket::Receive() {
  std::string packet(largestPacket, '\0');
  const ssize_t length = recv(socket, packet.data(), packet.size(), 0);
  // An empty packet has length 0 and is returned as an empty string, unlike a timeout or error.
  if (length < 0) return {};
  packet.resize(static_cast<std::size_t>(length));
  return packet;
}

void UdpSocket::Close() {
  if (Connected()) close(std::exchange(socket, -1));
}

UdpServer::UdpServer(int wantedPort, Reply reply) {
  socket = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  sockaddr_in serverAddress{};
  serverAddress.sin_family = AF_INET;
  serverAddress.sin_port = htons(static_cast<std::uint16_t>(wantedPort));
  serverAddress.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t length = sizeof serverAddress;
  auto* address = reinterpret_cast<sockaddr*>(&serverAddress);
  // On failure `port` stays 0 and no thread starts, so the destructor has none to wake.
  if (bind(socket, address, length) != 0 || getsockname(socket, address, &length) != 0) return;
  port = ntohs(serverAddress.sin_port);  // chosen by the system if `wantedPort` is 0
  thread = StartWorker([this, reply = std::move(reply)] {
    std::string packet(largestPacket, '\0');
    while (!ending) {
      sockaddr_storage senderAddress{};
      socklen_t size = sizeof senderAddress;
      auto* sender = reinterpret_cast<sockaddr*>(&senderAddress);
      const ssize_t packetSize = recvfrom(socket, packet.data(), packet.size(), 0, sender, &size);
      if (packetSize < 0 || ending) continue;
      const std::string answer =
          reply(std::string_view(packet).substr(0, static_cast<std::size_t>(packetSize)));
      if (!answer.empty()) sendto(socket, answer.data(), answer.size(), MSG_NOSIGNAL, sender, size);
    }
  });
}

UdpServer::~UdpServer() {
  if (thread.joinable()) {
    ending = true;
    UdpSocket wakingSocket;  // its packet wakes the thread, which waits in recvfrom
    wakingSocket.Connect("127.0.0.1", port);
    wakingSocket.Send({});
    thread.join();
  }
  // Closed only after the join, as the thread uses the socket until then.
  close(socket);
}

}  // namespace Engine
