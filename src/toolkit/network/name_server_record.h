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

  // True if this record contains all texts of the query and belongs to the query's process, if the
  // query has one.
  bool Matches(const btkNMSRecord& query) const;
  bool HasProcess() const { return process != NO_PROCESS && process != BAD_PROCESS; }
  bool ProcessIsAlive() const;

  uint32_t process;

 private:
  std::map<std::string, std::string, std::less<>> texts_;  // sorted by the bytes of the key
};

std::ostream& operator<<(std::ostream& to, const btkNMSRecord& record);

btkOStream& operator<<(btkOStream& to, const btkNMSRecord& record);
// Reads a record. After a failure it has no texts.
btkIStream& operator>>(btkIStream& from, btkNMSRecord& record);
// Reads several records and adds them to `records`.
btkIStream& btkNMSReadRecords(btkIStream& from, std::vector<btkNMSRecord>* records);

// ---- Datagrams
//
// After a success, the functions for datagrams move the start of `data` or `room` behind what was
// read or written.

// Writes a record. Returns false if there isn't enough room.
bool btkNMSPutRecord(std::span<char>* room, std::string_view request, const btkNMSRecord& record);
bool btkNMSTakeRecord(std::string_view* data, std::string* request, btkNMSRecord* record);
// Reads a text up to its terminating zero.
bool btkNMSTakeText(std::string_view* data, std::string_view* text);

// Write requests to a service; those without a `service` parameter go to the name server itself.
bool btkNMSMakeRequest(std::span<char>* room, const char* service, const char* request,
                       const btkNMSRecord& record);
bool btkNMSMakePing(std::span<char>* room, const char* service);
bool btkNMSMakeMInfo(std::span<char>* room, const char* service);
bool btkNMSMakeSInfo(std::span<char>* room, const char* service);
bool btkNMSMakeGetEnv(std::span<char>* room, const char* variable);
bool btkNMSMakeShutdown(std::span<char>* room, const char* instance);
bool btkNMSMakeTouch(std::span<char>* room, const char* instance, int32_t contactTimeOut,
                     int32_t completedDuration, int32_t estimatedDuration);
