// Text of exact geometry and meshes on the console and in the log, for people who look for a fault.
//
// The environment variable "dglDUMP_FLAGS" (a decimal number, 31 when unset) chooses what is
// printed of a face: the sum of 1 for secondary surfaces (the same shape in another form) and their
// curves, 2 for curves in space and 4 for curves in the parameter plane. Datums, features,
// annotations: structure/dvf/dump.h.
#pragma once

#include <cstdint>

struct dappAppearance;
struct dglCurve;
struct dglEdge;
struct dglEdgeList;
struct dglFace;
struct dglLoop;
struct dglMSCurve;
struct dglSettings;
struct dglSurface;
struct dotGroup;
struct dotLod;
struct dpgAttrList;

void dglFaceDump(const dglFace* face, const dglSettings& limits, int32_t indent);
void dglLoopDump(const dglLoop* loop, const dglSettings& limits, int32_t indent);
void dglCoedgeDump(const dglEdge* edge, const dglSettings& limits, int32_t indent);
void dglEdgeListDump(const dglEdgeList* list, const dglSettings& limits, int32_t indent);

// These two functions print a curve in space with its attributes. dglMSCurveDumpBody leaves out the
// first line, for callers that have printed a line of their own. Each line begins with `indent`
// spaces.
void dglMSCurveDump(dglMSCurve* msCurve, const dglSettings& limits, int32_t indent);
void dglMSCurveDumpBody(dglMSCurve* msCurve, const dglSettings& limits, int32_t indent);

// Each of these functions prints one object, in lines that begin with `indent` spaces. Those for
// curves and surfaces print nothing for a null pointer.
void dglCurveDump(const dglCurve* curve, int32_t indent);
void dglCurveDumpNamed(const dglCurve* curve, const char* name, int32_t indent);
void dglSurfaceDump(const dglSurface* surface, int32_t indent);
void dglSurfaceDumpNamed(const dglSurface* surface, const char* name, int32_t indent);

void dglLodDump(const dotLod* lod, const char* name, int32_t indent);
void dglGroupDump(const dotGroup* group, int32_t indent);
void dglAttrListDump(const dpgAttrList* list, int32_t indent);

void dglDumpInit();  // reads "dglDUMP_FLAGS"

// Prints an appearance's colour in one line: `indent` spaces, then `name`, which the caller has
// padded with spaces, then the colour. Prints nothing for an appearance without a material.
void dglColourDump(const dappAppearance* appearance, const char* name, int32_t indent);
// Returns the red, green and blue of an appearance, or null when it has no colour. This library
// doesn't know how appearances are stored, so another one sets this function.
extern const float* (*dglAppearanceColour)(const dappAppearance* appearance);
