/*
 * Decides for one annotation at a time whether it is converted, whether that happens now or later,
 * and under which ids it is written. A table of item types supplies the letters of the ids, and
 * models inserted by a feature add a prefix in front of them. The decision to wait is kept in the
 * job's dtarnDeferral record, which collects annotations until they are replayed. The annotation
 * element must be looked up before ids and designation are set on a markup, because both read the
 * result of that lookup.
 */
#include "converter/annotations/item.h"

#include <algorithm>
#include <iterator>

#include "converter/annotations/gtol_attachment.h"
#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/models/item_id.h"
#include "foundation/dpg/attributes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/string_table.h"
#include "structure/dvf/markup/markup.h"

namespace {

// Each type must have one row, as the search takes the first match. A letter of 0 marks a type
// that is an annotation but has no letter: its id is the bare number, such as "7", and a warning
// is printed.
constexpr struct {
  int32_t type;
  char letter;
  bool isAnnotation;
} kKinds[] = {
    {ZEM_ITEM_FEATURE, 'F', false},
    {ZEM_ITEM_SURFACE, 'A', false},
    {ZEM_ITEM_DIMENSION, 'D', true},
    {ZEM_ITEM_AXIS, 'X', false},
    {ZEM_ITEM_CSYS, 'Y', false},
    {ZEM_ITEM_REF_DIMENSION, 'R', true},
    {ZEM_ITEM_GTOL, 'G', true},
    {ZEM_ITEM_SURFACE_FINISH, 'S', true},
    {ZEM_ITEM_SYMBOL, 0, true},
    {ZEM_ITEM_CURVE, 'C', false},
    {ZEM_ITEM_POINT, 'O', false},
    {ZEM_ITEM_NOTE, 'N', true},
    {ZEM_ITEM_SYMBOL_INSTANCE, 'B', true},
    {ZEM_ITEM_SET_DATUM_TAG, 'T', true},
};

// The result is null for a type outside the table, so callers must check it before use.
const auto* findKind(int32_t type) {
  const auto* kind = std::find_if(std::begin(kKinds), std::end(kKinds),
                                  [type](const auto& known) { return known.type == type; });
  return kind == std::end(kKinds) ? nullptr : kind;
}

// ---- Inheritance

// An inherited model is a model that a feature inserts into another one. Returns a prefix for the
// ids of its items, such as "F12_F34_", which names these features. Sets `owner` to the outermost
// model into which it was inserted. For a model that isn't inherited, returns "" and leaves `owner`
// unchanged.
std::string inheritancePrefix(ZemMdl* owner) {
  int isInherited = 0;
  // A failed call counts as "not inherited": the item then gets an id without a prefix.
  if (ZemMdlIsVariantfeatMdl(*owner, &isInherited) != 0 || !isInherited) return "";
  ZemAsmcomppath path = {};
  bool found = false;
  // Goes outwards from each model to its owner until the host gives no further path. The result
  // goes into `next` first, so that the failing call at the end can't spoil `path`. The last good
  // path supplies both the owner and the prefix.
  for (ZemMdl model = *owner; model; model = path.owner) {
    ZemAsmcomppath next = {};
    if (ZemMdlVariantfeatAsmcomppathGet(model, &next) != 0) break;
    path = next;
    found = true;
  }
  // `owner` is still unchanged here, so the caller goes on with the model that it passed.
  if (!found || !path.owner) return "";
  std::string prefix;
  // A path with the single id 20 gives "F20_", and note 1 of the inserted model becomes "F20_N1".
  for (int32_t i = 0; i < path.count; i++) prefix += "F" + std::to_string(path.ids[i]) + "_";
  *owner = path.owner;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB,
             "Inheritance feature annotation Id for owner: %s - \\[%s]\\\n",
             dtarnModelNameExtGet(*owner).c_str(), prefix.c_str());
  return prefix;
}

}  // namespace

