// Text of exact geometry and meshes on the console and in the log, for people who look for a fault.
//
// The environment variable "dglDUMP_FLAGS" (a decimal number, 31 when unset) chooses what is
// printed of a face: 1 secondary surfaces and curves, 2 curves in space, 4 curves in parameters.
// Datums, features, annotations: structure/dvf/dump.h.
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

// dglMSCurveDumpBody leaves out the first line of the block, for callers that have printed their
// own.
void dglMSCurveDump(dglMSCurve* msCurve, const dglSettings& limits, int32_t indent);
void dglMSCurveDumpBody(dglMSCurve* msCurve, const dglSettings& limits, int32_t indent);

// The functions for curves and surfaces print nothing for a null pointer.
void dglCurveDump(const dglCurve* curve, int32_t indent);
void dglCurveDumpNamed(const dglCurve* curve, const char* name, int32_t indent);
void dglSurfaceDump(const dglSurface* surface, int32_t indent);
void dglSurfaceDumpNamed(const dglSurface* surface, const char* name, int32_t indent);

void dglLodDump(const dotLod* lod, const char* name, int32_t indent);
void dglGroupDump(const dotGroup* group, int32_t indent);
void dglAttrListDump(const dpgAttrList* list, int32_t indent);

void dglDumpInit();  // reads "dglDUMP_FLAGS"

// Prints an appearance's colour in one line behind `name`, which the caller has padded. Prints
// nothing for an appearance without a material.
void dglColourDump(const dappAppearance* appearance, const char* name, int32_t indent);
// Returns the red, green and blue of an appearance, or null. The structure model sets this
// function.
extern const float* (*dglAppearanceColour)(const dappAppearance* appearance);
