#include "converter/annotations/reference.h"

#include <algorithm>
#include <iterator>

#include "converter/client/host.h"
#include "converter/client/host_handle.h"
#include "converter/entry/annotation.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/units.h"
#include "converter/models/assembly.h"
#include "converter/models/inheritance.h"
#include "converter/models/item_id.h"
#include "foundation/dpg/attributes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "geometry/dmd/matrix.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/output/output_selection.h"

namespace {

constexpr struct {
  int32_t type;
  const char* letter;
  bool isOld;  // shape files before version 9 have them, too
} kReferenceKinds[] = {
    {ZEM_ITEM_FEATURE, "F", true},   {ZEM_ITEM_SURFACE, "A", true}, {ZEM_ITEM_EDGE, "E", true},
    {ZEM_ITEM_DIMENSION, "D", true}, {ZEM_ITEM_AXIS, "X", true},    {ZEM_ITEM_CSYS, "Y", true},
    {ZEM_ITEM_GTOL, "G", true},      {ZEM_ITEM_CURVE, "C", true},   {ZEM_ITEM_POINT, "O", true},
    {ZEM_ITEM_EDGE_2, "E", false},   {ZEM_ITEM_EDGE_3, "E", false}, {ZEM_ITEM_EDGE_4, "E", false},
};

// Returns the letter with which the ids of items of this type (ZEM_ITEM_...) begin, such as "E" for
// edges. Returns null when annotations can't refer to such items. Old shape files (`isOldForm`) can
// refer to fewer types.
const char* letterOf(int32_t type, bool isOldForm) {
  const auto* kind = std::find_if(std::begin(kReferenceKinds), std::end(kReferenceKinds),
                                  [type](const auto& known) { return known.type == type; });
  return kind == std::end(kReferenceKinds) || (isOldForm && !kind->isOld) ? nullptr : kind->letter;
}

bool isEdge(int32_t type) {
  return type == ZEM_ITEM_EDGE || type == ZEM_ITEM_EDGE_2 || type == ZEM_ITEM_EDGE_3 ||
         type == ZEM_ITEM_EDGE_4;
}

bool isAssembly(ZemMdl model) {
  int type = 0;
  return ZemMdlTypeGet(model, &type) == 0 && type == ZEM_MDL_ASSEMBLY;
}

// An inherited model is a model that a feature inserts into the converted one. Returns whether an
// item of it also exists in the converted model, under another id. That is so for faces and edges,
// but not for datum planes.
bool isShared(const ZemModelitem& item) {
  if (item.type != ZEM_ITEM_SURFACE) return item.type == ZEM_ITEM_EDGE;
  ZemFeature feature = {};
  int type = 0;
  return ZemGeomitemFeatureGet(&item, &feature) != 0 || ZemFeatureTypeGet(&feature, &type) != 0 ||
         type != ZEM_FEAT_DATUM_PLANE;
}

// The host keeps the solid of a weld in a component of its own, but in the output it belongs to
// what is welded. Returns the id of the weld if the selected item lies in such a solid, and -1
// otherwise.
int32_t weldOf(const dtarnFile* job, ZemSelection selection) {
  ZemAsmcomppath path = {};
  ZemModelitem item = {};
  ZemFeature feature = {};
  int flag = 0;
  const bool isInWeld = job->model->mode != DTARN_MODE_MINIMUM &&
                        ZemSelectionAsmcomppathGet(selection, &path) == 0 && path.count > 0 &&
                        path.owner && isAssembly(path.owner) &&
                        ZemSelectionModelitemGet(selection, &item) == 0 &&
                        (item.type == ZEM_ITEM_SURFACE || item.type == ZEM_ITEM_EDGE) &&
                        ZemGeomitemFeatureGet(&item, &feature) == 0 &&
                        ZemMdlIsSolidWeld(feature.owner, &flag) == 0 && flag;
  return isInWeld ? path.ids[path.count - 1] : -1;
}

std::string idOf(const dtarnFile* job, ZemSelection selection, const ZemModelitem& item,
                 const char* letter) {
  const int32_t weld = weldOf(job, selection);
  if (weld >= 0) {
    const std::string letters = "F" + std::to_string(weld) + "_" + letter;
    return dtarnModelItemId(job->model, letters.c_str(), item.id);
  }
  const dtarnModel* model = job->model;
  const std::string own = dtarnModelItemId(model, letter, item.id);
  if (!model->variant || !item.owner || !isShared(item)) return own;
  int32_t id = item.id;
  for (const dtarnInheritance* at = model->variant; at; at = at->enclosing) {
    const int status = ZemVariantfeatItemidFromInheritidGet(&at->feature, item.type, id, &id);
    if (status == 0) continue;
    dpgWarning(2,
               "Inherited Feature reference - ZemVariantfeatItemidFromInheritidGet failed "
               "(error %d)\n",
               status);
    return own;
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL, "Adding reference to %s%d (orig: %s)\n",
             letter, id, own.c_str());
  return letter + std::to_string(id);
}

// Returns the first `count` ids of a path, such as "/40/7".
std::string textOf(const ZemAsmcomppath& path, int32_t count) {
  std::string text;
  for (int32_t i = 0; i < count; i++) text += "/" + std::to_string(path.ids[i]);
  return text;
}

std::string pathOf(const dtarnFile* job, ZemSelection selection) {
  ZemAsmcomppath path = {};
  if (ZemSelectionAsmcomppathGet(selection, &path) != 0 || path.count < 1) return "";
  return textOf(path, weldOf(job, selection) >= 0 ? path.count - 1 : path.count);
}

// The components of an embedded assembly become a part of its shape, where several faces can have
// the same id. Returns the path to this assembly if the selected item lies in one of its
// components, and "" otherwise.
std::string pathOfEmbedded(const dtarnFile* job, ZemSelection selection) {
  const int32_t mode = job->model->mode;
  ZemAsmcomppath path = {};
  if ((mode != DTARN_MODE_FULL && mode != DTARN_MODE_INLINE) ||
      ZemSelectionAsmcomppathGet(selection, &path) != 0) {
    return "";
  }
  const int32_t count = path.count;
  for (int32_t i = 0; i + 1 < count; i++) {
    ZemFeature component = {ZEM_ITEM_FEATURE, path.ids[i], path.owner};
    path.count = i;
    if (i > 0 && ZemAsmcomppathMdlGet(&path, &component.owner) != 0) return "";
    if (dtarnComponentIs(ZemAsmcompIsEmbedded, &component)) return textOf(path, i + 1);
  }
  return "";
}

// Gets the item that was selected. If its model isn't loaded, only the id and the type are set. An
// inherited model always is, and its items may have other ids in the converted one. Returns false
// when the host fails.
bool getItem(const dtarnFile* job, ZemSelection selection, ZemModelitem* item) {
  const int status = job->model->mode == DTARN_MODE_MINIMUM && !job->model->variant
                         ? ZEM_TK_E_NOT_FOUND
                         : ZemSelectionModelitemGet(selection, item);
  if (status == 0 || ZemSelectionIdTypeGet(selection, &item->id, &item->type) == 0) return true;
  dpgWarning(2, "Annotation reference - ZemSelectionModelitemGet failed (error %d)\n", status);
  return false;
}

// Returns whether the selected item is an edge of a cross section. Such an edge belongs to the
// assembly that is cut, not to the component on which it lies.
bool isSectionEdge(const dtarnFile* job, ZemSelection selection) {
  ZemModelitem item = {};
  return ZemSelectionModelitemGet(selection, &item) == 0 && isEdge(item.type) &&
         item.owner == job->model->model && isAssembly(item.owner);
}

// Returns whether the selected item lies in a component of the current model.
bool isInComponent(const dtarnFile* job, ZemSelection selection) {
  ZemAsmcomppath path = {};
  return !pathOf(job, selection).empty() && ZemSelectionAsmcomppathGet(selection, &path) == 0 &&
         dtarnCompPathCompare(&path, &job->model->path) != DTARN_PATH_EQUAL;
}

void dtarnAttrListAddReferenceId(const dtarnFile* job, dvfMarkup* markup, ZemSelection selection,
                                 const ZemModelitem& item) {
  const char* letter = letterOf(item.type, true);
  if (!letter) {
    dpgWarning(2, "Got unsupport Modelitem reference: %d %d\n", item.type, item.id);
    return;
  }
  const std::string id = idOf(job, selection, item, letter);
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL, "Adding reference to %s\n", id.c_str());
  dpgAttrListAddRId(&markup->attributes, id.c_str());
}

}  // namespace

