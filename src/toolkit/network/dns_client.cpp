#include "toolkit/network/dns_client.h"

#include <algorithm>

#include "toolkit/network/address_text.h"
#include "toolkit/network/host_info.h"

using win::SocketAddress;

namespace {

const btkTimeVal kProbeTime(1, 0), kServerTime(10, 0);

enum ResponseCode { DONE = 0, NO_SUCH_NAME = 3, REFUSED = 5 };

bool isSameServer(const SocketAddress& a, const SocketAddress& b) {
  return btkAddressEqual(a, b) && a.port == b.port;
}

// Asks several name servers the same question and receives their answers.
class Inquiry {
 public:
  bool ask(const char* zone, uint16_t type, const btkDNSServers& servers) {
    if (!query_.BuildQuery(zone, type) || !socket_.OpenBroadcastAny()) return false;
    for (const SocketAddress& server : servers) {
      if (query_.Send(&socket_, server)) asked_.push_back(server);
    }
    return !asked_.empty();
  }
  size_t askedCount() const { return asked_.size(); }

  // Receives the next valid answer. Returns false when the deadline has passed.
  bool hear(btkDNSMessage* reply, SocketAddress* from, const btkDeadline& deadline) {
    while (socket_.WaitFor(deadline.Left(), btkSocket::ToRead) == btkSocket::Ready) {
      const auto isFrom = [&](const SocketAddress& server) { return isSameServer(server, *from); };
      if (reply->Receive(&socket_, from) && query_.Matches(*reply) &&
          std::any_of(asked_.begin(), asked_.end(), isFrom)) {
        return true;
      }
      if (deadline.HasPassed()) return false;  // other senders could keep this loop busy for ever
    }
    return false;
  }

 private:
  btkDatagramSocket socket_;
  btkDNSMessage query_;
  btkDNSServers asked_;
};

// The name servers of a DNS zone as a reply lists them: the names of all, and the addresses of
// some.
struct ZoneServers {
  std::vector<std::string> names;  // servers whose address is missing
  btkDNSServers addresses;
};

void addName(const std::string& name, std::vector<std::string>* names) {
  const auto isSame = [&](const std::string& other) { return btk_dns_same_name(name, other); };
  if (std::none_of(names->begin(), names->end(), isSame)) names->push_back(name);
}

// Reads the name servers of a DNS zone from a reply. Returns false if the reply is damaged or names
// no server.
bool readServers(const btkDNSMessage& reply, ZoneServers* found) {
  size_t place;
  btkDNSRecord record;
  std::string name;
  if (!reply.SkipQuestions(&place)) return false;
  for (int i = reply.GetCount(btkDNSMessage::ANSWERS); i > 0; i--) {
    if (!reply.ReadRecord(&place, &record)) return false;
    if (reply.RecordName(record, &name)) addName(name, &found->names);
  }
  if (found->names.empty() ||
      !reply.SkipRecordsAt(&place, reply.GetCount(btkDNSMessage::AUTHORITY))) {
    return false;
  }
  for (int i = reply.GetCount(btkDNSMessage::ADDITIONAL); i > 0; i--) {
    SocketAddress address;
    if (!reply.ReadRecord(&place, &record)) return false;
    if (!reply.RecordAddress(record, &address) || !reply.RecordOwner(record, &name)) continue;
    const auto isIt = [&](const std::string& other) { return btk_dns_same_name(name, other); };
    if (std::erase_if(found->names, isIt) == 0) continue;
    btk_addr_set_port(&address, DNS_PORT);
    found->addresses.push_back(address);
  }
  return true;
}

}  // namespace

// ---- Name servers

bool NameServerAddress(const char* text, SocketAddress* address) {
  return btkAddressFromNumeric(address, win::FAMILY_ANY, text, DNS_PORT);
}

