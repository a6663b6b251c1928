// The text of a note, with codes (text_codes.h) for how its runs look.
#pragma once

#include <cstdint>
#include <string>

#include "host/interface/zem.h"

struct dtarnFile;
struct dtarnTextProps;
struct dvfMarkup;

struct dtarnNoteText {
  std::string text;
  int32_t lineCount = 0;
};

// False, reported, when the host doesn't give the text, or that of a note inside it. `markup` says
// in which form it is needed. On the screen the styles of the runs decide the height in `props`.
bool dtarnNoteGetText(dtarnFile* job, const ZemModelitem* note, const dvfMarkup* markup,
                      dtarnTextProps* props, dtarnNoteText* text);

// ---- What notes show of other annotations

// The value with its tolerance, as in the dimension's own text. False (reported) when there is none.
bool dtarnDimensionGetText(dtarnFile* job, const ZemModelitem* dimension, std::string* text);

// The frame of a geometric tolerance.
bool dtarnGtolGetText(dtarnFile* job, const ZemModelitem* gtol, std::string* text);
