// Inside the library: the variables of a recorded program. A replay has those of the recording.
#pragma once

#include <map>
#include <mutex>
#include <set>
#include <string>
#include <vector>

struct btkSbEnvironment {
  std::mutex lock;
  std::map<std::string, std::string> values;
  // What look-ups have handed out stays valid.
  std::set<std::string> texts;
  std::set<std::u16string> wideTexts;
};

// Null when there is none of exactly this name.
const char* btkSbEnvFind(btkSbEnvironment& environment, const char* name);
const char16_t* btkSbEnvFind(btkSbEnvironment& environment, const char16_t* name);

// "NAME=value"; "NAME=" removes it. 0, or EINVAL, also in errno, for a text without a name.
int btkSbEnvPut(btkSbEnvironment& environment, const char* assignment);

std::string btkSbEnvWrite(btkSbEnvironment& environment);  // each entry with a zero behind it
void btkSbEnvRead(btkSbEnvironment& environment, const std::string& entries);
