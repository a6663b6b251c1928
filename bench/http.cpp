// Receives a gigabyte over the loopback interface, with the HTTP client and with a socket alone.
#include <benchmark/benchmark.h>

#include <thread>

#include "toolkit/network/http_stream.h"

namespace {

constexpr int64_t kLength = 1 << 30;

// Serves one connection: the thread accepts a client, waits for a request whose content it
// ignores, then sends `head` and 1024 pieces of 1 MiB, which add up to `kLength`.
class Sender {
 public:
  explicit Sender(const std::string& head) {
    server_.Listen(0, "localhost");
    // Listening comes first, so `port()` is known and a client can connect before the thread
    // reaches Accept. `head` is captured by value, since the thread can outlive the constructor's
    // argument.
    thread_ = std::thread([this, head] {
      const std::unique_ptr<btkStreamSocket> socket = server_.Accept(btkTimeVal(10, 0));
      char request[4096];
      socket->Receive(request, sizeof(request));
      socket->Send(head.data(), static_cast<int32_t>(head.size()));
      const std::string piece(1 << 20, 'x');
      for (int64_t sent = 0; sent < kLength; sent += piece.size()) {
        socket->Send(piece.data(), static_cast<int32_t>(piece.size()));
      }
    });
  }
  // The thread uses `server_`, so it must end before the members are destroyed.
  ~Sender() { thread_.join(); }
  int port() const { return server_.Port(); }

 private:
  btkServerSocket server_;
  std::thread thread_;
};

void socketAlone(benchmark::State& state) {
  std::string piece(state.range(0), 0);
  for (auto _ : state) {
    Sender sender("");
    btkStreamSocket socket;
    socket.ConnectHost("localhost", sender.port(), 0, btkTimeVal(10, 0));
    // The sender stays silent until it has received something; one byte is enough.
    socket.Send("x", 1);
    while (socket.Receive(piece.data(), static_cast<int32_t>(piece.size())) > 0) {}
  }
  state.SetBytesProcessed(state.iterations() * kLength);
}
// Real time is measured, because part of the work happens on the sender's thread.
BENCHMARK(socketAlone)->Arg(4096)->Arg(65536)->Unit(benchmark::kMillisecond)->UseRealTime();

void httpBody(benchmark::State& state) {
  std::string piece(state.range(0), 0);
  for (auto _ : state) {
    Sender sender("HTTP/1.0 200 OK\r\nContent-Length: " + std::to_string(kLength) + "\r\n\r\n");
    btkIHTTPStream stream;
    int64_t got = 0;
    if (stream.Get("127.0.0.1", sender.port(), "/")) {
      while (const int64_t count = stream.Read(piece.data(), state.range(0))) got += count;
    }
    if (got != kLength) state.SkipWithError("bytes are missing");
  }
  state.SetBytesProcessed(state.iterations() * kLength);
}
BENCHMARK(httpBody)->Arg(4096)->Arg(65536)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
