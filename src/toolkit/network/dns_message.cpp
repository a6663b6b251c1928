#include "toolkit/network/dns_message.h"

#include <algorithm>
#include <cstring>

#include "platform/plat/ascii.h"
#include "toolkit/network/address_text.h"
#include "toolkit/processes/primitives.h"
#include "toolkit/runtime/print.h"
#include "toolkit/runtime/streams.h"
#include "toolkit/runtime/table.h"
#include "toolkit/services/environment.h"
#include "toolkit/streams/file.h"

namespace {

constexpr size_t kLongestLabel = 63, kLongestName = 253;
// A name consists of labels, each of which begins with its length. If these two bits of the length
// are set, there is no label, but the offset at which the rest of the name stands.
constexpr uint8_t kPointer = 0xC0;

void putU16(std::string* bytes, uint16_t value) {
  *bytes += static_cast<char>(value >> 8);
  *bytes += static_cast<char>(value);
}

bool putName(std::string* bytes, std::string_view name) {
  if (name.ends_with('.')) name.remove_suffix(1);
  if (name.size() > kLongestName) return false;
  while (!name.empty()) {
    const std::string_view label = name.substr(0, name.find('.'));
    if (label.empty() || label.size() > kLongestLabel) return false;
    *bytes += static_cast<char>(label.size());
    *bytes += label;
    name.remove_prefix(std::min(label.size() + 1, name.size()));
  }
  *bytes += '\0';
  return true;
}

// ---- The log

btkFileStream* openLog() {
  btkString folder;
  if (!btk_env_get("PRINT_DNS_STATS", &folder) || !btkFSEntry(folder).IsDirectory()) return nullptr;
  btkString name;
  name.Format("%u.log", Process_GetCurrentId());
  auto log = std::make_unique<btkFileStream>();
  const btkFSEntry file = btkFSEntry(folder) / btkFSEntry(name);
  return log->OpenCreate(file.MB()) ? log.release() : nullptr;
}

btkFileStream* logStream() {
  static btkFileStream* const log = openLog();  // stays open until the process ends
  return log;
}

void writeLog(const btkString& line) {
  *logStream() << line << btkEndl;
  btk_printf("%s\n", line.c_str());
  fflush(btk_stdout());
}

void logDatagram(const btkDNSMessage& message, const win::SocketAddress& to) {
  btkString line, host;
  btkDNSQuestion question;
  int port = 0;
  if (btkAddressToName(&host, to, &port) && message.GetQuestion(&question)) {
    line.Format(
        "btkDNSMessage::Send sends to %s:%d by btkDatagramSocket, Name %s, Type %d, Class %d",
        host.c_str(), port, question.name.c_str(), question.type, question.classCode);
  } else {
    uint32_t address = 0;
    memcpy(&address, to.rest, sizeof(address));
    line.Format("btkDNSMessage::Send sends to %u by btkDatagramSocket ", address);
  }
  writeLog(line);
}

void logStreamed(const btkDNSMessage& message, const btkStreamSocket& socket) {
  btkString line;
  btkDNSQuestion question;
  line.Format("btkDNSMessage::Send sends to %s by btkStreamSocket ",
              socket.GetPeerAddressText().c_str());
  if (message.GetQuestion(&question)) {
    btkString asked;
    asked.Format("Name %s Type %d Class %d", question.name.c_str(), question.type,
                 question.classCode);
    line += asked;
  }
  writeLog(line);
}

// ---- Connections

bool receiveAll(btkStreamSocket* socket, char* bytes, size_t count, const btkDeadline& deadline) {
  while (count > 0) {
    if (socket->WaitFor(deadline.Left(), btkSocket::ToRead) != btkSocket::Ready) return false;
    const int32_t got = socket->Receive(bytes, static_cast<int32_t>(count));
    if (got <= 0) return false;
    bytes += got;
    count -= got;
  }
  return true;
}

}  // namespace

bool ShouldPrintDNSStats() { return logStream(); }

bool btk_dns_same_name(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](char x, char y) { return plat::ToLower(x) == plat::ToLower(y); });
}

// ---- Questions

bool btkDNSMessage::BuildQuery(std::string_view name, uint16_t type) {
  bytes_.clear();
  uint64_t identifier;  // a replay gets that of the recording, which the recorded answers have
  if (!btk_disk().randomNumber(&identifier)) return false;
  putU16(&bytes_, static_cast<uint16_t>(identifier));
  for (const uint16_t value : {0, 1, 0, 0, 0}) putU16(&bytes_, value);  // flags, then four counts
  if (!putName(&bytes_, name)) return false;
  putU16(&bytes_, type);
  putU16(&bytes_, DNS_CLASS_IN);
  return true;
}

bool btkDNSMessage::Matches(const btkDNSMessage& reply) const {
  btkDNSQuestion asked, answered;
  return IsQuery() && !reply.IsQuery() && GetIdentifier() == reply.GetIdentifier() &&
         GetOperationCode() == reply.GetOperationCode() && GetQuestion(&asked) &&
         reply.GetQuestion(&answered) && btk_dns_same_name(asked.name, answered.name) &&
         asked.type == answered.type && asked.classCode == answered.classCode;
}

// ---- Reading

bool btkDNSMessage::ReadU16(size_t* place, uint16_t* value) const {
  if (*place + 2 > bytes_.size()) return false;
  *value = number(*place);
  *place += 2;
  return true;
}

