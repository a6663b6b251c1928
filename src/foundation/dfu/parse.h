// A token parser for free-form text on a stream opened for reading: words, numbers, quoted strings
// and single characters, with comments of the caller's choice.
//
// Number the keywords from 257, so that no one is taken for a character. The text of the last token
// is file->token.text, the value of a number file->token.number and integer.
#pragma once

#include "foundation/dfu/file.h"

enum dfuParseToken : int32_t {
  DFU_PARSE_NUMBER = -4,
  DFU_PARSE_STRING = -3,  // a quoted string or a word that is no keyword
  DFU_PARSE_END_OF_INPUT = -2,
  DFU_PARSE_ERROR = -1,
  // 0 to 255: that character; above: a keyword
};

// `whiteSpace`, `wordChars` (the first character of a word) and `separators` (what ends a word) may
// be null for the usual ones. `flags`: DFU_IGNORE_CASE (keywords must be lower case), DFU_ESCAPES,
// DFU_JOIN_STRINGS. `keywords` must outlive the stream.
dfuFile* dfuFileParseOpen(const char* name, FILE* stream, uint32_t flags, const char* whiteSpace,
                          const char* wordChars, const char* separators, dfuKeyword* keywords);
int dfuFileParseAttach(dfuFile* file, uint32_t flags, const char* whiteSpace, const char* wordChars,
                       const char* separators, dfuKeyword* keywords);  // 0 or -1

// Delimiters of one or two characters. `end` null: the end of the line.
void dfuFileParseAddComment(dfuFile* file, const char* start, const char* end);

int32_t dfuFileParseToken(dfuFile* file);
const char* dfuFileParseTokenText(const dfuFile* file);
int32_t dfuFileParseKeyword(const dfuFile* file);  // of the current text, or DFU_PARSE_STRING

int dfuFileParsePushBack(dfuFile* file);              // one token; -1 for a second one
int dfuFileParseExpect(dfuFile* file, int32_t type);  // 0 when the next token is of that type
int dfuFileParseSkip(dfuFile* file);                  // -1 at the end of input or an error

// `count` numbers: 0, or -1 at the first token that isn't one. What was read until then is stored.
// The integer forms also refuse a fraction and what has no place in 32 bits; the plain one stores
// numbers from 2^31 up to 2^32 - 1 as their bits, the exact one refuses them.
int dfuFileParseDoubleArray(dfuFile* file, int32_t count, double* numbers);
int dfuFileParseFloatArray(dfuFile* file, int32_t count, float* numbers);
int dfuFileParseIntArray(dfuFile* file, int32_t count, int32_t* numbers);
int dfuFileParseIntArrayExact(dfuFile* file, int32_t count, int32_t* numbers);
