#include "platform/win/socket.h"
#include "toolkit/network/http_stream.h"
#include "toolkit/network/socket_test_server.h"
#include "toolkit/runtime/table.h"
#include "toolkit/sandbox/replay_test.h"

namespace {

using win::Socket;
using win::SocketAddress;

std::string shown(int64_t result) { return std::to_string(result); }

std::string shown(const SocketAddress& address) {
  std::string text = shown(address.family) + ":" + shown(address.port);
  for (int i = 0; i < 4; i++) text += "." + shown(address.rest[i]);
  return text;
}

std::string shown(const win::HostRecord* host) {
  if (!host) return "none";
  const auto* address = static_cast<const uint8_t*>(host->addresses[0]);
  return host->name + (" " + shown(host->size)) + " " + shown(address[0]) + shown(address[3]) +
         (host->aliases[0] ? " other names" : "");
}

// Looks up a host and returns all results as text.
std::string lookedUp(const char* host, int flags) {
  const win::AddressRecord hints = {flags, 0, 1, 0, 0, nullptr, nullptr, nullptr};
  win::AddressRecord* found = nullptr;
  std::string all = shown(btk_getaddrinfo(host, "80", &hints, &found));
  for (const win::AddressRecord* entry = found; entry; entry = entry->next) {
    all += " " + shown(*entry->address) + " " + shown(entry->size) + " " + shown(entry->type);
    if (entry->name) all += entry->name;
  }
  if (found) btk_freeaddrinfo(found);
  return all;
}

// The name is too long for DNS, so no name server is asked.
const char kNobody[] = "aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa";

constexpr SocketAddress kLocal = {win::FAMILY_IPV4, 0, {127, 0, 0, 1}};

}  // namespace

