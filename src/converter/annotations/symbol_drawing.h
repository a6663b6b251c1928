// Draws the definition of a symbol, which consists of lines, filled polygons and texts, as meshes
// of a markup.
#pragma once

#include <map>
#include <string>

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfMarkup;

// A symbol whose definition is to be drawn, and where and how to draw it.
struct dtarnSymbolData {
  dtarnFile* job;
  dvfMarkup* markup;  // planar or on the screen
  double lines[16];   // matrix from the definition's lines to the model or the screen
  double notes[16];   // the same for its notes, which are in another unit
  bool hasColor;      // the current appearance is the colour of the whole symbol
  // The texts that this symbol shows for the names in its definition, such as "M6" for "SIZE".
  std::map<std::string, std::string> texts;
};

// Warns that a host function for symbols has failed with this status.
void dtarnSymbolWarn(const char* function, int status);

void dtarnSymbolReadTexts(ZemDtlsyminstdata data, std::map<std::string, std::string>* texts);

// Draws a symbol as its definition describes it, without the groups of lines and texts that this
// symbol doesn't show. `item` is the symbol.
void dtarnSymbolDraw(const dtarnSymbolData& symbol, const ZemModelitem* item,
                     const ZemModelitem* definition);
