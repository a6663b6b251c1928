/*
 * Makes stream sockets and passes each connected one to pfu_fdopen, so that callers read and write
 * it like a file. A server calls pfu_listen once and pfu_accept for every connection, a client
 * calls pfu_connect. On such streams pfu_fsend ends a text with a byte of value 4, and pfu_frecv
 * stops there. The reasons of failed socket calls are kept in errno until pfu_status_from_errno
 * translates them, so clean-up in between has to preserve it.
 */
#include "toolkit/files/handles/connections.h"

#include <utility>

#include "toolkit/files/handles/stream_record.h"
#include "toolkit/network/address_record.h"
#include "toolkit/runtime/table.h"

using win::Socket;
using win::SocketAddress;

// Owns the socket, which pfu_close_listener closes; deleting the struct alone would leave it open.
// The address is the bound one, with the actual port.
struct pfu_listener {
  Socket socket;
  SocketAddress address;
};

namespace {

constexpr int kStream = 1;
constexpr char kEndOfText = 4;

// Holds a socket and closes it when it is destroyed, unless the socket was released before. Leaves
// errno unchanged.
class OwnedSocket {
 public:
  explicit OwnedSocket(Socket socket = win::NO_SOCKET) : socket_(socket) {}
  ~OwnedSocket() { take(win::NO_SOCKET); }
  OwnedSocket(const OwnedSocket&) = delete;

  operator Socket() const { return socket_; }
  void take(Socket socket) {
    // The argument is evaluated before this, so errno may already tell why btk_socket failed.
    // Closing the old socket must not replace that reason.
    const int reason = errno;
    if (socket_ != win::NO_SOCKET) btk_closesocket(socket_);
    socket_ = socket;
    errno = reason;
  }
  // Hands the socket to the caller, who has to close it from now on; the destructor then finds
  // nothing to close.
  Socket release() { return std::exchange(socket_, win::NO_SOCKET); }

 private:
  Socket socket_;
};

bool bindTo(Socket socket, SocketAddress* address) {
  // This option lets a server that was restarted use its old port at once.
  const int on = 1;
  int size = btk_addr_size(address->family);
  // The option has to be set before the bind. btk_getsockname comes last because it writes the
  // port that the system chose into `address`, if 0 was asked for; pfu_listen reads it from there.
  return btk_setsockopt(socket, win::LEVEL_SOCKET, win::OPTION_REUSE_ADDRESS, &on, sizeof(on)) ==
             0 &&
         btk_bind(socket, address, size) == 0 && btk_getsockname(socket, address, &size) == 0;
}

void makeStream(Socket socket, int32_t access, int32_t mode, int32_t bufferSize,
                PF_File_Ptr** stream) {
  pfu_fdopen(PF_NULL_Handle, socket, nullptr, access, PFU_INET_Socket, mode, bufferSize, stream);
}

// Every attempt gets a new socket of the address's own family. After a failure it stays in
// `socket` until the next attempt or the destructor closes it.
bool connectTo(const SocketAddress& address, OwnedSocket* socket) {
  socket->take(btk_socket(address.family, kStream, 0));
  return *socket != win::NO_SOCKET &&
         btk_connect(*socket, &address, btk_addr_size(address.family)) == 0;
}

// Connects to a host that has several addresses. Tries them one after another, except `first`,
// which was tried before and didn't answer. On success returns true, and `socket` is the
// connection.
bool connectToOther(const char* host, int32_t port, const SocketAddress& first,
                    OwnedSocket* socket) {
  // The caller reports errno if no address answers. Restoring it at the end makes that the reason
  // of the first attempt and not of the last one.
  const int reason = errno;
  btkAddrInfo* found = nullptr;
  if (btk_addr_is_numeric(host)) return false;
  btk_addrrec_resolve_all(&found, host, win::FAMILY_ANY);
  bool isConnected = false;
  for (btkAddrInfo* entry = found; entry && !isConnected; entry = entry->nextRecord()) {
    // The list is resolved without a port, so it is set before the entry is compared with `first`
    // or connected to.
    btk_addrrec_set_port(entry, port);
    isConnected =
        btk_addr_compare(entry->address, &first) != 0 && connectTo(*entry->address, socket);
  }
  btk_addrrec_free_list(found);
  errno = reason;
  return isConnected;
}

}  // namespace

