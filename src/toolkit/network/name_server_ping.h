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
//
// Only programs outside the repository use this header.
#pragma once

#include <map>

#include "toolkit/network/address_factory.h"
#include "toolkit/network/name_server.h"

// Returns true if the service with this name answers at the address. A null `service` means the
// name server, which keeps a list of running processes. Asks at once, and then every three seconds
// until `seconds` have passed.
bool btkNMSProbe(const btkNMSAddress& address, const char* service, int32_t seconds);

class btkNMSPingProcessor {
 public:
  btkNMSPingProcessor();
  virtual ~btkNMSPingProcessor() = default;
  btkNMSPingProcessor(const btkNMSPingProcessor&) = delete;

  // The following functions send a request to all machines in `targets` and then wait for answers.
  // They stop when the time is over, or when OnReply or OnProgress returns false. They return false
  // if the request couldn't be sent, or not to all machines.
  bool Send(btkIPAddressFactory* targets, std::string_view message, const btkTimeVal& timeOut,
            const char* service);
  bool Query(btkIPAddressFactory* targets, const btkNMSRecord& query, const btkTimeVal& timeOut,
             const char* service);

  // Divides the time of waiting for answers into this number of steps. After each of them
  // OnProgress is called.
  void SetSteps(int32_t steps) { steps_ = steps; }

  int32_t port;  // port of the servers, from the variable ZOKNMSPORT

 protected:
  // While this object waits for answers, it calls OnReply for each answer, and OnProgress after
  // each part of the waiting time (SetSteps). HandleAck calls OnRecord with the record that an
  // answer contains. To stop waiting, these functions return false.
  virtual bool OnReply(const win::SocketAddress& sender, std::string_view data) = 0;
  virtual bool OnProgress(int32_t /*stepsLeft*/) { return true; }
  virtual bool OnRecord(const win::SocketAddress& /*sender*/, const btkNMSRecord& /*record*/) {
    return true;
  }

  // Can be called by OnReply. If the answer `data` contains a record, which describes a process,
  // calls OnRecord with it and returns the result: false to stop waiting for answers. Returns true
  // if the answer contains no record.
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
