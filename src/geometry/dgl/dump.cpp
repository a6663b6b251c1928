/*
 * Writes faces, edges, curves and surfaces as nested blocks in braces, with the contents of a
 * block indented two spaces further. A face prints its surface, then walks its loops; a loop walks
 * its coedges, and a coedge prints its curves in space and in the parameter plane. Curves and
 * surfaces choose their fields by type, and composite curves recurse. One shared word of flags,
 * read from the environment on first need, decides which optional parts of faces and coedges
 * appear.
 */
#include "geometry/dgl/dump.h"

#include <cstdio>
#include <cstdlib>
#include <string>

#include "foundation/dpg/attributes.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/monitor.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/init.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/settings.h"
#include "geometry/dgl/surface.h"
#include "geometry/dnrb/dump.h"
#include "platform/plat/env.h"

namespace {

// Bits of dumpFlags. kSecondary alone shows a face's secondary surface but no secondary curves,
// which need kParameterCurves as well: 1 + 4 = 5 shows both.
enum DumpFlag : uint32_t {
  kSecondary = 0x1,
  kModelSpaceCurves = 0x2,
  kParameterCurves = 0x4,
};

// Zero also stands for "not read yet", so a setting of 0 is read again on each call of
// dglDumpInit, with the same result.
uint32_t dumpFlags;

}  // namespace

void dglDumpInit() {
  constexpr uint32_t kEverything = 31;
  if (dumpFlags) return;
  const char* text = plat::GetEnv("dglDUMP_FLAGS");
  // Text that doesn't start with a decimal number gives 0, which turns off the optional parts;
  // only an unset variable gives everything.
  dumpFlags = text ? static_cast<uint32_t>(strtol(text, nullptr, 10)) : kEverything;
}

// ---- Lines. Every one begins with `indent` spaces, one at least.

