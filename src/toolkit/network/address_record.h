// Address records: a socket address together with its type, its protocol and the host name that a
// look-up found. Sockets bind and connect with them.
//
// `address` usually points to the member `own` of the same record, so copy records with
// btk_addrrec_copy only. The record owns its `name`; btk_addrrec_clear frees it.
#pragma once

#include "toolkit/network/address.h"

struct btkAddrInfo : win::AddressRecord {
  btkAddrInfo();
  ~btkAddrInfo();
  btkAddrInfo(const btkAddrInfo&) = delete;
  btkAddrInfo& operator=(const btkAddrInfo&) = delete;

  bool holdsAddress() const { return address == &own; }
  btkAddrInfo* nextRecord() const { return static_cast<btkAddrInfo*>(next); }

  win::SocketAddress own;
};

void btk_addrrec_clear(btkAddrInfo* record);
// Copies an address record, but not the host name in it.
btkAddressStatus btk_addrrec_copy(const btkAddrInfo& source, btkAddrInfo* target);
btkAddressStatus btk_addrrec_from_sockaddr(btkAddrInfo* record, const win::SocketAddress* address,
                                           int length);

// ---- Make a record; the parameters are those of the btk_addr_ functions (address.h)

btkAddressStatus btk_addrrec_from_numeric(btkAddrInfo* record, int family, const char* text,
                                          int port);
btkAddressStatus btk_addrrec_resolve(btkAddrInfo* record, int family, const char* host, int port);
btkAddressStatus btk_addrrec_loopback(btkAddrInfo* record, int family, int port);
btkAddressStatus btk_addrrec_wildcard(btkAddrInfo* record, int family, int port);
btkAddressStatus btk_addrrec_for_host(btkAddrInfo* record, int family, const char* host, int port);

// Looks up a host and sets `list` to a list of all its addresses, in the system's order. `family`
// selects IPv4 or IPv6 addresses; 0 means both. The caller frees the list with
// btk_addrrec_free_list.
btkAddressStatus btk_addrrec_resolve_all(btkAddrInfo** list, const char* host, int family);
void btk_addrrec_free_list(btkAddrInfo* list);

// ---- Properties of a record's address. Numbers are -1 if it is neither IPv4 nor IPv6

int32_t btk_addrrec_get_port(const btkAddrInfo& record);
int32_t btk_addrrec_set_port(btkAddrInfo* record, uint32_t port);  // returns the previous port
int32_t btk_addrrec_is_loopback(const btkAddrInfo& record);
int32_t btk_addrrec_is_local(const btkAddrInfo& record);

btkAddressStatus btk_addrrec_to_text(const btkAddrInfo& record, char* room, size_t size,
                                     size_t* length);  // "[::1]:80"
btkAddressStatus btk_addrrec_to_text_alloc(const btkAddrInfo& record, char** text, size_t* length);
