// Client of the name server, which keeps records of the processes that run on a machine, answers queries for them, and
// starts and ends services.
//
//   btkNMSRecord server(btkNMSRecord::THIS_PROCESS);
//   server.Set("Name", "server 7");
//   if (const btkNMSResult error = btkNMSRegister(btkNMSAddress(), server)) std::cerr << *error;
//
// A request has ten seconds, connecting included. Questions to many machines at once: name_server_ping.h.
#pragma once

#include <memory>

#include "toolkit/network/name_server_record.h"
#include "toolkit/network/timed_stream.h"

int32_t btkNMSPort();  // from ZOKNMSPORT, else 4639

struct btkNMSAddress {
  // Null, or this machine's own name, is the local server. Others count as remote, "localhost" among them.
  explicit btkNMSAddress(const char* host = nullptr);

  int32_t port;  // btkNMSPort
  btkString host;
  bool isLocal;
};

// What went wrong, in the server's own numbers but for the first. A connection that closes without an answer gives the
// number of the command.
struct btkNMSError {
  enum Code : uint8_t { NO_CONNECTION = 2, NOT_RECOGNIZED = 3, NOT_AUTHORIZED = 6 };
  btkString host;
  int32_t port;
  uint8_t code;
};
std::ostream& operator<<(std::ostream& to, const btkNMSError& error);  // a line for people

using btkNMSResult = std::unique_ptr<btkNMSError>;  // null: it worked
inline bool btkNMSErrorCheck(const btkNMSResult& error) { return !error; }

// Registers this process under a name, unless somebody has it.
enum btkNameServerStatus : int32_t {
  NAME_SERVER_DONE = 0,
  NAME_SERVER_MISSING = 464,
  NAME_SERVER_REFUSED = 465,
};
btkNameServerStatus NameServer_FindOrAdd(const char* name, bool* isFound);

// ---- Records. Those that are found are added to `records`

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
btkNMSResult btkNMSShutdown(const btkNMSAddress& address);  // the local one only

// ---- Services. What the plain fields mean is the server's business

struct btkNMSServerInfo {
  btkString text1, host;
  int32_t number1 = 0;
  btkString text3;
  double real1 = 0;
  int32_t number2 = 0, number3 = 0, number4 = 0;
};
struct btkNMSServiceEntry {
  btkString host;  // of the server that told of it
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
//
// A command is 100 as four bytes, the least significant first, one byte for its number, and what it needs in network
// order. A byte answers, 0 for success. The server keeps the connection open for the next command.

using btkNMSConnection = std::unique_ptr<btkTimedSocketStream>;

btkNMSConnection btkNMSConnect(const btkNMSAddress& address);  // null: nobody there
// Those to the local server are kept, up to 16, unless they failed.
void btkNMSRelease(const btkNMSAddress& address, btkNMSConnection connection);
btkNMSConnection btkNMSCacheTake(int32_t port);
bool btkNMSOpenCommand(const btkNMSAddress& address, btkNMSConnection* connection, uint8_t command);

btkOStream& btkNMSWriteMarker(btkOStream& to);   // "NMSV", in front of some
btkIStream& btkNMSReadMarker(btkIStream& from);  // FAILED when it isn't there
