// Text styles, and the lines and runs of annotation texts.
#ifndef ZEM_TEXTS_H
#define ZEM_TEXTS_H

#include "host/interface/common.h"

using ZemTextStyle = struct ZemTextStyleObject*;  // freed with ZemTextStyleFree
using ZemTextLine = struct ZemTextLineObject*;
using ZemTextRun = struct ZemTextRunObject*;

enum ZemJustification : int {
  ZEM_JUSTIFY_LEFT = 1,
  ZEM_JUSTIFY_CENTRE = 2,
  ZEM_JUSTIFY_RIGHT = 3,
};
enum ZemVerticalJustification : int {
  ZEM_JUSTIFY_TOP = 0,
  ZEM_JUSTIFY_MIDDLE = 1,
  ZEM_JUSTIFY_BOTTOM = 2,
};

// Attributes of a run, a piece of text with the same style. Runs can have other attributes, which
// are ignored.
enum ZemTextAttribute : int {
  ZEM_TEXT_SUPERSCRIPT = 2,
  ZEM_TEXT_SUBSCRIPT = 3,
  ZEM_TEXT_UNDERLINED = 11,
  ZEM_TEXT_BOXED = 15,
  ZEM_TEXT_BOXED_WITH_NEXT = 16,
};

// A run (a piece of a line) can show the text of another annotation instead of its own text. The
// other annotation can be of these kinds.
enum ZemCallout : int {
  ZEM_CALLOUT_DIMENSION = 0,
  ZEM_CALLOUT_REF_DIMENSION = 1,
  ZEM_CALLOUT_GTOL = 6,
  ZEM_CALLOUT_SYMBOL = 7,
  ZEM_CALLOUT_FINISH = 8,
  ZEM_CALLOUT_NOTE = 9,
};

#endif
#ifdef ZEM_FUNCTION

// Each of these functions gives one property of a text style, and fails when the style doesn't set
// it.
ZEM_FUNCTION(ZemTextStyleColorGet, (ZemTextStyle, style), (ZemColor*, color))
ZEM_FUNCTION(ZemTextStyleJustificationGet, (ZemTextStyle, style), (int*, justification))
ZEM_FUNCTION(ZemTextStyleVerticalJustificationGet, (ZemTextStyle, style), (int*, justification))
ZEM_FUNCTION(ZemTextStyleLineSpacingGet, (ZemTextStyle, style), (double*, factor))
ZEM_FUNCTION(ZemTextStyleHeightGet, (ZemTextStyle, style), (double*, height))
ZEM_FUNCTION(ZemTextStyleAngleGet, (ZemTextStyle, style), (double*, degrees))
ZEM_FUNCTION(ZemTextStyleSlantAngleGet, (ZemTextStyle, style), (double*, degrees))
ZEM_FUNCTION(ZemTextStyleUnderlineGet, (ZemTextStyle, style), (int*, flag))
ZEM_FUNCTION(ZemTextStyleMirrorGet, (ZemTextStyle, style), (int*, flag))
ZEM_FUNCTION(ZemTextStyleFontTitleGet, (ZemTextStyle, style), (char16_t*, font),
             (char16_t*, fontStyle))
ZEM_FUNCTION(ZemTextStyleFree, (ZemTextStyle*, style))
ZEM_FUNCTION(ZemTextFontDefaultIdGet, (ZemMdl, model), (int*, id))
ZEM_FUNCTION(ZemTextFontNameGet, (ZemMdl, model), (int, id), (char16_t*, name))

// These functions give the lines of an annotation's text, and the runs of a line: its pieces with
// the same style. The caller frees the arrays. The lines and runs belong to the CAD program and are
// valid until the annotation changes.
ZEM_FUNCTION(ZemAnnotationLinesCollect, (const ZemModelitem*, annotation), (ZemTextLine**, lines))
ZEM_FUNCTION(ZemAnnotationlineTextsCollect, (ZemTextLine, line), (ZemTextRun**, runs))
// Gives the text of a run. Some characters belong to a font of symbols. They stand between a
// character with the code 1 and one with the code 2.
ZEM_FUNCTION(ZemAnnotationtextStringGet, (ZemTextRun, run), (char16_t**, text))
ZEM_FUNCTION(ZemAnnotationtextAttributesGet, (ZemTextRun, run), (int**, attributes))
ZEM_FUNCTION(ZemAnnotationtextCalloutGet, (ZemTextRun, run), (int*, kind), (ZemModelitem*, item))
ZEM_FUNCTION(ZemAnnotationTextTextStyleGet, (ZemTextRun, run), (ZemTextStyle*, style))

#endif
