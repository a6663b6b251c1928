// The base of servers: waits for connections, and serves each at once or on a thread of its own.
//
//   struct Greeter : btkNetBaseServer {
//     ~Greeter() override { Stop(); }     // while the threads still find their server whole
//     btkServe ProcessRequest(btkSocketStream& client) override {
//       client << "hello";
//       return btkServe::Done;
//     }
//   };
//   Greeter server;
//   if (server.Listen(0, "localhost")) server.Run();
//
// One thread uses a server; ProcessAsyncRequest alone is called by others. A client that says nothing, or doesn't
// listen, is given up after ten seconds. One that does so slowly has as long when the server stops.
#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "toolkit/network/socket_stream.h"
#include "toolkit/streams/pipe_stream.h"

// How it goes on after a step. Anything else but Stop is no reason to stop.
enum class btkServe : uint32_t { NotMine = 0, Done = 1, Stop = 2, OnThread = 3 };

class btkNetBaseServer : public btkServerSocket, public btkEventProcessor {
 public:
  btkNetBaseServer();
  ~btkNetBaseServer() override;

  bool Listen(int port, const char* host);  // port 0: Port() says which one the system chose
  void Run();                               // until something says Stop
  // Ends the listening, tells the threads and waits for them.
  void Stop();

  // ---- In place of Run. Both answer whether to go on

  // Without a connection it waits for one, a tenth of a second.
  bool ServeConnection(std::unique_ptr<btkSocketStream> connection = nullptr);
  bool Idle();

  std::unique_ptr<btkSocketStream> Accept(const btkTimeVal& timeOut);  // null: nobody came
  std::unique_ptr<btkStreamSocket> AcceptConnection() override;
  void SpawnAsyncRequest(std::unique_ptr<btkSocketStream> connection);
  btkServe ReapRequests(const btkTimeVal& timeOut);  // Stop when a thread that has ended says so
  size_t RequestCount() const { return requests_.size(); }

 protected:
  virtual bool OnListen() { return true; }
  virtual btkServe OnIdle() { return btkServe::Done; }

  // The connection is closed after Done and Stop. NotMine: DispatchConnection decides.
  virtual btkServe ProcessRequest(btkSocketStream& /*connection*/) { return btkServe::NotMine; }
  // OnThread, or takes the connection over. What it leaves is closed.
  virtual btkServe DispatchConnection(std::unique_ptr<btkSocketStream>& /*connection*/) {
    return btkServe::Stop;
  }
  // On the thread of a request, which ends when `stop` fires.
  virtual btkServe ProcessAsyncRequest(btkSocketStream& /*connection*/, btkEvent& /*stop*/) {
    return btkServe::Done;
  }

  btkTimeVal patience_ = btkTimeVal(10, 0);  // with clients

 private:
  class ConnectionEvent;
  class AsyncRequest;
  class Connection;
  struct LastCall;

  bool serveWaiting();

  bool isRunning_ = false;
  std::shared_ptr<LastCall> lastCall_;  // of the connections since Listen
  std::unique_ptr<ConnectionEvent> connectionEvent_;
  std::vector<std::unique_ptr<AsyncRequest>> requests_;
};