void dtarnFileMarkupAddReference(dtarnFile* job, dvfMarkup* markup, ZemSelection selection,
                                 bool isLeader, bool usesSection) {
  if (job->file->shapeFormat < DVF_SHAPE_OL_V9) {
    // These shape files can't store a path. Without it, the id would be that of another item.
    const bool belongsHere = usesSection && isSectionEdge(job, selection);
    if (!belongsHere && isInComponent(job, selection)) return;
    ZemModelitem item = {};
    if (getItem(job, selection, &item)) dtarnAttrListAddReferenceId(job, markup, selection, item);
    return;
  }
  dtarnReferenceIds ids = dtarnSelectionGetReferenceIds(job, selection);
  if (usesSection && isSectionEdge(job, selection)) ids.path.clear();
  dvfAnnotationAddReference(markup, dpgNullIfEmpty(ids.path), dpgNullIfEmpty(ids.id), isLeader);
}

void dtarnMarkUpAddAnnotationRef(dtarnFile* job, dvfMarkup* markup,
                                 const ZemAnnotationReference* references, int32_t count,
                                 bool isLeader, bool usesSection) {
  const auto addAll = [&](int status, ZemSelection* selections, bool verify, const char* call) {
    int size = 0;
    if (status != 0) {
      dpgWarning(1, "Call to %s failed - %d\n", call, status);
    } else if (selections) {
      ZemArraySizeGet(selections, &size);
    }
    for (int i = 0; i < size; i++) {
      if (verify && ZemSelectionVerify(selections[i]) == ZEM_TK_INVALID_TYPE) continue;
      dtarnFileMarkupAddReference(job, markup, selections[i], isLeader, usesSection);
    }
    if (selections) ZemSelectionarrayFree(&selections);
  };
  for (int32_t i = 0; i < count; i++) {
    const ZemReference handle = references[i].handle;
    ZemSelection* selections = nullptr;
    dtarnOwnedSelection selection;
    int status = 0;
    switch (references[i].kind) {
      case ZEM_REFERENCE_SINGLE:
        status = ZemReferenceToSelection(handle, &selection.data);
        if (status == 0) {
          dtarnFileMarkupAddReference(job, markup, selection.data, isLeader, usesSection);
        } else {
          dpgWarning(1, "Call to ZemReferenceToSelection failed - %d\n", status);
        }
        break;
      case ZEM_REFERENCE_CURVES:
        status = ZemCrvcollectionRegenerate(handle, &selections);
        addAll(status, selections, true, "ZemCrvcollectionRegenerate");
        break;
      case ZEM_REFERENCE_SURFACES:
        status = ZemSrfcollectionRegenerate(handle, &selections);
        addAll(status, selections, false, "ZemSrfcollectionRegenerate");
        break;
    }
  }
}

