#include "toolkit/network/address_factory.h"

#include "toolkit/network/address_text.h"

using win::SocketAddress;

bool btkIPAddressFactory::Next(SocketAddress* address) {
  for (btkString text;;) {
    if (NextAddress(address)) return true;
    if (NextNumeric(&text)) {
      if (btkAddressFromNumeric(address, win::FAMILY_ANY, text.c_str(), 0)) return true;
    } else if (NextName(&text)) {
      if (btkResolveAddress(address, win::FAMILY_ANY, text.c_str(), 0)) return true;
    } else {
      return false;
    }
  }
}

// ---- One address

bool btkOneIPAddressFactory::SetAddress(const char* numericText) {
  return isValid_ = btkAddressFromNumeric(&address_, win::FAMILY_ANY, numericText, 0);
}

void btkOneIPAddressFactory::SetAddress(const SocketAddress& address) {
  address_ = address;
  isValid_ = true;
}

bool btkOneIPAddressFactory::NextAddress(SocketAddress* address) {
  if (!isPending_) return false;
  *address = address_;
  isPending_ = false;
  return true;
}

btkLocalIPAddressFactory::btkLocalIPAddressFactory() {
  SocketAddress loopback;
  if (btkLoopbackAddress(&loopback, win::FAMILY_ANY, 0)) SetAddress(loopback);
}

// ---- Several

bool btkListIPAddressFactory::Begin() {
  next_ = hosts_.begin();
  return true;
}

bool btkListIPAddressFactory::NextName(btkString* host) {
  if (next_ == hosts_.end()) return false;
  *host = next_++->c_str();
  return true;
}

bool btkFileIPAddressFactory::NextName(btkString* host) {
  file_ >> *host;
  return !!file_;
}

btkDomainIPAddressFactory::btkDomainIPAddressFactory(const char* domain) : domain_(domain) {
  btkLoopbackAddress(&loopback_, win::FAMILY_ANY, 0);
}

bool btkDomainIPAddressFactory::NextAddress(SocketAddress* address) {
  while (zone_.NextHost(address, nullptr)) {
    if (!btkAddressEqual(*address, loopback_)) return true;
  }
  return false;
}
