// Inside tests: a server on this machine with prepared answers.
#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <string>
#include <thread>
#include <vector>

#include "toolkit/network/socket.h"
#include "toolkit/network/test_output.h"

// Answers each connection with the next text and keeps the requests in `asked`. If `closes` is
// false, connections stay open until the end. "SELF" in an answer is replaced by this server's
// address.
class ScriptedServer {
 public:
  explicit ScriptedServer(std::vector<std::string> answers, bool closes = true)
      : answers_(std::move(answers)) {
    EXPECT_TRUE(server_.Listen(0, "localhost"));
    port = server_.Port();
    url = "http://127.0.0.1:" + std::to_string(port);
    thread_ = std::thread([this, closes] { serve(closes); });
  }
  ~ScriptedServer() { end(); }
  // Ends the server. `asked` may be read after that.
  void end() {
    isOver_ = true;
    if (thread_.joinable()) thread_.join();
  }

  std::string url;
  int port = 0;
  std::vector<std::string> asked;

 private:
  void serve(bool closes) {
    std::vector<std::unique_ptr<btkStreamSocket>> open;
    for (std::string answer : answers_) {
      if (const size_t self = answer.find("SELF"); self != answer.npos)
        answer.replace(self, 4, url);
      std::unique_ptr<btkStreamSocket> socket;
      while (!socket && !isOver_) socket = server_.Accept(btkTimeVal(0, 20000));
      if (!socket) return;
      asked.push_back(requestOf(socket.get()));
      socket->Send(answer.data(), static_cast<int32_t>(answer.size()));
      if (!closes) open.push_back(std::move(socket));
    }
    while (!isOver_ && !open.empty()) btkTimeVal(0, 1000).Sleep();
  }
  static std::string requestOf(btkStreamSocket* socket) {
    std::string text;
    size_t end = text.npos;
    while (text.size() < end) {
      char bytes[4096];
      const int32_t count = socket->Receive(bytes, sizeof(bytes));
      if (count <= 0) break;
      text.append(bytes, count);
      const size_t head = text.find("\r\n\r\n"), length = text.find("Content-Length: ");
      if (head != text.npos) { end = head + 4 + (length < head ? atoi(&text[length + 16]) : 0); }
    }
    return text;
  }

  const std::vector<std::string> answers_;
  btkServerSocket server_;
  std::atomic<bool> isOver_{false};
  std::thread thread_;
};
