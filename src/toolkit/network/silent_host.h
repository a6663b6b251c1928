// For tests: a host that never accepts a connection, like a machine that is switched off.
#pragma once

#include <gtest/gtest.h>

#include "toolkit/network/socket.h"
#include "toolkit/runtime/table.h"

class SilentHost : public btkAcceptSocket {
 public:
  SilentHost() {
    EXPECT_TRUE(Listen(0, win::FAMILY_IPV4, "127.0.0.1"));
    for (btkStreamSocket& client : clients_) {
      client.ConnectHost("127.0.0.1", LocalPort(), 0, btkTimeVal(0, 30000));
    }
  }

 private:
  bool ListenHandle() override { return btk_listen(handle_, 0) == 0; }
  btkStreamSocket clients_[2];  // fill the queue of waiting connections
};
