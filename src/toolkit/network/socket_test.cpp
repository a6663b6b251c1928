/*
 * Exercises listening, connecting and transfers with real sockets on this machine. Servers listen
 * on port 0, which lets the system choose a free port, and the clients then ask the server for it.
 * The stream tests mostly start from a Connection, whose two ends are driven alternately by one
 * thread; this works because small transfers fit into the system's buffers. A stream buffers what
 * is written to it, so one end is flushed before the other end is expected to see the data.
 */
#include <gtest/gtest.h>

#include <thread>

#include "platform/win/error.h"
#include "toolkit/network/silent_host.h"
#include "toolkit/network/socket_stream.h"
#include "toolkit/runtime/table.h"

namespace {

// kAWhile bounds waits that should succeed, so a passing test hardly spends it. kMoment bounds
// waits that are meant to run out, and is short because they last that long.
const btkTimeVal kAWhile(10, 0), kMoment(0, 30000);

// Longer than a DNS label may be, so no name server is asked.
const char kNobody[] = "aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa";

// Both ends of a connection.
struct Connection {
  // One thread can do all this, because the system completes a connection in the listener's queue
  // before Accept is called. The checks are EXPECT, since gtest's ASSERT returns from the function
  // and can't be used in a constructor; after a failed step the later ones still run.
  Connection() {
    btkServerSocket server;
    EXPECT_TRUE(server.Listen(0, ""));
    EXPECT_TRUE(client.Connect(btkNetAddress(server.Port(), "localhost"), kAWhile));
    EXPECT_TRUE(server.Accept(&peer, kAWhile));
    // The server is gone when the constructor ends, so its port is kept for comparison with what
    // the client reports about its peer.
    port = server.Port();
  }
  btkSocketStream client, peer;
  int port;
};

// ---- Listening and connecting

TEST(Socket, ListensWhereItIsTold) {
  const struct {
    const char* host;
    const char* caller;  // null: listening on that host must fail
  } cases[] = {{nullptr, "127.0.0.1"},     {"", "localhost"},      {"LOCALHOST", ""},
               {"127.0.0.2", "127.0.0.2"}, {"192.0.2.1", nullptr}, {kNobody, nullptr}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.host ? c.host : "everywhere");
    btkAcceptSocket listener;
    const int family = c.host && c.caller && *c.host ? 0 : win::FAMILY_IPV4;
    ASSERT_EQ(listener.Listen(0, family, c.host), c.caller != nullptr);
    EXPECT_EQ(listener.IsOpen(), c.caller != nullptr);
    if (!c.caller) continue;
    EXPECT_GT(listener.LocalPort(), 0);
    btkStreamSocket client;
    EXPECT_TRUE(client.ConnectHost(c.caller, listener.LocalPort(), listener.Family(), kAWhile));
  }
}

TEST(Socket, ManyClientsMayComeAtOnce) {
  btkServerSocket server;
  ASSERT_TRUE(server.Listen(0, "localhost"));
  // Keeps the client ends open until all of them have been accepted.
  std::vector<std::unique_ptr<btkStreamSocket>> clients;
  // Nobody accepts before all 300 clients are connected, so all of them have to wait in the
  // listener's queue at once. With a shorter queue, a connect could exceed its limit.
  for (int i = 0; i < 300; i++) {
    clients.push_back(std::make_unique<btkStreamSocket>());
    ASSERT_TRUE(clients.back()->ConnectHost("localhost", server.Port(), 0, btkTimeVal(0, 900000)));
  }
  for (int i = 0; i < 300; i++) ASSERT_TRUE(server.Accept(kAWhile));
  EXPECT_FALSE(server.AcceptConnection()) << "without waiting for another one";
}

TEST(Socket, AServerStartsAgainOnItsPort) {
  btkServerSocket server;
  ASSERT_TRUE(server.Listen(0, "localhost"));
  const int port = server.Port();
  btkStreamSocket client;
  ASSERT_TRUE(client.ConnectHost("localhost", port, 0, kAWhile));
  ASSERT_TRUE(server.Accept(kAWhile));  // the temporary object closes its side first
  server.Close();
  // The accepted connection was closed first on the server's side and still occupies the port, so
  // listening again depends on the reuse of addresses. The second server then shows that this
  // doesn't extend to a port where somebody is listening.
  EXPECT_TRUE(server.Listen(port, "localhost"));
  btkServerSocket second;
  EXPECT_FALSE(second.Listen(port, "localhost"));
  EXPECT_EQ(second.GetStatus(), btkServerSocket::SERVER_FAILED);
}

