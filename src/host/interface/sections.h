// Sections through a model.
#ifndef ZEM_SECTIONS_H
#define ZEM_SECTIONS_H

#include "host/interface/common.h"
#include "host/interface/surfaces.h"

struct ZemXsec {
  ZemMdl owner;
  char16_t name[ZEM_NAME_SIZE];
};

enum ZemXsecType : int { ZEM_XSEC_PLANAR = 0, ZEM_XSEC_OFFSET = 1 };

// A line of the sketch that defines an offset section. The section cuts the model along this
// sketch, which is extended through the whole model.
struct ZemXsecSegment {
  uint64_t unused;
  ZemPoint2d from, to;
};
static_assert(sizeof(ZemXsecSegment) == 40);

using ZemXsecFilter = int (*)(const ZemXsec* section, void* data);
using ZemXsecAction = int (*)(const ZemXsec* section, int status, void* data);

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemSolidXsecVisit, (ZemMdl, model), (ZemXsecAction, action), (ZemXsecFilter, filter),
             (void*, data))
ZEM_FUNCTION(ZemXsecGet, (ZemMdl, model), (int, id), (ZemXsec*, section))
ZEM_FUNCTION(ZemXsecIdGet, (const ZemXsec*, section), (int*, id))
ZEM_FUNCTION(ZemXsecTypeGet, (const ZemXsec*, section), (int*, type))
ZEM_FUNCTION(ZemXsecPlaneGet, (const ZemXsec*, section), (ZemSurface*, surface))
ZEM_FUNCTION(ZemXsecFlipGet, (const ZemXsec*, section), (int*, flip))  // a negative value: flipped
// An offset section cuts a model along a sketch, a line with corners, instead of a plane. This
// function gives the sketch. `placement` has four rows, which place the sketch in the model: x
// axis, y axis, z axis, origin.
ZEM_FUNCTION(ZemOffsetXsecGet, (const ZemXsec*, section), (int, unused),
             (ZemXsecSegment**, segments), (ZemPoint3d*, placement), (int*, isOneSided),
             (int*, isFlipped))
// Gives which components a section cuts. When `include` is true, it cuts only `components`,
// otherwise all except `components`.
ZEM_FUNCTION(ZemXsecExcludeCompGet, (const ZemXsec*, section), (int*, include),
             (ZemAsmcomppath**, components))
ZEM_FUNCTION(ZemAsmpathArrayFree, (ZemAsmcomppath**, paths))

#endif