TEST(SocketShims, AReplayAnswersWithoutTheSystem) {
  Socket listener = win::NO_SOCKET, client = listener, peer = listener, letters = listener;
  SocketAddress address = {}, other = {};
  int size = 0, value = 0;
  uint32_t waiting = 0;
  char text[100] = "";
  const auto stored = [&](int result) {  // reads the call's output in `text` and clears it
    const std::string all = shown(result) + " " + text;
    memset(text, 0, sizeof(text));
    return all;
  };
  const auto sized = [&](int result, const SocketAddress& filled) {
    return shown(result) + " " + shown(size) + " " + shown(filled);
  };
  const auto isReady = [&](Socket socket) {
    win::SocketSet set = {};
    const win::TimeLimit limit = {5, 0};
    btk_FD_SET(socket, &set);
    const int count = btk_select(1, &set, nullptr, nullptr, &limit);
    const int isSet = btk_FD_ISSET(socket, &set);
    btk_FD_CLR(socket, &set);
    return shown(count) + shown(isSet);
  };
#define CALL(expression)                    \
  {                                         \
#expression, [&] { return expression; } \
  }
  const std::vector<ReplayedCall> calls = {
      CALL(shown((listener = btk_socket(win::FAMILY_IPV4, 1, 0)) != win::NO_SOCKET)),
      CALL(shown(btk_socket(99, 1, 0) == win::NO_SOCKET)),
      CALL(shown(btk_bind(listener, &kLocal, 16))),
      CALL(shown(btk_listen(listener, 5))),
      CALL(sized(btk_getsockname(listener, &address, &(size = sizeof(address))), address)),
      CALL(shown((client = btk_socket(win::FAMILY_IPV4, 1, 0)) != win::NO_SOCKET)),
      CALL(sized(btk_getpeername(client, &other, &(size = sizeof(other))), other)),
      CALL(shown(btk_setnonblocking(client, 1))),
      CALL(shown(btk_recv(client, text, 5, 0))),
      CALL(shown(btk_setnonblocking(client, 0))),
      CALL(shown(btk_connect(client, &address, 16))),
      CALL(isReady(listener)),
      CALL(shown((peer = btk_accept(listener, &other, &(size = 4))) != win::NO_SOCKET)),
      CALL(sized(btk_getpeername(client, &other, &(size = sizeof(other))), other)),
      CALL(shown(btk_SetHandleInformation(peer, 0))),

      CALL(shown(btk_send(client, "hello, you", 10, 0))),
      CALL(isReady(peer)),
      CALL(shown(btk_ioctl_nread_slot(peer, &waiting) + 10 * waiting)),
      CALL(stored(btk_recv(peer, text, 5, 0))),
      CALL(stored(btk_recvfrom(peer, text, 99, 0, nullptr, nullptr))),
      CALL(shown(btk_shutdown(client, 1))),
      CALL(stored(btk_recv(peer, text, 99, 0))),

      CALL(shown((letters = btk_socket(win::FAMILY_IPV4, 2, 0)) != win::NO_SOCKET)),
      CALL(shown(btk_bind(letters, &kLocal, 16))),
      CALL(sized(btk_getsockname(letters, &address, &(size = sizeof(address))), address)),
      CALL(shown(btk_sendto(letters, "letter", 6, 0, &address, 16))),
      CALL(stored(btk_recvfrom(letters, text, 99, 0, &other, &(size = sizeof(other))))),
      CALL(sized(0, other)),

      CALL(shown(btk_setsockopt(peer, win::LEVEL_SOCKET, win::OPTION_BROADCAST, &size, 4))),
      CALL(shown(btk_getsockopt(peer, win::LEVEL_SOCKET, win::OPTION_ERROR, &value, &(size = 4)))),
      CALL(shown(btk_getsockopt(peer, 1, 2, &value, &size))),
      CALL(shown(btk_closesocket(peer))),
      CALL(shown(btk_closesocket(client))),
      CALL(shown(btk_closesocket(listener))),
      CALL(shown(btk_closesocket(letters))),
      CALL(shown(btk_closesocket(win::NO_SOCKET))),

      CALL(stored(btk_gethostname(text, sizeof(text)))),
      CALL(shown(btk_gethostbyname_rtl("127.0.0.1"))),
      CALL(shown(btk_gethostbyname_rtl(kNobody))),
      CALL(shown(btk_gethostbyaddr(kLocal.rest, 4, win::FAMILY_IPV4))),
      CALL(shown(btk_gethostbyaddr(kLocal.rest, 3, win::FAMILY_IPV4))),
      CALL(lookedUp("localhost", win::LOOKUP_CANONICAL_NAME)),
      CALL(lookedUp("localhost", win::LOOKUP_NUMERIC_HOST)),
      CALL(stored(btk_getnameinfo_rtl(&kLocal, 16, text, 99, nullptr, 0, win::NAME_NUMERIC_HOST))),
  };
#undef CALL
  expectSameReplay(calls, [&] {
    address = other = {};
    waiting = 0;
  });
}

TEST(SocketShims, ATransferIsReplayedWithoutItsServer) {
  auto server = std::make_unique<PythonServer>(R"(
import socket
listener = socket.create_server(('127.0.0.1', 0))
print(listener.getsockname()[1], flush=True)
connection = listener.accept()[0]
connection.recv(4096)
body = b''.join(b'%d\n' % i for i in range(50000))
connection.sendall(b'HTTP/1.0 200 OK\r\nContent-Length: %d\r\n\r\n' % len(body) + body)
connection.close()
)");
  const std::string url = "http://127.0.0.1:" + std::to_string(server->port) + "/numbers";
  const auto fetch = [&](const btkSbSettings& settings) {
    testing::internal::CaptureStderr();
    btkSbStart(settings);
    std::string body;
    {
      btkIHTTPStream stream;
      EXPECT_TRUE(stream.Get(url.c_str()));
      char piece[1000];
      while (const int64_t count = stream.Read(piece, sizeof(piece))) body.append(piece, count);
    }
    btkSbStop();
    testing::internal::GetCapturedStderr();
    return body;
  };
  const TestFolder folder;
  const std::string body = fetch({BTK_SB_RECORD, folder.path + "first/"});
  EXPECT_EQ(body.size(), 288890u);
  EXPECT_TRUE(body.ends_with("\n49999\n"));
  server.reset();
  EXPECT_EQ(fetch({BTK_SB_REPLAY, "", folder.path + "first/"}), body);
}
