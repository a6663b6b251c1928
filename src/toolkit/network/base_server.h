// Base class of servers. It waits for connections and handles each in the calling thread or in a
// thread of its own.
//
//   struct Greeter : btkNetBaseServer {
//     ~Greeter() override { Stop(); }     // threads still use the derived class until then
//     btkServe ProcessRequest(btkSocketStream& client) override {
//       client << "hello";
//       return btkServe::Done;
//     }
//   };
//   Greeter server;
//   if (server.Listen(0, "localhost")) server.Run();
//
// All functions are called in one thread, except ProcessAsyncRequest, which runs in the threads of
// requests. A connection fails after ten seconds in which the client neither sends nor receives.
// Once the server stops, its connections have ten more seconds in all.
#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "toolkit/network/socket_stream.h"
#include "toolkit/streams/pipe_stream.h"

// How the server continues after a step. Only Stop ends it.
enum class btkServe : uint32_t { NotMine = 0, Done = 1, Stop = 2, OnThread = 3 };

class btkNetBaseServer : public btkServerSocket, public btkEventProcessor {
 public:
  btkNetBaseServer();
  ~btkNetBaseServer() override;

  // Starts listening. With port 0 the system chooses a port, which Port() returns.
  bool Listen(int port, const char* host);
  // Serves clients until a function of the server returns Stop.
  void Run();
  // Closes the server socket, signals the threads of all requests to stop and waits for them.
  void Stop();

  // ---- For programs that have their own loop instead of Run
  //
  // ServeConnection and Idle return false when the server should stop.

  // Serves the given connection. If it is null, waits a tenth of a second for a client.
  bool ServeConnection(std::unique_ptr<btkSocketStream> connection = nullptr);
  bool Idle();

  // Returns null if no client connected in time.
  std::unique_ptr<btkSocketStream> Accept(const btkTimeVal& timeOut);
  std::unique_ptr<btkStreamSocket> AcceptConnection() override;
  void SpawnAsyncRequest(std::unique_ptr<btkSocketStream> connection);
  // Removes requests whose thread has ended. Returns Stop if one of these threads returned Stop.
  btkServe ReapRequests(const btkTimeVal& timeOut);
  size_t RequestCount() const { return requests_.size(); }

 protected:
  virtual bool OnListen() { return true; }
  virtual btkServe OnIdle() { return btkServe::Done; }

  // Handles a connection, which is closed after Done and Stop. For any other result the server
  // calls DispatchConnection.
  virtual btkServe ProcessRequest(btkSocketStream& /*connection*/) { return btkServe::NotMine; }
  // Returns OnThread to have the connection handled by ProcessAsyncRequest in a new thread, or
  // moves the connection elsewhere. Otherwise the connection is closed.
  virtual btkServe DispatchConnection(std::unique_ptr<btkSocketStream>& /*connection*/) {
    return btkServe::Stop;
  }
  // Handles a connection in a thread of its own. It should return when `stop` is signalled.
  virtual btkServe ProcessAsyncRequest(btkSocketStream& /*connection*/, btkEvent& /*stop*/) {
    return btkServe::Done;
  }

  // How long a client may neither send nor receive before its connection fails.
  btkTimeVal patience_ = btkTimeVal(10, 0);

 private:
  class ConnectionEvent;
  class AsyncRequest;
  class Connection;
  struct LastCall;

  bool serveWaiting();

  bool isRunning_ = false;
  // Shared with the connections that were accepted since Listen.
  std::shared_ptr<LastCall> lastCall_;
  std::unique_ptr<ConnectionEvent> connectionEvent_;
  std::vector<std::unique_ptr<AsyncRequest>> requests_;
};
