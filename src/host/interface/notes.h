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
// The corners of a line: top left, top right, bottom left, bottom right.
ZEM_FUNCTION(ZemNoteLineEnvelopeGet, (const ZemModelitem*, note), (int, line),
             (ZemPoint3d*, corners))
ZEM_FUNCTION(ZemNoteURLWstringGet, (const ZemModelitem*, note), (char16_t**, url))

// Each of the four ways to place a note fails when it isn't the note's.
ZEM_FUNCTION(ZemNotePlacementGet, (const ZemModelitem*, note), (ZemNotePlacement*, placement))
ZEM_FUNCTION(ZemNoteAttachRelease, (ZemNotePlacement, placement))
ZEM_FUNCTION(ZemNoteAttachPlaneGet, (ZemNotePlacement, placement), (ZemAnnotationPlane*, plane))
// Parts of the displayed outline's sides; on the screen 0 to 1000 and 0 to 843.75.
ZEM_FUNCTION(ZemNoteAttachFreeGet, (ZemNotePlacement, placement), (double*, x), (double*, y),
             (double*, z))
ZEM_FUNCTION(ZemNoteAttachOnitemGet, (ZemNotePlacement, placement), (ZemSelection*, selection))
ZEM_FUNCTION(ZemNoteAttachLeadersGet, (ZemNotePlacement, placement), (int**, arrowTypes),
             (ZemSelection**, selections))
ZEM_FUNCTION(ZemNoteAttachNormtanleaderGet, (ZemNotePlacement, placement), (double*, length),
             (double*, direction))

ZEM_FUNCTION(ZemSolidDefaulttextheightGet, (ZemMdl, model), (double*, height))

#endif
