// Converts the data of a model's welds, and the parameters of welding rods and processes, into
// attributes.
#include <cstdio>
#include <iterator>
#include <string>

#include "converter/client/host.h"
#include "converter/client/visit_action.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/models/attributes.h"
#include "converter/models/parameters.h"
#include "converter/models/passes.h"
#include "foundation/dpg/error.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/shapes/attribute_group.h"

namespace {

constexpr char kGroupName[] = "Weld Parameters";

// Returns the prefix of a weld's attribute names, such as "Weld_7_". All welds share one attribute
// group.
std::string prefixOf(const ZemFeature* feature) {
  return "Weld_" + std::to_string(feature->id) + "_";
}

// Returns the word for a code of the host, or "UNKNOWN" for an unknown code. `words` begins with
// the word for the code -1.
template <size_t count>
const char* wordOf(const char* const (&words)[count], int code) {
  return code >= -1 && code + 1 < static_cast<int>(count) ? words[code + 1] : "UNKNOWN";
}

constexpr const char* kTypes[] = {
    "None", "Fillet", "Groove", "Plug", "Slot", "Spot", "Groove with edge prepared"};
constexpr const char* kGrooveTypes[] = {"None",     "Square",       "V", "Bevel", "U", "J",
                                        "Flared V", "Flared Bevel", "Y", "HY"};

bool isWeld(int type) {
  return (type >= ZEM_FEAT_FILLET_WELD && type <= ZEM_FEAT_SPOT_WELD) ||
         type == ZEM_FEAT_OTHER_WELD;
}

bool hasGroove(int type) {
  constexpr int kGroove = 1, kPreparedGroove = 5;
  return type == kGroove || type == kPreparedGroove;
}

// Adds the data of one weld to an attribute group. The weld's prefix is put before each name.
class WeldData {
 public:
  WeldData(dtarnFile* job, dvfAttributeGroup* group, const ZemFeature* weld)
      : job_(job), group_(group), prefix_(prefixOf(weld)) {}

  void add(const char* name, const std::string& value) const {
    dvfAttributeGroupAddValue(job_->file, group_, (prefix_ + name).c_str(), value.c_str());
  }
  void add(const char* name, double value) const { add(name, dtarnNumberToString(value, 4)); }

