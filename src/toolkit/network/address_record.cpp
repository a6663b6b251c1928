#include "toolkit/network/address_record.h"

#include <cstring>

#include "platform/plat/ascii.h"
#include "toolkit/memory/alloc.h"
#include "toolkit/network/address_text.h"
#include "toolkit/runtime/table.h"

using win::SocketAddress;
using Status = btkAddressStatus;

namespace {

constexpr int32_t kStream = 1;

// Called with the status of a look-up that has stored an address in the member `own` of the record.
// After a success, sets the record's family, type and size to fit that address; otherwise clears
// the record. Returns `status`.
Status finish(btkAddrInfo* record, Status status) {
  if (status != Status::Done) {
    btk_addrrec_clear(record);
    return status;
  }
  record->family = record->own.family;
  record->type = kStream;
  record->size = btk_addr_size(record->family);
  return status;
}

template <class Fill>
Status fillRecord(btkAddrInfo* record, const Fill& fill) {
  if (!record) return Status::BadArgument;
  btk_addrrec_clear(record);
  return finish(record, fill(&record->own));
}

void takeEntry(const win::AddressRecord& entry, btkAddrInfo* record) {
  record->own = *entry.address;
  record->protocol = entry.protocol;
  finish(record, Status::Done);
}

}  // namespace

btkAddrInfo::btkAddrInfo() : win::AddressRecord{}, own{} { btk_addrrec_clear(this); }
btkAddrInfo::~btkAddrInfo() { btk_free(name); }

void btk_addrrec_clear(btkAddrInfo* record) {
  btk_free(record->name);
  static_cast<win::AddressRecord&>(*record) = {0, 0, kStream, 0, 0, nullptr, &record->own, nullptr};
  record->own = {};
}

Status btk_addrrec_copy(const btkAddrInfo& source, btkAddrInfo* target) {
  if (!target || !target->holdsAddress()) return Status::BadArgument;
  if (&source == target) return Status::Done;
  btk_addrrec_clear(target);
  target->family = source.family;
  target->type = source.type;
  target->protocol = source.protocol;
  target->size = source.size;
  target->own = *source.address;
  return Status::Done;
}

Status btk_addrrec_from_sockaddr(btkAddrInfo* record, const SocketAddress* address, int length) {
  if (!record || !address || length < 1 || length > static_cast<int>(sizeof(SocketAddress))) {
    return Status::BadArgument;
  }
  SocketAddress copy = {};  // `address` may point into the record, which is cleared next
  memcpy(&copy, address, length);
  btk_addrrec_clear(record);
  record->own = copy;
  record->family = copy.family;
  record->size = length;
  return Status::Done;
}

// ---- Look-ups

Status btk_addrrec_from_numeric(btkAddrInfo* record, int family, const char* text, int port) {
  return fillRecord(record, [&](SocketAddress* address) {
    return btk_addr_from_numeric(address, family, text, port);
  });
}

Status btk_addrrec_resolve(btkAddrInfo* record, int family, const char* host, int port) {
  if (!record || !host || (family != win::FAMILY_ANY && btk_addr_size(family) == 0) || port < 0 ||
      port > 65535) {
    return Status::BadArgument;
  }
  if (btk_addr_is_numeric(host)) return btk_addrrec_from_numeric(record, family, host, port);
  if (plat::IsSameIgnoringCase(host, "localhost"))
    return btk_addrrec_loopback(record, family, port);
  btk_addrrec_clear(record);
  const win::AddressRecord hints = {win::LOOKUP_CANONICAL_NAME | win::LOOKUP_NUMERIC_SERVICE,
                                    family,
                                    kStream,
                                    0,
                                    0,
                                    nullptr,
                                    nullptr,
                                    nullptr};
  win::AddressRecord* found = nullptr;
  if (btk_gethostbyname(host, nullptr, &hints, &found) != 0) return Status::NotFound;
  takeEntry(*found, record);
  std::swap(record->name, found->name);
  btk_free_hostent(found);
  btk_addr_set_port(&record->own, port);
  return Status::Done;
}

Status btk_addrrec_loopback(btkAddrInfo* record, int family, int port) {
  return fillRecord(record, [&](SocketAddress* address) {  //
    return btk_addr_loopback(address, family, port);
  });
}

Status btk_addrrec_wildcard(btkAddrInfo* record, int family, int port) {
  return fillRecord(record, [&](SocketAddress* address) {  //
    return btk_addr_wildcard(address, family, port);
  });
}

Status btk_addrrec_for_host(btkAddrInfo* record, int family, const char* host, int port) {
  if (!host) return btk_addrrec_wildcard(record, family, port);
  return *host ? btk_addrrec_resolve(record, family, host, port)
               : btk_addrrec_loopback(record, family, port);
}

Status btk_addrrec_resolve_all(btkAddrInfo** list, const char* host, int family) {
  if (!list) return Status::BadArgument;
  *list = nullptr;
  if (!host || (family != win::FAMILY_ANY && btk_addr_size(family) == 0)) {
    return Status::BadArgument;
  }
  const win::AddressRecord hints = {
      win::LOOKUP_CONFIGURED, family, kStream, 0, 0, nullptr, nullptr, nullptr};
  win::AddressRecord* found = nullptr;
  if (btk_getaddrinfo(host, nullptr, &hints, &found) != 0) return Status::NotFound;
  win::AddressRecord** end = nullptr;
  for (const win::AddressRecord* entry = found; entry; entry = entry->next) {
    auto* const record = new btkAddrInfo;
    takeEntry(*entry, record);
    end ? static_cast<void>(*end = record) : static_cast<void>(*list = record);
    end = &record->next;
  }
  btk_freeaddrinfo(found);
  return *list ? Status::Done : Status::NotFound;
}

void btk_addrrec_free_list(btkAddrInfo* list) {
  while (list) {
    btkAddrInfo* const next = list->nextRecord();
    delete list;
    list = next;
  }
}

// ---- What a record holds

int32_t btk_addrrec_get_port(const btkAddrInfo& record) {
  return record.holdsAddress() ? btk_addr_get_port(record.own) : -1;
}

int32_t btk_addrrec_set_port(btkAddrInfo* record, uint32_t port) {
  return record && record->holdsAddress() ? btk_addr_set_port(&record->own, port) : -1;
}

int32_t btk_addrrec_is_loopback(const btkAddrInfo& record) {
  return record.holdsAddress() ? btk_addr_is_loopback(record.own) : -1;
}

int32_t btk_addrrec_is_local(const btkAddrInfo& record) {
  return record.holdsAddress() ? btk_addr_is_local(record.own) : -1;
}

Status btk_addrrec_to_text(const btkAddrInfo& record, char* room, size_t size, size_t* length) {
  const std::string host = btk_addr_text(record.own);
  if (host.empty()) return Status::BadArgument;
  return btk_hostport_text(host, btk_addrrec_get_port(record), room, size, length);
}

Status btk_addrrec_to_text_alloc(const btkAddrInfo& record, char** text, size_t* length) {
  const std::string host = btk_addr_text(record.own);
  if (host.empty()) return Status::BadArgument;
  return btk_hostport_text_alloc(host, btk_addrrec_get_port(record), text, length);
}
