/*
 * Sends commands to a name server over TCP and turns its answers into a btkNMSResult, which is
 * null on success. Most public functions only supply two lambdas to `request`, one that writes the
 * arguments and one that reads the results; `request` does the connecting, the status byte and the
 * release. Connections to this machine's server are kept in `cache`, which all threads share under
 * its mutex, and are taken out of it while in use. The order in which values are written and read
 * is the protocol, so it can't be changed on this side alone.
 */
#include "toolkit/network/name_server.h"

#include <cstdio>
#include <iterator>
#include <mutex>
#include <ostream>

#include "platform/plat/lasting.h"
#include "toolkit/network/address_text.h"
#include "toolkit/network/host_info.h"
#include "toolkit/services/environment.h"

namespace {

// Covers connecting and the exchange together. A connection from the cache gets the full time
// again in btkNMSConnect.
const btkTimeVal kRequestTime(10, 0);
// Counts the kept connections of all ports together.
constexpr size_t kMostIdle = 16;
constexpr std::string_view kMarker = "NMSV";

// These numbers are sent to the server, so they must stay as they are.
enum Command : uint8_t {
  PING = 1,
  REGISTER = 3,
  UNREGISTER = 4,
  QUERY = 5,
  SHUTDOWN = 6,
  GET_RECORD = 7,
  GET_SERVER_INFO = 15,
  GET_SERVICE_ENTRY = 16,
  REQUEST_TEXT = 17,
  LIST_SERVICE_ENTRIES = 18,
  SEND_TEXT_LIST = 19,
  SEND_TEXT = 20,
  TOUCH = 21,
  QUERY_RECORD = 22,
  QUERY_NAMED = 23,
};

btkNMSResult failure(const btkNMSAddress& address, uint8_t code) {
  return std::make_unique<btkNMSError>(btkNMSError{address.host, address.port, code});
}

// The code that belongs to the first text; the others follow without gaps, up to 13 for the last
// one. A text inserted in the middle would shift the meaning of those after it.
constexpr uint8_t kFirstText = 3;
constexpr const char* kTexts[] = {
    "the request is not recognized.",
    "this record already exist(s) in the NameServer database.",
    "could not find a matching record in the NameServer database.",
    "you are not authorized to perform this request.",
    "requested application is not found.",
    "requested service is not registered.",
    "service with requested id is not running.",
    "attempt to launch requested application failed.",
    "using remote services is switched off",
    "unknown or non-implemented command",
    "too many service instances already running",
};

}  // namespace

int32_t btkNMSPort() {
  btkString text;
  int32_t port;
  // The order matters: `port` has no value until ToInt has succeeded. Text that isn't a number,
  // zero and negative numbers lead to the default.
  const bool isPort = btk_env_get("ZOKNMSPORT", &text) && text.ToInt(&port) && port > 0;
  return isPort ? port : 4639;
}

btkNMSAddress::btkNMSAddress(const char* server) : port(btkNMSPort()) {
  const btkString loopback = btkPreferredLoopbackText(nullptr);
  btkString own;
  // If the machine's name can't be found out, the loopback text takes its place, and a caller who
  // passes that text gets the local server.
  if (!btk_host_name(&own)) own = loopback;
  isLocal = !server || own == server;
  // The local server is reached through the loopback address, even if the caller gave the
  // machine's name.
  host = isLocal ? loopback : btkString(server);
}

std::ostream& operator<<(std::ostream& to, const btkNMSError& error) {
  to << "ERROR: NMS client: ";
  if (error.code == btkNMSError::NO_CONNECTION) {
    to << "could not connect to the Name Server. (host " << error.host.c_str() << ", port "
       << error.port << ')';
  } else {
    // The subtraction is unsigned, so codes below 3 wrap to a huge index and get the general
    // message, like those above 13. Code 6 gives index 3, the text about authorization.
    const size_t index = error.code - size_t{kFirstText};
    to << (index < std::size(kTexts) ? kTexts[index] : "internal error occured.");
  }
  return to << '\n';
}

// ---- Connections

namespace {

struct Cache {
  std::mutex lock;
  // A port can have several entries, because threads that make requests at the same time each use
  // a connection of their own.
  std::multimap<int32_t, btkNMSConnection> idle;  // the key is the port
};

plat::Lasting<Cache> cache;

// Returns whether a connection that was kept can be used for another request. It can't if the
// server has closed it, or has sent something without being asked.
bool isUsable(const btkNMSConnection& connection) {
  return connection->CheckInput() == btkInput::Idle;
}

}  // namespace

