// Inside the library: a file that is written anew beside the old one, and takes its place when it is complete.
//
//   pfaReplacement fresh(file);
//   int32_t status = fresh.open(u"w");
//   ... pfa_write_file(fresh.file(), ...) ...
//   if (status == 0) status = fresh.finish();  // else the old file stays
#pragma once

#include "toolkit/files/pfa.h"

class pfaReplacement {
 public:
  explicit pfaReplacement(const pfa* target);
  ~pfaReplacement();

  // As bytes of its own, whatever listeners do with other files (PFA_RAW).
  int32_t open(const char16_t* mode);
  pfa* file() { return &file_; }
  int32_t finish();

 private:
  pfaScratch target_, file_;
  bool isThere_ = false;
};
