// What the definition of a symbol draws: lines, filled polygons and texts, as meshes of a markup.
#pragma once

#include <map>
#include <string>

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfMarkup;

// A symbol that shows the definition.
struct dtarnSymbolData {
  dtarnFile* job;
  dvfMarkup* markup;  // planar or on the screen
  double lines[16];   // from the definition's lines to the model or the screen
  double notes[16];   // the same for its notes, which have another unit
  bool hasColor;      // of its own, the current appearance, for all of it
  std::map<std::string, std::string> texts;  // by the prompts that stand for them
};

// For calls of the host about symbols that fail.
void dtarnSymbolWarn(const char* function, int status);

void dtarnSymbolReadTexts(ZemDtlsyminstdata data, std::map<std::string, std::string>* texts);

// All of the definition but the groups that the symbol doesn't show.
void dtarnSymbolDraw(const dtarnSymbolData& symbol, const ZemModelitem* item,
                     const ZemModelitem* definition);
