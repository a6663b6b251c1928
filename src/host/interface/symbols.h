// Symbols and surface finishes.
//
// A symbol shows a symbol definition, which consists of lines and notes in a plane of its own. Its
// lines are in the units of the model, its notes in inches.
#ifndef ZEM_SYMBOLS_H
#define ZEM_SYMBOLS_H

#include "host/interface/annotations.h"
#include "host/interface/common.h"
#include "host/interface/curves.h"
#include "host/interface/views.h"

// The host owns the data that the `...DataGet` functions give, so they aren't freed.
using ZemDtlsyminstdata = struct ZemDtlsyminstdataObject*;
using ZemDtlsymdefdata = struct ZemDtlsymdefdataObject*;
using ZemDtlsymgroupdata = struct ZemDtlsymgroupdataObject*;
using ZemDtlentitydata = struct ZemDtlentitydataObject*;
using ZemDtlnotedata = struct ZemDtlnotedataObject*;

using ZemDtlattach = struct ZemDtlattachObject*;    // freed with ZemDtlattachFree
using ZemDtlvartext = struct ZemDtlvartextObject*;  // freed with ZemDtlvartextFree
using ZemDtlsymdefattach = struct ZemDtlsymdefattachObject*;
using ZemDtlnoteline = struct ZemDtlnotelineObject*;
using ZemDtlnotetext = struct ZemDtlnotetextObject*;

// How a symbol, a leader or a note of a definition is placed.
enum ZemDtlattachType : int {
  ZEM_ATTACH_FREE = 1,        // at the location
  ZEM_ATTACH_PARAMETRIC = 2,  // on the selected item
  ZEM_ATTACH_ON_CURVE = 3,    // leaders end at a curve of the definition
  ZEM_ATTACH_OFFSET = 4,
};

enum ZemSymbolHeightType : int {
  ZEM_SYMBOL_HEIGHT_FIXED = 0,
  ZEM_SYMBOL_HEIGHT_VARIABLE = 1,
  ZEM_SYMBOL_HEIGHT_RELATIVE = 2,  // relative to the height of the model's texts
};

enum ZemSymbolGroups : int { ZEM_GROUPS_ACTIVE = 1, ZEM_GROUPS_INACTIVE = 2 };

enum ZemDtlnoteJustification : int {
  ZEM_DTLNOTE_LEFT = 0,
  ZEM_DTLNOTE_CENTRE = 1,
  ZEM_DTLNOTE_RIGHT = 2,
};

// Callbacks of visits to the lines and the notes of a definition.
using ZemDtlitemFilter = int (*)(const ZemModelitem* definition, const ZemModelitem* item,
                                 void* data);
using ZemDtlitemAction = int (*)(const ZemModelitem* definition, const ZemModelitem* item,
                                 int status, void* data);

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemSolidDtlsyminstVisit, (ZemMdl, model), (ZemItemAction, action),
             (ZemItemFilter, filter), (void*, data))
ZEM_FUNCTION(ZemDatumTargetIsLegacy, (const ZemModelitem*, symbol), (int*, flag))
ZEM_FUNCTION(ZemDtlsyminstIsDatumTarget, (const ZemModelitem*, symbol), (int*, flag))
ZEM_FUNCTION(ZemDtlsyminstDataGet, (const ZemModelitem*, symbol), (int, option),
             (ZemDtlsyminstdata*, data))
ZEM_FUNCTION(ZemDtlsyminstdataPlaneGet, (ZemDtlsyminstdata, data), (ZemAnnotationPlane*, plane))
ZEM_FUNCTION(ZemDtlsyminstdataDefGet, (ZemDtlsyminstdata, data), (ZemModelitem*, definition))
// Gives the matrix from the coordinates of the definition's notes to the model, or to the screen
// for a symbol that is placed there.
ZEM_FUNCTION(ZemDtlsyminstdataTransformGet, (ZemDtlsyminstdata, data), (double*, matrix))
ZEM_FUNCTION(ZemDtlsyminstdataAttachtypeGet, (ZemDtlsyminstdata, data), (int*, type))
ZEM_FUNCTION(ZemDtlsyminstdataAttachmentGet, (ZemDtlsyminstdata, data), (ZemDtlattach*, attachment))
// Returns ZEM_TK_E_NOT_FOUND for a symbol without leaders.
ZEM_FUNCTION(ZemDtlsyminstdataLeadersCollect, (ZemDtlsyminstdata, data), (ZemDtlattach**, leaders))
// `length` is measured along the x axis of the annotation plane. It is 0 for a symbol without an
// elbow.
ZEM_FUNCTION(ZemDtlsyminstdataElbowlengthGet, (ZemDtlsyminstdata, data), (double*, length))
ZEM_FUNCTION(ZemDtlsyminstdataScaledheightGet, (ZemDtlsyminstdata, data), (double*, height))
ZEM_FUNCTION(ZemDtlsyminstdataColorGet, (ZemDtlsyminstdata, data), (ZemColor*, color))
ZEM_FUNCTION(ZemDtlsyminstdataVartextsCollect, (ZemDtlsyminstdata, data), (ZemDtlvartext**, texts))
ZEM_FUNCTION(ZemDtlvartextDataGet, (ZemDtlvartext, text), (char16_t**, prompt), (char16_t**, value))
ZEM_FUNCTION(ZemDtlvartextFree, (ZemDtlvartext, text))
ZEM_FUNCTION(ZemDtlsyminstSymgroupsCollect, (const ZemModelitem*, symbol), (int, which),
             (ZemModelitem**, groups))
