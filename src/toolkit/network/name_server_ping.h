// Requests to the name servers of many machines at once, by datagrams. A processor receives the
// answers:
//
//   struct Finder : btkNMSPingProcessor {
//     bool OnReply(const win::SocketAddress& sender, std::string_view data) override {
//       return HandleAck(sender, data);
//     }
//     bool OnRecord(const win::SocketAddress& sender, const btkNMSRecord& record) override { ... }
//   };
//   btkBroadcastIPAddressFactory everybody;
//   Finder().Query(&everybody, query, btkTimeVal(2, 0), "nmsrv");
//
// Anybody who receives a request can answer it, so don't trust the answers. Requests fail if this
// machine's own name can't be looked up.
#pragma once

#include <map>

#include "toolkit/network/address_factory.h"
#include "toolkit/network/name_server.h"

// Returns true if the service answers at that address. Asks once, and again every three seconds for
// as long as `seconds` say.
bool btkNMSProbe(const btkNMSAddress& address, const char* service, int32_t seconds);

class btkNMSPingProcessor {
 public:
  btkNMSPingProcessor();
  virtual ~btkNMSPingProcessor() = default;
  btkNMSPingProcessor(const btkNMSPingProcessor&) = delete;

  // The following functions send a request to all targets and then wait for answers until the time
  // is over or one of the functions below returns false. They return false if the request couldn't
  // be sent, or not to all targets.
  bool Send(btkIPAddressFactory* targets, std::string_view message, const btkTimeVal& timeOut,
            const char* service);
  bool Query(btkIPAddressFactory* targets, const btkNMSRecord& query, const btkTimeVal& timeOut,
             const char* service);

  // How many steps the wait is divided into, each followed by OnProgress.
  void SetSteps(int32_t steps) { steps_ = steps; }

  int32_t port;  // port of the servers, from the variable ZOKNMSPORT

 protected:
  // The OnXxx functions return false to stop waiting.
  virtual bool OnReply(const win::SocketAddress& sender, std::string_view data) = 0;
  virtual bool OnProgress(int32_t /*stepsLeft*/) { return true; }
  virtual bool OnRecord(const win::SocketAddress& /*sender*/, const btkNMSRecord& /*record*/) {
    return true;
  }

  // Can be called by OnReply: reads the record in an answer and passes it to OnRecord.
  bool HandleAck(const win::SocketAddress& sender, std::string_view data);

 private:
  struct Channel {
    btkDatagramSocket socket;
    btkSocket::RdEvent ready{&socket};
  };

  btkDatagramSocket* GetSocket(int family);
  bool sendTo(const win::SocketAddress& target, std::string_view bytes);
  void waitForReplies(const btkTimeVal& timeOut);
  void Collect(int32_t milliseconds);
  void receive(btkDatagramSocket* socket);

  int32_t steps_ = 1;
  bool isDone_ = false;
  std::string service_, requestId_;
  std::map<int, Channel> channels_;  // the key is the address family
};
