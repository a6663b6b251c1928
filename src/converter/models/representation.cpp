#include "converter/models/representation.h"

#include <algorithm>

#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "foundation/dpg/error.h"

namespace {

// Path of a component, relative to the assembly that a representation belongs to.
struct Candidate {
  const int32_t* ids;
  int32_t count;
};

bool differsIn(const ZemSimprepdata* data, Candidate candidate);

// Returns whether one of the two paths is the beginning of the other.
bool isAlong(const ZemSimprepdataItem& item, const Candidate& candidate) {
  if (item.pathLength < 0) {
    return candidate.count > 0 && item.itemId == candidate.ids[candidate.count - 1];
  }
  return std::equal(item.path, item.path + std::min(item.pathLength, candidate.count),
                    candidate.ids);
}

// Visit action that finds a rule for the candidate or for something below it.
int dtarnSimprepItemMatchSubstitute(const ZemSimprepdataItem* item, int, void* data) {
  const auto* candidate = static_cast<const Candidate*>(data);
  const bool isBelow = item->pathLength < 0 || item->pathLength >= candidate->count;
  return isBelow && item->action.type != ZEM_SIMPREP_DEFAULT && isAlong(*item, *candidate)
             ? ZEM_TK_E_FOUND
             : 0;
}

// Visit action that finds a rule by which the candidate, or an assembly above it, is shown in
// another representation that has rules for the candidate.
int dtarnSimprepItemMatchSubrep(const ZemSimprepdataItem* item, int, void* data) {
  const auto* candidate = static_cast<const Candidate*>(data);
  const ZemSimprepSubstitution& substitution = item->action.substitution;
  if (item->action.type != ZEM_SIMPREP_SUBSTITUTE || candidate->count == 0 ||
      item->pathLength > candidate->count || !isAlong(*item, *candidate) ||
      substitution.type != ZEM_SUBSTITUTE_ASSEMBLY_SIMPREP) {
    return 0;
  }
  ZemSimprepdata* own = nullptr;
  if (ZemSimprepdataGet(&substitution.simprep, &own) != 0 || !own) return 0;
  const int32_t step = item->pathLength > 0 ? item->pathLength : candidate->count;
  const bool found = differsIn(own, {candidate->ids + step, candidate->count - step});
  ZemSimprepdataFree(&own);
  return found ? ZEM_TK_E_FOUND : 0;
}

bool differsIn(const ZemSimprepdata* data, Candidate candidate) {
  return ZemSimprepdataitemsVisit(data, nullptr, dtarnSimprepItemMatchSubstitute, &candidate) ==
             ZEM_TK_E_FOUND ||
         ZemSimprepdataitemsVisit(data, nullptr, dtarnSimprepItemMatchSubrep, &candidate) ==
             ZEM_TK_E_FOUND;
}

}  // namespace

bool dtarnComponentIsInRepresentation(const ZemAsmcomppath& path) {
  if (!dtarnState.simprepNamed) return true;
  int visible = 1;
  const int status = ZemAsmcompVisibilityGet(&path, &dtarnState.simprep, &visible);
  const int32_t id = path.ids[path.count - 1];
  if (status == ZEM_TK_BAD_CONTEXT) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FEATURE,
               "Bad Context for ZemAsmcompVisibilityGet: component %d is in master Rep\n", id);
    return true;
  }
  if (status != 0) {
    dpgWarning(1, "ZemAsmcompVisibilityGet failed in dtarnFileConvertAssemblyComponent (%d)\n", id);
    return true;
  }
  return visible != 0;
}

bool dtarnAssemblyIsInRepresentation(const ZemAsmcomppath& path) {
  return dtarnState.simprepNamed && dtarnState.simprepData &&
         differsIn(dtarnState.simprepData, {path.ids, path.count});
}