TEST(Socket, AServerWaitsOnWhenAnotherThreadHasTakenTheClient) {
  // The first WaitForConnection reports a client although none has come, as if another thread had
  // accepted it in between. Accept must then find nothing and wait again, instead of giving up.
  struct : btkServerSocket {
    bool WaitForConnection(const btkTimeVal& timeOut) override {
      return std::exchange(isTaken, false) || btkServerSocket::WaitForConnection(timeOut);
    }
    bool isTaken = true;
  } server;
  ASSERT_TRUE(server.Listen(0, "localhost"));
  // The pause makes it likely that Accept meets the false report before the real client is there.
  // The port is copied into the thread, so the server object is used by the main thread only.
  std::thread next([port = server.Port()] {
    btkTimeVal(0, 20000).Sleep();
    btkStreamSocket client;
    EXPECT_TRUE(client.ConnectHost("localhost", port, 0, kAWhile));
  });
  EXPECT_TRUE(server.Accept(kAWhile));
  next.join();
  // A zero limit asks without waiting. The stream made from the empty result has to test as
  // failed.
  EXPECT_TRUE(!btkSocketStream(server.Accept(btkTimeVal()))) << "nobody else has come";
}

TEST(Socket, ConnectingEndsInTime) {
  // An attempt to connect that gets no answer must be given up at the limit and leave the socket
  // closed.
  const SilentHost host;
  btkStreamSocket socket;
  EXPECT_FALSE(socket.ConnectHost("127.0.0.1", host.LocalPort(), 0, kMoment));
  EXPECT_FALSE(socket.IsOpen());
}

// ---- Transfers

TEST(Socket, Datagrams) {
  btkDatagramSocket a, b;
  ASSERT_TRUE(a.Open(win::FAMILY_IPV4, 2) && a.BindTo(0, "") && b.OpenBroadcastAny());
  win::SocketAddress to, from;
  ASSERT_EQ(btk_addr_loopback(&to, win::FAMILY_IPV4, a.LocalPort()), btkAddressStatus::Done);
  EXPECT_TRUE(b.SendTo(to, "hello", 5));
  char bytes[16];
  int32_t count = 0;
  ASSERT_EQ(a.Wait(10000, btkSocket::ToRead), btkSocket::Ready);
  ASSERT_TRUE(a.ReceiveFrom(&from, bytes, sizeof(bytes), &count));
  EXPECT_EQ(std::string(bytes, count), "hello");
  EXPECT_EQ(btk_addr_get_port(from), b.LocalPort());
  // The one datagram was consumed above, so a wait without time finds nothing.
  EXPECT_EQ(a.WaitFor(btkTimeVal(), btkSocket::ToRead), btkSocket::TimedOut);

  // An IPv4 datagram carries at most 65507 bytes, so 70000 bytes are refused as a whole and not
  // split.
  EXPECT_FALSE(b.SendTo(to, std::string(70000, 'x').data(), 70000));
  EXPECT_EQ(b.Status(), btkIOStatus::TooLarge);
  // An address whose family doesn't fit the socket must be refused too.
  to.family = 1;
  EXPECT_FALSE(b.SendTo(to, "hello", 5));
}

TEST(Socket, TheStatusTellsWhatFailed) {
  Connection connection;
  // The connection is made before btk_send is replaced and closed after it is restored. The check
  // in between is EXPECT, because ASSERT would leave the test on failure and later tests would go
  // on with the replacement.
  btkRtlFuncs full;
  full.set(btk_send, [](win::Socket, const void*, int, int) {
    win::SetLastError(win::SOCKET_NO_ROOM);
    return -1;
  });
  btk_rtl_install_overrides(full);
  EXPECT_FALSE(connection.client.SendUrgent('!'));
  btk_rtl_reset_overrides();
  EXPECT_EQ(connection.client.Socket()->Status(), btkIOStatus::NoBuffers);
}

TEST(SocketStream, AnEndIsNoFailure) {
  const struct {
    const char* name;
    bool isBroken;
    uint32_t state;
  } cases[] = {{"closed", false, BTK_STREAM_END}, {"broken", true, BTK_STREAM_BAD}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Connection connection;
    connection.peer << 1 << "two";
    connection.peer.Flush();
    if (c.isBroken)
      connection.client << 'x';  // closing a socket with unread data resets the connection
    connection.client.Flush();
    int32_t number = 0;
    btkString text;
    connection.client >> number >> text;
    EXPECT_EQ(number, 1);
    EXPECT_EQ(text, "two");
    connection.peer.Close();
    // All data was read above, so this read meets the end itself. An orderly end gives
    // BTK_STREAM_END, a reset BTK_STREAM_BAD, and neither counts as a timeout.
    connection.client >> number;
    EXPECT_EQ(connection.client.State(), c.state);
    EXPECT_FALSE(connection.client.IsTimedOut());
    EXPECT_EQ(connection.client.CheckInput(), btkInput::Closed);
    connection.client.Close();
    EXPECT_EQ(connection.client.CheckInput(), btkInput::Closed);
  }
}