bool FindNameServers(const char* zone, btkDNSServers* servers, const btkTimeVal& timeOut) {
  const btkDeadline deadline(timeOut);
  btkString domain;
  btkXArray<btkString> texts;
  // Only the name servers are needed here. So ignore whether btk_dns_config succeeds: it also fails
  // if it finds them but no domain.
  btk_dns_config(&domain, &texts);
  btkDNSServers configured;
  SocketAddress address;
  for (const btkString& text : texts) {
    if (NameServerAddress(text.c_str(), &address)) configured.push_back(address);
  }

  Inquiry inquiry;
  btkDNSMessage reply;
  if (!inquiry.ask(zone, DNS_TYPE_NS, configured)) return false;
  while (inquiry.hear(&reply, &address, deadline)) {
    const int code = reply.GetResponseCode();
    if (code > REFUSED) return false;
    if (code != DONE && code != NO_SUCH_NAME) continue;  // another server may know
    if (reply.GetCount(btkDNSMessage::ANSWERS) == 0) return false;
    ZoneServers found;
    if (!readServers(reply, &found)) continue;
    *servers = found.addresses;
    for (const std::string& name : found.names) {
      if (btkResolveAddress(&address, win::FAMILY_IPV4, name.c_str(), DNS_PORT)) {
        servers->push_back(address);
      }
    }
    return true;
  }
  return false;
}

bool ProbeNameServers(const char* zone, btkDNSServers* servers, const btkTimeVal& timeOut) {
  const btkDeadline deadline(timeOut);
  Inquiry inquiry;
  const bool isAsked = inquiry.ask(zone, DNS_TYPE_NULL, *servers);
  servers->clear();
  btkDNSMessage reply;
  SocketAddress from;
  while (isAsked && servers->size() < inquiry.askedCount() &&
         inquiry.hear(&reply, &from, deadline)) {
    const auto isFrom = [&](const SocketAddress& server) { return isSameServer(server, from); };
    if (std::none_of(servers->begin(), servers->end(), isFrom)) servers->push_back(from);
  }
  return !servers->empty();
}

// ---- Zones

bool btkDNSZoneTransfer::Begin(const char* zone, const btkTimeVal& timeOut) {
  btkDNSServers servers;
  if (socket_.IsOpen() || !FindNameServers(zone, &servers, timeOut) ||
      !ProbeNameServers(zone, &servers, kProbeTime)) {
    return false;
  }
  zone_ = zone;
  if (zone_.ends_with('.')) zone_.pop_back();
  for (const SocketAddress& server : servers) {
    if (beginAt(server)) return true;
    End();
  }
  return false;
}

bool btkDNSZoneTransfer::beginAt(const SocketAddress& server) {
  const btkDeadline deadline(kServerTime);
  btkDNSRecord first;
  return socket_.ConnectTo(&server, 0, kServerTime) && query_.BuildQuery(zone_, DNS_TYPE_AXFR) &&
         query_.Send(&socket_, deadline) && nextRecord(&first, deadline) && isZoneItself(first);
}

void btkDNSZoneTransfer::End() {
  socket_.Close();
  left_ = 0;
}

bool btkDNSZoneTransfer::nextMessage(const btkDeadline& deadline) {
  if (deadline.HasPassed() || !message_.ReceiveStream(&socket_, deadline) || message_.IsQuery() ||
      message_.GetIdentifier() != query_.GetIdentifier() || message_.GetResponseCode() != DONE ||
      !message_.SkipQuestions(&place_)) {
    return false;
  }
  left_ = message_.GetCount(btkDNSMessage::ANSWERS);
  return left_ > 0;
}

bool btkDNSZoneTransfer::nextRecord(btkDNSRecord* record, const btkDeadline& deadline) {
  if (left_ == 0 && !nextMessage(deadline)) return false;
  left_--;
  return message_.ReadRecord(&place_, record);
}

bool btkDNSZoneTransfer::isZoneItself(const btkDNSRecord& record) const {
  std::string owner;
  return record.type == DNS_TYPE_SOA && message_.RecordOwner(record, &owner) &&
         btk_dns_same_name(owner, zone_);
}

bool btkDNSZoneTransfer::NextHost(SocketAddress* address, std::string* name) {
  // The server sends all records of the zone, and only those with the address of a host are wanted.
  // The deadline ends the wait even if it keeps sending others.
  const btkDeadline deadline(kServerTime);
  btkDNSRecord record;
  while (socket_.IsOpen() && nextRecord(&record, deadline) && !isZoneItself(record)) {
    std::string owner;
    if (!message_.RecordAddress(record, address) || !message_.RecordOwner(record, &owner)) continue;
    if (name) *name = owner;
    return true;
  }
  End();  // the zone has ended, so whatever follows is ignored
  return false;
}
