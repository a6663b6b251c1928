// Records of the name server: the number of a process, and texts that describe it.
//
//   btkNMSRecord record(btkNMSRecord::THIS_PROCESS);
//   record.Set("Name", "server 7");
//
// Over a connection a record is sent like this, with its texts sorted by key:
//
//   process number, number of texts, and for each text:
//     length of the key, the key as a string,
//     length of the text, the text as a string
//
// Numbers have 32 bits, the most significant byte first. Each string begins with its length, so
// lengths are sent twice.
//
// In datagrams the process number is missing:
//
//   name of the request, 0, { key, 0, text, 0 }, 0
#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "toolkit/streams/stream.h"

class btkNMSRecord {
 public:
  enum Process : uint32_t { NO_PROCESS = 0, BAD_PROCESS = 0xFFFFFFFF, THIS_PROCESS = 0xFFFFE347 };
  explicit btkNMSRecord(uint32_t process = NO_PROCESS);

  bool Set(std::string_view key, const char* text);      // false if `text` is null
  bool Replace(std::string_view key, const char* text);  // also false if the key doesn't exist
  const char* Get(std::string_view key) const;           // null if the key doesn't exist
  bool Has(std::string_view key) const { return Get(key); }
  bool Remove(std::string_view key);
  void Clear() { texts_.clear(); }
  const std::map<std::string, std::string, std::less<>>& Texts() const { return texts_; }

  // A record describes a process by texts such as "Name" = "server 7". Returns true if this record
  // contains all texts of `query`, with the same keys. If `query` also has the number of a process,
  // this record must belong to that process.
  bool Matches(const btkNMSRecord& query) const;
  bool HasProcess() const { return process != NO_PROCESS && process != BAD_PROCESS; }
  bool ProcessIsAlive() const;

  uint32_t process;

 private:
  std::map<std::string, std::string, std::less<>> texts_;  // sorted by the bytes of the key
};

std::ostream& operator<<(std::ostream& to, const btkNMSRecord& record);

btkOStream& operator<<(btkOStream& to, const btkNMSRecord& record);
// Reads a record, which describes a process by its number and by texts such as "Name" = "server 7".
// After a failure the record has no texts.
btkIStream& operator>>(btkIStream& from, btkNMSRecord& record);
// Reads several records, each of which describes a running process, and adds them to `records`.
btkIStream& btkNMSReadRecords(btkIStream& from, std::vector<btkNMSRecord>* records);

// ---- Datagrams. After a success, `room` or `data` begins behind what was written or read

// Writes a request to the name server, which keeps a list of running processes, to the start of
// `room`. The request consists of its name and a record that describes a process. Removes the bytes
// used from `room`. Returns false if there isn't enough room.
bool btkNMSPutRecord(std::span<char>* room, std::string_view request, const btkNMSRecord& record);
bool btkNMSTakeRecord(std::string_view* data, std::string* request, btkNMSRecord* record);
// Reads a text up to its terminating zero and removes both from the start of `data`. Returns false
// if there is no terminating zero.
bool btkNMSTakeText(std::string_view* data, std::string_view* text);

// The functions below write a request to the start of `room`, and remove the bytes used from
// `room`. The request is for the service with the name `service`. Without such a parameter it is
// for the name server, which keeps a list of running processes. The functions return false if there
// isn't enough room.
bool btkNMSMakeRequest(std::span<char>* room, const char* service, const char* request,
                       const btkNMSRecord& record);
bool btkNMSMakePing(std::span<char>* room, const char* service);
bool btkNMSMakeMInfo(std::span<char>* room, const char* service);
bool btkNMSMakeSInfo(std::span<char>* room, const char* service);
bool btkNMSMakeGetEnv(std::span<char>* room, const char* variable);
bool btkNMSMakeShutdown(std::span<char>* room, const char* instance);
bool btkNMSMakeTouch(std::span<char>* room, const char* instance, int32_t contactTimeOut,
                     int32_t completedDuration, int32_t estimatedDuration);
