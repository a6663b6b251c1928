/*
 * Turns the cross sections of a model into states. The host calls dtarnXsecVisitAction for each
 * section. That function filters by name, reads the cut as a plane or as a bent line, converts it
 * to the file's coordinates and notes which components are cut. The results gather in a
 * SectionVisit, and dtarnSectionsConvert adds them to the job only after the whole visit has
 * succeeded.
 */
#include "converter/states/sections.h"

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/visit_action.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/models/passes.h"
#include "converter/states/filter.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/shapes/coordinates.h"
#include "structure/dvf/states/section.h"
#include "structure/dvf/states/state_item.h"
#include "structure/dvf/states/state_node.h"

namespace {

// A converted section that waits for the end of the visit. It owns `made` through the pointer, and
// `id` is the host's id, under which the state is registered later.
struct Found {
  std::unique_ptr<dtarnNewState> made;
  int32_t id;
  uint8_t kind;  // DVF_STATE_KIND_...
};

struct SectionVisit {
  dtarnFile* job;
  dtarnStateFilter filter;
  std::vector<Found> sections;
};

// Always returns false, so that readPlane can warn and give up in one statement. Other callers
// ignore the result and decide themselves whether to go on.
bool fail(const char* function, const std::string& name, int status) {
  dpgWarning(1, "%s failed for section \"%s\" (err = %d)\n", function, name.c_str(), status);
  return false;
}

void reportFlip(const std::string& name, bool isFlipped) {
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE, "Xsec: %s, Flipped: %s\n", name.c_str(),
             isFlipped ? "Yes" : "No");
}

// Reads a cross section whose cut follows a sketch (a line with bends), and stores it in `section`.
// The points of the sketch are relative to its plane. Returns false after a warning when the host
// can't describe the cut.
bool readOffset(const dtarnFile* job, const ZemXsec* xsec, const std::string& name,
                dvfSection* section) {
  dtarnHostArray<ZemXsecSegment> segments;
  ZemPoint3d placement[4] = {};
  int isOneSided = 0, isFlipped = 0;
  int status = ZemOffsetXsecGet(xsec, 0, &segments.data, placement, &isOneSided, &isFlipped);
  // A failure to measure the array becomes a status, so that it ends in the same warning as a
  // failed call.
  if (status == 0 && !segments.measure()) status = ZEM_TK_GENERAL_ERROR;
  if (status != 0) {
    dpgWarning(1, "Failed to retrieve offset cross section information [%s] (err %d)\n",
               name.c_str(), status);
    return false;
  }
  section->type = DVF_SECTION_OFFSET;
  // Rows 0 and 1 of the placement are the axes and row 3 is the origin. Row 2 isn't stored.
  std::copy(placement[0], placement[0] + 3, section->xAxis);
  std::copy(placement[1], placement[1] + 3, section->yAxis);
  std::copy(placement[3], placement[3] + 3, section->point);
  for (int i = 0; i < segments.count; i++) {
    // Works on a copy of the host's segment. The sketch points are scaled here, but
    // `section->point` is left to dtarnXsecVisitAction, which would otherwise scale it a second
    // time.
    ZemXsecSegment segment = segments.data[i];
    dvfFileScalePair(job->file, segment.from);
    dvfFileScalePair(job->file, segment.to);
    dvfSectionAddSegment(section, segment.from, segment.to);
  }
  if (isOneSided == 1) section->flags |= DVF_SECTION_ONE_SIDED;
  if (isFlipped == 1) section->flags |= DVF_SECTION_FLIPPED;
  reportFlip(name, isFlipped == 1);
  return true;
}

// Reads a flat cut, and leaves point and axes in the host's coordinates for the caller to convert.
// Returns false after a warning if the plane can't be read.
bool readPlane(const ZemXsec* xsec, const std::string& name, dvfSection* section) {
  ZemSurface surface = nullptr;
  if (int status = ZemXsecPlaneGet(xsec, &surface)) return fail("ZemXsecPlaneGet", name, status);
  ZemGeomitemdata* data = nullptr;
  if (int status = ZemSurfaceDataGet(surface, &data))
    return fail("ZemSurfaceDataGet", name, status);
  const auto& frame = data->surface->frame;
  std::copy(frame.origin, frame.origin + 3, section->point);
  std::copy(frame.e1, frame.e1 + 3, section->xAxis);
  std::copy(frame.e2, frame.e2 + 3, section->yAxis);
  // `frame` refers into `data`, so it must not be used after this line.
  ZemGeomitemdataFree(&data);

  int flip = 0;
  // A failure here only gives a warning, and the section is still converted.
  if (int status = ZemXsecFlipGet(xsec, &flip)) fail("ZemXsecFlipGet", name, status);
  if (flip < 0) {
    // Reversing one axis turns the normal round: x (1,0,0) and y (0,1,0) give the normal (0,0,1),
    // but x (-1,0,0) gives (0,0,-1). Reversing both axes would leave it unchanged.
    for (double& value : section->xAxis) value = 0 - value;  // avoids -0
    reportFlip(name, true);
  }
  return true;
}

