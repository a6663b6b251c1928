// Sequences of addresses, for messages to several machines. The addresses come from a list, a file
// or a DNS zone.
//
//   if (factory.Begin()) {
//     for (win::SocketAddress address; factory.Next(&address);) ...   // port 0
//     factory.End();
//   }
//
// Each Begin starts again with the first address. Names that can't be resolved are skipped.
#pragma once

#include <set>
#include <string>

#include "toolkit/network/dns_client.h"
#include "toolkit/streams/file.h"

class btkIPAddressFactory {
 public:
  virtual ~btkIPAddressFactory() = default;
  virtual bool Begin() = 0;
  virtual bool Next(win::SocketAddress* address);
  virtual void End() = 0;

 protected:
  // An object of this class lists the addresses of several machines, which Next returns one after
  // another. These three functions provide them: as socket addresses, as numeric texts or as host
  // names. Next calls NextAddress until that returns false, then NextNumeric, then NextName. A
  // derived class overrides those that it needs.
  virtual bool NextAddress(win::SocketAddress* /*address*/) { return false; }
  virtual bool NextNumeric(btkString* /*text*/) { return false; }
  virtual bool NextName(btkString* /*host*/) { return false; }
};

class btkOneIPAddressFactory : public btkIPAddressFactory {
 public:
  btkOneIPAddressFactory() = default;
  bool SetAddress(const char* numericText);
  void SetAddress(const win::SocketAddress& address);

  bool Begin() override { return isPending_ = isValid_; }
  void End() override { isPending_ = false; }

 protected:
  bool NextAddress(win::SocketAddress* address) override;

 private:
  bool isPending_ = false;
  bool isValid_ = false;
  win::SocketAddress address_ = {};
};

// Provides only the address of this machine itself: 127.0.0.1 or ::1, depending on which kind is
// preferred (btk_ipv6_mode).
struct btkLocalIPAddressFactory : btkOneIPAddressFactory {
  btkLocalIPAddressFactory();
};
struct btkBroadcastIPAddressFactory : btkOneIPAddressFactory {
  btkBroadcastIPAddressFactory() { SetAddress("255.255.255.255"); }
};
struct btkMulticastIPAddressFactory : btkOneIPAddressFactory {
  btkMulticastIPAddressFactory() { SetAddress("224.0.0.1"); }
};

class btkListIPAddressFactory : public btkIPAddressFactory {
 public:
  explicit btkListIPAddressFactory(const char* host) : hosts_{host} {}
  btkListIPAddressFactory(const btkListIPAddressFactory& other) : hosts_(other.hosts_) {}

  bool Begin() override;
  void End() override {}

 protected:
  bool NextName(btkString* host) override;

 private:
  std::set<std::string> hosts_;
  std::set<std::string>::const_iterator next_ = hosts_.end();
};

// Provides the addresses of hosts whose names are in a text file, separated by white space.
class btkFileIPAddressFactory : public btkIPAddressFactory {
 public:
  explicit btkFileIPAddressFactory(const char* file) : name_(file) {}
  bool Begin() override { return file_.OpenRead(name_.c_str()); }
  void End() override { file_.Close(); }

 protected:
  bool NextName(btkString* host) override;

 private:
  btkFileStream file_;
  btkString name_;
};

// Provides the addresses of all hosts of a DNS zone such as "example.org". Entries with the address
// 127.0.0.1 are left out.
class btkDomainIPAddressFactory : public btkIPAddressFactory {
 public:
  explicit btkDomainIPAddressFactory(const char* domain);
  bool Begin() override { return zone_.Begin(domain_.c_str(), btkTimeVal(10, 0)); }
  void End() override { zone_.End(); }

 protected:
  bool NextAddress(win::SocketAddress* address) override;

 private:
  btkString domain_;
  btkDNSZoneTransfer zone_;
  win::SocketAddress loopback_ = {};
};
