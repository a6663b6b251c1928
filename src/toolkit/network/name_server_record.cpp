/*
 * Holds the texts of a record in a map sorted by key and converts them to two forms of bytes: with
 * lengths for connections, with terminating zeros for datagrams. The sorting gives equal records
 * equal bytes and lets Matches compare two maps in one pass. Datagrams are built completely in a
 * string before put copies them, and are read through a copy of the view, so a failure leaves the
 * caller's `room` or `data` as it was.
 */
#include "toolkit/network/name_server_record.h"

#include <algorithm>
#include <ostream>

#include "toolkit/processes/primitives.h"

namespace {

constexpr const char* kNameServer = "nmsrv";

}  // namespace

// THIS_PROCESS is replaced by the real number here alone; a later assignment to `process` isn't
// translated.
btkNMSRecord::btkNMSRecord(uint32_t number)
    : process(number == THIS_PROCESS ? Process_GetCurrentId() : number) {}

bool btkNMSRecord::Set(std::string_view key, const char* text) {
  if (!text) return false;
  texts_.insert_or_assign(std::string(key), text);
  return true;
}

bool btkNMSRecord::Replace(std::string_view key, const char* text) {
  return Has(key) && Set(key, text);
}

// The pointer belongs to the map and is invalid after the text is set again, removed or cleared.
const char* btkNMSRecord::Get(std::string_view key) const {
  const auto found = texts_.find(key);
  return found == texts_.end() ? nullptr : found->second.c_str();
}

bool btkNMSRecord::Remove(std::string_view key) {
  const auto found = texts_.find(key);
  if (found == texts_.end()) return false;
  texts_.erase(found);
  return true;
}

bool btkNMSRecord::Matches(const btkNMSRecord& query) const {
  if (query.HasProcess() && process != query.process) return false;
  // Compares pairs of key and text, which both maps keep in the same order. {Id: 7, Name: x}
  // includes {Name: x}, but not {Name: X}. A query without texts is always included.
  return std::includes(texts_.begin(), texts_.end(), query.texts_.begin(), query.texts_.end());
}

bool btkNMSRecord::ProcessIsAlive() const {
  win::Handle handle;
  if (!HasProcess() || !Process_Open(&handle, process)) return false;
  const bool isAlive = Process_IsRunning(handle);
  Process_Close(handle);
  return isAlive;
}

std::ostream& operator<<(std::ostream& to, const btkNMSRecord& record) {
  to << "{\n";
  for (const auto& [key, text] : record.Texts()) to << '\t' << key << ": " << text << '\n';
  if (record.HasProcess()) to << "\nAssociated process, ID = " << record.process << '\n';
  return to << "}\n";
}

// ---- Connections

btkOStream& operator<<(btkOStream& to, const btkNMSRecord& record) {
  to << record.process << static_cast<int32_t>(record.Texts().size());
  for (const auto& [key, text] : record.Texts()) {
    for (const std::string* part : {&key, &text}) {
      to << static_cast<int32_t>(part->size()) << part->c_str();
    }
  }
  return to;
}

btkIStream& operator>>(btkIStream& from, btkNMSRecord& record) {
  record.Clear();
  int32_t count = 0, length = 0;
  from >> record.process >> count;
  if (count < 0) from.SetState(BTK_STREAM_FAILED);
  // A huge count reserves no memory, and the loop ends when the stream fails. The first length of
  // each pair is just stepped over, since the string brings its own.
  for (btkString key, text; from && count > 0; count--) {
    from >> length >> key >> length >> text;
    record.Set(key.view(), text.c_str());
  }
  // Removes texts read before the failure, also a pair that was read halfway. `process` isn't
  // reset.
  if (!from) record.Clear();
  return from;
}

btkIStream& btkNMSReadRecords(btkIStream& from, std::vector<btkNMSRecord>* records) {
  int32_t count = 0;
  from >> count;
  if (count < 0) from.SetState(BTK_STREAM_FAILED);
  // Records completed before a failure stay in the list, so callers must look at the state of the
  // stream.
  for (btkNMSRecord record; count > 0 && from >> record; count--) records->push_back(record);
  return from;
}

// ---- Datagrams

