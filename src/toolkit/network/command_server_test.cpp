/*
 * Tests both command servers over loopback connections, partly against clients and servers written
 * in Python, which check the bytes without the library's own streams. The server's loop runs in a
 * thread of the test, or the test calls ServeConnection and Idle itself to control when sessions
 * are made and removed. Addresses without a host work because the client functions fill in
 * "localhost". The last test needs no connection: it writes and reads lists of words in memory.
 */
#include "toolkit/network/command_server.h"

#include <gtest/gtest.h>

#include <sstream>

#include "toolkit/network/socket_test_server.h"
#include "toolkit/network/test_output.h"

namespace {

// Returns what a client written in Python receives after it has sent one byte.
std::string tell(int port, int byte) {
  const std::string client =
      "import socket, sys\n"
      "s = socket.create_connection(('127.0.0.1', int(sys.argv[1])), 10)\n"
      "s.sendall(bytes([int(sys.argv[2])]))\n"
      "while b := s.recv(100): sys.stdout.buffer.write(b)\n";
  return outputOf({"/usr/bin/python3", "-c", client, std::to_string(port), std::to_string(byte)});
}

TEST(CommandServer, AnswersAClientInPython) {
  btkNetServer server;
  ASSERT_TRUE(server.Listen(0, "localhost"));
  std::thread running([&] { server.Run(); });
  const int port = server.Port();
  EXPECT_EQ(tell(port, 1), "\1");
  // Hex 19 is 25, the length of the text. The literal is split because the "b" after it would
  // count as another hex digit.
  EXPECT_EQ(tell(port, 2),
            "\x19"
            "btkNetServer Version 0.99");
  EXPECT_EQ(tell(port, 77), "") << "an unknown command";
  EXPECT_EQ(tell(port, 3), "");
  running.join();
}

TEST(CommandServer, AnswersItsClientsAndOutlivesASilentOne) {
  btkNetServer server;
  ASSERT_TRUE(server.Listen(0, "localhost"));
  std::thread running([&] { server.Run(); });
  const btkNetAddress address(server.Port(), nullptr);
  // This client connects first and stays silent. The server handles one client at a time, so the
  // ping has to wait until the two seconds for a command are over, which is well within its own
  // ten seconds.
  btkStreamSocket silent;
  ASSERT_TRUE(silent.ConnectHost("localhost", server.Port(), 0, btkTimeVal(5, 0)));

  EXPECT_TRUE(btkNetServer::Ping(address));
  EXPECT_EQ(btkNetServer::GetVersion(address), "btkNetServer Version 0.99");
  btkSocketStream stream;
  EXPECT_FALSE(btkNetServer::Probe(&stream, address, btkTimeVal(5, 0))) << "0 has no answer";
  EXPECT_FALSE(stream.IsOpen());
  EXPECT_TRUE(btkNetServer::Shutdown(address));
  running.join();

  server.Stop();
  EXPECT_FALSE(btkNetServer::Ping(address));
  EXPECT_EQ(btkNetServer::GetVersion(address), "");
  EXPECT_FALSE(btkNetServer::Shutdown(address));
}

TEST(CommandServer, ItsClientsBelieveWholeAnswersOnly) {
  // Serves four connections in the order of the calls below: the right byte for Probe, a wrong one
  // for Ping, a length of 5 with only three letters for GetVersion, and a byte for Shutdown, which
  // accepts nothing but a closed connection.
  const PythonServer other(
      "import socket\n"
      "s = socket.create_server(('127.0.0.1', 0))\n"
      "print(s.getsockname()[1], flush=True)\n"
      "for answer in b'\\x01', b'\\x02', b'\\x05cut', b'\\x01':\n"
      "  c = s.accept()[0]; c.recv(1); c.sendall(answer); c.close()\n");
  const btkNetAddress address(other.port, nullptr);
  btkSocketStream stream;
  EXPECT_TRUE(btkNetServer::Probe(&stream, address, btkTimeVal(5, 0)));
  EXPECT_FALSE(btkNetServer::Ping(address));
  EXPECT_EQ(btkNetServer::GetVersion(address), "");
  EXPECT_FALSE(btkNetServer::Shutdown(address));
}

// ---- Sessions

// Sends back whatever its client sends, until the client disconnects.
class EchoSession : public btkMTSession {
 public:
  explicit EchoSession(std::unique_ptr<btkSocketStream> client) : client_(std::move(client)) {}
  void Run() override {
    for (char said; *client_ >> said;) *client_ << said << btkFlush;
  }

 private:
  std::unique_ptr<btkSocketStream> client_;
};

class EchoServer : public btkMultiSessionServer {
 public:
  ~EchoServer() override { Shutdown(); }

