/*
 * Stores the ids by which an ECAD system knows bends and features as attributes of output
 * features. A bend's ids turn up while its faces are converted, when the feature may have no place
 * in the tree yet. They go to an entry in a list that the model keeps, and a later call of
 * dtarnModelEcadFeatureGet with `create` false hands that entry over. A feature's own ids go
 * straight to the entry that the caller passes. Host failures only cause warnings.
 */
#include "converter/models/board.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/names.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/string_table.h"
#include "structure/dvf/shapes/feature.h"

namespace {

// Owns the features in the list. A copy would delete them a second time, so copying is ruled out.
struct WaitingFeatures {
  std::vector<dvfFeature*> list;

  WaitingFeatures() = default;
  WaitingFeatures(const WaitingFeatures&) = delete;
  ~WaitingFeatures() {
    for (dvfFeature* feature : list) dvfFeatureDelete(feature);
  }
};

// Returns whether the surface belongs to a bend of the electronic board.
bool isBend(const dtarnFile* job, ZemSurface surface, int32_t faceId) {
  // If the host fails without setting a type, the 0 makes the face count as no bend.
  int type = 0;
  const int status = ZemBoardSurfacetypeGet(job->model->model, surface, &type);
  if (status != 0) {
    dpgWarning(1, "ZemBoardSurfaceTypeGet failed in dtarnFileConvertFace for face %d (err %d)\n",
               faceId, status);
  }
  return type == 2 || type == 3;
}

constexpr char kIdName[] = "ECAD_MCAD_CREATION_ID_STRING";
constexpr char kToolName[] = "ECAD_MCAD_CREATION_ID_TOOL";

// Adds the value of a parameter to a feature's attributes, as the attribute `name`. Returns false
// if the value isn't a text.
bool addText(dvfFeature* feature, const char* name, const ZemParamvalue& value) {
  char16_t line[ZEM_LINE_SIZE] = {};
  if (ZemParamvalueValueGet(&value, ZEM_PARAM_STRING, line) != 0) return false;
  dpgAttrListAddValue(&feature->attributes, dpgAttrKeyFromName(name, true),
                      dpgStringShare(dtarnNarrow(line).c_str()));
  return true;
}

}  // namespace

void dtarnFileAddBoardAttributes(dtarnFile* job, ZemSurface surface, int32_t faceId) {
  dtarnModel* model = job->model;
  if (!isBend(job, surface, faceId)) return;
  ZemNamedParamvalue id = {}, tool = {};
  const int status = ZemBoardEcadmcadidparamsFromBendsrfGet(model->model, surface, &id, &tool);
  if (status != 0) {
    // A bend without ids is no error, so this status gives no warning. No entry is created for it
    // either.
    if (status != ZEM_TK_E_NOT_FOUND) {
      dpgWarning(1,
                 "ZemBoardEcadmcadidparamsFromBendsrfGet failed in dtarnFileConvertFace for face "
                 "%d (err %d)\n",
                 faceId, status);
    }
    return;
  }
  // The entry is found by the current feature id, so bend faces of the same feature share it.
  dvfFeature* feature = dtarnModelEcadFeatureGet(model->featureIdString, model, true);
  if (!feature) {
    dpgWarning(1,
               "Failed to create feature to add ECAD Attribute in dtarnFileConvertFace for face "
               "%d \n",
               faceId);
    return;
  }
  const std::pair<const char*, const ZemParamvalue*> values[] = {{kIdName, &id.value},
                                                                 {kToolName, &tool.value}};
  for (const auto& [name, value] : values) {
    // A failure with one value doesn't keep the other from being stored.
    if (addText(feature, name, *value)) continue;
    dpgWarning(1, "ZemParameterValue failed for %s in dtarnFileConvertFace for face %d \n", name,
               faceId);
  }
}

void dtarnFeatureAddBoardIds(const ZemFeature* feature, dvfFeature* entry) {
  for (const char* name : {kIdName, kToolName}) {
    ZemParameter parameter = {};
    const int status = ZemParameterInit(feature, dtarnWide(name).c_str(), &parameter);
    if (status == ZEM_TK_E_NOT_FOUND) continue;
    ZemParamvalue value = {};
    if (status != 0) {
      dpgWarning(1, "ZemParameterInit failed for %s in dtarnFileConvertPart- featId[%d]\n", name,
                 feature->id);
    } else if (ZemParameterValueGet(&parameter, &value) != 0 || !addText(entry, name, value)) {
      dpgWarning(1, "ZemParameterValue failed for %s in dtarnFileConvertPart - featId[%d]\n", name,
                 feature->id);
    }
  }
}

dvfFeature* dtarnModelEcadFeatureGet(const char* id, dtarnModel* model, bool create) {
  if (!id || !model) return nullptr;
  std::vector<dvfFeature*>& list = model->record<WaitingFeatures>().list;
  // Compares pointers, not characters. The same text at another address wouldn't match, and with
  // `create` it would get a second entry.
  const auto found = std::find_if(list.begin(), list.end(),
                                  [id](const dvfFeature* feature) { return feature->id == id; });
  if (found != list.end()) {
    dvfFeature* feature = *found;
    // The pointer was copied before, since erasing invalidates `found`. Once erased, the feature
    // is out of reach of the list's destructor, so the caller must delete it.
    if (!create) list.erase(found);
    return feature;
  }
  if (!create) return nullptr;
  list.push_back(dvfFeatureCreate());
  dvfFeatureSetId(list.back(), id);
  return list.back();
}
