// What the plug-in changes in models of the session. Their files stay as they are until
// ZemMdlnameBackup.
#ifndef ZEM_CHANGES_H
#define ZEM_CHANGES_H

#include "host/interface/common.h"
#include "host/interface/parameters.h"

using ZemFamtable = struct ZemFamtableObject*;

// Codes of length units, of the two functions that take none of ZemUnit's.
enum ZemLengthUnit : int {
  ZEM_LENGTH_INCH = 1,
  ZEM_LENGTH_FOOT = 2,
  ZEM_LENGTH_MILLIMETRE = 11,
  ZEM_LENGTH_CENTIMETRE = 12,
  ZEM_LENGTH_METRE = 13,
  ZEM_LENGTH_MICROMETRE = 14,
};

#endif
#ifdef ZEM_FUNCTION

// A name without extension, of at most 31 characters.
ZEM_FUNCTION(ZemMdlRename, (ZemMdl, model), (const char16_t*, name))
ZEM_FUNCTION(ZemMdlnameRename, (ZemMdl, model), (const char16_t*, name))

ZEM_FUNCTION(ZemFamtableInit, (ZemMdl, model), (ZemFamtable*, table))
ZEM_FUNCTION(ZemFamtableErase, (ZemFamtable, table))

ZEM_FUNCTION(ZemFeatureResume, (ZemMdl, model), (const int*, ids), (int, count),
             (const int*, options), (int, optionCount))
ZEM_FUNCTION(ZemFeatureDelete, (ZemMdl, model), (const int*, ids), (int, count),
             (const int*, options), (int, optionCount))
ZEM_FUNCTION(ZemAsmcompAssemble, (ZemMdl, assembly), (ZemMdl, model), (const double*, matrix),
             (ZemFeature*, component))

ZEM_FUNCTION(ZemParameterCreate, (const ZemModelitem*, owner), (const char16_t*, name),
             (const ZemParamvalue*, value))
ZEM_FUNCTION(ZemParameterValueSet, (const ZemParameter*, parameter), (const ZemParamvalue*, value))
ZEM_FUNCTION(ZemParameterDelete, (const ZemParameter*, parameter))

// ZEM_TK_REGEN_AGAIN when another call is needed.
ZEM_FUNCTION(ZemSolidRegenerate, (ZemMdl, model), (int, flags))
ZEM_FUNCTION(ZemLayoutRegenerate, (ZemMdl, layout))

// These two answer 0 when they fail, and anything else when they succeed.
ZEM_FUNCTION(zemdb_get_model_units, (ZemMdl, model), (int, unused1), (int*, unit), (int*, unused2),
             (int*, unused3))
ZEM_FUNCTION(zemdb_set_model_units, (ZemMdl, model), (int, unused1), (int, unit), (int, unused2),
             (int, unused3))

// Writes the model and what it refers to, as they stand.
ZEM_FUNCTION(ZemMdlnameBackup, (ZemMdl, model), (const char16_t*, directory))

#endif
