// Chooses the states that the recipe wants. The recipe has an option for each kind of state: 0 for
// none, 1 for all, 2 for those whose name matches the patterns, 3 for those whose name doesn't.
#pragma once

#include <string>

#include "foundation/dpg/regex.h"
#include "foundation/drcp/key.h"

struct dtarnFile;

// What the converter does with a state.
enum class dtarnStateUse {
  kListed,
  kMaterial,  // rejected by the filter, but converted because combined states may refer to it
  kNone,
};

class dtarnStateFilter {
 public:
  // What option 2 accepts when the recipe has no patterns.
  enum class WithoutPatterns { kNone, kAll };

  // `option` and `patterns` are keys of the recipe. Invalid patterns are reported, and all states
  // are accepted.
  dtarnStateFilter(const dtarnFile* job, const drcpKey& option, const drcpKey& patterns,
                   WithoutPatterns missing = WithoutPatterns::kNone);
  dtarnStateFilter(const dtarnStateFilter&) = delete;
  dtarnStateFilter& operator=(const dtarnStateFilter&) = delete;
  ~dtarnStateFilter() { dpgRegexFree(&expression_); }

  bool accepts(const std::string& name) const;
  dtarnStateUse useOf(const std::string& name) const;

  // Returns true when no state of this kind is needed, not even for combined states, so the host
  // needn't be asked.
  bool skipsAll() const { return option_ == 0 && !combined_; }

 private:
  int option_;
  bool combined_;  // the job converts combined states
  WithoutPatterns missing_;
  meRegex* expression_ = nullptr;
};

// Returns whether the recipe wants any combined states.
bool dtarnCombStatesWanted(const dtarnFile* job);