namespace {

// `%*c` takes a width and a character: one space padded to `indent` columns makes the indentation.
// Each call needs a closeBrace with the same indent.
void open(const char* name, int32_t indent) { dpgPrint("%*c%s {\n", indent, ' ', name); }

void closeBrace(int32_t indent) { dpgPrint("%*c}\n", indent, ' '); }

// Names are padded to 11 columns to line up with the fixed labels. Sixteen digits don't tell all
// doubles apart, so two values that differ in the last bit can print alike.
void vector(const char* name, const double v[3], int32_t indent) {
  dpgPrint("%*c%-11s: %0.16g, %0.16g, %0.16g\n", indent, ' ', name, v[0], v[1], v[2]);
}

void range(const char* name, const double range[2], int32_t indent) {
  dpgPrint("%*c%-11s: %0.16g to %0.16g\n", indent, ' ', name, range[0], range[1]);
}

void type(const char* name, int32_t indent) { dpgPrint("%*ctype       : %s\n", indent, ' ', name); }

// The caller passes the direction because curves and surfaces each have their own test for it.
void flags(uint32_t flags, bool forward, int32_t indent) {
  dpgPrint("%*cflags      : 0x%x (%s)\n", indent, ' ', flags, forward ? "forward" : "backward");
}

// Prints tolerance, chord height, angle and length, in that order. The tolerance is multiplied by
// 1000, so 0.002 appears as 2. A tolerance or chord height of kNoLimit or more prints as 0; the
// angle and length are printed as they are.
void resolution(const dglSettings& limits, int32_t indent) {
  constexpr double kRecipeFactor = 1000;
  const auto orZero = [](double value) { return value < kNoLimit ? value : 0; };
  dpgPrint("%*cresolution : %0.16g, %0.16g, %0.16g, %0.16g\n", indent, ' ',
           kRecipeFactor * orZero(limits.tolerance), orZero(limits.maxChordHeight),
           limits.maxEdgeAngle, limits.maxEdgeLength);
}

template <size_t N>
const char* nameOf(const char* const (&names)[N], uint8_t value) {
  // The bound comes from the table itself, so a type added without a name prints "UNKNOWN" and
  // doesn't read past the end.
  return value < N ? names[value] : "UNKNOWN";
}

// ---- Curves

void dumpPoints(const dglCurvePolyline* list, int32_t indent) {
  dpgPrint("%*cpointCount : %d\n", indent, ' ', list->pointCount);
  for (int32_t i = 0; i < list->pointCount; i++) {
    const double* p = list->points[i];
    dpgPrint("%*c[%d] { %0.16g, %0.16g, %0.16g }\n", indent + 2, ' ', i, p[0], p[1], p[2]);
  }
}

// Prints nothing, not even braces, for a null curve or one without data. A null member of a
// composite therefore shows as a gap in the numbering, "curve [0]" followed by "curve [2]".
// `depth` counts the composites around this curve.
void dumpCurve(const dglCurve* curve, const char* name, int32_t indent, int32_t depth) {
  // Indexed by the curve's type, so the order must follow the values of the DGL_CURVE_ constants.
  static const char* const kTypes[] = {"UNKNOWN", "circle", "ellipse",  "composite", "degenerate",
                                       "line",    "nurb",   "polyline", "pslist"};
  if (!curve || !curve->data) return;
  open(name, indent);
  type(nameOf(kTypes, curve->type), indent + 2);
  flags(curve->flags, dglCurveIsForward(curve), indent + 2);
  range("range", curve->range, indent + 2);
  // A type without a case still gets its type, flags and range, then the closing brace.
  switch (curve->type) {
    case DGL_CURVE_CIRCLE:
    case DGL_CURVE_ELLIPSE: {
      const auto* ellipse = static_cast<const dglCurveEllipse*>(curve->data);
      vector("point", ellipse->point, indent + 2);
      vector("axisX", ellipse->axisX, indent + 2);
      vector("axisY", ellipse->axisY, indent + 2);
      vector("axisZ", ellipse->axisZ, indent + 2);
      break;
    }
    case DGL_CURVE_COMPOSITE: {
      const auto* composite = static_cast<const dglCurveComposite*>(curve->data);
      dpgPrint("%*ccurveCount : %d\n", indent + 2, ' ', composite->curveCount);
      // The depth test ends the recursion even if a composite contains itself. At the limit a
      // composite still prints its count, but no members.
      for (int32_t i = 0; depth < DGL_MAX_NESTING && i < composite->curveCount; i++) {
        const std::string member = "curve [" + std::to_string(i) + "]";
        dumpCurve(composite->curves[i], member.c_str(), indent + 2, depth + 1);
      }
      break;
    }
    case DGL_CURVE_DEGENERATE:
      vector("point", static_cast<const dglCurvePoint*>(curve->data)->point, indent + 2);
      break;
    case DGL_CURVE_LINE:
      vector("point", static_cast<const dglCurveLine*>(curve->data)->point, indent + 2);
      vector("direction", static_cast<const dglCurveLine*>(curve->data)->direction, indent + 2);
      break;
    case DGL_CURVE_NURB:
      dnrbCurveDump(static_cast<const dnrbCurve*>(curve->data), indent + 2);
      break;
    case DGL_CURVE_POLYLINE:
    case DGL_CURVE_PSLIST:
      dumpPoints(static_cast<const dglCurvePolyline*>(curve->data), indent + 2);
  }
  closeBrace(indent);
}

}  // namespace

void dglCurveDumpNamed(const dglCurve* curve, const char* name, int32_t indent) {
  dumpCurve(curve, name, indent, 0);
}

void dglCurveDump(const dglCurve* curve, int32_t indent) {
  dglCurveDumpNamed(curve, "curve", indent);
}

// The body prints the brace that closes the one opened here. The leading line break also ends a
// line that the caller has left unfinished.
void dglMSCurveDump(dglMSCurve* msCurve, const dglSettings& limits, int32_t indent) {
  dpgPrint("\n%*cedge {\n", indent, ' ');
  dglMSCurveDumpBody(msCurve, limits, indent);
}

