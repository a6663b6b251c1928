// Two small servers, with what their clients say to them.
//
// btkNetServer answers commands of one byte: 1 is answered with 1; 2 with the version, a byte for its length in front;
// 3 ends the server. btkMultiSessionServer starts a thread for each client that says 'R'; 'S' ends it.
//
// Anybody who can connect can end them: listen on "localhost", unless everybody in the network may.
//
// Clients give up after ten seconds. Without a host they ask this machine.
#pragma once

#include <vector>

#include "toolkit/network/base_server.h"
#include "toolkit/threads/thread.h"

class btkNetServer : public btkNetBaseServer {
 public:
  static bool Ping(const btkNetAddress& server);
  static btkString GetVersion(const btkNetAddress& server);  // "" when it doesn't say
  static bool Shutdown(const btkNetAddress& server);
  // For peers that answer 0 with 1, which these servers don't. The connection stays open when they do.
  static bool Probe(btkSocketStream* stream, const btkNetAddress& peer, const btkTimeVal& timeOut);

 protected:
  btkServe ProcessRequest(btkSocketStream& connection) override;
};

// What a client gets: Run is its work, on a thread of its own.
class btkMTSession : public thrThread {
 public:
  bool IsFinished() const { return isFinished_; }

 protected:
  void OnExit() override;

 private:
  std::atomic<bool> isFinished_{false};
};

// A derived server calls Shutdown in its destructor, while the sessions still find it whole. It listens only when
// threads are switched on.
class btkMultiSessionServer : public btkNetBaseServer {
 public:
  ~btkMultiSessionServer() override { Shutdown(); }

  void ReapSessions();    // those that have finished; it happens by itself while the server runs
  void EndAllSessions();  // waits for each
  void Shutdown();        // stops, and waits for each
  size_t SessionCount() const { return sessions_.size(); }

  static bool OpenSession(btkSocketStream* stream, const btkNetAddress& server,
                          const btkTimeVal& timeOut);
  static bool StopServer(const btkNetAddress& server, btkSocketStream* stream = nullptr);

 protected:
  // Null: no session for this one. A client that is silent for ten seconds is given up, unless the session sets another
  // time-out.
  virtual std::unique_ptr<btkMTSession> CreateSession(
      std::unique_ptr<btkSocketStream> connection) = 0;

  bool OnListen() override { return thrThreadingEnabled(); }
  btkServe DispatchConnection(std::unique_ptr<btkSocketStream>& connection) override;
  btkServe OnIdle() override;

 private:
  std::vector<std::unique_ptr<btkMTSession>> sessions_;
};

// Words that travel together: how many there are, and each. Of a list that is cut, those that came whole are there.
btkOStream& operator<<(btkOStream& to, const std::vector<btkString>& words);
btkIStream& operator>>(btkIStream& from, std::vector<btkString>& words);
