// Chooses the states that the recipe wants. The recipe has an option for each kind of state:
//
//   0   none
//   1   all
//   2   those whose name matches the patterns in the recipe
//   3   those whose name doesn't match them
#pragma once

#include <string>

#include "foundation/dpg/regex.h"
#include "foundation/drcp/key.h"

struct dtarnFile;

// The author of a model can save states, such as exploded views. The converter offers a state to
// users of the viewer (kListed), only uses it to build combined states (kMaterial), or doesn't
// convert it at all (kNone).
enum class dtarnStateUse {
  kListed,
  kMaterial,  // rejected by the filter, but converted because combined states may refer to it
  kNone,
};

class dtarnStateFilter {
 public:
  // What the filter accepts if the recipe asks for names that match patterns (option 2), but has no
  // patterns.
  enum class WithoutPatterns { kNone, kAll };

  // Reads from the recipe which of the states that authors have saved, such as exploded views, are
  // to be converted. `option` and `patterns` are the recipe's keys for that. If the patterns are
  // invalid, that is reported and all states are accepted.
  dtarnStateFilter(const dtarnFile* job, const drcpKey& option, const drcpKey& patterns,
                   WithoutPatterns missing = WithoutPatterns::kNone);
  dtarnStateFilter(const dtarnStateFilter&) = delete;
  dtarnStateFilter& operator=(const dtarnStateFilter&) = delete;
  ~dtarnStateFilter() { dpgRegexFree(&expression_); }

  bool accepts(const std::string& name) const;
  dtarnStateUse useOf(const std::string& name) const;

  // Returns true when the recipe asks neither for states of this kind nor for combined states
  // (saved views), which could contain them. The host then needn't be asked for states of this
  // kind.
  bool skipsAll() const { return option_ == 0 && !combined_; }

 private:
  int option_;
  bool combined_;  // the job converts combined states
  WithoutPatterns missing_;
  meRegex* expression_ = nullptr;
};

// Returns whether the recipe asks for any combined states, which are views that the author has
// saved.
bool dtarnCombStatesWanted(const dtarnFile* job);

// Returns the name that a combined state (a saved view) gets in the output, and with which the
// recipe's filter is compared. `name` is the host's name.
std::string dtarnCombStateName(const dtarnFile* job, const std::string& name);
