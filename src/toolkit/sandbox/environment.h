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
  // All texts that btkSbEnvFind has returned. They are kept, because callers may use them at any
  // time.
  std::set<std::string> texts;
  std::set<std::u16string> wideTexts;
};

// Both functions return the value of an environment variable of the recorded program, or null if it
// isn't set. Upper and lower case are distinguished.
const char* btkSbEnvFind(btkSbEnvironment& environment, const char* name);
const char16_t* btkSbEnvFind(btkSbEnvironment& environment, const char16_t* name);

// Sets an environment variable of the recorded program. `assignment` is "NAME=value"; "NAME="
// removes the variable. Returns 0, or EINVAL if the name is missing; errno is then set, too.
int btkSbEnvPut(btkSbEnvironment& environment, const char* assignment);

std::string btkSbEnvWrite(btkSbEnvironment& environment);  // each entry is followed by a zero byte
void btkSbEnvRead(btkSbEnvironment& environment, const std::string& entries);