// Closes a brace it didn't open, so the caller must have printed the opening line at the same
// indent.
void dglMSCurveDumpBody(dglMSCurve* msCurve, const dglSettings& limits, int32_t indent) {
  static int32_t ids;
  // With this monitor on, a dump changes the edge: one without an id gets "!_GE0", "!_GE1" and so
  // on, and keeps it for later dumps. That's why msCurve isn't const. The counter runs on across
  // calls.
  if (dpgMonitorIsOn(dglModule, DGL_MONITOR_IDS) && !dpgAttrListGetId(&msCurve->attributes)) {
    dpgAttrListSetId(&msCurve->attributes, ("!_GE" + std::to_string(ids++)).c_str());
  }
  resolution(limits, indent + 2);
  if (msCurve->flags) dpgPrint("%*cflags      : %x\n", indent + 2, ' ', msCurve->flags);
  dglCurveDump(msCurve->curve, indent + 2);
  dglAttrListDump(&msCurve->attributes, indent + 2);
  closeBrace(indent);
}

void dglEdgeListDump(const dglEdgeList* list, const dglSettings& limits, int32_t indent) {
  dpgPrint("\n%*cedgeList {\n", indent, ' ');
  dpgPrint("%*cedgeCount : %d\n", indent + 2, ' ', list->count);
  for (int32_t i = 0; i < list->count; i++) {
    dpgPrint("%*cedge [%d] {\n", indent + 2, ' ', i);
    // The numbered opening line is printed above, so only the body is needed, at the same indent
    // to align its brace.
    dglMSCurveDumpBody(list->curves[i], limits, indent + 2);
  }
  closeBrace(indent);
}

// ---- Surfaces

namespace {

void dumpFrame(const dglSurfaceFrame* frame, int32_t indent) {
  vector("point", frame->point, indent);
  vector("axisX", frame->axisX, indent);
  vector("axisY", frame->axisY, indent);
  vector("axisZ", frame->axisZ, indent);
}

void dumpGeometry(const dglSurface* surface, int32_t indent) {
  switch (surface->type) {
    case DGL_SURFACE_CONE: {
      const auto* cone = static_cast<const dglSurfaceCone*>(surface->data);
      dumpFrame(&cone->frame, indent);
      // The second number is the sum, not the slope: scaleZ 1 with slope -0.5 prints 1 and 0.5.
      dpgPrint("%*cscaleZ     : %0.16g, %0.16g\n", indent, ' ', cone->scaleZ,
               cone->scaleZ + cone->slope);
      break;
    }
    case DGL_SURFACE_CYLINDER:
    case DGL_SURFACE_PLANE:
    case DGL_SURFACE_SPHERE:
      // For these three types the data is the frame itself, whereas a cone holds its frame as a
      // member.
      dumpFrame(static_cast<const dglSurfaceFrame*>(surface->data), indent);
      break;
    case DGL_SURFACE_EXTRUSION: {
      const auto* extrusion = static_cast<const dglSurfaceExtrusion*>(surface->data);
      vector("direction", extrusion->direction, indent);
      dglCurveDump(extrusion->curve, indent);
      break;
    }
    case DGL_SURFACE_NURB:
      dnrbSurfaceDump(static_cast<const dnrbSurface*>(surface->data), indent);
      break;
    case DGL_SURFACE_REVOLVE: {
      const auto* revolve = static_cast<const dglSurfaceRevolve*>(surface->data);
      vector("point", revolve->point, indent);
      vector("axis", revolve->axis, indent);
      dglCurveDump(revolve->curve, indent);
      break;
    }
    case DGL_SURFACE_RULED: {
      const auto* ruled = static_cast<const dglSurfaceRuled*>(surface->data);
      dglCurveDumpNamed(ruled->curve1, "curve1", indent);
      dglCurveDumpNamed(ruled->curve2, "curve2", indent);
      break;
    }
    case DGL_SURFACE_TORUS: {
      const auto* torus = static_cast<const dglSurfaceTorus*>(surface->data);
      vector("point", torus->point, indent);
      vector("majorAxisX", torus->majorAxisX, indent);
      vector("majorAxisY", torus->majorAxisY, indent);
      vector("majorAxisZ", torus->majorAxisZ, indent);
      vector("minorAxisX", torus->minorAxisX, indent);
      vector("minorAxisY", torus->minorAxisY, indent);
      vector("minorAxisZ", torus->minorAxisZ, indent);
    }
  }
}

}  // namespace

