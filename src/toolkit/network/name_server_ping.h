// Questions to the name servers of many machines at once, by datagrams. The answers come to a processor:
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
// Whoever hears a question may answer it, with whatever he likes. A question fails on a machine whose own name the
// network doesn't know.
#pragma once

#include <map>

#include "toolkit/network/address_factory.h"
#include "toolkit/network/name_server.h"

// Whether a service answers there. It is asked once, and again every three seconds as long as `seconds` last.
bool btkNMSProbe(const btkNMSAddress& address, const char* service, int32_t seconds);

class btkNMSPingProcessor {
 public:
  btkNMSPingProcessor();
  virtual ~btkNMSPingProcessor() = default;
  btkNMSPingProcessor(const btkNMSPingProcessor&) = delete;

  // Both wait for answers as long as they may when all is sent, unless a hook says that it's enough. False: it couldn't
  // be asked, or not everybody was.
  bool Send(btkIPAddressFactory* targets, std::string_view message, const btkTimeVal& timeOut,
            const char* service);
  bool Query(btkIPAddressFactory* targets, const btkNMSRecord& query, const btkTimeVal& timeOut,
             const char* service);

  void SetSteps(int32_t steps) { steps_ = steps; }  // how often OnProgress is asked

  int32_t port;  // where the servers listen: from ZOKNMSPORT

 protected:
  // These answer whether to go on.
  virtual bool OnReply(const win::SocketAddress& sender, std::string_view data) = 0;
  virtual bool OnProgress(int32_t /*stepsLeft*/) { return true; }
  virtual bool OnRecord(const win::SocketAddress& /*sender*/, const btkNMSRecord& /*record*/) {
    return true;
  }

  // For OnReply: hands records to OnRecord.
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
  std::map<int, Channel> channels_;  // by the family of their addresses
};
