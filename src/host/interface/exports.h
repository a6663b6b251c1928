// Export of models into files of other formats. A file name without an extension gets that of its
// format. A file name without a folder refers to the working directory.
#ifndef ZEM_EXPORTS_H
#define ZEM_EXPORTS_H

#include "host/interface/common.h"

using ZemPDFoptions = struct ZemPDFoptionsObject*;
using ZemOutputBrepRepresentation = struct ZemOutputBrepRepresentationObject*;
using ZemOutputInclusion = struct ZemOutputInclusionObject*;

// The file formats in which ZemIntf3DFileWrite can write a model. Other export functions have other
// codes, those of ZemExportFile.
enum ZemExport3D : int {
  ZEM_3D_STEP = 1,
  ZEM_3D_IGES = 4,
  ZEM_3D_PARASOLID = 12,
  ZEM_3D_CATPART = 15,
  ZEM_3D_CATPRODUCT = 16,
  ZEM_3D_CGR = 17,
  ZEM_3D_JT = 18,
  ZEM_3D_DXF = 19,
  ZEM_3D_DWG = 20,
};

// The file formats in which ZemOutputFileMdlnameWrite, Zem2dExport and
// ZemIntfSliceFileWithOptionsMdlnameExport can write a model or a drawing. ZemIntf3DFileWrite has
// other codes, those of ZemExport3D.
enum ZemExportFile : int {
  ZEM_FILE_IGES_2D = 8,
  ZEM_FILE_DXF = 9,
  ZEM_FILE_SLA_ASCII = 11,
  ZEM_FILE_SLA_BINARY = 12,
  ZEM_FILE_CATIA_FACETS = 13,
  ZEM_FILE_IGES_3D = 21,
  ZEM_FILE_STEP = 22,
  ZEM_FILE_VDA = 23,
  ZEM_FILE_CGM = 25,
  ZEM_FILE_CATIA = 29,
  ZEM_FILE_DWG = 34,
  ZEM_FILE_ACIS = 36,
  ZEM_FILE_CATIA_DIRECT = 37,
};

// How the parts of an assembly are distributed among files.
enum ZemAssemblyConfiguration : int {
  ZEM_ASSEMBLY_FLAT = 0,
  ZEM_ASSEMBLY_SINGLE = 1,
  ZEM_ASSEMBLY_MULTIPLE = 2,
};

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemOutputFileMdlnameWrite, (ZemMdl, model), (const char16_t*, name), (int, format),
             (const void*, unused1), (const int*, argument2), (const int*, argument3),
             (const void*, unused2))
ZEM_FUNCTION(Zem2dExport, (int, format), (const char16_t*, name), (ZemMdl, drawing),
             (const void*, unused))
ZEM_FUNCTION(ZemExportVRML, (const char16_t*, unused1), (ZemMdl, model), (const char16_t*, unused2),
             (const char16_t*, directory))
ZEM_FUNCTION(ZemEcadExport, (ZemMdl, model), (const char16_t*, name))

// Exports the surface of a model as triangles. `quality` says how fine they are: the chord height
// (their largest distance from the surface), then the CAD program's settings "angle control" and
// "step size".
ZEM_FUNCTION(ZemIntfSliceFileWithOptionsMdlnameExport, (ZemMdl, model), (const char16_t*, name),
             (int, format), (const double*, quality), (int, flags), (const void*, unused1),
             (const void*, unused2))

// Writes a model into a file of another CAD format. Returns ZEM_TK_NO_CHANGE when the file is
// already up to date. When it returns ZEM_TK_CHECK_LAST_ERROR, ZemMqxbPublishingErrGet gives the
// details.
ZEM_FUNCTION(ZemIntf3DFileWrite, (ZemMdl, model), (int, format), (const char16_t*, name),
             (int, configuration), (const void*, unused1),
             (ZemOutputBrepRepresentation, representation), (ZemOutputInclusion, inclusion),
             (const void*, unused2))
ZEM_FUNCTION(ZemIntf3DFileWriteWithDefaultProfile, (ZemMdl, model), (int, format),
             (const char16_t*, name))
ZEM_FUNCTION(ZemOutputAssemblyConfigurationIsSupported, (int, format), (int, configuration),
             (int*, flag))
ZEM_FUNCTION(ZemOutputBrepRepresentationAlloc, (ZemOutputBrepRepresentation*, representation))
ZEM_FUNCTION(ZemOutputBrepRepresentationFlagsSet, (ZemOutputBrepRepresentation, representation),
             (int, wireframe), (int, surfaces), (int, solids), (int, quilts))
ZEM_FUNCTION(ZemOutputBrepRepresentationIsSupported, (int, format),
             (ZemOutputBrepRepresentation, representation), (int*, flag))
ZEM_FUNCTION(ZemOutputBrepRepresentationFree, (ZemOutputBrepRepresentation, representation))
ZEM_FUNCTION(ZemOutputInclusionAlloc, (ZemOutputInclusion*, inclusion))
ZEM_FUNCTION(ZemOutputInclusionFlagsSet, (ZemOutputInclusion, inclusion), (int, datums),
             (int, unused), (int, facets))
ZEM_FUNCTION(ZemOutputInclusionWithOptionsSet, (ZemOutputInclusion, inclusion),
             (const double*, quality), (int, flags))
ZEM_FUNCTION(ZemOutputInclusionFree, (ZemOutputInclusion, inclusion))

// Creates options for ZemPDFExport. The next two functions set one option each; `property` is the
// number that the CAD program has for this option.
ZEM_FUNCTION(ZemPDFoptionsAlloc, (ZemPDFoptions*, options))
ZEM_FUNCTION(ZemPDFoptionsIntpropertySet, (ZemPDFoptions, options), (int, property), (int, value))
ZEM_FUNCTION(ZemPDFoptionsBoolpropertySet, (ZemPDFoptions, options), (int, property), (int, value))
ZEM_FUNCTION(ZemPDFoptionsFree, (ZemPDFoptions, options))
ZEM_FUNCTION(ZemPDFExport, (ZemMdl, model), (const char16_t*, path), (ZemPDFoptions, options))

#endif
