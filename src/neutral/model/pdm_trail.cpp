/*
 * Builds a trail with a single record and reads the newest usable revision back out of a trail.
 * The search takes records from last to first, filters them by application instance and action,
 * and lets the splitting function decide whether the text is a usable revision. The first record
 * that passes settles the status. Output parameters may be the same object as an input, so the
 * input is copied before they are written.
 */
#include "neutral/model/pdm_trail.h"

#include <ctime>

namespace {

// The actions in a trail (the history of a model) that are recorded together with a revision.
enum : xint { kCheckedIn = 1004, kCheckedOut = 1005 };

bool isFrom(ND_PDMTRecord_L03& record, int application, int instance) {
  const auto owner = record.getApplicationId();
  return xisobject(owner.get()) && owner->getName() == application &&
         record.getApplicationInstanceId() == instance;
}

}  // namespace

xrchandle<ND_PDMTrail_L03> makePDMTrailL03(int application, int instance, const xstring& revision) {
  const auto trail = xnew<ND_PDMTrail_L03_i>();
  trail->addRecord(xnew<ND_PDMTRecord_L03_i>(xnew<ND_Application_J03_i>(application), instance,
                                             static_cast<xint>(time(nullptr)), revision));
  return trail;
}

bool findPDMTRevisionL03(const xrchandle<ND_PDMTrail_L03>& trail, int application, int instance,
                         const xstring& text, int& status, xstring& tail) {
  const xstring wanted = text;  // `tail` may be the same text
  status = ND_REVISION_NO_TRAIL;
  tail = {};
  const auto records = xisobject(trail.get()) ? trail->getRecords() : nullptr;
  if (!xisobject(records.get())) return false;
  status = ND_REVISION_UNKNOWN;
  for (int i = records->getarraysize() - 1; i >= 0; i--) {
    const auto record = records->get(i);
    auto* own = xtryNarrow<ND_PDMTRecord_Tarn_L03>(record);
    if (!xisobject(own) || !isFrom(*own, application, instance)) continue;
    if (own->getAction() != kCheckedIn && own->getAction() != kCheckedOut) continue;
    xstring number;
    // Text such as "#d" gives 0 and text without "#" gives -1. Both leave `tail` empty, so an
    // older record can still decide.
    if (splitPDMTRevString(own->getRevString(), number, tail) <= 0) continue;
    status = number == wanted ? ND_REVISION_SAME : ND_REVISION_OTHER;
    break;
  }
  return true;
}

xstring makePDMTRevString(int number, const xstring& text) {
  return xstring::Printf("%d#%s", number, text.c_str());
}

int splitPDMTRevString(const xstring& source, xstring& head, xstring& tail) {
  const int place = source.Pos("#");
  if (place > 0) {
    const xstring whole = source;  // `head` or `tail` may be the source
    // For "3#text" `place` is 1: the head is the one character before it, and the tail starts at
    // 2, where -1 means up to the end.
    head = whole.Substring(0, place);
    tail = whole.Substring(place + 1, -1);
  }
  return place;
}
