// Address records: a socket address with what a look-up tells of it. Sockets bind and connect with them.
//
// A record that holds its address points at the one inside it, so copy it with btk_addrrec_copy. The name is the
// record's own; btk_addrrec_clear frees it.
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
btkAddressStatus btk_addrrec_copy(const btkAddrInfo& source, btkAddrInfo* target);  // not the name
btkAddressStatus btk_addrrec_from_sockaddr(btkAddrInfo* record, const win::SocketAddress* address,
                                           int length);

// ---- As the functions for addresses (address.h). Resolving fetches the host's full name, too

btkAddressStatus btk_addrrec_from_numeric(btkAddrInfo* record, int family, const char* text,
                                          int port);
btkAddressStatus btk_addrrec_resolve(btkAddrInfo* record, int family, const char* host, int port);
btkAddressStatus btk_addrrec_loopback(btkAddrInfo* record, int family, int port);
btkAddressStatus btk_addrrec_wildcard(btkAddrInfo* record, int family, int port);
btkAddressStatus btk_addrrec_for_host(btkAddrInfo* record, int family, const char* host, int port);

// Every address of the host, in the system's order, for btk_addrrec_free_list.
btkAddressStatus btk_addrrec_resolve_all(btkAddrInfo** list, const char* host, int family);
void btk_addrrec_free_list(btkAddrInfo* list);

// ---- What a record holds: -1 when that is no address

int32_t btk_addrrec_get_port(const btkAddrInfo& record);
int32_t btk_addrrec_set_port(btkAddrInfo* record, uint32_t port);  // the old one
int32_t btk_addrrec_is_loopback(const btkAddrInfo& record);
int32_t btk_addrrec_is_local(const btkAddrInfo& record);

btkAddressStatus btk_addrrec_to_text(const btkAddrInfo& record, char* room, size_t size,
                                     size_t* length);  // "[::1]:80"
btkAddressStatus btk_addrrec_to_text_alloc(const btkAddrInfo& record, char** text, size_t* length);