btkNMSConnection btkNMSCacheTake(int32_t port) {
  Cache& connections = *cache;
  const std::lock_guard lock(connections.lock);
  // `extract` takes the entry out of the map, so no other thread can get the same connection. One
  // that is no longer usable is closed when `found` goes out of scope, and the loop tries the next
  // one until the port has none left.
  while (auto found = connections.idle.extract(port)) {
    if (isUsable(found.mapped())) return std::move(found.mapped());
  }
  return nullptr;
}

btkNMSConnection btkNMSConnect(const btkNMSAddress& address) {
  btkNMSConnection connection = address.isLocal ? btkNMSCacheTake(address.port) : nullptr;
  if (connection) {
    // The deadline of the earlier request still applies to a kept connection and may have passed.
    connection->SetDeadline(kRequestTime);
    return connection;
  }
  connection = std::make_unique<btkTimedSocketStream>();
  const btkNetAddress server(address.port, address.host.c_str());
  return connection->Connect(server, kRequestTime) ? std::move(connection) : nullptr;
}

void btkNMSRelease(const btkNMSAddress& address, btkNMSConnection connection) {
  // Returning here destroys `connection`, which closes it. That is the fate of connections to
  // other machines and of those that can't be flushed. For a local address the pointer must not be
  // null.
  if (!address.isLocal || !connection->Flush()) return;
  Cache& connections = *cache;
  const std::lock_guard lock(connections.lock);
  // Dead connections are removed before counting, so they don't take the place of a good one. If
  // there are still 16, the new one is closed.
  std::erase_if(connections.idle, [](const auto& entry) { return !isUsable(entry.second); });
  if (connections.idle.size() < kMostIdle) {
    connections.idle.emplace(address.port, std::move(connection));
  }
}

// Leaves the connection ready for the arguments of the command. The caller writes them, flushes,
// reads the status byte and passes the connection to btkNMSRelease.
bool btkNMSOpenCommand(const btkNMSAddress& address, btkNMSConnection* connection,
                       uint8_t command) {
  *connection = btkNMSConnect(address);
  if (!*connection) return false;
  const uint8_t header[] = {100, 0, 0, 0, command};
  return (*connection)->Write(header, sizeof(header)).IsGood();
}

btkOStream& btkNMSWriteMarker(btkOStream& to) {
  for (const char c : kMarker) to << c;
  return to;
}

btkIStream& btkNMSReadMarker(btkIStream& from) {
  std::string marker(kMarker.size(), 0);
  for (char& c : marker) from >> c;
  // If reading itself failed, the stream keeps the state that it got from that.
  if (from && marker != kMarker) from.SetState(BTK_STREAM_FAILED);
  return from;
}

// ---- Requests

namespace {

// Sends a command to the name server, which keeps a list of running processes, and reads the
// answer. The function `write` writes the arguments of the command; `read` reads the results after
// a success.
template <class Write, class Read>
btkNMSResult request(const btkNMSAddress& address, Command command, const Write& write,
                     const Read& read) {
  btkNMSConnection connection;
  if (!btkNMSOpenCommand(address, &connection, command)) {
    return failure(address, btkNMSError::NO_CONNECTION);
  }
  write(*connection);
  // The server can't answer a command that is still in the buffer here.
  connection->Flush();
  uint8_t status = command;
  *connection >> status;
  // `status` is 0 for success or tells why the request has failed. BTK_STREAM_BAD means a time-out
  // or an error. It isn't set if the server has merely closed the connection; `status` is then
  // still the number of the command.
  if (connection->State() & BTK_STREAM_BAD) status = btkNMSError::NO_CONNECTION;
  // These two commands send their results after a failure status as well. They are read for the
  // caller, and also because unread bytes would make the connection unusable for the next request.
  const bool alwaysAnswers = command == UNREGISTER || command == REQUEST_TEXT;
  if (status == 0 || alwaysAnswers) read(*connection);
  // The server reported success, but its results were incomplete or invalid. A failure code from
  // the server isn't replaced here.
  if (status == 0 && !*connection) status = btkNMSError::NO_CONNECTION;
  btkNMSRelease(address, std::move(connection));
  return status == 0 ? nullptr : failure(address, status);
}

// Takes the common base class, so it can stand for `write` as well as for `read`.
constexpr auto kNothing = [](const btkStreamBase&) {};

// Shared by the two queries that return lists. `name`, `records` and `count` may be null; a name
// is sent before the query.
btkNMSResult requestRecords(const btkNMSAddress& address, Command command, const char* name,
                            const btkNMSRecord& query, std::vector<btkNMSRecord>* records,
                            int32_t* count) {
  std::vector<btkNMSRecord> found;
  btkNMSResult error = request(
      address, command,
      [&](btkOStream& to) {
        if (name) to << name;
        to << query;
      },
      [&](btkIStream& from) { btkNMSReadRecords(from, &found); });
  // Records that arrived before an error are dropped. So the caller's list grows only by complete
  // answers, and `count` is 0 after a failure.
  if (error) found.clear();
  if (count) *count = static_cast<int32_t>(found.size());
  if (records) std::move(found.begin(), found.end(), std::back_inserter(*records));
  return error;
}

btkIStream& operator>>(btkIStream& from, btkNMSServerInfo& info) {
  return from >> info.text1 >> info.host >> info.number1 >> info.text3 >> info.real1 >>
         info.number2 >> info.number3 >> info.number4;
}

// Leaves out `host` and `server`: the callers set the first from the address and read the second
// beforehand.
btkIStream& readEntry(btkIStream& from, btkNMSServiceEntry* entry) {
  return from >> entry->text1 >> entry->real1 >> entry->text2 >> entry->text3;
}

}  // namespace

