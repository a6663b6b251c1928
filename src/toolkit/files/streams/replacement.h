// Inside the library: writes a new file beside an old one, and replaces the old one when the new
// one is complete.
//
//   pfaReplacement fresh(file);
//   int32_t status = fresh.open(u"w");
//   ... pfa_write_file(fresh.file(), ...) ...
//   if (status == 0) status = fresh.finish();  // without this the old file is kept
#pragma once

#include "toolkit/files/pfa.h"

class pfaReplacement {
 public:
  explicit pfaReplacement(const pfa* target);
  ~pfaReplacement();

  // Opens the new file, which will replace the old one when it is complete. `mode` is that of
  // fopen. The new file isn't encrypted (PFA_RAW), even if other files are. Returns a pfaStatus.
  int32_t open(const char16_t* mode);
  pfa* file() { return &file_; }
  int32_t finish();

 private:
  pfaScratch target_, file_;
  bool isThere_ = false;
};
