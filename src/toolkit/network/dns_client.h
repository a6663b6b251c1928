// Lists the hosts of a DNS zone by a zone transfer from one of its name servers:
//
//   btkDNSZoneTransfer zone;
//   if (zone.Begin("example.org", btkTimeVal(10, 0))) while (zone.NextHost(&address, &name)) ...
//
// Only hosts with an IPv4 address are listed, and the servers are asked over IPv4. Replies are
// ignored if they come from a server that wasn't asked.
#pragma once

#include <string>
#include <vector>

#include "toolkit/network/dns_message.h"

inline constexpr int DNS_PORT = 53;

using btkDNSServers = std::vector<win::SocketAddress>;

// Reads the address of a name server from a text such as "10.1.2.3", and sets the port to 53.
// Returns false if the text isn't an address.
bool NameServerAddress(const char* text, win::SocketAddress* address);

// Finds the name servers of a DNS zone by asking the name servers that this machine is configured
// with. Returns false if none of them knows the zone, or none answers in time.
bool FindNameServers(const char* zone, btkDNSServers* servers, const btkTimeVal& timeOut);
// Removes the servers that don't answer and sorts the others by how fast they answered. Returns
// false if none did.
bool ProbeNameServers(const char* zone, btkDNSServers* servers, const btkTimeVal& timeOut);

class btkDNSZoneTransfer {
 public:
  // Starts the transfer of a DNS zone, which lists its hosts. `timeOut` limits the search for the
  // zone's servers; each server then has some more seconds to answer. Returns false while another
  // transfer is open.
  bool Begin(const char* zone, const btkTimeVal& timeOut);
  // Gets the next host of the zone. Returns false at the end of the zone, when the connection
  // fails, or when the server sends no host for some seconds. `name` may be null.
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
  size_t place_ = 0;  // position of the next record in message_
  int left_ = 0;      // number of unread records in message_
};
