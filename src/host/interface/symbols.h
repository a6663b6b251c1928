// Symbols and surface finishes.
//
// A symbol shows a definition, which has lines and notes in a plane of its own: the lines in the units
// of the model, the notes in inches.
#ifndef ZEM_SYMBOLS_H
#define ZEM_SYMBOLS_H

#include "host/interface/annotations.h"
#include "host/interface/common.h"
#include "host/interface/curves.h"
#include "host/interface/views.h"

// What the `...DataGet` functions answer stays the host's.
using ZemDtlsyminstdata = struct ZemDtlsyminstdataObject*;
using ZemDtlsymdefdata = struct ZemDtlsymdefdataObject*;
using ZemDtlsymgroupdata = struct ZemDtlsymgroupdataObject*;
using ZemDtlentitydata = struct ZemDtlentitydataObject*;
using ZemDtlnotedata = struct ZemDtlnotedataObject*;

using ZemDtlattach = struct ZemDtlattachObject*;    // goes back with ZemDtlattachFree
using ZemDtlvartext = struct ZemDtlvartextObject*;  // with ZemDtlvartextFree
using ZemDtlsymdefattach = struct ZemDtlsymdefattachObject*;
using ZemDtlnoteline = struct ZemDtlnotelineObject*;
using ZemDtlnotetext = struct ZemDtlnotetextObject*;

// Where a symbol, its leaders and the notes of a definition stand.
enum ZemDtlattachType : int {
  ZEM_ATTACH_FREE = 1,        // at the location
  ZEM_ATTACH_PARAMETRIC = 2,  // on what is selected
  ZEM_ATTACH_ON_CURVE = 3,    // leaders end at a curve of the definition
  ZEM_ATTACH_OFFSET = 4,
};

enum ZemSymbolHeightType : int {
  ZEM_SYMBOL_HEIGHT_FIXED = 0,
  ZEM_SYMBOL_HEIGHT_VARIABLE = 1,
  ZEM_SYMBOL_HEIGHT_RELATIVE = 2,  // to the model's texts
};

enum ZemSymbolGroups : int { ZEM_GROUPS_ACTIVE = 1, ZEM_GROUPS_INACTIVE = 2 };

enum ZemDtlnoteJustification : int {
  ZEM_DTLNOTE_LEFT = 0,
  ZEM_DTLNOTE_CENTRE = 1,
  ZEM_DTLNOTE_RIGHT = 2,
};

// For the lines and the notes of a definition.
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
// From the definition's notes to the model, or to the screen.
ZEM_FUNCTION(ZemDtlsyminstdataTransformGet, (ZemDtlsyminstdata, data), (double*, matrix))
ZEM_FUNCTION(ZemDtlsyminstdataAttachtypeGet, (ZemDtlsyminstdata, data), (int*, type))
ZEM_FUNCTION(ZemDtlsyminstdataAttachmentGet, (ZemDtlsyminstdata, data), (ZemDtlattach*, attachment))
// ZEM_TK_E_NOT_FOUND: there are none.
ZEM_FUNCTION(ZemDtlsyminstdataLeadersCollect, (ZemDtlsyminstdata, data), (ZemDtlattach**, leaders))
// Along the x axis of the plane; 0 for none.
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
// `entity` counts the definition's lines from 0.
ZEM_FUNCTION(ZemDtlsymdefattachGet, (ZemDtlsymdefattach, attachment), (int*, type), (int*, entity))
ZEM_FUNCTION(ZemSolidDtlsymdefEntityVisit, (ZemMdl, model), (const ZemModelitem*, definition),
             (ZemDtlitemAction, action), (ZemDtlitemFilter, filter), (void*, data))
ZEM_FUNCTION(ZemSolidDtlsymdefNoteVisit, (ZemMdl, model), (const ZemModelitem*, definition),
             (ZemDtlitemAction, action), (ZemDtlitemFilter, filter), (void*, data))
ZEM_FUNCTION(ZemDtlentityDataGet, (const ZemModelitem*, entity), (const ZemModelitem*, definition),
             (ZemDtlentitydata*, data))
ZEM_FUNCTION(ZemDtlentitydataColorGet, (ZemDtlentitydata, data), (ZemColor*, color))
// The curve stays with the data.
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

// `view` isn't used. The selection stays with the attachment; null for none.
ZEM_FUNCTION(ZemDtlattachGet, (ZemDtlattach, attachment), (int*, type), (ZemView*, view),
             (double*, location), (ZemSelection*, selection))
ZEM_FUNCTION(ZemDtlattachArrowtypeGet, (ZemDtlattach, attachment), (int*, type))
ZEM_FUNCTION(ZemDtlattachFree, (ZemDtlattach, attachment))

ZEM_FUNCTION(ZemSolidSurffinishVisit, (ZemMdl, model), (ZemItemAction, action),
             (ZemItemFilter, filter), (void*, data))
ZEM_FUNCTION(ZemSurffinishReferencesGet, (const ZemModelitem*, finish),
             (ZemSelection**, selections))
// The data of its symbol.
ZEM_FUNCTION(ZemSurffinishDataGet, (const ZemModelitem*, finish), (int, option),
             (ZemDtlsyminstdata*, data))
ZEM_FUNCTION(ZemSurffinishDtlsyminstGet, (const ZemModelitem*, finish), (ZemMdl, model),
             (ZemModelitem*, symbol))
// ZEM_TK_BAD_CONTEXT: it has none.
ZEM_FUNCTION(ZemSurffinishValueGet, (const ZemModelitem*, finish), (double*, value))

#endif
