// What the name server knows of a process: its number, and texts that say what it is.
//
//   btkNMSRecord record(btkNMSRecord::THIS_PROCESS);
//   record.Set("Name", "server 7");
//
// It travels in two forms. Over a connection, with its texts in the order of their keys:
//
//   process number, how many texts, and for each:      32 bits each, the most significant byte first
//     length of the key, the key as a string,
//     length of the text, the text as a string         a string has its length in front, once more
//
// In datagrams, without the process:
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

  bool Set(std::string_view key, const char* text);      // false: null is no text
  bool Replace(std::string_view key, const char* text);  // also false without an old one
  const char* Get(std::string_view key) const;           // null: not there
  bool Has(std::string_view key) const { return Get(key); }
  bool Remove(std::string_view key);
  void Clear() { texts_.clear(); }
  const std::map<std::string, std::string, std::less<>>& Texts() const { return texts_; }

  // The query's process, if it has one, and all of its texts are the same here.
  bool Matches(const btkNMSRecord& query) const;
  bool HasProcess() const { return process != NO_PROCESS && process != BAD_PROCESS; }
  bool ProcessIsAlive() const;

  uint32_t process;

 private:
  std::map<std::string, std::string, std::less<>> texts_;  // in byte order
};

std::ostream& operator<<(std::ostream& to, const btkNMSRecord& record);

btkOStream& operator<<(btkOStream& to, const btkNMSRecord& record);
btkIStream& operator>>(btkIStream& from, btkNMSRecord& record);  // without texts when it fails
btkIStream& btkNMSReadRecords(btkIStream& from, std::vector<btkNMSRecord>* records);  // adds them

// ---- Datagrams. What is read or written is cut off in front; a failure leaves it as it is

// False when there is no room for it.
bool btkNMSPutRecord(std::span<char>* room, std::string_view request, const btkNMSRecord& record);
bool btkNMSTakeRecord(std::string_view* data, std::string* request, btkNMSRecord* record);
bool btkNMSTakeText(std::string_view* data, std::string_view* text);  // up to its 0

// Requests to the service of that name, or to the name server itself.
bool btkNMSMakeRequest(std::span<char>* room, const char* service, const char* request,
                       const btkNMSRecord& record);
bool btkNMSMakePing(std::span<char>* room, const char* service);
bool btkNMSMakeMInfo(std::span<char>* room, const char* service);
bool btkNMSMakeSInfo(std::span<char>* room, const char* service);
bool btkNMSMakeGetEnv(std::span<char>* room, const char* variable);
bool btkNMSMakeShutdown(std::span<char>* room, const char* instance);
bool btkNMSMakeTouch(std::span<char>* room, const char* instance, int32_t contactTimeOut,
                     int32_t completedDuration, int32_t estimatedDuration);