ZEM_FUNCTION(ZemDtlsymgroupDataGet, (const ZemModelitem*, group), (ZemDtlsymgroupdata*, data))
ZEM_FUNCTION(ZemDtlsymgroupdataGroupitemsCollect, (ZemDtlsymgroupdata, data),
             (ZemModelitem**, items))

ZEM_FUNCTION(ZemDtlsymdefDataGet, (const ZemModelitem*, definition), (ZemDtlsymdefdata*, data))
ZEM_FUNCTION(ZemDtlsymdefdataPathGet, (ZemDtlsymdefdata, data), (char16_t*, path))
ZEM_FUNCTION(ZemDtlsymdefdataHeighttypeGet, (ZemDtlsymdefdata, data), (int*, type))
ZEM_FUNCTION(ZemDtlsymdefdataScaledheightGet, (ZemDtlsymdefdata, data), (double*, height))
ZEM_FUNCTION(ZemDtlsymdefdataAttachGet, (ZemDtlsymdefdata, data),
             (ZemDtlsymdefattach**, attachments))
// `entity` is the place of a line in the definition, from 0.
ZEM_FUNCTION(ZemDtlsymdefattachGet, (ZemDtlsymdefattach, attachment), (int*, type), (int*, entity))
ZEM_FUNCTION(ZemSolidDtlsymdefEntityVisit, (ZemMdl, model), (const ZemModelitem*, definition),
             (ZemDtlitemAction, action), (ZemDtlitemFilter, filter), (void*, data))
ZEM_FUNCTION(ZemSolidDtlsymdefNoteVisit, (ZemMdl, model), (const ZemModelitem*, definition),
             (ZemDtlitemAction, action), (ZemDtlitemFilter, filter), (void*, data))
ZEM_FUNCTION(ZemDtlentityDataGet, (const ZemModelitem*, entity), (const ZemModelitem*, definition),
             (ZemDtlentitydata*, data))
ZEM_FUNCTION(ZemDtlentitydataColorGet, (ZemDtlentitydata, data), (ZemColor*, color))
// The curve belongs to `data` and isn't freed.
ZEM_FUNCTION(ZemDtlentitydataCurveGet, (ZemDtlentitydata, data), (ZemCurvedata**, curve))

// `definition` is the item of a symbol's definition, or null for a note of a drawing.
ZEM_FUNCTION(ZemDtlnoteDataGet, (const ZemModelitem*, note), (const void*, definition),
             (int, option), (ZemDtlnotedata*, data))
ZEM_FUNCTION(ZemDtlnoteModify, (const ZemModelitem*, note), (const void*, definition),
             (ZemDtlnotedata, data))
ZEM_FUNCTION(ZemDtlnoteErase, (const ZemModelitem*, note))
ZEM_FUNCTION(ZemDtlnoteShow, (const ZemModelitem*, note))
ZEM_FUNCTION(ZemDtlnotedataColorGet, (ZemDtlnotedata, data), (ZemColor*, color))
ZEM_FUNCTION(ZemDtlnotedataAttachmentGet, (ZemDtlnotedata, data), (ZemDtlattach*, attachment))
ZEM_FUNCTION(ZemDtlnotedataJustifGet, (ZemDtlnotedata, data), (int*, horizontal), (int*, vertical))
ZEM_FUNCTION(ZemDtlnotedataLinesCollect, (ZemDtlnotedata, data), (ZemDtlnoteline**, lines))
ZEM_FUNCTION(ZemDtlnotelineTextsCollect, (ZemDtlnoteline, line), (ZemDtlnotetext**, texts))
ZEM_FUNCTION(ZemDtlnotetextHeightGet, (ZemDtlnotetext, text), (double*, height))
ZEM_FUNCTION(ZemDtlnotetextStringGet, (ZemDtlnotetext, text), (char16_t*, line))
ZEM_FUNCTION(ZemDtlnotetextStringSet, (ZemDtlnotetext, text), (const char16_t*, line))

// `selection` belongs to the attachment and isn't freed; it is null when nothing is selected.
// `view` isn't used.
ZEM_FUNCTION(ZemDtlattachGet, (ZemDtlattach, attachment), (int*, type), (ZemView*, view),
             (double*, location), (ZemSelection*, selection))
ZEM_FUNCTION(ZemDtlattachArrowtypeGet, (ZemDtlattach, attachment), (int*, type))
ZEM_FUNCTION(ZemDtlattachFree, (ZemDtlattach, attachment))

ZEM_FUNCTION(ZemSolidSurffinishVisit, (ZemMdl, model), (ZemItemAction, action),
             (ZemItemFilter, filter), (void*, data))
ZEM_FUNCTION(ZemSurffinishReferencesGet, (const ZemModelitem*, finish),
             (ZemSelection**, selections))
// Gives the data of the symbol that shows the surface finish.
ZEM_FUNCTION(ZemSurffinishDataGet, (const ZemModelitem*, finish), (int, option),
             (ZemDtlsyminstdata*, data))
ZEM_FUNCTION(ZemSurffinishDtlsyminstGet, (const ZemModelitem*, finish), (ZemMdl, model),
             (ZemModelitem*, symbol))
// Returns ZEM_TK_BAD_CONTEXT for a surface finish without a value.
ZEM_FUNCTION(ZemSurffinishValueGet, (const ZemModelitem*, finish), (double*, value))

#endif