btkNMSResult btkNMSPing(const btkNMSAddress& address) {
  return request(address, PING, kNothing, kNothing);
}

btkNMSResult btkNMSRegister(const btkNMSAddress& address, const btkNMSRecord& record) {
  // Refused without asking the server: a record that names a process can be registered only on the
  // machine itself.
  if (record.HasProcess() && !address.isLocal) {
    return failure(address, btkNMSError::NOT_AUTHORIZED);
  }
  return request(
      address, REGISTER, [&](btkOStream& to) { to << record; }, kNothing);
}

btkNMSResult btkNMSUnregister(const btkNMSAddress& address, const btkNMSRecord& query,
                              int32_t* count) {
  // Stays 0 if no connection could be made, so `count` is set in that case too.
  int32_t removed = 0;
  btkNMSResult error = request(
      address, UNREGISTER, [&](btkOStream& to) { to << query; },
      [&](btkIStream& from) { from >> removed; });
  if (count) *count = removed;
  return error;
}

btkNMSResult btkNMSQuery(const btkNMSAddress& address, const btkNMSRecord& query,
                         std::vector<btkNMSRecord>* records, int32_t* count) {
  return requestRecords(address, QUERY, nullptr, query, records, count);
}

btkNMSResult btkNMSQueryNamed(const btkNMSAddress& address, const char* name,
                              const btkNMSRecord& query, std::vector<btkNMSRecord>* records) {
  return requestRecords(address, QUERY_NAMED, name, query, records, nullptr);
}

// Reads straight into the caller's record, unlike the queries for lists. Its contents count only
// if the result is null.
btkNMSResult btkNMSQueryRecord(const btkNMSAddress& address, const btkNMSRecord& query,
                               btkNMSRecord* record) {
  return request(
      address, QUERY_RECORD, [&](btkOStream& to) { to << query; },
      [&](btkIStream& from) { from >> *record; });
}

btkNMSResult btkNMSGetRecord(const btkNMSAddress& address, btkNMSRecord* record) {
  return request(address, GET_RECORD, kNothing, [&](btkIStream& from) { from >> *record; });
}

btkNMSResult btkNMSShutdown(const btkNMSAddress& address) {
  // Both refusals, for another machine and for an unknown user name, happen before a connection is
  // made. The codes are those that the server uses, so they print like its own errors.
  if (!address.isLocal) {
    fputs("Arguments \"-host\" and \"-shutdown\" are incompatible.\n", stderr);
    return failure(address, btkNMSError::NOT_RECOGNIZED);
  }
  btkString user;
  if (!btk_user_name(&user)) return failure(address, btkNMSError::NOT_AUTHORIZED);
  return request(
      address, SHUTDOWN, [&](btkOStream& to) { to << user; }, kNothing);
}

// ---- Services

btkNMSResult btkNMSGetServerInfo(const btkNMSAddress& address, btkNMSServerInfo* info) {
  return request(address, GET_SERVER_INFO, kNothing, [&](btkIStream& from) { from >> *info; });
}

