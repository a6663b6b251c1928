// Geometric tolerances and datum tags.
#ifndef ZEM_TOLERANCES_H
#define ZEM_TOLERANCES_H

#include "host/interface/common.h"

using ZemGtolAttachment = struct ZemGtolAttachmentObject*;
using ZemGtolLeader = struct ZemGtolLeaderObject*;

enum ZemGtolAttachType : int {
  ZEM_GTOL_ON_DATUM = 0,
  ZEM_GTOL_ON_ANNOTATION = 1,
  ZEM_GTOL_ON_ANNOTATION_2 = 2,
  ZEM_GTOL_FREE = 3,
  ZEM_GTOL_ON_LEADERS = 4,
  ZEM_GTOL_OFFSET = 5,  // from an item
};

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemGtolAttributesGet, (const ZemModelitem*, gtol), (int**, attributes))
ZEM_FUNCTION(ZemGtolAttachGet, (const ZemModelitem*, gtol), (ZemGtolAttachment*, attachment))
ZEM_FUNCTION(ZemGtolAttachFree, (ZemGtolAttachment, attachment))
ZEM_FUNCTION(ZemGtolAttachTypeGet, (ZemGtolAttachment, attachment), (int*, type))
ZEM_FUNCTION(ZemGtolAttachOnDatumGet, (ZemGtolAttachment, attachment), (ZemModelitem*, datum))
ZEM_FUNCTION(ZemGtolAttachOnAnnotationGet, (ZemGtolAttachment, attachment),
             (ZemModelitem*, annotation))
ZEM_FUNCTION(ZemGtolAttachLeadersGet, (ZemGtolAttachment, attachment), (ZemAnnotationPlane*, plane),
             (int*, kind), (ZemGtolLeader**, leaders), (double*, point))
ZEM_FUNCTION(ZemGtolleaderGet, (ZemGtolLeader, leader), (int*, arrowType),
             (ZemSelection*, selection))
ZEM_FUNCTION(ZemSolidSetdatumtagVisit, (ZemMdl, model), (ZemItemAction, action),
             (ZemItemFilter, filter), (void*, data))
ZEM_FUNCTION(ZemSetdatumtagReferenceGet, (const ZemModelitem*, tag), (ZemModelitem*, datum))
ZEM_FUNCTION(ZemSetdatumtagAttachmentGet, (const ZemModelitem*, tag), (ZemSelection*, selection))

#endif
