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

// Handles to the data of symbols, definitions and their parts. The CAD program owns the data that
// the `...DataGet` functions give, so they aren't freed.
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

// How a symbol, one of its leaders, or a note in a symbol's definition is placed.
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

// Callbacks for functions that visit the lines or the notes of a symbol's definition. `item` is the
// line or note.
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
// Gives the matrix that converts the coordinates of the notes in a symbol's definition to those of
// the model. For a symbol that is placed on the screen, it converts them to those of the screen.
ZEM_FUNCTION(ZemDtlsyminstdataTransformGet, (ZemDtlsyminstdata, data), (double*, matrix))
ZEM_FUNCTION(ZemDtlsyminstdataAttachtypeGet, (ZemDtlsyminstdata, data), (int*, type))
ZEM_FUNCTION(ZemDtlsyminstdataAttachmentGet, (ZemDtlsyminstdata, data), (ZemDtlattach*, attachment))
// Gives the leaders of a symbol, the lines that lead from it to the model. Returns
// ZEM_TK_E_NOT_FOUND when it has none.
ZEM_FUNCTION(ZemDtlsyminstdataLeadersCollect, (ZemDtlsyminstdata, data), (ZemDtlattach**, leaders))
// Gives the length of the elbow, the piece of line between a symbol and its leaders. It is measured
// along the x axis of the annotation plane and 0 for a symbol without an elbow.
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
// Gives where leaders are attached to a symbol's definition. `type` is a ZemDtlattachType. When it
// is ZEM_ATTACH_ON_CURVE, leaders end at a line of the definition, and `entity` is the index of
// this line, from 0.
ZEM_FUNCTION(ZemDtlsymdefattachGet, (ZemDtlsymdefattach, attachment), (int*, type), (int*, entity))
ZEM_FUNCTION(ZemSolidDtlsymdefEntityVisit, (ZemMdl, model), (const ZemModelitem*, definition),
             (ZemDtlitemAction, action), (ZemDtlitemFilter, filter), (void*, data))
ZEM_FUNCTION(ZemSolidDtlsymdefNoteVisit, (ZemMdl, model), (const ZemModelitem*, definition),
             (ZemDtlitemAction, action), (ZemDtlitemFilter, filter), (void*, data))
ZEM_FUNCTION(ZemDtlentityDataGet, (const ZemModelitem*, entity), (const ZemModelitem*, definition),
             (ZemDtlentitydata*, data))
ZEM_FUNCTION(ZemDtlentitydataColorGet, (ZemDtlentitydata, data), (ZemColor*, color))
// Gives the curve, such as a straight line or an arc, that a line in a symbol's definition follows.
// The curve belongs to `data`, so the caller doesn't free it.
ZEM_FUNCTION(ZemDtlentitydataCurveGet, (ZemDtlentitydata, data), (ZemCurvedata**, curve))

// Gives the data of a note. `definition` is the symbol definition that contains the note, or null
// for a note of a drawing.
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

// Gives how a symbol or a leader is attached: the type, the location and the selected item.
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
// Gives the data of the symbol that shows the surface finish. `option` is always 0.
ZEM_FUNCTION(ZemSurffinishDataGet, (const ZemModelitem*, finish), (int, option),
             (ZemDtlsyminstdata*, data))
ZEM_FUNCTION(ZemSurffinishDtlsyminstGet, (const ZemModelitem*, finish), (ZemMdl, model),
             (ZemModelitem*, symbol))
// Gives the roughness value of a surface finish. Returns ZEM_TK_BAD_CONTEXT when it has none.
ZEM_FUNCTION(ZemSurffinishValueGet, (const ZemModelitem*, finish), (double*, value))

#endif
