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

// Writes the text of a note in the form that `markup` needs. For a markup on the screen, the styles
// of the text runs set the height in `props`. Returns false after it has reported that the host
// doesn't give the text of the note, or of another note in it.
bool dtarnNoteGetText(dtarnFile* job, const ZemModelitem* note, const dvfMarkup* markup,
                      dtarnTextProps* props, dtarnNoteText* text);

// ---- What notes show of other annotations

// Gives the value of a dimension with its tolerance, as in the dimension's own text. Returns false
// after it has reported that there is none.
bool dtarnDimensionGetText(dtarnFile* job, const ZemModelitem* dimension, std::string* text);

// Gives the frame of a geometric tolerance as a text. Returns false when the host doesn't know it.
bool dtarnGtolGetText(dtarnFile* job, const ZemModelitem* gtol, std::string* text);
