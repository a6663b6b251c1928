// Inside the library: what the two tokenizers share, bytes with line numbers and the text of the
// current token.
#pragma once

#include "foundation/dfu/file.h"

// Gives the stream a fresh token state for `keywords`, which are numbered from `firstId`. `kind` is
// DFU_XML or DFU_PARSER. False when the stream can't have one.
bool dfuTokenAttach(dfuFile* file, uint32_t kind, uint32_t flags, dfuKeyword* keywords,
                    int32_t firstId);

int dfuTokenNextChar(dfuFile* file);  // -1 at the end
void dfuTokenGiveBack(dfuFile* file, int character);

void dfuTokenClear(dfuFile* file);
// False when the text is longer than that of any honest file.
bool dfuTokenAppend(dfuFile* file, int character);

const dfuKeyword* dfuTokenFindName(const dfuFile* file, bool ignoreCase);  // of the current text
