// Notes and where they stand.
#ifndef ZEM_NOTES_H
#define ZEM_NOTES_H

#include "host/interface/common.h"

using ZemNotePlacement = struct ZemNotePlacementObject*;

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemMdlNoteVisit, (ZemMdl, model), (ZemItemAction, action), (ZemItemFilter, filter),
             (void*, data))
ZEM_FUNCTION(ZemNoteOwnerGet, (const ZemModelitem*, note), (ZemModelitem*, owner))
ZEM_FUNCTION(ZemNoteTextStyleGet, (const ZemModelitem*, note), (ZemTextStyle*, style))
ZEM_FUNCTION(ZemNoteElbowlengthGet, (const ZemModelitem*, note), (double*, length),
             (double*, direction))
// Gives the corners of a line of text in this order: top left, top right, bottom left, bottom
// right.
ZEM_FUNCTION(ZemNoteLineEnvelopeGet, (const ZemModelitem*, note), (int, line),
             (ZemPoint3d*, corners))
ZEM_FUNCTION(ZemNoteURLWstringGet, (const ZemModelitem*, note), (char16_t**, url))

// Gives a handle for the functions from ZemNoteAttachFreeGet to ZemNoteAttachNormtanleaderGet. They
// tell where the note is: placed freely, on an item, at leaders, or at a leader that stands upright
// on an item. Only the function that fits the note's placement succeeds.
ZEM_FUNCTION(ZemNotePlacementGet, (const ZemModelitem*, note), (ZemNotePlacement*, placement))
ZEM_FUNCTION(ZemNoteAttachRelease, (ZemNotePlacement, placement))
ZEM_FUNCTION(ZemNoteAttachPlaneGet, (ZemNotePlacement, placement), (ZemAnnotationPlane*, plane))
// Gives the position of a freely placed note, relative to the box around what is displayed: 0 to 1
// along each axis. For a note on the screen, x runs from 0 to 1000 and y from 0 to 843.75.
ZEM_FUNCTION(ZemNoteAttachFreeGet, (ZemNotePlacement, placement), (double*, x), (double*, y),
             (double*, z))
ZEM_FUNCTION(ZemNoteAttachOnitemGet, (ZemNotePlacement, placement), (ZemSelection*, selection))
ZEM_FUNCTION(ZemNoteAttachLeadersGet, (ZemNotePlacement, placement), (int**, arrowTypes),
             (ZemSelection**, selections))
ZEM_FUNCTION(ZemNoteAttachNormtanleaderGet, (ZemNotePlacement, placement), (double*, length),
             (double*, direction))

ZEM_FUNCTION(ZemSolidDefaulttextheightGet, (ZemMdl, model), (double*, height))

#endif
