// Reads and sets the host's options and its working directory, and reads its release number.
#pragma once

#include <cstdint>
#include <string>

// These two functions read and set an option of the host. They return 0 on success, the host's
// status on failure, and -1 if an argument is null. On failure `value` is unchanged.
int dtarnConfigoptGet(const char* option, std::string* value);
int dtarnConfigoptSet(const char* option, const char* value);

// Remembers the value of a host option. The destructor gives it back. If the option wasn't set, an
// empty value removes it again.
class dtarnOptionScope {
 public:
  explicit dtarnOptionScope(const char* option) : option_(option) {
    dtarnConfigoptGet(option, &before_);
  }
  dtarnOptionScope(const dtarnOptionScope&) = delete;
  dtarnOptionScope& operator=(const dtarnOptionScope&) = delete;
  ~dtarnOptionScope() { dtarnConfigoptSet(option_, before_.c_str()); }

 private:
  const char* option_;
  std::string before_;
};

// dtarnTexturePathSet makes the host look for pictures in `directory`. Returns 0 on success, -1
// after it has reported an error. dtarnTexturePathRestore gives the host back the folder that it
// had before the first of these calls.
int dtarnTexturePathSet(const char* directory);
void dtarnTexturePathRestore();

// dtarnThickCablesEnable and dtarnThickPipesEnable make the host display cables or pipes with their
// real thickness. They may be called again at little cost. They return 0 on success, -1 after they
// have reported an error.
int dtarnThickCablesEnable();
int dtarnThickPipesEnable();

// dtarnDirectoryChange sets the host's working directory. dtarnDirectoryRestore returns to the
// directory before the last change; earlier ones aren't remembered. Both return 0 on success, -1
// after they have reported an error.
int dtarnDirectoryChange(const char* path);
int dtarnDirectoryRestore();

// Reads the host's release number and the number in its date code: 120 for "M120". Each pointer may
// be null. Returns 1 on success and 0 on failure.
int dtarnReleaseGet(int32_t* release, int32_t* dateCode);