bool dtarnItemIsAnnotation(const ZemModelitem* item) {
  const auto* kind = findKind(item->type);
  return kind && kind->isAnnotation;
}

// ---- Whether it is converted, now

void dtarnDeferral::end() {
  mode = 0;
  isReplaying = false;
  // The pointer is cleared after the array is freed, so a second call finds nothing to free.
  if (pending.data) ZemArrayFree(&pending.data);
  pending.data = nullptr;
}

bool dtarnFileAnnotationDefer(dtarnFile* job, const ZemModelitem* annotation) {
  dtarnDeferral& deferral = job->record<dtarnDeferral>();
  // While the list is replayed, its annotations pass through the same functions again. Without the
  // second condition they would be put back on the list and never be converted.
  if (deferral.mode == 0 || deferral.isReplaying) return false;
  // Without a list the annotation still counts as deferred, but it isn't remembered. If it can't
  // be added to the list, the result is false, and the caller converts it now instead of losing
  // it.
  return !deferral.pending.data || ZemArrayObjectAdd(&deferral.pending.data, 1, annotation) == 0;
}

bool dtarnAnnotationIsReferenced(const dtarnFile* job, const ZemModelitem* annotation,
                                 const char* kind) {
  if (job->convAllStateAnnotsOnly == 0) return true;
  std::string id, owner;
  dtarnAnnotationGetIdString(annotation, &id, &owner);
  // The key joins id and owner, such as "N7_part.prt", because different models can use the same
  // id. Whoever fills the set must build its keys in the same way.
  if (job->referencedAnnotations.contains(id + "_" + owner)) return true;
  dpgWarning(2, "Skip converting orphan %s (not reffered by view state):  %d\n", kind,
             annotation->id);
  return false;
}

bool dtarnAnnotationIsDue(dtarnFile* job, const ZemModelitem* annotation, const char* kind,
                          bool hasSecurityMarking) {
  // The order matters, because deferring has a side effect: it adds the annotation to the list. An
  // annotation that no view shows must not get there. A security marking skips the check for views
  // and its warning, but the annotation can still be deferred.
  return (hasSecurityMarking || dtarnAnnotationIsReferenced(job, annotation, kind)) &&
         !dtarnFileAnnotationDefer(job, annotation);
}

bool dtarnAnnotationIsActive(const ZemModelitem* annotation, const char* caller) {
  ZemAnnotationElement element = {};
  // If there is an annotation element, it alone decides. An annotation that the host calls
  // inactive is still active here when its element lacks nothing.
  if (ZemAnnotationElementGet(annotation, &element) == 0) {
    return !dtarnElementLacksReferences(&element);
  }
  int inactive = 0;
  if (ZemAnnotationIsInactive(annotation, &inactive) == 0) return !inactive;
  dpgWarning(1, "ZemAnnotationIsInactive failed in %s\n", caller);
  // When in doubt, the annotation counts as active, so that it isn't lost.
  return true;
}

bool dtarnAnnotationIsStateDependent(const ZemModelitem* annotation, uint32_t markupType) {
  if (!dtarnAnnotationIsActive(annotation, "dtarnAnnotationIsStateDependent")) return true;
  ZemAnnotationElement element = {};
  // A cross section matters only for annotations without an element. An active one with an element
  // is independent of the state, whatever it refers to.
  return ZemAnnotationElementGet(annotation, &element) != 0 &&
         (dtarnAnnotationUsesSection(annotation, "dtarnAnnotationIsStateDependent") ||
          dtarnAnnotationUsesXsecReference(annotation, markupType));
}

bool dtarnAnnotationUsesSection(const ZemModelitem* annotation, const char* caller) {
  int flag = 0;
  const int status = ZemAnnotationUsesXsecReference(annotation, &flag);
  if (status != 0) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL,
               "ZemAnnotationUsesXsecReference failed in %s (err %d)\n", caller, status);
  }
  return status == 0 && flag;
}

// ---- Names

