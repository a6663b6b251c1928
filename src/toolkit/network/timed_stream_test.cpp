/*
 * Checks the shared deadline against a peer that sends slowly, one whose data is already there,
 * and one that doesn't read.
 */
#include "toolkit/network/timed_stream.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

TEST(TimedStream, ASlowPeerHasOneDeadline) {
  btkServerSocket server;
  ASSERT_TRUE(server.Listen(0, "localhost"));
  std::thread peer([&] {  // sends a byte now and then until the client disconnects
    const std::unique_ptr<btkStreamSocket> client = server.Accept(btkTimeVal(5, 0));
    while (client && client->Send("x", 1) == 1) btkTimeVal(0, 20000).Sleep();
  });
  btkTimedSocketStream stream;
  EXPECT_TRUE(stream.Connect(btkNetAddress(server.Port(), "localhost"), btkTimeVal(5, 0)));
  char bytes[1000];
  EXPECT_EQ(stream.Read(bytes, 3), 3);
  // At one byte per pause of 20000, about ten bytes arrive within 200000, far fewer than the 1000
  // asked for. A limit for each single wait would never run out here.
  stream.SetDeadline(btkTimeVal(0, 200000));
  EXPECT_LT(stream.Read(bytes, sizeof(bytes)), std::ssize(bytes));
  // The deadline stays passed, so later reads fail as well, although the peer goes on sending.
  EXPECT_EQ(stream.Read(bytes, 1), 0);
  EXPECT_TRUE(stream.State() & BTK_STREAM_BAD);
  // The peer's loop ends only when its Send fails, so the stream has to be closed before the join.
  stream.Close();
  peer.join();
}

TEST(TimedStream, WhatHasComeDoesntProlongIt) {
  btkServerSocket server;
  ASSERT_TRUE(server.Listen(0, "localhost"));
  btkTimedSocketStream stream;
  ASSERT_TRUE(stream.Connect(btkNetAddress(server.Port(), "localhost"), btkTimeVal(5, 0)));
  const std::unique_ptr<btkStreamSocket> peer = server.Accept(btkTimeVal(5, 0));
  ASSERT_TRUE(peer && peer->Send("x", 1) == 1);
  // Makes sure that the byte has arrived. The read below then fails because of the deadline alone,
  // not for lack of data.
  ASSERT_EQ(stream.Socket()->WaitFor(btkTimeVal(5, 0), btkSocket::ToRead), btkSocket::Ready);
  stream.SetDeadline(btkTimeVal());
  char byte;
  EXPECT_EQ(stream.Read(&byte, 1), 0);
  EXPECT_EQ(stream.State(), BTK_STREAM_BAD);
}

TEST(TimedStream, APeerThatDoesNotListenHasOneToo) {
  btkServerSocket server;
  ASSERT_TRUE(server.Listen(0, "localhost"));
  btkTimedSocketStream stream;
  EXPECT_TRUE(stream.Connect(btkNetAddress(server.Port(), "localhost"), btkTimeVal(0, 200000)));
  const std::string much(1 << 20, 'x');
  // Nobody accepts or reads, so the system's buffers fill up. The deadline set by Connect covers
  // these writes too; the 100 rounds of 1 MiB only keep the loop finite.
  for (int i = 0; i < 100 && stream; i++) stream.Write(much.data(), much.size());
  EXPECT_TRUE(stream.State() & BTK_STREAM_BAD);
}

}  // namespace