 protected:
  std::unique_ptr<btkMTSession> CreateSession(std::unique_ptr<btkSocketStream> client) override {
    return std::make_unique<EchoSession>(std::move(client));
  }
};

TEST(MultiSessionServer, ServesManyClientsAtOnce) {
  thrEnableThreading();
  EchoServer server;
  ASSERT_TRUE(server.Listen(0, "localhost"));
  std::thread running([&] { server.Run(); });
  const btkNetAddress address(server.Port(), nullptr);

  EXPECT_EQ(tell(server.Port(), 'X'), "") << "is closed, and the server goes on";
  std::vector<btkSocketStream> clients(20);
  for (btkSocketStream& client : clients) {
    EXPECT_TRUE(btkMultiSessionServer::OpenSession(&client, address, btkTimeVal(5, 0)));
  }
  for (int round = 0; round < 3; round++) {
    // All clients send before the first answer is read, so the 20 sessions must be alive side by
    // side.
    for (btkSocketStream& client : clients) client << char('a' + round) << btkFlush;
    for (btkSocketStream& client : clients) {
      char heard = 0;
      client >> heard;
      EXPECT_EQ(heard, 'a' + round);
    }
  }
  // Lets the sessions end at once. Otherwise Shutdown would have to wait until their reads fail.
  for (btkSocketStream& client : clients) client.Close();
  EXPECT_TRUE(btkMultiSessionServer::StopServer(address));
  running.join();
  server.Shutdown();
  EXPECT_EQ(server.SessionCount(), 0u);
  EXPECT_FALSE(btkMultiSessionServer::StopServer(address));
}

TEST(MultiSessionServer, AClientThatNeverPausesDoesntHoldItsEnd) {
  struct Impatient : EchoServer {
    Impatient() { patience_ = btkTimeVal(0, 100000); }
  };
  thrEnableThreading();
  Impatient server;
  ASSERT_TRUE(server.Listen(0, "localhost"));
  const btkNetAddress address(server.Port(), nullptr);
  bool isGivenUp = false;
  std::thread talking([&] {
    // Ends the loop if the server doesn't, but then isGivenUp stays false and the last check
    // fails.
    const btkDeadline tooLong(btkTimeVal(5, 0));
    btkSocketStream client;
    EXPECT_TRUE(btkMultiSessionServer::OpenSession(&client, address, btkTimeVal(5, 0)));
    while (!isGivenUp && !tooLong.HasPassed()) {
      char byte = 'x';
      // A byte goes each way in every round, so the client isn't silent, and the server has to cut
      // off a busy connection.
      isGivenUp = client.Socket()->Send(&byte, 1) != 1 || client.Socket()->Receive(&byte, 1) != 1;
    }
  });
  while (server.SessionCount() == 0) EXPECT_TRUE(server.ServeConnection());
  server.Shutdown();
  EXPECT_EQ(server.SessionCount(), 0u);
  talking.join();
  EXPECT_TRUE(isGivenUp);
}

TEST(MultiSessionServer, ForgetsSessionsThatHaveFinished) {
  thrEnableThreading();
  EchoServer server;
  ASSERT_TRUE(server.Listen(0, "localhost"));
  const btkNetAddress address(server.Port(), nullptr);
  btkSocketStream client;
  std::thread opening(
      [&] { EXPECT_TRUE(btkMultiSessionServer::OpenSession(&client, address, btkTimeVal(5, 0))); });
  while (server.SessionCount() == 0) EXPECT_TRUE(server.ServeConnection());
  opening.join();
  EXPECT_TRUE(server.Idle());
  EXPECT_EQ(server.SessionCount(), 1u);
  // The session's read fails now, but its thread needs a moment to end, so Idle is called until
  // the session is gone.
  client.Close();
  while (server.SessionCount() > 0) EXPECT_TRUE(server.Idle());
}

// ---- Words

TEST(CommandServer, WordsTravelWithTheirCount) {
  std::stringbuf bytes;
  btkIOStream stream;
  stream.Attach(&bytes, btkXDRSerializer::Instance());
  stream << std::vector<btkString>{"-a", ""};
  // Four bytes for the count 2, four for the length 2, two letters without padding and four for
  // the length 0 make 14.
  EXPECT_EQ(bytes.str(), std::string("\0\0\0\2\0\0\0\2-a\0\0\0\0", 14));
  std::vector<btkString> words;
  stream >> words;
  EXPECT_TRUE(stream.IsGood());
  EXPECT_EQ(words, (std::vector<btkString>{"-a", ""}));

  // Announces three words, but holds only one and half of the next length.
  bytes.str(std::string("\0\0\0\3\0\0\0\1x\0\0", 11));
  stream >> words;
  EXPECT_FALSE(stream.IsGood()) << "cut";
  EXPECT_EQ(words, std::vector<btkString>{"x"});
  stream.Attach(&bytes, btkXDRSerializer::Instance());
  // Four bytes FF are the count -1. The "x" of the previous read must be gone, too.
  bytes.str("\xFF\xFF\xFF\xFF");
  stream >> words;
  EXPECT_FALSE(stream.IsGood()) << "a negative count";
  EXPECT_TRUE(words.empty());
}

}  // namespace
