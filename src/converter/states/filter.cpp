/*
 * Compares the names of saved states with the recipe's option and patterns. The constructor reads
 * both once, accepts() applies them to a name, and useOf() turns a rejection into kMaterial as
 * long as combined states are wanted.
 */
#include "converter/states/filter.h"

#include "converter/entry/file.h"
#include "foundation/dpg/error.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/file.h"

namespace {

// The numbers are those of the recipe, and skipsAll() compares with a literal 0, so OPTION_NONE
// must keep its value.
enum { OPTION_NONE = 0, OPTION_ALL = 1, OPTION_MATCHING = 2, OPTION_OTHERS = 3 };

}  // namespace

bool dtarnCombStatesWanted(const dtarnFile* job) {
  return (job->stateFlags & DTARN_STATE_ALL) &&
         drcpFileGetInteger(job->file->recipe->adapter, "allStateFilterOpt", 1) != OPTION_NONE;
}

std::string dtarnCombStateName(const dtarnFile* job, const std::string& name) {
  // If the job asks the host for each single state, all states keep their names.
  const bool asksHost = drcpFileGetInteger(job->file->recipe->adapter, "useViewManagerTK", 0) != 0;
  return !asksHost && (name == "Default All" || name == "DEFAULT ALL") ? "Default" : name;
}

dtarnStateFilter::dtarnStateFilter(const dtarnFile* job, const drcpKey& option,
                                   const drcpKey& patterns, WithoutPatterns missing)
    : combined_(dtarnCombStatesWanted(job)), missing_(missing) {
  const dregNode* recipe = job->file->recipe->adapter;
  option_ = drcpFileGetInteger(recipe, option, OPTION_ALL);
  if (option_ != OPTION_MATCHING && option_ != OPTION_OTHERS) return;
  const char* text = drcpFileGetString(recipe, patterns, nullptr);
  if (!text) return;
  expression_ = RegexFromStr(text, ",", true);
  if (expression_) return;
  // The option changes too, because option 2 without an expression would otherwise accept nothing
  // under WithoutPatterns::kNone.
  dpgWarning(1, "%s isn't a valid list of names, so all are converted\n", patterns.text());
  option_ = OPTION_ALL;
}

bool dtarnStateFilter::accepts(const std::string& name) const {
  // Without an expression nothing matches, so option 3 accepts every name, while option 2 depends
  // on missing_. An unknown option, such as 7, accepts all.
  const bool matches = expression_ && dpgRegexMatch(expression_, name.c_str()) == 1;
  switch (option_) {
    case OPTION_NONE:
      return false;
    case OPTION_MATCHING:
      return matches || (!expression_ && missing_ == WithoutPatterns::kAll);
    case OPTION_OTHERS:
      return !matches;
    default:
      return true;
  }
}

dtarnStateUse dtarnStateFilter::useOf(const std::string& name) const {
  if (accepts(name)) return dtarnStateUse::kListed;
  return combined_ ? dtarnStateUse::kMaterial : dtarnStateUse::kNone;
}
