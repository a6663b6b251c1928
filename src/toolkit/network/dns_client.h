// Lists the hosts of a zone, by a zone transfer from one of its name servers:
//
//   btkDNSZoneTransfer zone;
//   if (zone.Begin("example.org", btkTimeVal(10, 0))) while (zone.NextHost(&address, &name)) ...
//
// It asks over IPv4 and finds hosts that have an IPv4 address. What a server answers is believed only when that server
// was asked.
#pragma once

#include <string>
#include <vector>

#include "toolkit/network/dns_message.h"

inline constexpr int DNS_PORT = 53;

using btkDNSServers = std::vector<win::SocketAddress>;

bool NameServerAddress(const char* text, win::SocketAddress* address);  // "10.1.2.3", port 53

// From the name servers that this machine is set up with.
bool FindNameServers(const char* zone, btkDNSServers* servers, const btkTimeVal& timeOut);
// Leaves those that answer, the fastest first. False when none does.
bool ProbeNameServers(const char* zone, btkDNSServers* servers, const btkTimeVal& timeOut);

class btkDNSZoneTransfer {
 public:
  // The time-out is for finding the servers: each of them gets some seconds more. False, too, while one is open.
  bool Begin(const char* zone, const btkTimeVal& timeOut);
  // False at the end of the zone, and when the connection fails or tells of no host for some seconds. `name` may be null.
  bool NextHost(win::SocketAddress* address, std::string* name);
  void End();

 private:
  bool beginAt(const win::SocketAddress& server);
  bool nextMessage(const btkDeadline& deadline);
  bool nextRecord(btkDNSRecord* record, const btkDeadline& deadline);
  bool isZoneItself(const btkDNSRecord& record) const;

  btkStreamSocket socket_;
  std::string zone_;
  btkDNSMessage query_, message_;
  size_t place_ = 0;  // of the next record
  int left_ = 0;      // records of this message
};
