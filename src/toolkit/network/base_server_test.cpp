/*
 * Runs real servers on the loopback address and talks to them from client threads of the same
 * process. Echo passes a connection on to a request thread, which returns the client's byte, and
 * ask() is the matching client. A test either lets Run() serve until a client sends "!", or calls
 * ServeConnection itself. Clients take the port from Port(), so Listen must come first.
 */
#include "toolkit/network/base_server.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

// Repeats the client's byte in a thread of its own. "!" ends the server; for "?" the thread waits
// until the server stops.
class Echo : public btkNetBaseServer {
 public:
  ~Echo() override { Stop(); }
  std::atomic<int> stopped{0};

 protected:
  btkServe DispatchConnection(std::unique_ptr<btkSocketStream>&) override {
    return btkServe::OnThread;
  }
  btkServe ProcessAsyncRequest(btkSocketStream& connection, btkEvent& stop) override {
    char said = 0;
    connection >> said;
    if (said == '?') stopped += stop.Wait(btkTimeVal(10, 0));
    connection << said << btkFlush;
    // The byte goes back before Stop is returned, so the client that sends "!" still gets its
    // answer.
    return said == '!' ? btkServe::Stop : btkServe::Done;
  }
};

char ask(int port, char question) {
  btkSocketStream stream;
  char answer = 0;
  EXPECT_TRUE(stream.Connect(btkNetAddress(port, "localhost"), btkTimeVal(5, 0)));
  stream << question << btkFlush;
  stream >> answer;
  return answer;
}

TEST(BaseServer, ServesManyAtOnceAndIsToldToStop) {
  Echo server;
  ASSERT_TRUE(server.Listen(0, "localhost"));
  const int port = server.Port();
  std::thread clients([port] {
    std::vector<std::thread> askers;
    for (int i = 0; i < 50; i++) {
      askers.emplace_back([port, i] { EXPECT_EQ(ask(port, char('a' + i % 26)), 'a' + i % 26); });
    }
    // The askers must be done before "!" is sent, or the server could end while some still wait to
    // be served.
    for (std::thread& asker : askers) asker.join();
    EXPECT_EQ(ask(port, '!'), '!');
  });
  server.Run();
  clients.join();
}

TEST(BaseServer, StopWaitsForItsThreads) {
  Echo server;
  server.Stop();  // has no effect before Listen
  ASSERT_TRUE(server.Listen(0, "localhost"));
  std::thread client([port = server.Port()] { EXPECT_EQ(ask(port, '?'), '?'); });
  while (server.RequestCount() == 0) EXPECT_TRUE(server.ServeConnection());
  // The thread of "?" waits for this signal, then adds 1 to `stopped` and answers its client.
  server.Stop();
  EXPECT_EQ(server.stopped, 1);
  EXPECT_EQ(server.RequestCount(), 0u);
  client.join();
}

TEST(BaseServer, NobodyHoldsItsEnd) {
  struct Endless : Echo {
    Endless() { patience_ = btkTimeVal(0, 50000); }
    ~Endless() override { Stop(); }
    // Ignores the stop event, so the loop ends only when writing fails. The reader below keeps
    // receiving, so the client doesn't count as silent.
    btkServe ProcessAsyncRequest(btkSocketStream& connection, btkEvent&) override {
      while (connection << 'x' << btkFlush) continue;
      return btkServe::Done;
    }
  } server;
  ASSERT_TRUE(server.Listen(0, "localhost"));
  btkStreamSocket client;
  ASSERT_TRUE(client.ConnectHost("localhost", server.Port(), 0, btkTimeVal(5, 0)));
  while (server.RequestCount() == 0) EXPECT_TRUE(server.ServeConnection());
  std::thread reader([&] {
    char piece[100];
    while (client.Receive(piece, sizeof(piece)) > 0) continue;
  });
  EXPECT_TRUE(server.Listen(0, "localhost")) << "on another port";
  server.Stop();
  reader.join();
}

TEST(BaseServer, WithoutHooksItServesOneConnection) {
  btkNetBaseServer server;
  ASSERT_TRUE(server.Listen(0, "localhost"));
  EXPECT_TRUE(server.ServeConnection()) << "nobody came";
  EXPECT_EQ(server.GetStatus(), btkServerSocket::SERVER_FAILED);
  btkStreamSocket client;
  ASSERT_TRUE(client.ConnectHost("localhost", server.Port(), 0, btkTimeVal(5, 0)));
  // By default ProcessRequest returns NotMine and DispatchConnection returns Stop, so the first
  // client ends the server.
  EXPECT_FALSE(server.ServeConnection());
  char byte;
  EXPECT_EQ(client.Receive(&byte, 1), 0) << "closed";
}

}  // namespace
