// Messages between resolvers and name servers (RFC 1035). Their layout:
//
//   identifier, flags, four counts   12 bytes
//   questions                        name, type, class
//   answers, authority, additional   name, type, class, time to live, length, data
//
// Messages come from untrusted peers, so every read is checked against the end of the message. Read
// functions take the offset of the next item in `place` and move it behind the item; after a
// failure `place` is undefined.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "toolkit/network/socket.h"

enum btkDNSType : uint16_t {
  DNS_TYPE_A = 1,
  DNS_TYPE_NS = 2,
  DNS_TYPE_SOA = 6,
  DNS_TYPE_NULL = 10,
  DNS_TYPE_AXFR = 252,
};
inline constexpr uint16_t DNS_CLASS_IN = 1;

struct btkDNSQuestion {
  std::string name;  // "example.org"; "" is the root
  uint16_t type = 0;
  uint16_t classCode = 0;
};

struct btkDNSRecord {
  size_t owner;  // offset of the owner's name in the message
  size_t data;
  uint16_t type, classCode, length;
  uint32_t timeToLive;
};

// Returns whether two names are equal, ignoring case.
bool btk_dns_same_name(std::string_view a, std::string_view b);

class btkDNSMessage {
 public:
  enum Section { QUESTIONS = 4, ANSWERS = 6, AUTHORITY = 8, ADDITIONAL = 10 };
  static constexpr size_t HEADER = 12, LARGEST = 65535;

  btkDNSMessage() = default;
  explicit btkDNSMessage(std::string bytes) : bytes_(std::move(bytes)) {}
  const std::string& Bytes() const { return bytes_; }

  // Builds a question with a random identifier. `type` is the type of record that is asked for,
  // such as DNS_TYPE_NS. Returns false if the name isn't valid.
  bool BuildQuery(std::string_view name, uint16_t type);

  uint16_t GetIdentifier() const { return number(0); }
  uint16_t GetCount(Section section) const { return number(section); }
  bool IsQuery() const { return !(flag(2) & 0x80); }
  int GetOperationCode() const { return flag(2) >> 3 & 15; }
  int GetResponseCode() const { return flag(3) & 15; }
  bool Matches(const btkDNSMessage& reply) const;

  bool ReadName(size_t* place, std::string* name) const;
  bool SkipName(size_t* place) const;
  bool ReadU16(size_t* place, uint16_t* value) const;
  bool ReadU32(size_t* place, uint32_t* value) const;
  bool ReadQuestion(size_t* place, btkDNSQuestion* question) const;
  bool ReadRecord(size_t* place, btkDNSRecord* record) const;

  bool GetQuestion(btkDNSQuestion* question) const;  // returns the first question
  bool SkipQuestions(size_t* place) const;           // moves `place` to the first answer
  bool SkipRecordsAt(size_t* place, uint16_t count) const;

  // The following functions read parts of a record of this message. They return false if the record
  // has another type or the part is damaged.
  bool RecordOwner(const btkDNSRecord& record, std::string* name) const;
  bool RecordAddress(const btkDNSRecord& record, win::SocketAddress* address) const;  // of type A
  bool RecordName(const btkDNSRecord& record, std::string* name) const;               // of type NS

  // The four functions below send and receive the whole message, and return false on failure. Over
  // a stream socket the length of the message comes first, in two bytes.
  bool Send(btkDatagramSocket* socket, const win::SocketAddress& to) const;
  bool Send(btkStreamSocket* socket, const btkDeadline& deadline) const;
  bool Receive(btkDatagramSocket* socket, win::SocketAddress* from);
  bool ReceiveStream(btkStreamSocket* socket, const btkDeadline& deadline);

 private:
  uint8_t flag(size_t at) const { return at < bytes_.size() ? bytes_[at] : 0; }
  uint16_t number(size_t at) const { return flag(at) << 8 | flag(at + 1); }

  std::string bytes_;
};

// Returns true if messages are logged when they are sent, to a file and to standard output. This is
// decided only once: at that time, the environment variable PRINT_DNS_STATS has to contain the name
// of a folder.
bool ShouldPrintDNSStats();
