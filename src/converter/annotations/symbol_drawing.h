// Draws the definition of a symbol, which consists of lines, filled polygons and texts, as meshes
// of a markup.
#pragma once

#include <map>
#include <string>

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfMarkup;

// The symbol that shows the definition.
struct dtarnSymbolData {
  dtarnFile* job;
  dvfMarkup* markup;  // planar or on the screen
  double lines[16];   // matrix from the definition's lines to the model or the screen
  double notes[16];   // the same for its notes, which are in another unit
  bool hasColor;      // the current appearance is the colour of the whole symbol
  // The symbol's own texts, by the names that stand for them in the definition.
  std::map<std::string, std::string> texts;
};

// Reports a failed call of a host function about symbols.
void dtarnSymbolWarn(const char* function, int status);

void dtarnSymbolReadTexts(ZemDtlsyminstdata data, std::map<std::string, std::string>* texts);

// Draws the whole definition, except the groups that the symbol doesn't show.
void dtarnSymbolDraw(const dtarnSymbolData& symbol, const ZemModelitem* item,
                     const ZemModelitem* definition);