btkNMSResult btkNMSGetServiceEntry(const btkNMSAddress& address, const char* name,
                                   btkNMSServiceEntry* entry) {
  // The answer doesn't contain the host. It is set before the request, so it changes even if the
  // request fails.
  entry->host = address.host;
  return request(
      address, GET_SERVICE_ENTRY, [&](btkOStream& to) { btkNMSWriteMarker(to) << name; },
      [&](btkIStream& from) { readEntry(from >> entry->server, entry); });
}

btkNMSResult btkNMSListServiceEntries(const btkNMSAddress& address,
                                      std::vector<btkNMSServiceEntry>* entries, bool* flag) {
  return request(address, LIST_SERVICE_ENTRIES, kNothing, [&](btkIStream& from) {
    char answer = 0;
    int32_t count = 0;
    btkNMSServiceEntry entry;
    entry.host = address.host;
    // The description of the server is sent once, before the entries. `entry` is used again for
    // each of them, so all copies carry the same `server` and `host`.
    from >> answer >> count >> entry.server;
    *flag = answer == 'T';
    // A negative count is an invalid answer. The failed state makes `request` report
    // NO_CONNECTION.
    if (count < 0) from.SetState(BTK_STREAM_FAILED);
    // Stops at the first entry that can't be read, whatever the count says. Entries added before
    // that stay in the list, although the request then fails.
    for (; count > 0 && readEntry(from, &entry); count--) entries->push_back(entry);
  });
}

// `answer` is read after a failure status too, see `alwaysAnswers` in `request`.
btkNMSResult btkNMSRequestText(const btkNMSAddress& address, const btkString (&texts)[4],
                               btkString* answer) {
  return request(
      address, REQUEST_TEXT,
      [&](btkOStream& to) {
        btkNMSWriteMarker(to);
        for (const btkString& text : texts) to << text;
      },
      [&](btkIStream& from) { from >> *answer; });
}

btkNMSResult btkNMSSendTextList(const btkNMSAddress& address, bool flag,
                                const std::vector<btkString>& texts) {
  return request(
      address, SEND_TEXT_LIST,
      [&](btkOStream& to) {
        // The number of texts goes first, so that the server knows how many follow. The flag
        // travels as a letter, as in the answer to LIST_SERVICE_ENTRIES.
        btkNMSWriteMarker(to) << (flag ? 'T' : 'F') << static_cast<int32_t>(texts.size());
        for (const btkString& text : texts) to << text;
      },
      kNothing);
}

btkNMSResult btkNMSSendText(const btkNMSAddress& address, const char* text) {
  return request(
      address, SEND_TEXT, [&](btkOStream& to) { btkNMSWriteMarker(to) << text; }, kNothing);
}

btkNMSResult btkNMSTouch(const btkNMSAddress& address, const char* instance, int32_t contactTimeOut,
                         int32_t completedDuration, int32_t estimatedDuration) {
  return request(
      address, TOUCH,
      [&](btkOStream& to) {
        btkNMSWriteMarker(to) << instance << contactTimeOut << completedDuration
                              << estimatedDuration;
      },
      kNothing);
}

// Returns true on success, which is a null result. The braces build the array of four texts, whose
// order is part of the command.
bool btkNMSLaunchForEntry(const btkNMSServiceEntry& entry, const char* a, const char* b,
                          btkString* answer) {
  return !btkNMSRequestText(btkNMSAddress(entry.host.c_str()), {entry.text1, entry.text3, a, b},
                            answer);
}

// Asks the host named in the server's description, not `entry->host`, and replaces only that
// description.
bool btkNMSRefreshEntry(btkNMSServiceEntry* entry) {
  return !btkNMSGetServerInfo(btkNMSAddress(entry->server.host.c_str()), &entry->server);
}

// ---- Names

btkNameServerStatus NameServer_FindOrAdd(const char* name, bool* isFound) {
  *isFound = false;
  const btkNMSAddress address;
  // A result that isn't null is an error, so this means that the ping failed.
  if (btkNMSPing(address)) return NAME_SERVER_MISSING;
  btkNMSRecord record;
  record.Set("Name", name);
  int32_t count = 0;
  *isFound = !btkNMSQuery(address, record, nullptr, &count) && count > 0;
  // The name is taken already. This counts as done, but this process isn't registered; `isFound`
  // tells the caller.
  if (*isFound) return NAME_SERVER_DONE;
  // Set only after the query, which therefore searches by name alone. A query that failed also
  // leads here, and registering then decides the result.
  record.process = btkNMSRecord(btkNMSRecord::THIS_PROCESS).process;
  return btkNMSRegister(address, record) ? NAME_SERVER_REFUSED : NAME_SERVER_DONE;
}
