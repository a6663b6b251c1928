// Converts symbols. What a symbol looks like is given by a definition, which many annotations can
// share. Surface finishes are shown by such symbols, too.
#pragma once

#include "host/interface/zem.h"

struct dtarnAnnotationSetup;
struct dtarnFile;
struct dvfMarkup;

// Converts a symbol of the current model and adds it to the output. Does nothing if the job's
// settings don't ask for symbols, or if this one must be converted later, together with a saved
// view that shows it (item.h). The host calls this function for each symbol; `job` points to a
// dtarnFile, and `status` isn't used. Always returns 0, so that the host goes on to the next
// symbol.
int dtarnFileConvertSymbol(const ZemModelitem* symbol, int status, void* job);

// Draws a symbol, and its leaders (the lines from the symbol to items of the model), into the
// annotation `markup`, which must be new and lie in a plane or on the screen. Uses only the height
// of the text properties in `setup`. Returns false after it has reported that the host doesn't know
// the symbol's position or definition.
bool dtarnFileConvertDtlsyminst(dtarnFile* job, dvfMarkup* markup, const ZemModelitem* symbol,
                                ZemDtlsyminstdata data, const dtarnAnnotationSetup& setup);

// Returns the height of the symbol's texts. If the symbol has a variable size, this can depend on
// the height that its definition gives. If that height isn't greater than `smallest`, it isn't
// used, and the texts are as high as the symbol itself.
double dtarnSymbolGetTextHeight(const dtarnFile* job, ZemDtlsyminstdata data, double smallest);