bool btkDNSMessage::ReadU32(size_t* place, uint32_t* value) const {
  uint16_t high, low;
  if (!ReadU16(place, &high) || !ReadU16(place, &low)) return false;
  *value = uint32_t{high} << 16 | low;
  return true;
}

bool btkDNSMessage::ReadName(size_t* place, std::string* name) const {
  name->clear();
  const size_t start = *place;
  if (!SkipName(place)) return false;
  for (size_t at = start, first = start;;) {
    const uint8_t length = flag(at);
    if (length >= kPointer) {
      const size_t target = number(at) & 0x3FFF;
      // The rest of the name stands at the offset `target`. This must be before the part that was
      // just read, or the loop might never end.
      if (target < HEADER || target >= first) return false;
      at = first = target;
      continue;
    }
    if (length > kLongestLabel || at + length >= bytes_.size()) return false;
    if (length == 0) return true;
    const std::string_view label = std::string_view(bytes_).substr(at + 1, length);
    // A dot inside a label would look like the end of the label, and control characters would get
    // into logs.
    if (std::any_of(label.begin(), label.end(), [](uint8_t c) { return c <= ' ' || c == '.'; })) {
      return false;
    }
    if (!name->empty()) *name += '.';
    *name += label;
    if (name->size() > kLongestName) return false;
    at += 1 + length;
  }
}

bool btkDNSMessage::SkipName(size_t* place) const {
  for (;;) {
    if (*place >= bytes_.size()) return false;
    const uint8_t length = flag(*place);
    *place += length >= kPointer ? 2 : 1 + length;
    if (length == 0 || length >= kPointer) return *place <= bytes_.size();
    if (length > kLongestLabel) return false;
  }
}

bool btkDNSMessage::ReadQuestion(size_t* place, btkDNSQuestion* question) const {
  return ReadName(place, &question->name) && ReadU16(place, &question->type) &&
         ReadU16(place, &question->classCode);
}

bool btkDNSMessage::GetQuestion(btkDNSQuestion* question) const {
  size_t place = HEADER;
  return GetCount(QUESTIONS) > 0 && ReadQuestion(&place, question);
}

bool btkDNSMessage::SkipQuestions(size_t* place) const {
  *place = HEADER;
  for (int i = GetCount(QUESTIONS); i > 0; i--) {
    uint32_t typeAndClass;
    if (!SkipName(place) || !ReadU32(place, &typeAndClass)) return false;
  }
  return true;
}

bool btkDNSMessage::ReadRecord(size_t* place, btkDNSRecord* record) const {
  record->owner = *place;
  if (!SkipName(place) || !ReadU16(place, &record->type) || !ReadU16(place, &record->classCode) ||
      !ReadU32(place, &record->timeToLive) || !ReadU16(place, &record->length)) {
    return false;
  }
  record->data = *place;
  *place += record->length;
  return *place <= bytes_.size();
}

bool btkDNSMessage::SkipRecordsAt(size_t* place, uint16_t count) const {
  btkDNSRecord record;
  for (int i = count; i > 0; i--) {
    if (!ReadRecord(place, &record)) return false;
  }
  return true;
}

bool btkDNSMessage::RecordOwner(const btkDNSRecord& record, std::string* name) const {
  size_t place = record.owner;
  return ReadName(&place, name);
}

bool btkDNSMessage::RecordAddress(const btkDNSRecord& record, win::SocketAddress* address) const {
  constexpr uint16_t kSize = 4;
  if (record.type != DNS_TYPE_A || record.length != kSize) return false;
  *address = {};
  address->family = win::FAMILY_IPV4;
  memcpy(address->rest, bytes_.data() + record.data, kSize);
  return true;
}

bool btkDNSMessage::RecordName(const btkDNSRecord& record, std::string* name) const {
  size_t place = record.data;
  return record.type == DNS_TYPE_NS && ReadName(&place, name) &&
         place == record.data + record.length;
}

// ---- Travelling

bool btkDNSMessage::Send(btkDatagramSocket* socket, const win::SocketAddress& to) const {
  if (ShouldPrintDNSStats()) logDatagram(*this, to);
  return socket->SendTo(to, bytes_.data(), static_cast<int32_t>(bytes_.size()));
}

bool btkDNSMessage::Send(btkStreamSocket* socket, const btkDeadline& deadline) const {
  if (ShouldPrintDNSStats()) logStreamed(*this, *socket);
  std::string all;
  putU16(&all, static_cast<uint16_t>(bytes_.size()));
  all += bytes_;
  for (size_t sent = 0; sent < all.size();) {
    if (!socket->SetSendTimeout(deadline.Left())) return false;
    const int32_t count = socket->Send(&all[sent], static_cast<int32_t>(all.size() - sent));
    if (count <= 0) return false;
    sent += count;
  }
  return true;
}

bool btkDNSMessage::Receive(btkDatagramSocket* socket, win::SocketAddress* from) {
  bytes_.resize(LARGEST);
  int32_t count = 0;
  const bool hasCome = socket->ReceiveFrom(from, bytes_.data(), LARGEST, &count);
  bytes_.resize(hasCome ? count : 0);
  return bytes_.size() >= HEADER;
}

bool btkDNSMessage::ReceiveStream(btkStreamSocket* socket, const btkDeadline& deadline) {
  char length[2];
  bytes_.clear();
  if (!receiveAll(socket, length, sizeof(length), deadline)) return false;
  bytes_.resize(static_cast<uint8_t>(length[0]) << 8 | static_cast<uint8_t>(length[1]));
  return bytes_.size() >= HEADER && receiveAll(socket, bytes_.data(), bytes_.size(), deadline);
}