namespace {

bool put(std::span<char>* room, const std::string& bytes) {
  if (bytes.size() > room->size()) return false;
  std::copy(bytes.begin(), bytes.end(), room->begin());
  *room = room->subspan(bytes.size());
  return true;
}

void addText(std::string* bytes, std::string_view text) { bytes->append(text).push_back(0); }

// Appends a request to the name server to `bytes`, as it is sent in a datagram: the name of the
// request, and a record with texts such as "Name" = "server 7". Returns false if a text has an
// empty key, because an empty key marks the end of a record.
bool addRecord(std::string* bytes, std::string_view request, const btkNMSRecord& record) {
  if (record.Has("")) return false;
  addText(bytes, request);
  for (const auto& [key, text] : record.Texts()) {
    addText(bytes, key);
    addText(bytes, text);
  }
  // Adds a single zero where a reader expects the next key. An empty text doesn't end the record,
  // because keys and texts alternate: {Id: ""} gives Id, 0, 0 and then this 0.
  addText(bytes, "");
  return true;
}

}  // namespace

bool btkNMSPutRecord(std::span<char>* room, std::string_view request, const btkNMSRecord& record) {
  std::string bytes;
  return addRecord(&bytes, request, record) && put(room, bytes);
}

// `text` points into the buffer of `data`, directly before the zero that was found.
// btkNMSTakeRecord relies on this when it uses a text as a C string.
bool btkNMSTakeText(std::string_view* data, std::string_view* text) {
  const size_t end = data->find('\0');
  if (end == data->npos) return false;
  *text = data->substr(0, end);
  data->remove_prefix(end + 1);
  return true;
}

bool btkNMSTakeRecord(std::string_view* data, std::string* request, btkNMSRecord* record) {
  std::string_view left = *data, name, key, text;
  // Clears the texts but not `process`: a datagram has no number, so the caller's value stays.
  record->Clear();
  if (!btkNMSTakeText(&left, &name)) return false;
  while (btkNMSTakeText(&left, &key)) {
    if (key.empty()) {
      *request = name;
      *data = left;
      return true;
    }
    if (!btkNMSTakeText(&left, &text)) break;
    record->Set(key, text.data());
  }
  record->Clear();
  return false;
}

bool btkNMSMakeRequest(std::span<char>* room, const char* service, const char* request,
                       const btkNMSRecord& record) {
  std::string bytes;
  addText(&bytes, service);
  // Takes the place of the request id, which btkNMSPingProcessor::Send puts between service and
  // request.
  addText(&bytes, "noreqid");
  return addRecord(&bytes, request, record) && put(room, bytes);
}

bool btkNMSMakePing(std::span<char>* room, const char* service) {
  return btkNMSMakeRequest(room, service, "NMSREQ_PING", btkNMSRecord());
}

bool btkNMSMakeMInfo(std::span<char>* room, const char* service) {
  return btkNMSMakeRequest(room, service, "NMSREQ_MINFO", btkNMSRecord());
}

bool btkNMSMakeSInfo(std::span<char>* room, const char* service) {
  return btkNMSMakeRequest(room, service, "NMSREQ_SINFO", btkNMSRecord());
}

bool btkNMSMakeGetEnv(std::span<char>* room, const char* variable) {
  btkNMSRecord record;
  record.Set("NMSREQ_GETENV", variable);
  return btkNMSMakeRequest(room, kNameServer, "NMSREQ_GETENV", record);
}

bool btkNMSMakeShutdown(std::span<char>* room, const char* instance) {
  btkNMSRecord record;
  record.Set("InstanceId", instance);
  return btkNMSMakeRequest(room, kNameServer, "NMSREQ_SDOWN", record);
}

bool btkNMSMakeTouch(std::span<char>* room, const char* instance, int32_t contactTimeOut,
                     int32_t completedDuration, int32_t estimatedDuration) {
  btkNMSRecord record;
  record.Set("InstanceId", instance);
  // Numbers travel as decimal texts, -1 as "-1". The order of these calls doesn't matter, because
  // the map sorts by key: CompletedDuration is sent first.
  record.Set("ContactTimeout", std::to_string(contactTimeOut).c_str());
  record.Set("CompletedDuration", std::to_string(completedDuration).c_str());
  record.Set("EstimatedDuration", std::to_string(estimatedDuration).c_str());
  return btkNMSMakeRequest(room, kNameServer, "NMSREQ_TOUCH", record);
}