// Reads which components the cross section cuts, and stores that in the converted state. `root` is
// the state's entry for the whole product. `name` is the name of the section for messages.
void readComponents(const ZemXsec* xsec, const std::string& name, dvfStateNode* root) {
  int include = 0;
  ZemAsmcomppath* paths = nullptr;
  int count = 0;
  int status = ZemXsecExcludeCompGet(xsec, &include, &paths);
  if (status == 0 && paths) status = ZemArraySizeGet(paths, &count);
  // The section is kept even if this fails. If the first call fails, `count` is still 0, so no
  // component gets an entry.
  if (status != 0) {
    dpgWarning(1, "ZemXsecExcludeCompGet failed with error [%s][%d]\n", name.c_str(), status);
  }
  for (int i = 0; i < count; i++) {
    if (!dtarnStateCheckPath(paths[i], "Section", name.c_str())) continue;
    constexpr uint32_t kIncluded = DVF_STATE_NODE_SECTION_SELF | DVF_STATE_NODE_SECTION_CHILDREN;
    dvfStateNode* entry = dtarnStateEntry(root, paths[i]);
    // Clears both flags first, so the result doesn't depend on what the entry held. With `include`
    // 0 the listed components end up set but not cut; otherwise they and their children are cut.
    entry->flags = (entry->flags & ~kIncluded) | DVF_STATE_NODE_SECTION_SET;
    if (include) entry->flags |= kIncluded;
  }
  if (paths) ZemAsmpathArrayFree(&paths);
}

// Returns 0 on every path, so that a section that can't be converted doesn't end the visit of the
// others.
int dtarnXsecVisitAction(const ZemXsec* xsec, int, void* data) {
  SectionVisit* visit = static_cast<SectionVisit*>(data);
  dtarnFile* job = visit->job;
  const std::string name = dtarnNarrow(xsec->name);
  const dtarnStateUse use = visit->filter.useOf(name);
  if (use == dtarnStateUse::kNone) return 0;

  int type = 0, id = 0;
  if (int status = ZemXsecTypeGet(xsec, &type)) {
    fail("ZemXsecTypeGet", name, status);
    return 0;
  }
  if (type != ZEM_XSEC_PLANAR && type != ZEM_XSEC_OFFSET) {
    dpgWarning(1, "Section [%s] is of unsupported type (%d) - cannot convert\n", name.c_str(),
               type);
    return 0;
  }
  auto made = std::make_unique<dtarnNewState>(DVF_STATE_KIND_SECTION, name);
  dvfSection* section = dvfSectionCreate();
  dvfSectionSetName(section, name.c_str());
  dvfStateNodeAddSection(made->root, section);
  const bool isRead = type == ZEM_XSEC_OFFSET ? readOffset(job, xsec, name, section)
                                              : readPlane(xsec, name, section);
  // Any return before the push_back below drops `made`, so a section read only in part never
  // reaches the job.
  if (!isRead) return 0;
  dvfFileScalePoint(job->file, section->point);
  dvfFileConvertDirection(job->file, section->xAxis);
  dvfFileConvertDirection(job->file, section->yAxis);
  if (int status = ZemXsecIdGet(xsec, &id)) {
    fail("ZemXsecIdGet", name, status);
    return 0;
  }
  readComponents(xsec, name, made->root);
  // A section that isn't listed, or is converted without DTARN_STATE_SECTIONS, is still added, but
  // with the kind unset.
  const bool isListed = use == dtarnStateUse::kListed && (job->stateFlags & DTARN_STATE_SECTIONS);
  visit->sections.push_back(
      {std::move(made), id, isListed ? DVF_STATE_KIND_SECTION : DVF_STATE_KIND_UNSET});
  return 0;
}

}  // namespace

void dtarnSectionsConvert(dtarnFile* job, dtarnStateRoad road) {
  if (!(job->stateFlags & (DTARN_STATE_ALL | DTARN_STATE_SECTIONS))) return;
  using Missing = dtarnStateFilter::WithoutPatterns;
  SectionVisit visit = {job,
                        {job, "SectionsFilterOpt", "sectionsFilter",
                         road == DTARN_STATES_FROM_HOST ? Missing::kAll : Missing::kNone},
                        {}};
  if (visit.filter.skipsAll()) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_ROUTE,
               "Skipping conversion of all Section States, since SectionsFilterOpt is set to "
               "NONE.\n");
    return;
  }
  const int status =
      ZemSolidXsecVisit(job->model->model, dtarnGuarded<dtarnXsecVisitAction>, nullptr, &visit);
  // ZEM_TK_E_NOT_FOUND isn't treated as a failure. After other errors, the sections collected so
  // far are not added.
  if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
    dpgWarning(1, "Call to ZemSolidXsecVisit failed - cannot convert sections (err %d)\n", status);
    dtarnVisitFailed(job->model, "ZemSolidXsecVisit", status);
    return;
  }
  // Adds the sections in reverse: if the host visits A, B, C, they are added as C, B, A.
  for (auto found = visit.sections.rbegin(); found != visit.sections.rend(); ++found) {
    dtarnStatesOf(job).add(ZEM_ITEM_XSEC, found->id, found->made->state);
    found->made->add(job, found->kind);
  }
}
