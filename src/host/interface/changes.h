// Functions that change models in memory. The files of the models are unchanged until
// ZemMdlnameBackup writes them.
#ifndef ZEM_CHANGES_H
#define ZEM_CHANGES_H

#include "host/interface/common.h"
#include "host/interface/parameters.h"

using ZemFamtable = struct ZemFamtableObject*;

// Codes of length units, such as inch or metre, for zemdb_get_model_units and
// zemdb_set_model_units. All other functions use a handle for a unit, ZemUnit, instead of a code.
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

// Renames a model. `name` has no extension and at most 31 characters.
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

// Regenerates a model: computes its geometry anew after a change. `flags` is 0, or 0x40 to bring
// back components that were excluded from the model. Returns ZEM_TK_REGEN_AGAIN when the function
// has to be called again.
ZEM_FUNCTION(ZemSolidRegenerate, (ZemMdl, model), (int, flags))
ZEM_FUNCTION(ZemLayoutRegenerate, (ZemMdl, layout))

// zemdb_get_model_units and zemdb_set_model_units read and change the units of a model. They return
// 0 on failure and any other value on success.
ZEM_FUNCTION(zemdb_get_model_units, (ZemMdl, model), (int, unused1), (int*, unit), (int*, unused2),
             (int*, unused3))
ZEM_FUNCTION(zemdb_set_model_units, (ZemMdl, model), (int, unused1), (int, unit), (int, unused2),
             (int, unused3))

// Writes the model with all changes made in memory into `directory`, and also the models that it
// needs, such as those of its components.
ZEM_FUNCTION(ZemMdlnameBackup, (ZemMdl, model), (const char16_t*, directory))

#endif
