#include "converter/models/representation.h"

#include <algorithm>

#include "converter/client/host.h"
#include "converter/client/visit_action.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "foundation/dpg/error.h"

namespace {

// A simplified representation has rules that hide or replace components. This is the path of a
// component for which such rules are searched. It starts at the assembly to which the
// representation belongs.
struct Candidate {
  const int32_t* ids;
  int32_t count;
};

bool differsIn(const ZemSimprepdata* data, Candidate candidate);

// A simplified representation has rules, each of which hides or replaces a component. `item` is
// such a rule. Returns whether it is for the component `candidate` itself, for a component below it
// or for an assembly above it.
bool isAlong(const ZemSimprepdataItem& item, const Candidate& candidate) {
  if (item.pathLength < 0) {
    return candidate.count > 0 && item.itemId == candidate.ids[candidate.count - 1];
  }
  return std::equal(item.path, item.path + std::min(item.pathLength, candidate.count),
                    candidate.ids);
}

// A simplified representation has rules that hide or replace components. The host calls this
// function for each rule. `data` is a Candidate, the path of a component. Returns ZEM_TK_E_FOUND,
// which ends the search, if the rule is for this component or for one below it, and 0 otherwise.
int dtarnSimprepItemMatchSubstitute(const ZemSimprepdataItem* item, int, void* data) {
  const auto* candidate = static_cast<const Candidate*>(data);
  const bool isBelow = item->pathLength < 0 || item->pathLength >= candidate->count;
  return isBelow && item->action.type != ZEM_SIMPREP_DEFAULT && isAlong(*item, *candidate)
             ? ZEM_TK_E_FOUND
             : 0;
}

// A simplified representation has rules that hide or replace components. A rule can also show an
// assembly in another representation, which has rules of its own. The host calls this function for
// each rule. `data` is a Candidate, the path of a component. Returns ZEM_TK_E_FOUND, which ends the
// search, if this rule shows the component or an assembly above it in another representation, and
// that one has rules for the component. Otherwise returns 0.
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
  return ZemSimprepdataitemsVisit(data, nullptr, dtarnGuarded<dtarnSimprepItemMatchSubstitute>,
                                  &candidate) == ZEM_TK_E_FOUND ||
         ZemSimprepdataitemsVisit(data, nullptr, dtarnGuarded<dtarnSimprepItemMatchSubrep>,
                                  &candidate) == ZEM_TK_E_FOUND;
}

// Searches the rules of a simplified representation for the reduced shape of a part.
struct ShapeSearch {
  const ZemSimprep* representation;
  Candidate part;      // its path from the assembly to which the representation belongs
  int32_t length = 0;  // of the longest path in a rule so far; this rule decides
  std::string name = "";
};

std::string findShape(const ZemSimprep& representation, const ZemSimprepdata* data, Candidate part);

// A simplified representation has rules that hide or replace components. The host calls this
// function for each rule. `data` is a ShapeSearch, which gets the name of the part's reduced shape.
int dtarnSimprepItemMatchShape(const ZemSimprepdataItem* item, int, void* data) {
  auto* search = static_cast<ShapeSearch*>(data);
  const Candidate& part = search->part;
  const int32_t length = item->pathLength > 0 ? item->pathLength : part.count;
  if (length > part.count || length <= search->length || !isAlong(*item, part)) return 0;
  search->length = length;
  search->name.clear();
  const ZemSimprepSubstitution& substitution = item->action.substitution;
  constexpr int kMaster = -1;  // shows the whole part
  if (item->action.type != ZEM_SIMPREP_SUBSTITUTE || substitution.simprep.id == kMaster) return 0;
  if (length == part.count && substitution.type == ZEM_SUBSTITUTE_PART_SIMPREP) {
    char16_t name[ZEM_NAME_SIZE] = {};
    if (ZemSimprepSubstitutionNameGet(search->representation, item, name) == 0) {
      search->name = dtarnNarrow(name);
    }
  } else if (length < part.count && substitution.type == ZEM_SUBSTITUTE_ASSEMBLY_SIMPREP) {
    ZemSimprepdata* own = nullptr;
    if (ZemSimprepdataGet(&substitution.simprep, &own) != 0 || !own) return 0;
    search->name = findShape(substitution.simprep, own, {part.ids + length, part.count - length});
    ZemSimprepdataFree(&own);
  }
  return 0;
}

std::string findShape(const ZemSimprep& representation, const ZemSimprepdata* data,
                      Candidate part) {
  ShapeSearch search = {&representation, part};
  ZemSimprepdataitemsVisit(data, nullptr, dtarnGuarded<dtarnSimprepItemMatchShape>, &search);
  return search.name;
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

std::string dtarnReducedShapeName(const ZemAsmcomppath& path) {
  if (!dtarnState.simprepNamed || !dtarnState.simprepData) return "";
  return findShape(dtarnState.simprep, dtarnState.simprepData, {path.ids, path.count});
}

int dtarnReducedShapeRetrieve(const std::string& name, ZemMdl* part) {
  char16_t partName[ZEM_MDLNAME_SIZE] = {};
  if (int status = ZemMdlMdlnameGet(*part, partName)) return status;
  ZemMdl reduced = nullptr;
  const int status = ZemSimprepMdlnameRetrieve(partName, ZEM_MDL_PART, 1,
                                               dtarnWide(name.c_str()).c_str(), &reduced);
  if (status != 0) return status;
  if (!reduced) return ZEM_TK_E_NOT_FOUND;
  *part = reduced;
  return 0;
}
