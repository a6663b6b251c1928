// Functions that change models in the session. The files of the models are unchanged until
// ZemMdlnameBackup writes them.
#ifndef ZEM_CHANGES_H
#define ZEM_CHANGES_H

#include "host/interface/common.h"
#include "host/interface/parameters.h"

using ZemFamtable = struct ZemFamtableObject*;

// Codes of length units in zemdb_get_model_units and zemdb_set_model_units. All other functions
// take a ZemUnit.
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

// `name` has no extension and at most 31 characters.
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

// Returns ZEM_TK_REGEN_AGAIN when the model has to be regenerated once more.
ZEM_FUNCTION(ZemSolidRegenerate, (ZemMdl, model), (int, flags))
ZEM_FUNCTION(ZemLayoutRegenerate, (ZemMdl, layout))

// zemdb_get_model_units and zemdb_set_model_units return 0 on failure and any other value on
// success.
ZEM_FUNCTION(zemdb_get_model_units, (ZemMdl, model), (int, unused1), (int*, unit), (int*, unused2),
             (int*, unused3))
ZEM_FUNCTION(zemdb_set_model_units, (ZemMdl, model), (int, unused1), (int, unit), (int, unused2),
             (int, unused3))

// Writes the model in its present state, and the models that it refers to, into `directory`.
ZEM_FUNCTION(ZemMdlnameBackup, (ZemMdl, model), (const char16_t*, directory))

#endif
