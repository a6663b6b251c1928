// Drawings and their sheets. The first sheet has the number 1.
#ifndef ZEM_DRAWINGS_H
#define ZEM_DRAWINGS_H

#include "host/interface/common.h"

enum ZemSheetUnit : int {
  ZEM_SHEET_MICROMETRE = 0,
  ZEM_SHEET_MILLIMETRE = 1,
  ZEM_SHEET_CENTIMETRE = 2,
  ZEM_SHEET_METRE = 3,
  ZEM_SHEET_INCH = 4,
  ZEM_SHEET_FOOT = 6,
};

// Sizes of sheets. The numbers 0 to 10 are standard paper sizes.
enum ZemSheetSize : int {
  ZEM_SHEET_ANY_METRIC = 99,
  ZEM_SHEET_ANY_IMPERIAL = 100,
};

struct ZemSheetInfo {
  int32_t unit;  // ZEM_SHEET_...
  int32_t width;
  int32_t height;
};

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemDrawingSheetsCount, (ZemMdl, drawing), (int*, count))
ZEM_FUNCTION(ZemDrawingCurrentSheetGet, (ZemMdl, drawing), (int*, sheet))
ZEM_FUNCTION(ZemDrawingCurrentSheetSet, (ZemMdl, drawing), (int, sheet))
ZEM_FUNCTION(ZemDrawingSheetInfoGet, (ZemMdl, drawing), (int, sheet), (ZemSheetInfo*, info))
ZEM_FUNCTION(ZemDrawingSheetSizeGet, (ZemMdl, drawing), (int, sheet), (int*, size),
             (double*, width), (double*, height))
// Gives the orientation of a sheet: 0 for landscape, 1 for portrait.
ZEM_FUNCTION(ZemDrawingSheetOrientationGet, (ZemMdl, drawing), (int, sheet), (int*, orientation))
ZEM_FUNCTION(ZemDrawingSheetNameGet, (ZemMdl, drawing), (int, sheet), (char16_t*, name))
ZEM_FUNCTION(ZemDrawingSolidsCollect, (ZemMdl, drawing), (ZemMdl**, models))
ZEM_FUNCTION(ZemDrawingScaleSet, (ZemMdl, drawing), (ZemMdl, model), (double, scale))
ZEM_FUNCTION(ZemDrawingDtlnotesCollect, (ZemMdl, drawing), (ZemModelitem**, notes))
ZEM_FUNCTION(ZemDwgDraftRegenerate, (ZemMdl, drawing))
ZEM_FUNCTION(ZemDwgSheetRegenerate, (ZemMdl, drawing), (int, sheet))

#endif