void dtarnMarkupAddSingleReferences(dtarnFile* job, dvfMarkup* markup,
                                    const ZemAnnotationReference* references, int32_t count,
                                    const char* annotations, bool usesSection) {
  for (int32_t i = 0; i < count; i++) {
    if (references[i].kind == ZEM_REFERENCE_SINGLE) {
      dtarnMarkUpAddAnnotationRef(job, markup, &references[i], 1, true, usesSection);
    } else {
      dpgWarning(
          2, "Not processing reference type other than ZEM_ANNOT_REF_SINGLE for %s, type - %d\n",
          annotations, references[i].kind);
    }
  }
}

dtarnReferenceIds dtarnSelectionGetReferenceIds(dtarnFile* job, ZemSelection selection) {
  ZemModelitem item = {};
  if (!getItem(job, selection, &item)) return {};
  const char* letter = letterOf(item.type, false);
  if (!letter) {
    dpgWarning(2, "Markup refers unsupported model item, skipping markup reference: %d %d\n",
               item.type, item.id);
    return {"", "", item.type};
  }
  const std::string embedded = pathOfEmbedded(job, selection);
  if (!embedded.empty()) return {embedded, "", item.type};
  return {pathOf(job, selection), idOf(job, selection, item, letter), item.type};
}

bool dtarnSelectionGetModelPoint(const dtarnFile* job, ZemSelection selection, double point[3]) {
  const int status = ZemSelectionPoint3dGet(selection, point);
  if (status != 0) {
    dpgWarning(1, "Call to ZemSelectionPoint3dGet failed - %d\n", status);
    return false;
  }
  dtarnSelectionLeaveComponent(job, selection, point);
  return true;
}

void dtarnSelectionLeaveComponent(const dtarnFile* job, ZemSelection selection, double point[3]) {
  ZemAsmcomppath path = {};
  if (ZemSelectionAsmcomppathGet(selection, &path) != 0 ||
      dtarnCompPathCompare(&path, &job->model->path) == DTARN_PATH_EQUAL) {
    return;
  }
  double up[16];
  if (dtarnComponentTransformGet(job, path, up)) {
    dmdMatrixTransformPoint(point, point, up);
  } else {
    dpgWarning(1, "An annotation points at component %d, whose place is unknown\n",
               path.ids[path.count - 1]);
  }
}
