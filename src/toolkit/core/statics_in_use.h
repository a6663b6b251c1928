// A set of the static variables that are being used, to find code that uses such a variable a
// second time before the first use has ended. Only one thread may use the set.
#pragma once

#include <cstdint>
#include <map>
#include <string_view>

class thrMTSafeStaticsSet {
 public:
  ~thrMTSafeStaticsSet();  // reports variables that are still in the set

  // Remembers that the static variable with this name is being used, so that a second use can be
  // noticed before the first one has ended. Always returns true. The text must remain valid until
  // the name is removed.
  bool AddToMTSafeSet(const char* name);
  bool RemoveFromMTSafeSet(const char* name);
  bool IsInMTSafeSet(const char* name) const;
  // Ends the process with exit code 999 if the static variable with this name is being used
  // already, since a second use would overwrite its value. Otherwise returns false.
  bool AbortIfInMTSafeSet(const char* name) const;

 private:
  std::map<std::string_view, int32_t> counts_;
};
extern thrMTSafeStaticsSet thrMTSafeStatics;
