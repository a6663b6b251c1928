// The static variables that are in use, and must not be used a second time meanwhile. For a single
// thread.
#pragma once

#include <cstdint>
#include <map>
#include <string_view>

class thrMTSafeStaticsSet {
 public:
  ~thrMTSafeStaticsSet();  // reports variables that are still in the set

  // The caller keeps ownership of the text; always returns true.
  bool AddToMTSafeSet(const char* name);
  bool RemoveFromMTSafeSet(const char* name);
  bool IsInMTSafeSet(const char* name) const;
  // Returns false, or ends the process with exit code 999.
  bool AbortIfInMTSafeSet(const char* name) const;

 private:
  std::map<std::string_view, int32_t> counts_;
};
extern thrMTSafeStaticsSet thrMTSafeStatics;
