// Two small servers, and the functions with which clients talk to them. Only programs outside the
// repository use this header.
//
// btkNetServer answers commands of one byte. It answers 1 with 1, and 2 with its version, after a
// byte for the version's length. 3 ends the server. btkMultiSessionServer starts a thread for each
// client that sends 'R'; 'S' ends the server.
//
// Anybody who can connect can end these servers, so let them listen on "localhost" unless everybody
// in the network may.
//
// The functions for clients give up after ten seconds. If the address has no host, they connect to
// this machine.
#pragma once

#include <vector>

#include "toolkit/network/base_server.h"
#include "toolkit/sandbox/controller.h"
#include "toolkit/threads/thread.h"

class btkNetServer : public btkNetBaseServer {
 public:
  static bool Ping(const btkNetAddress& server);
  static btkString GetVersion(const btkNetAddress& server);  // "" if the server doesn't answer
  static bool Shutdown(const btkNetAddress& server);
  // Connects to `peer`, sends the byte 0 and returns true if the answer is the byte 1. The
  // connection then stays open. The servers in this file don't answer 0, so this only finds other
  // servers.
  static bool Probe(btkSocketStream* stream, const btkNetAddress& peer, const btkTimeVal& timeOut);

 protected:
  btkServe ProcessRequest(btkSocketStream& connection) override;
};

// The thread that serves one client of a btkMultiSessionServer. Derived classes override Run.
class btkMTSession : public thrThread {
 public:
  bool IsFinished() const { return btkSbIsSet("session_ended", isFinished_); }

 protected:
  void OnExit() override;

 private:
  std::atomic<bool> isFinished_{false};
};

// Starts a thread for each client. A derived class must call Shutdown in its destructor, because
// sessions may use the derived class until they end. Listen fails unless thrEnableThreading was
// called.
class btkMultiSessionServer : public btkNetBaseServer {
 public:
  ~btkMultiSessionServer() override { Shutdown(); }

  void ReapSessions();    // Removes finished sessions. A running server does so regularly.
  void EndAllSessions();  // waits until each session has ended
  void Shutdown();        // stops the server, then waits until each session has ended
  size_t SessionCount() const { return sessions_.size(); }

  static bool OpenSession(btkSocketStream* stream, const btkNetAddress& server,
                          const btkTimeVal& timeOut);
  static bool StopServer(const btkNetAddress& server, btkSocketStream* stream = nullptr);

 protected:
  // Each client is served by a thread of its own, the session. Makes the session for a new client,
  // or returns null to refuse the client. Reading from a client fails after it was silent for ten
  // seconds, unless the session sets another time-out.
  virtual std::unique_ptr<btkMTSession> CreateSession(
      std::unique_ptr<btkSocketStream> connection) = 0;

  bool OnListen() override { return thrThreadingEnabled(); }
  btkServe DispatchConnection(std::unique_ptr<btkSocketStream>& connection) override;
  btkServe OnIdle() override;

 private:
  std::vector<std::unique_ptr<btkMTSession>> sessions_;
};

// The two operators below send and receive lists of words. The number of words comes first,
// followed by each word. After a read error the list holds the words that arrived completely.
btkOStream& operator<<(btkOStream& to, const std::vector<btkString>& words);
btkIStream& operator>>(btkIStream& from, std::vector<btkString>& words);