int32_t pfu_listen(int32_t backlog, int32_t* port, pfu_listener** listener) {
  SocketAddress address;
  if (btk_addr_wildcard(&address, win::FAMILY_IPV6, *port) != btkAddressStatus::Done) {
    return PFU_BAD_ARGUMENT;
  }
  OwnedSocket socket(btk_socket(win::FAMILY_IPV6, kStream, 0));
  const bool isListening =
      socket != win::NO_SOCKET && bindTo(socket, &address) && btk_listen(socket, backlog) == 0;
  if (!isListening) return pfu_status_from_errno();
  *port = btk_addr_get_port(address);
  // With a null `listener` the socket isn't released, so it is closed on return and the caller
  // learns just the port.
  if (listener) *listener = new pfu_listener{socket.release(), address};
  return PFU_SUCCESS;
}

int32_t pfu_accept(pfu_listener* listener, int32_t access, int32_t mode, int32_t bufferSize,
                   PF_File_Ptr** stream) {
  // Gives btk_accept room for the other side's address, which isn't used afterwards.
  SocketAddress peer = listener->address;
  int size = sizeof(peer);
  const Socket socket = btk_accept(listener->socket, &peer, &size);
  if (socket == win::NO_SOCKET) return pfu_status_from_errno();
  makeStream(socket, access, mode, bufferSize, stream);
  return PFU_SUCCESS;
}

// Sets the caller's pointer to null. Streams that were accepted earlier have sockets of their own
// and stay open.
int32_t pfu_close_listener(pfu_listener** listener) {
  btk_closesocket((*listener)->socket);
  delete std::exchange(*listener, nullptr);
  return PFU_SUCCESS;
}

int32_t pfu_connect(const char* host, int32_t port, int32_t access, int32_t mode,
                    int32_t bufferSize, PF_File_Ptr** stream) {
  SocketAddress address;
  if (btk_addr_resolve(&address, win::FAMILY_ANY, host, port) != btkAddressStatus::Done) {
    return PFU_NOT_FOUND;
  }
  OwnedSocket socket;
  // The complete list of addresses is resolved only when the first one fails, so the usual case
  // needs one lookup.
  const bool isConnected =
      connectTo(address, &socket) || connectToOther(host, port, address, &socket);
  if (!isConnected) return pfu_status_from_errno();
  makeStream(socket.release(), access, mode, bufferSize, stream);
  return PFU_SUCCESS;
}

// ---- Texts

int32_t pfu_fsend(PF_File_Ptr* from, PF_File_Ptr* to) {
  char byte;
  int32_t status;
  while ((status = pfu_fgetc(from, &byte)) == PFU_SUCCESS) {
    // This byte would end the text too early for the receiver. What came before it is already
    // written to `to`, without an end mark.
    if (byte == kEndOfText) {
      return pfuMisuse("pfu_fsend", "'\\^D' is not permitted in text files");
    }
    status = pfu_fputc(to, byte);
    if (status != PFU_SUCCESS) return status;
  }
  // The mark is sent only after a complete text, so a read error isn't taken for its end. An empty
  // text is sent as the mark alone.
  return status == PFU_END_OF_FILE ? pfu_fputc(to, kEndOfText) : status;
}

int32_t pfu_frecv(PF_File_Ptr* from, PF_File_Ptr* to) {
  char byte;
  int32_t status;
  // The end mark is read but not written, and leaves the status at PFU_SUCCESS: from the bytes h,
  // i and 4, `to` gets "hi". The status is tested first, because `byte` has no new value after a
  // failed read.
  while ((status = pfu_fgetc(from, &byte)) == PFU_SUCCESS && byte != kEndOfText) {
    status = pfu_fputc(to, byte);
    if (status != PFU_SUCCESS) return status;
  }
  return status;
}

int32_t pfu_send_file(const char* path, PF_File_Ptr* to) {
  pfuOpenStream file;
  const int32_t status = pfuOpenExisting(path, PFU_TEXT, &file);
  return status == PFU_SUCCESS ? pfu_fsend(file, to) : status;
}

int32_t pfu_recv_file(PF_File_Ptr* from, const char* path) {
  pfuOpenStream file;
  int32_t status = pfuOpenEmpty(path, PFU_TEXT, &file);
  if (status == PFU_SUCCESS) status = pfu_frecv(from, file);
  // Closing can be what reveals that buffered data couldn't be written, so its status counts. An
  // earlier failure takes precedence over it.
  const int32_t closed = file.close();
  return status == PFU_SUCCESS ? closed : status;
}
