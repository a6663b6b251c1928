// Which states the recipe wants: an option for each kind, 0 for none, 1 for all, 2 for those whose
// name the patterns match, 3 for all others.
#pragma once

#include <string>

#include "foundation/dpg/regex.h"
#include "foundation/drcp/key.h"

struct dtarnFile;

// What becomes of a state that the filter rejects depends on combined states: they may refer to it.
enum class dtarnStateUse {
  kListed,
  kMaterial,  // converted, but only for combined states
  kNone,
};

class dtarnStateFilter {
 public:
  enum class WithoutPatterns { kNone, kAll };  // what option 2 lists then

  // Patterns that can't be understood are reported, and all states are listed.
  dtarnStateFilter(const dtarnFile* job, const drcpKey& option, const drcpKey& patterns,
                   WithoutPatterns missing = WithoutPatterns::kNone);
  dtarnStateFilter(const dtarnStateFilter&) = delete;
  dtarnStateFilter& operator=(const dtarnStateFilter&) = delete;
  ~dtarnStateFilter() { dpgRegexFree(&expression_); }

  bool accepts(const std::string& name) const;
  dtarnStateUse useOf(const std::string& name) const;

  // True when not even combined states need one: there is no point in asking the host.
  bool skipsAll() const { return option_ == 0 && !combined_; }

 private:
  int option_;
  bool combined_;  // combined states are converted
  WithoutPatterns missing_;
  meRegex* expression_ = nullptr;
};

// Whether the recipe wants combined states at all.
bool dtarnCombStatesWanted(const dtarnFile* job);
