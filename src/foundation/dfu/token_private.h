// Inside the library: functions that both tokenizers use, for characters with line numbers and for
// the text of the current token.
#pragma once

#include "foundation/dfu/file.h"

// Gives the stream a tokenizer, whose `keywords` are numbered from `firstId` on. `kind` is DFU_XML
// or DFU_PARSER; `flags` are other DFU_... flags for the tokenizer, such as DFU_IGNORE_CASE.
// Returns false when the stream is null or open for writing.
bool dfuTokenAttach(dfuFile* file, uint32_t kind, uint32_t flags, dfuKeyword* keywords,
                    int32_t firstId);

int dfuTokenNextChar(dfuFile* file);  // returns -1 at the end of the input
void dfuTokenGiveBack(dfuFile* file, int character);

void dfuTokenClear(dfuFile* file);
// Appends a character to the token's text. Returns false when the text gets too long, which happens
// only in damaged files.
bool dfuTokenAppend(dfuFile* file, int character);

const dfuKeyword* dfuTokenFindName(const dfuFile* file, bool ignoreCase);  // in the current text
