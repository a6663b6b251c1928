// Writes the text of a note. Codes in it tell how each part of the text looks (text_codes.h).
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

// Writes the text of a note into `text`. The codes in it depend on whether `markup` shows texts as
// characters or as lines. For a note that keeps its place on the screen, also sets the text height
// in `props`. Returns false after it has reported that the host doesn't give the text of the note,
// or of another note that it shows.
bool dtarnNoteGetText(dtarnFile* job, const ZemModelitem* note, const dvfMarkup* markup,
                      dtarnTextProps* props, dtarnNoteText* text);

// ---- What notes show of other annotations

// Writes the value of a dimension and its tolerance into `text`, as the dimension itself shows
// them. Returns false after it has reported that there is no value.
bool dtarnDimensionGetText(dtarnFile* job, const ZemModelitem* dimension, std::string* text);

// Writes the frame of a geometric tolerance into `text`. Returns false when the host doesn't know
// the tolerance.
bool dtarnGtolGetText(const ZemModelitem* gtol, std::string* text);
