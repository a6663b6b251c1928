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

// What a function of the server returns after it was given a connection. NotMine: it hasn't handled
// the connection. Done: it has. Stop: it has, and the server should end. OnThread: a new thread
// should handle the connection.
enum class btkServe : uint32_t { NotMine = 0, Done = 1, Stop = 2, OnThread = 3 };

class btkNetBaseServer : public btkServerSocket, public btkEventProcessor {
 public:
  btkNetBaseServer();
  ~btkNetBaseServer() override;

  // Starts listening for clients and returns whether that succeeded. With port 0 the system chooses
  // a port, which Port() returns. `host` selects the address on which this machine listens: "" or
  // "localhost" means the loopback address, and null means all addresses of this machine.
  bool Listen(int port, const char* host);
  // Serves clients until a function of the server returns Stop.
  void Run();
  // Closes the server socket, signals the threads of all requests to stop and waits for them.
  void Stop();

  // ---- For programs with their own loop. ServeConnection and Idle return false to end it

  // Serves one client, over the given connection. If that is null, waits a tenth of a second for a
  // client to connect. Returns false when the server should stop.
  bool ServeConnection(std::unique_ptr<btkSocketStream> connection = nullptr);
  bool Idle();

  // Waits for a client and returns the connection to it, or null if no client connected in time.
  std::unique_ptr<btkSocketStream> Accept(const btkTimeVal& timeOut);
  std::unique_ptr<btkStreamSocket> AcceptConnection() override;
  void SpawnAsyncRequest(std::unique_ptr<btkSocketStream> connection);
  // A request is a connection that a thread of its own handles. Removes the requests whose threads
  // have ended, after waiting at most `timeOut` for the end of one. Returns Stop if one of these
  // threads asked for the end of the server, otherwise Done.
  btkServe ReapRequests(const btkTimeVal& timeOut);
  size_t RequestCount() const { return requests_.size(); }

 protected:
  virtual bool OnListen() { return true; }
  virtual btkServe OnIdle() { return btkServe::Done; }

  // Handles a client's connection. After Done and Stop the connection is closed. For any other
  // result the server calls DispatchConnection.
  virtual btkServe ProcessRequest(btkSocketStream& /*connection*/) { return btkServe::NotMine; }
  // Decides what happens to a connection that ProcessRequest didn't handle. If this returns
  // OnThread, a new thread calls ProcessAsyncRequest. Otherwise the connection is closed, unless
  // this function has moved it elsewhere.
  virtual btkServe DispatchConnection(std::unique_ptr<btkSocketStream>& /*connection*/) {
    return btkServe::Stop;
  }
  // Handles a connection in a thread of its own. It should return when `stop` is signalled. If it
  // returns btkServe::Stop, the server stops, too; any other result ends only this thread.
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
  // Tells the connections whether the server is stopping, and until when they may still send and
  // receive. Shared with all connections that were accepted since Listen.
  std::shared_ptr<LastCall> lastCall_;
  std::unique_ptr<ConnectionEvent> connectionEvent_;
  std::vector<std::unique_ptr<AsyncRequest>> requests_;
};