TEST(SocketStream, ATextEndsWithTheDataUnlessTheyWereCut) {
  // No '\n' is ever sent. After an orderly end the nine bytes are a complete text and the state
  // stays 0. After a reset the text may have been cut, "delete /abc" to "delete /a" for instance,
  // so the string must keep its old value.
  for (const bool isBroken : {false, true}) {
    Connection connection;
    connection.peer.Write("delete /a", 9).Flush();
    if (isBroken) connection.client << 'x' << btkFlush;  // the unread byte resets the connection
    connection.peer.Close();
    connection.client.SetSerializer(btkAsciiSerializer::Instance());
    btkString text = "before";
    connection.client.ReadString(text, '\n');
    EXPECT_EQ(text, isBroken ? "before" : "delete /a");
    EXPECT_EQ(connection.client.State(), isBroken ? uint32_t{BTK_STREAM_BAD} : 0);
  }
}

TEST(SocketStream, SilenceEndsInTime) {
  Connection connection;
  connection.client.SetTimeout(kMoment);
  char c;
  connection.client >> c;
  EXPECT_EQ(connection.client.State(), BTK_STREAM_BAD);
  EXPECT_TRUE(connection.client.IsTimedOut());
  // The timeout left the stream BAD. Resume makes it usable again on the same connection, which
  // then delivers the next byte.
  connection.client.Resume();
  connection.peer << 'x';
  connection.peer.Flush();
  connection.client >> c;
  EXPECT_EQ(c, 'x');
  EXPECT_FALSE(connection.client.IsTimedOut());
}

TEST(SocketStream, WhoDoesntListenMayHaveSpoken) {
  Connection connection;
  btkSocketStream& client = connection.client;
  connection.peer << "busy" << btkFlush;
  // Closes only the client's sending direction; the connection still delivers what the peer has
  // sent. The failure of the question must not hide the answer "busy".
  EXPECT_TRUE(client.Socket()->EndSending());
  client << "question";  // can't be sent
  btkString text;
  client >> text;
  EXPECT_EQ(text, "busy");
  char byte;
  // The peer is still connected and silent, so an ordinary read would wait. It has to fail at
  // once, because the question never left.
  EXPECT_EQ(client.Read(&byte, 1), 0) << "nobody will answer";
  EXPECT_EQ(client.State(), BTK_STREAM_BAD);
}

TEST(SocketStream, TellsWhetherAValueHasRoom) {
  Connection connection;
  btkSocketStream& stream = connection.client;
  const std::string large(5000, 'x');
  EXPECT_EQ(stream.TryWrite(7), btkSerial::Done);
  // A text of 5000 characters doesn't fit into the room that is left. TryWrite reports this
  // without spoiling the stream, which remains ready for output.
  EXPECT_EQ(stream.TryWrite(large.c_str()), btkSerial::Incomplete);
  EXPECT_EQ(stream.CheckOutput(), btkOutput::Ready);
  // The qualified name picks the SetTimeout of the output side, whose limit the large Write below
  // runs into.
  stream.btkOCLStream::SetTimeout(kMoment);
  // 20 << 20 is 20 MiB, meant to be more than the system buffers for a peer that doesn't read.
  const std::string much(20 << 20, 'x');
  stream.Write(much.data(), much.size());
  EXPECT_EQ(stream.State(), BTK_STREAM_BAD) << "nobody reads";
  EXPECT_EQ(connection.peer.CheckInput(), btkInput::Waiting);
}

TEST(SocketStream, UrgentDataOvertakes) {
  Connection connection;
  btkSocketStream::OOBEvent event(&connection.peer);
  EXPECT_FALSE(event.Wait(btkTimeVal()));
  connection.client << 'a';
  connection.client.Flush();
  EXPECT_TRUE(connection.client.SendUrgent('!'));
  EXPECT_TRUE(event.Wait(kAWhile));
  char urgent = 0, plain = 0;
  // The plain 'a' was sent first, yet the urgent byte can be fetched before it, because it travels
  // out of band.
  EXPECT_TRUE(connection.peer.ReceiveUrgent(&urgent));
  connection.peer >> plain;
  EXPECT_EQ(urgent, '!');
  EXPECT_EQ(plain, 'a');
}

TEST(SocketStream, EventsFollowToTheNextConnection) {
  Connection first, second;
  // The event is made for the first socket, which Attach then replaces. It must not fire for the
  // replacement itself, only for input on the new connection.
  btkICLStream::Event event(&first.client);
  first.client.Attach(second.client.Detach());
  EXPECT_FALSE(event.Wait(kMoment));
  second.peer << 'x';
  second.peer.Flush();
  EXPECT_TRUE(event.Wait(kAWhile));
  btkNetAddress peer;
  EXPECT_TRUE(first.client.GetPeer(&peer));
  // The far end of a client's connection has the port on which the server listened, here that of
  // the second server.
  EXPECT_EQ(peer.port, second.port);
  EXPECT_FALSE(first.client.Socket()->PeerIsRemote());
}

}  // namespace