 private:
  dtarnFile* job_;
  dvfAttributeGroup* group_;
  std::string prefix_;
};

bool addRod(const WeldData& data, const ZemFeature* weld) {
  ZemFeature rod = {};
  const int status = ZemWeldRodGet(weld, &rod);
  if (status == ZEM_TK_E_NOT_FOUND) {
    data.add("Rod", "N/A");
    return true;
  }
  char16_t name[ZEM_NAME_SIZE] = {};
  if (status != 0) {
    dpgWarning(1, "Failed to get rod of weld %d\n", weld->id);
  } else if (ZemWeldRodNameGet(&rod, name) != 0) {
    dpgWarning(1, "Failed to get rod name of weld %d\n", weld->id);
  } else {
    data.add("Rod", dtarnNarrow(name));
    return true;
  }
  return false;
}

// Adds the data of a weld to its attribute group. If the host can't give one of the values, this
// value and those after it are left out.
void addData(const WeldData& data, const ZemFeature* weld) {
  int sequence = 0, type = -1, groove = -1;
  if (ZemWeldSequenceIdGet(weld, &sequence) != 0) {
    dpgWarning(1, "Failed to get sequence id of weld %d\n", weld->id);
    return;
  }
  data.add("Seq_ID", std::to_string(sequence));
  if (ZemWeldTypeGet(weld, &type, &groove) != 0) {
    dpgWarning(1, "Failed to get type of weld %d\n", weld->id);
    return;
  }
  data.add("Type", wordOf(kTypes, type));
  if (hasGroove(type)) data.add("Gemo Type", wordOf(kGrooveTypes, groove));
  if (!addRod(data, weld)) return;

  constexpr const char* kNames[] = {"Size", "X_sec_Area", "Length",    "Volume",
                                    "Mass", "Time",       "Rod_Length"};
  double values[std::size(kNames)] = {};
  if (ZemWeldInfoGet(weld, values) != 0) {
    dpgWarning(1, "Failed to get info about weld %d\n", weld->id);
    return;
  }
  for (size_t i = 0; i < std::size(kNames); i++) data.add(kNames[i], values[i]);
}

void dtarnWeldAddParameters(dtarnFile* job, const ZemFeature* weld) {
  dvfAssembly* node = job->model->node;
  const bool isSplit =
      drcpFileGetInteger(job->file->recipe->adapter, "splitWeldAttrGroups", 0) == 1;
  dvfAttributeGroup* group =
      isSplit ? dvfAttributeGroupCreate() : dvfAssemblyFindAttributeGroup(node, kGroupName);
  addData(WeldData(job, group, weld), weld);
  std::string name = prefixOf(weld);
  name.pop_back();
  dtarnAttachGroup(node, group, isSplit ? name.c_str() : kGroupName);
}

// Adds the parameters of a welding rod or process as an attribute group with the name of that rod
// or process. `kind` is "rod" or "process", for messages.
void addParameters(dtarnFile* job, const ZemFeature* feature, const char* kind,
                   int (*nameGet)(const ZemFeature*, char16_t*)) {
  char16_t wide[ZEM_NAME_SIZE] = {};
  if (nameGet(feature, wide) != 0) {
    dpgWarning(1, "Failed to get name of weld %s %d\n", kind, feature->id);
    return;
  }
  const std::string name = dtarnNarrow(wide);
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_WELD, "Got Weld %s [%d] Name [%s]\n", kind,
             feature->id, name.c_str());
  dtarnParameterVisitData visit = {job, dvfAttributeGroupCreate(), false, prefixOf(feature)};
  dtarnVisitParameters(feature, &visit);
  dtarnAttachGroup(job->model->node, visit.group, name.c_str());
}

void convertFeature(dtarnFile* job, const ZemFeature* feature) {
  int status = ZEM_FEAT_ACTIVE, visible = 1, type = 0;
  if (ZemFeatureStatusGet(feature, &status) != 0) {
    dpgWarning(1, "ZemFeatureStatusGet failed in dtarnModelSetWeldInfo\n");
  }
  if (ZemFeatureVisibilityGet(feature, &visible) != 0) {
    dpgWarning(1, "ZemFeatureVisibilityGet failed in dtarnModelSetWeldInfo\n");
  }
  if (status != ZEM_FEAT_ACTIVE || visible != 1) return;
  if (ZemFeatureTypeGet(feature, &type) != 0) {
    dpgWarning(1, "ZemFeatureTypeGet failed in dtarnModelSetWeldInfo\n");
  } else if (type == ZEM_FEAT_WELD_ROD) {
    addParameters(job, feature, "rod", ZemWeldRodNameGet);
  } else if (type == ZEM_FEAT_WELD_PROCESS) {
    addParameters(job, feature, "process", ZemModelitemNameGet);
  } else if (isWeld(type)) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_WELD, "Got Weld [%d] Type [%d]\n",
               feature->id, type);
    dtarnWeldAddParameters(job, feature);
  }
}

int dtarnWeldVisitAction(const ZemFeature* feature, int, void* data) {
  return dtarnVisitAnswer([=] { convertFeature(static_cast<dtarnFile*>(data), feature); });
}

}  // namespace

int dtarnModelSetWeldInfo(dtarnFile* job) {
  const dtarnModel* model = job->model;
  if (!model->model || !dtarnAttributeIsOn(job, DTARN_ATTR_WELD_INFO)) return 0;
  const int status = ZemSolidFeatVisit(model->model, dtarnWeldVisitAction, nullptr, job);
  if (status == ZEM_TK_E_NOT_FOUND) {
    dpgWarning(2, "Feature does not exist %s, [%d]\n", model->modelName.c_str(), status);
  } else if (status != 0) {
    dpgError(56272, 1, "Failed to get weld info for %s.\n", model->modelName.c_str());
    dtarnVisitFailed(job->model, "ZemSolidFeatVisit", status);
  }
  return 0;
}
