// Symbols: drawings that a definition holds and that many annotations may show, such as those of
// surface finishes.
#pragma once

#include "host/interface/zem.h"

struct dtarnAnnotationSetup;
struct dtarnFile;
struct dvfMarkup;

// The host's visits come here. Converts one symbol of the current model, if it is due and wanted, into
// an annotation of the node. `job` is a dtarnFile. 0 to go on.
int dtarnFileConvertSymbol(const ZemModelitem* symbol, int status, void* job);

// Fills a new markup, planar or on the screen, with what the symbol draws and its leaders. Of the text
// properties in `setup` only the height counts. False, reported, when the host doesn't say where or
// what the symbol is.
bool dtarnFileConvertDtlsyminst(dtarnFile* job, dvfMarkup* markup, const ZemModelitem* symbol,
                                ZemDtlsyminstdata data, const dtarnAnnotationSetup& setup);

// How high the symbol's texts are. Symbols of variable height follow that of their definition, if it
// is above `smallest`.
double dtarnSymbolGetTextHeight(const dtarnFile* job, ZemDtlsyminstdata data, double smallest);
