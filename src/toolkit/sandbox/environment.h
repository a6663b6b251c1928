// Inside the library: the environment variables of a recorded program. A replay uses
// those of the recording.
#pragma once

#include <map>
#include <mutex>
#include <set>
#include <string>
#include <vector>

struct btkSbEnvironment {
  std::mutex lock;
  std::map<std::string, std::string> values;
  // Texts that were returned; they stay valid.
  std::set<std::string> texts;
  std::set<std::u16string> wideTexts;
};

// Return null when the variable isn't set. The case of the name matters.
const char* btkSbEnvFind(btkSbEnvironment& environment, const char* name);
const char16_t* btkSbEnvFind(btkSbEnvironment& environment, const char16_t* name);

// `assignment` is "NAME=value"; "NAME=" removes the variable. Returns 0, or EINVAL and sets errno
// when the name is missing.
int btkSbEnvPut(btkSbEnvironment& environment, const char* assignment);

std::string btkSbEnvWrite(btkSbEnvironment& environment);  // each entry is followed by a zero byte
void btkSbEnvRead(btkSbEnvironment& environment, const std::string& entries);
