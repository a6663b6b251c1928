/*
 * Prints an annotation as nested text in braces. dglMarkupDump writes the type, lets dumpDrawing
 * write what depends on the draw type, and then goes through the leaders and the attributes. Each
 * nested block gets two more columns of indent. Meshes are only looked up and not made, so a dump
 * leaves the markup as it was.
 */
#include <iterator>

#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "geometry/dgl/dump.h"
#include "mesh/dot/lod.h"
#include "structure/dvf/dump.h"
#include "structure/dvf/markup/markup.h"

namespace {

// Takes both float and double, since the centre of a level is float and the point of a markup is
// double. The braces around the coordinates allow only conversions that lose nothing.
template <class Number>
void dumpPoint(const Number point[3], int32_t indent) {
  // The format `%*c` pads a single space to `indent` columns, so even an indent of 0 prints one
  // space.
  dpgPrint("%*cpoint      : %0.16g, %0.16g, %0.16g\n", indent, ' ', double{point[0]},
           double{point[1]}, double{point[2]});
}

// Prints nothing if the level is missing or has no groups. The argument `false` keeps
// dvfMarkupGetLod from making a missing level.
void dumpLod(const dvfMarkup* markup, dvfMarkupLodType type, const char* name, int32_t indent) {
  const dotLod* lod = dvfMarkupGetLod(markup, type, false);
  if (lod && lod->groups) dglLodDump(lod, name, indent);
}

// Prints the fields that only some annotations have, depending on how they are drawn. Returns true
// on success, false if the way of drawing isn't known.
bool dumpDrawing(const dvfMarkup* markup, int32_t indent) {
  const auto dumpType = [indent](const char* name) {
    dpgPrint("%*cdrawType   : %s\n", indent, ' ', name);
  };
  const bool hasPoint = markup->kind & DVF_MARKUP_HAS_POINT;
  switch (dvfMarkupDrawType(markup)) {
    case DVF_MARKUP_FLOATING:
      dumpType("floating");
      dumpPoint(markup->point, indent);
      // The mask leaves the anchor bits at their place within `kind`, and the shift turns them
      // into a number that counts from 0.
      dpgPrint("%*cplacement  : %d\n", indent, ' ',
               (markup->kind & DVF_MARKUP_ANCHOR) >> DVF_MARKUP_ANCHOR_SHIFT);
      if (markup->name) dpgPrint("%*ctext       : \"%s\"\n", indent, ' ', markup->name);
      return true;
    case DVF_MARKUP_PLANAR: {
      dumpType("planar");
      // The centre of a level holds a normal, which dglMarkupTransform turns as a direction. It
      // gets the same label as the point of the markup, so if two such lines are printed, the
      // first is the normal.
      const dotLod* leaders = dvfMarkupGetLod(markup, DVF_MARKUP_LOD_LEADERS, false);
      if (leaders && leaders->hasCentre) dumpPoint(leaders->centre, indent);
      if (hasPoint) dumpPoint(markup->point, indent);
      dumpLod(markup, DVF_MARKUP_LOD_TEXT, "textLod", indent);
      dumpLod(markup, DVF_MARKUP_LOD_LEADERS, "leaderLod", indent);
      return true;
    }
    case DVF_MARKUP_PLACEMENT:
      dumpType("placement");
      return true;
    case DVF_MARKUP_SCREEN:
      dumpType("screen");
      if (hasPoint) dumpPoint(markup->point, indent);
      dumpLod(markup, DVF_MARKUP_LOD_TEXT, "textLod", indent);
      return true;
  }
  // Each known draw type returns from inside the switch, so only other values get here.
  dpgError(1, 1, "Unknown Markup draw type - %x\n", markup->kind);
  return false;
}

// `geometryKind` decides whether `curve` or `points` is read. Every kind except a curve is printed
// as "standard" with its list of points.
void dumpLeader(const dvfMarkupLeader* leader, int32_t indent) {
  const bool isCurve = leader->geometryKind == DVF_LEADER_CURVE;
  dpgPrint("%*cleader {\n", indent, ' ');
  dpgPrint("%*ctype       : %s\n", indent + 2, ' ', isCurve ? "curve" : "standard");
  dpgPrint("%*cend0Type   : %d\n", indent + 2, ' ', leader->startArrow);
  dpgPrint("%*cend1Type   : %d\n", indent + 2, ' ', leader->endArrow);
  // The size is the width of the head, from which the length is computed. A head set to length 3
  // and width 2 is printed as "3, 2".
  if (leader->arrowSize != 0) {
    dpgPrint("%*cendSize    : %g, %g\n", indent + 2, ' ', dvfMarkupLeaderArrowLength(leader),
             leader->arrowSize);
  }
  dglColourDump(leader->appearance, "color      ", indent + 2);
  if (isCurve) {
    dglCurveDump(leader->curve, indent + 2);
  } else {
    dpgPrint("%*cpointCount : %d\n", indent + 2, ' ', leader->pointCount);
    for (int32_t i = 0; i < leader->pointCount; i++) {
      const double* p = leader->points[i];
      dpgPrint("%*c[%d] { %0.16g, %0.16g, %0.16g }\n", indent + 4, ' ', i, p[0], p[1], p[2]);
    }
  }
  dpgPrint("%*c}\n", indent, ' ');
}

}  // namespace

void dglMarkupDump(const dvfMarkup* markup, int32_t indent) {
  // The type bits of `kind` are used as the index without a shift, so the order of the names must
  // match the values of the types: 0 is "note" and 6 is "dimension". The table has 16 names, and a
  // type from 16 on is printed as "UNKNOWN".
  static const char* const kTypes[] = {"note",
                                       "balloon",
                                       "setDatum",
                                       "symbol",
                                       "surfaceFinish",
                                       "tolerance",
                                       "dimension",
                                       "datumPlaneLabel",
                                       "datumCurveLabel",
                                       "datumPointLabel",
                                       "datumAxisLabel",
                                       "datumCsysLabel",
                                       "datumCosmeticLabel",
                                       "machinedSurfaceFinish",
                                       "unmachinedSurfaceFinish",
                                       "setDatumTarget"};
  const uint32_t type = markup->kind & DVF_MARKUP_TYPE;
  dpgPrint("\n%*cmarkup {\n", indent, ' ');
  dpgPrint("%*ctype       : %s\n", indent + 2, ' ',
           type < std::size(kTypes) ? kTypes[type] : "UNKNOWN");
  // Without a known draw type the dump stops here, before the leaders and attributes.
  if (!dumpDrawing(markup, indent + 2)) return;
  for (int32_t i = 0; i < markup->leaderCount; i++) dumpLeader(&markup->leaders[i], indent + 2);
  dglAttrListDump(&markup->attributes, indent + 2);
  dpgPrint("%*c}\n", indent, ' ');
}