void dglSurfaceDumpNamed(const dglSurface* surface, const char* name, int32_t indent) {
  // Indexed by the surface's type, so the order must follow the DGL_SURFACE_ constants.
  static const char* const kTypes[] = {"UNKNOWN", "cone",    "cylinder", "extrude", "nurb",
                                       "plane",   "revolve", "ruled",    "sphere",  "torus"};
  if (!surface || !surface->data) return;
  open(name, indent);
  type(nameOf(kTypes, surface->type), indent + 2);
  flags(surface->flags, dglSurfaceIsForward(surface), indent + 2);
  range("rangeU", surface->rangeU, indent + 2);
  range("rangeV", surface->rangeV, indent + 2);
  // The offset counts only with its flag, so a value left in the field without it isn't shown.
  if (surface->flags & DGL_SURFACE_OFFSET) {
    dpgPrint("%*coffset     : %0.16g\n", indent + 2, ' ', surface->offset);
  }
  dumpGeometry(surface, indent + 2);
  closeBrace(indent);
}

void dglSurfaceDump(const dglSurface* surface, int32_t indent) {
  dglSurfaceDumpNamed(surface, "surface", indent);
}

// ---- Faces

void dglCoedgeDump(const dglEdge* edge, const dglSettings& limits, int32_t indent) {
  // Needed here as well as in dglFaceDump, since a coedge or loop can be dumped without its face.
  dglDumpInit();
  open("coedge", indent);
  if (edge->prefer) dpgPrint("%*cprefer     : %x\n", indent + 2, ' ', edge->prefer);
  if (edge->edge && dumpFlags & kModelSpaceCurves) {
    // Has no line break of its own: dglMSCurveDump begins with one, which ends this line.
    dpgPrint("%*cedgeSense  : %d", indent + 2, ' ', edge->edgeSense);
    dglMSCurveDump(edge->edge, limits, indent + 2);
  }
  if (dumpFlags & kParameterCurves) {
    dglCurveDumpNamed(edge->primaryPSCurve, "primaryPSCurve", indent + 2);
    if (dumpFlags & kSecondary) {
      dglCurveDumpNamed(edge->secondaryPSCurve, "secondaryPSCurve", indent + 2);
    }
  }
  closeBrace(indent);
}

void dglLoopDump(const dglLoop* loop, const dglSettings& limits, int32_t indent) {
  static const char* const kTypes[] = {"unknown", "outer", "inner"};
  open("loop", indent);
  type(nameOf(kTypes, loop->type), indent + 2);
  // Follows `next` until null, so a list joined into a ring would never end.
  for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
    dglCoedgeDump(edge, limits, indent + 2);
  }
  closeBrace(indent);
}

void dglFaceDump(const dglFace* face, const dglSettings& limits, int32_t indent) {
  dglDumpInit();
  dpgPrint("\n%*cface {\n", indent, ' ');
  resolution(limits, indent + 2);
  // A face without a surface also skips its colour and default loop, but still prints its loops
  // and attributes.
  if (face->surface) {
    dglColourDump(face->appearance, "color      ", indent + 2);
    dpgPrint("%*cdefaultLoop  : %d\n", indent + 2, ' ', face->defaultLoop);
    dglSurfaceDump(face->surface, indent + 2);
    if (dumpFlags & kSecondary) {
      dglSurfaceDumpNamed(face->secondarySurface, "secondarySurface", indent + 2);
    }
  }
  for (const dglLoop* loop = face->loops; loop; loop = loop->next) {
    dglLoopDump(loop, limits, indent + 2);
  }
  dglAttrListDump(&face->attributes, indent + 2);
  closeBrace(indent);
}

// Prints one block per attribute and nothing for an empty list. An attribute can have several
// values, each on a numbered line; quotes inside a value aren't escaped.
void dglAttrListDump(const dpgAttrList* list, int32_t indent) {
  for (int32_t i = 0; i < list->count; i++) {
    const dpgAttrEntry* entry = list->entries[i];
    open("attribute", indent);
    dpgPrint("%*cname       : \"%s\"\n", indent + 2, ' ', entry->key->name);
    dpgPrint("%*cvalueCount : %d\n", indent + 2, ' ', entry->count);
    for (int32_t k = 0; k < entry->count; k++) {
      dpgPrint("%*c[%d] : \"%s\"\n", indent + 4, ' ', k, entry->values[k]);
    }
    closeBrace(indent);
  }
}