ZemMdl dtarnAnnotationGetIdString(const ZemModelitem* annotation, std::string* id,
                                  std::string* owner) {
  // inheritancePrefix may move `model` to the outermost model. The owner's name must therefore be
  // read after that call.
  ZemMdl model = annotation->owner;
  *id = inheritancePrefix(&model);
  if (owner) *owner = dtarnModelNameExtGet(model);
  const auto* kind = findKind(annotation->type);
  if (kind && kind->letter) {
    *id += kind->letter;
  } else {
    dpgWarning(1, "Unkown annotation type with ID (%d)\n", annotation->id);
  }
  *id += std::to_string(annotation->id);
  return model;
}

// ---- The element that it belongs to

bool dtarnElementLacksReferences(const ZemAnnotationElement* element) {
  int flag = 0;
  // A failed call counts as "nothing is missing", so the annotation stays active.
  return ZemAnnotationelemHasMissingrefs(element, 2, 1, 1, &flag) == 0 && flag;
}

bool dtarnAnnotationElementFind(const ZemModelitem* annotation, const char* kind,
                                dtarnAnnotationElement* element) {
  const int status = ZemAnnotationElementOrSAElementGet(annotation, &element->item);
  if (status == ZEM_TK_NOT_EXIST) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL,
               "ZemAnnotationElementOrSAElementGet returned %d - orphaned\n", status);
    return false;
  }
  // Any other failure still lets the annotation be converted. The reset restores the id -1, with
  // which the functions below skip all that needs an element.
  if (status != 0) {
    *element = {};
    return true;
  }
  const int found = ZemModelitemUniqueIdGet(annotation, &element->uniqueId);
  dpgMonitor(
      DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL,
      "ZemAnnotationElementGet or ZemAnnotationElementOrSAElementGet id %d, returned %d %d\n",
      element->item.id, status, found);
  if (found != 0) {
    // The element itself stays valid. Only "!ksAEId" is left out later, while the designation is
    // still read.
    element->uniqueId = -1;
    dpgWarning(3, "ZemModelitemUniqueIdGet failed for %s %d (error %d)\n", kind, annotation->id,
               found);
  }
  return true;
}

void dtarnMarkupSetIds(const dtarnModel* model, dvfMarkup* markup, const char* letter, int32_t id,
                       const dtarnAnnotationElement& element) {
  dpgAttrListSetId(&markup->attributes, dtarnModelItemId(model, letter, id).c_str());
  // Both values are needed: the element must exist, and the annotation must have its unique id.
  // With the letter "T" and the unique id 7, the attribute becomes "T7".
  if (element.item.id < 0 || element.uniqueId < 0) return;
  dpgAttrListSetAEId(&markup->attributes, (letter + std::to_string(element.uniqueId)).c_str());
}

void dtarnMarkupSetDesignation(dvfMarkup* markup, const dtarnAnnotationElement& element,
                               const char* kind, int32_t id) {
  if (element.item.id < 0) return;
  int designation = ZEM_DESIGNATION_NONE;
  char16_t name[ZEM_NAME_SIZE] = {};
  const int status = ZemDesignateInfoGet(&element.item, 0, &designation, name);
  if (status != 0) {
    dpgWarning(1, "Call to ZemDesignateInfoGet failed for %s %d - %d\n", kind, id, status);
    return;
  }
  if (designation == ZEM_DESIGNATION_NONE) return;
  const bool isCritical = designation == ZEM_DESIGNATION_CRITICAL;
  // The value is "2" for a critical designation and "1" for any other. Without a designation the
  // attribute is absent, not "0".
  dpgAttrListAddValue(&markup->attributes, dpgAttrKeyFromName("!ksDesignated", true),
                      dpgStringShare(isCritical ? "2" : "1"));
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL,
             "Got Designated %s: %d, Type: %s, Name: %s\n", kind, id, isCritical ? "CC" : "SIMPLE",
             dtarnNarrow(name).c_str());
}
