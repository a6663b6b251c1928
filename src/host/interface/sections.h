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

// A line of the sketch of an offset section.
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
// `placement` has four rows: x axis, y axis, z axis, origin.
ZEM_FUNCTION(ZemOffsetXsecGet, (const ZemXsec*, section), (int, unused),
             (ZemXsecSegment**, segments), (ZemPoint3d*, placement), (int*, isOneSided),
             (int*, isFlipped))
// With a true `include`, the section cuts only `components`; otherwise it cuts all others.
ZEM_FUNCTION(ZemXsecExcludeCompGet, (const ZemXsec*, section), (int*, include),
             (ZemAsmcomppath**, components))
ZEM_FUNCTION(ZemAsmpathArrayFree, (ZemAsmcomppath**, paths))

#endif
