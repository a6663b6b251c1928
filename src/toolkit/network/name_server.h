// Client of the name server. That server keeps records of the processes that run on a machine,
// answers queries about them, and starts and ends services. Only programs outside the repository
// call these functions.
//
//   btkNMSRecord server(btkNMSRecord::THIS_PROCESS);
//   server.Set("Name", "server 7");
//   if (const btkNMSResult error = btkNMSRegister(btkNMSAddress(), server)) std::cerr << *error;
//
// Each request may take ten seconds, including the connection. Requests to many machines at once
// are in name_server_ping.h.
#pragma once

#include <memory>

#include "toolkit/network/name_server_record.h"
#include "toolkit/network/timed_stream.h"

int32_t btkNMSPort();  // from the variable ZOKNMSPORT, or else 4639

struct btkNMSAddress {
  // Each machine can have a name server, which keeps a list of the processes there. Makes the
  // address of the one on `host`. Null, or this machine's own name, stands for this machine and
  // sets `isLocal`. All other texts count as another machine, even "localhost".
  explicit btkNMSAddress(const char* host = nullptr);

  int32_t port;  // btkNMSPort
  btkString host;
  bool isLocal;
};

// Why a request to the name server, which keeps a list of running processes, has failed.
// NO_CONNECTION is set by this client, all other codes come from the server. If the server closes
// the connection without an answer, the code is the number of the command.
struct btkNMSError {
  enum Code : uint8_t { NO_CONNECTION = 2, NOT_RECOGNIZED = 3, NOT_AUTHORIZED = 6 };
  btkString host;
  int32_t port;
  uint8_t code;
};
// Prints an error message of one line.
std::ostream& operator<<(std::ostream& to, const btkNMSError& error);

using btkNMSResult = std::unique_ptr<btkNMSError>;  // null on success
inline bool btkNMSErrorCheck(const btkNMSResult& error) { return !error; }

// ---- Registering this process under a name
enum btkNameServerStatus : int32_t {
  NAME_SERVER_DONE = 0,
  NAME_SERVER_MISSING = 464,
  NAME_SERVER_REFUSED = 465,
};
btkNameServerStatus NameServer_FindOrAdd(const char* name, bool* isFound);

// ---- Records. Queries add the records that they find to `records`

btkNMSResult btkNMSPing(const btkNMSAddress& address);
btkNMSResult btkNMSRegister(const btkNMSAddress& address, const btkNMSRecord& record);
btkNMSResult btkNMSUnregister(const btkNMSAddress& address, const btkNMSRecord& query,
                              int32_t* count = nullptr);
btkNMSResult btkNMSQuery(const btkNMSAddress& address, const btkNMSRecord& query,
                         std::vector<btkNMSRecord>* records, int32_t* count = nullptr);
btkNMSResult btkNMSQueryNamed(const btkNMSAddress& address, const char* name,
                              const btkNMSRecord& query, std::vector<btkNMSRecord>* records);
btkNMSResult btkNMSQueryRecord(const btkNMSAddress& address, const btkNMSRecord& query,
                               btkNMSRecord* record);
btkNMSResult btkNMSGetRecord(const btkNMSAddress& address, btkNMSRecord* record);
btkNMSResult btkNMSShutdown(const btkNMSAddress& address);  // refuses remote servers

// ---- Services. The server defines what the numbered fields mean

struct btkNMSServerInfo {
  btkString text1, host;
  int32_t number1 = 0;
  btkString text3;
  double real1 = 0;
  int32_t number2 = 0, number3 = 0, number4 = 0;
};
struct btkNMSServiceEntry {
  btkString host;  // host of the server that sent the entry
  btkString text1, text2, text3;
  double real1 = 0;
  btkNMSServerInfo server;
};

btkNMSResult btkNMSGetServerInfo(const btkNMSAddress& address, btkNMSServerInfo* info);
btkNMSResult btkNMSGetServiceEntry(const btkNMSAddress& address, const char* name,
                                   btkNMSServiceEntry* entry);
btkNMSResult btkNMSListServiceEntries(const btkNMSAddress& address,
                                      std::vector<btkNMSServiceEntry>* entries, bool* flag);
btkNMSResult btkNMSRequestText(const btkNMSAddress& address, const btkString (&texts)[4],
                               btkString* answer);
btkNMSResult btkNMSSendTextList(const btkNMSAddress& address, bool flag,
                                const std::vector<btkString>& texts);
btkNMSResult btkNMSSendText(const btkNMSAddress& address, const char* text);
btkNMSResult btkNMSTouch(const btkNMSAddress& address, const char* instance, int32_t contactTimeOut,
                         int32_t completedDuration, int32_t estimatedDuration);

bool btkNMSLaunchForEntry(const btkNMSServiceEntry& entry, const char* a, const char* b,
                          btkString* answer);
bool btkNMSRefreshEntry(btkNMSServiceEntry* entry);

// ---- Connections, for other commands

// A connection to the name server, which keeps a list of running processes. A command consists of
// the number 100 as four bytes, the least significant first, one byte for the command, and its
// arguments in network byte order. The server answers with a byte, 0 for success, and keeps the
// connection open for the next command.
using btkNMSConnection = std::unique_ptr<btkTimedSocketStream>;

// Connects to the name server at this address, which keeps a list of the processes on its machine.
// Returns null if it can't be reached.
btkNMSConnection btkNMSConnect(const btkNMSAddress& address);
// Gives back a connection to a name server (btkNMSConnect) after use. It is closed, or kept for the
// next request: up to 16 connections to the name server of this machine are kept, unless they
// failed.
void btkNMSRelease(const btkNMSAddress& address, btkNMSConnection connection);
btkNMSConnection btkNMSCacheTake(int32_t port);
bool btkNMSOpenCommand(const btkNMSAddress& address, btkNMSConnection* connection, uint8_t command);

// Writes the four letters "NMSV". Some commands to the name server need them before their
// arguments.
btkOStream& btkNMSWriteMarker(btkOStream& to);
// Reads the four letters "NMSV", which btkNMSWriteMarker writes. If they are missing, the stream's
// state becomes FAILED.
btkIStream& btkNMSReadMarker(btkIStream& from);
