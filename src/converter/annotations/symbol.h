// Symbols: drawings that are given by a definition. Many annotations can show the same definition,
// among them surface finishes.
#pragma once

#include "host/interface/zem.h"

struct dtarnAnnotationSetup;
struct dtarnFile;
struct dvfMarkup;

// Converts a symbol of the current model to an annotation of the model's node, if the recipe wants
// it and it isn't deferred (item.h). Serves as the action of a host visit; `job` is a dtarnFile.
// Returns 0 to continue the visit.
int dtarnFileConvertSymbol(const ZemModelitem* symbol, int status, void* job);

// Fills a new markup, planar or on the screen, with the symbol's drawing and its leaders. Of the
// text properties in `setup` only the height is used. Returns false after it has reported that the
// host doesn't know the symbol's place or definition.
bool dtarnFileConvertDtlsyminst(dtarnFile* job, dvfMarkup* markup, const ZemModelitem* symbol,
                                ZemDtlsyminstdata data, const dtarnAnnotationSetup& setup);

// Returns the height of the symbol's texts. For a symbol of variable height it depends on the
// height of the definition, if that is above `smallest`.
double dtarnSymbolGetTextHeight(const dtarnFile* job, ZemDtlsyminstdata data, double smallest);
