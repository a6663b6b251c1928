// Shims for sockets and host names. The recording contains all received data, so a
// replay needs no network.
#include <cstddef>
#include <cstdlib>
#include <cstring>

#include "toolkit/sandbox/shim.h"
#include "toolkit/sandbox/shims.h"

namespace sb {
namespace {

using win::AddressRecord;
using win::HostRecord;
using win::Socket;
using win::SocketAddress;
using win::SocketSet;

// ---- Creating and closing. In a recording, sockets are identified by numbers

struct NewSocket : Field {  // the result of a call that creates a socket
  int32_t number = -1;
  void exchange(auto& call, btkSbRecord& record) {
    btkSbHandles& handles = btkSbNow->handles;
    const bool isReplay = btkSbIsReplay();
    if (!isReplay) number = handles.NumberHandle(static_cast<int64_t>(call.result));
    record.number(number);
    if (record.isReading()) call.result = Socket(handles.FakeHandle(number));
  }
};

// The socket that is closed. The recording refers to each socket by a number. The closed socket
// loses its number before the call, since another thread's new socket may get the same handle
// immediately afterwards.
struct ClosedSocket : Field {
  int64_t number = -1;
  void before(auto& call) {
    number = numberOf(at<0>(call));
    btkSbNow->handles.ForgetHandle(static_cast<int64_t>(at<0>(call)));
  }
  void exchange(auto&, btkSbRecord& record) { record.same("socket", number); }
};

// ---- Data

struct Received : Field {
  void exchange(auto& call, btkSbRecord& record) {
    if (call.result > at<2>(call)) return record.fail("no room for what it gets");
    if (call.result > 0) record.block(at<1>(call), call.result);
  }
};

// The number of bytes that were sent. In a replay, a program may send data of another length than
// in the recording. So if the recorded call has sent all of its data, the replayed one returns that
// all of the new data were sent.
struct Sent : Field {
  void exchange(auto& call, btkSbRecord& record) {
    const int present = at<2>(call);
    int length = present;
    record.number(length);
    record.same("flags", at<3>(call));
    record.number(call.result);
    if (!record.isReading()) return;
    call.result = call.result == length ? present : std::min(call.result, present);
  }
};

// ---- Addresses and options. The next argument is their size

template <int N>
struct Sized : Field {
  int room = 0;
  void before(auto& call) { room = at<N + 1>(call) ? std::max(*at<N + 1>(call), 0) : 0; }
  void exchange(auto& call, btkSbRecord& record) {
    int* const size = at<N + 1>(call);
    int asked = room;
    record.optionalNumber(size ? &asked : nullptr);
    record.optionalNumber(size);
    const bool isFilled = size && static_cast<int64_t>(call.result) != -1;
    size_t count = isFilled ? std::min(*size, room) : 0;
    record.optionalBytes(at<N>(call), &count, room);
  }
};

struct OptionSize : Field {  // not compared, like the value of the option
  void exchange(auto& call, btkSbRecord& record) {
    int size = at<4>(call);
    record.number(size);
  }
};

// Does what btk_FD_SET and btk_FD_CLR do: adds a socket to the set of sockets for which the
// function select waits, or removes it. `slot` is one of these two functions. In a replay, sets
// aren't changed, since the results of select and FD_ISSET come from the recording.
template <auto& slot>
void changeSet(Socket socket, SocketSet* set) {
  const bool isReplay = btkSbController::Instance() && btkSbIsReplay();
  if (!isReplay) slot.byDefault(socket, set);
}

// ---- Hosts

// Memory for the result of a host look-up, one for each thread. It has no destructor, so nothing
// runs when the thread ends.
struct HostMemory {
  HostRecord record;
  char name[1025];
  uint8_t address[16];
  const void* addresses[2];
  const char* aliases[1];
};
thread_local constinit HostMemory hostMemory = {};

struct Host : Field {  // The result of a search for a host. Only its first address is recorded.
  void exchange(auto& call, btkSbRecord& record) {
    bool isFound = call.result;
    record.tag(isFound);
    if (!isFound) return;
    HostMemory& memory = hostMemory;
    HostRecord host = record.isReading() ? HostRecord{} : *call.result;
    std::string name = narrow(host.name);
    record.text(name);
    record.number(host.family);
    record.number(host.size);
    const bool fits = name.size() < sizeof(memory.name) &&
                      static_cast<size_t>(host.size) <= sizeof(memory.address);
    if (!fits) return record.fail("the record is damaged");
    if (!record.isReading()) memmove(memory.address, host.addresses[0], host.size);
    record.block(memory.address, host.size);
    if (!record.isReading()) return;
    memcpy(memory.name, name.c_str(), name.size() + 1);
    memory.addresses[0] = memory.address;
    memory.record = {memory.name, memory.aliases, host.family, host.size, memory.addresses};
    call.result = &memory.record;
  }
};

template <class Kind>
Kind* make(size_t count = 1) {  // release with free()
  void* const memory = calloc(count, sizeof(Kind));
  if (!memory) btkSbController::Abort("no memory");
  return static_cast<Kind*>(memory);
}

// The list of addresses that getaddrinfo returns. A replay allocates it as the system does, so
// freeing the list needn't be recorded.
struct Addresses : Field {  // must follow Result
  void exchange(auto& call, btkSbRecord& record) {
    if (call.result != 0) return;
    AddressRecord** next = at<3>(call);
    if (record.isReading()) *next = nullptr;
    for (;;) {
      bool isThere = *next;
      record.tag(isThere);
      if (!isThere) return;
      if (record.isReading()) *next = make<AddressRecord>();
      exchangeEntry(*next, record);
      next = &(*next)->next;
    }
  }
  static void exchangeEntry(AddressRecord* entry, btkSbRecord& record) {
    record.block(entry, offsetof(AddressRecord, name));
    if (entry->size > sizeof(SocketAddress)) record.fail("the record is damaged");
    if (record.isReading()) entry->address = make<SocketAddress>();
    record.block(entry->address, sizeof(SocketAddress));
    bool hasName = entry->name;
    record.tag(hasName);
    if (!hasName) return;
    std::string name = record.isReading() ? "" : entry->name;
    record.text(name);
    if (record.isReading()) name.copy(entry->name = make<char>(name.size() + 1), name.size());
  }
};

template <int N>
struct Name : Field {  // the next argument is the size of the buffer
  void exchange(auto& call, btkSbRecord& record) {
    const bool isThere = !record.isReading() && call.result == 0;
    if (at<N + 1>(call) > 0) exchangeText(record, at<N>(call), at<N + 1>(call), isThere);
  }
};

}  // namespace

void fillSockets() {
  // Each entry below installs the code that records the calls of a function for sockets. It names
  // the function, the data to record, and the form of its line in the log. Each entry stays on one
  // line.
  // clang-format off
  put<btk_socket, Number<0>, Number<1>, Number<2>, NewSocket, Errors>("socket", "()");
  put<btk_accept, Number<0>, Sized<1>, NewSocket, Errors>("accept", "(%0)");
  put<btk_closesocket, ClosedSocket, Result, Errors>("closesocket", "(%0)");
  put<btk_bind, Number<0>, Number<2>, Result, Errors>("bind", "(%0)");
  put<btk_connect, Number<0>, Result, Errors>("connect", "(%0)");
  put<btk_listen, Number<0>, Number<1>, Result, Errors>("listen", "(%0, %1)");
  put<btk_shutdown, Number<0>, Number<1>, Result, Errors>("shutdown", "(%0, %1)");

  put<btk_recv, Number<0>, Number<2>, Result, Received, Errors>("recv", "(%0, %2)");
  put<btk_recvfrom, Number<0>, Number<2>, Sized<4>, Result, Received, Errors>("recvfrom", "(%0, %2)");
  put<btk_send, Number<0>, Sent, Errors>("send", "(%0, %2)");
  put<btk_sendto, Number<0>, Sent, Errors>("sendto", "(%0, %2)");

  put<btk_getsockname, Sized<1>, Result, Errors>("getsockname", "(%0)");
  put<btk_getpeername, Sized<1>, Result, Errors>("getpeername", "(%0)");
  put<btk_getsockopt, Number<0>, Number<1>, Number<2>, Sized<3>, Result, Errors>("getsockopt", "(%0)");
  put<btk_setsockopt, Number<0>, Number<1>, Number<2>, OptionSize, Result, Errors>("setsockopt", "(%0)");
  put<btk_SetHandleInformation, Number<0>, Number<1>, Result, Errors>("setsockopt_inherit", "(%0, %1)");
  put<btk_setnonblocking, Number<0>, Number<1>, Result, Errors>("setsockopt_nonblock", "(%0, %1)");
  put<btk_ioctl_nread_slot, Number<0>, Block<1>, Result, Errors>("ioctlsocket_ionread", "(%0)");

  put<btk_select, Result, Errors>("select", "(%0)");
  put<btk_FD_ISSET, Number<0>, Result, Errors>("FD_ISSET", "(%0)");
  btk_FD_SET.putInFront(&changeSet<btk_FD_SET>);
  btk_FD_CLR.putInFront(&changeSet<btk_FD_CLR>);

  put<btk_gethostbyname_rtl, Text<0>, Host, Errors>("gethostbyname", "(%0)");
  put<btk_gethostbyaddr, Number<1>, Number<2>, Host, Errors>("gethostbyaddr", "()");
  put<btk_getaddrinfo, Result, Addresses, Errors>("getaddrinfo", "()");
  put<btk_getnameinfo_rtl, Result, Name<2>, Name<4>, Errors>("getnameinfo", "()");
  put<btk_gethostname, Number<1>, Name<0>, Result, Errors>("gethostname", "(%1)");
  // The list of recorded functions ends here.
  // clang-format on
}

}  // namespace sb
