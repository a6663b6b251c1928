// A tokenizer for free-form text: words, numbers, quoted strings and single characters, with
// comment delimiters that the caller chooses.
//
// Number the keywords from 257 on, since smaller token types stand for characters. The text of the
// last token is in file->token.text; the value of a number is in file->token.number and
// file->token.integer.
#pragma once

#include "foundation/dfu/file.h"

enum dfuParseToken : int32_t {
  DFU_PARSE_NUMBER = -4,
  DFU_PARSE_STRING = -3,  // a quoted string, or a word that isn't a keyword
  DFU_PARSE_END_OF_INPUT = -2,
  DFU_PARSE_ERROR = -1,
  // A token type from 0 to 255 is the code of a single character. A greater one is the number of a
  // keyword.
};

// Opens a stream and its tokenizer. `whiteSpace` lists the characters that separate tokens,
// `wordChars` those that can begin a word and `separators` those that end a word; null stands for
// the usual ones. `flags` may be DFU_IGNORE_CASE (then write keywords in lower case), DFU_ESCAPES
// and DFU_JOIN_STRINGS. `keywords` must stay valid as long as the stream.
dfuFile* dfuFileParseOpen(const char* name, FILE* stream, uint32_t flags, const char* whiteSpace,
                          const char* wordChars, const char* separators, dfuKeyword* keywords);
int dfuFileParseAttach(dfuFile* file, uint32_t flags, const char* whiteSpace, const char* wordChars,
                       const char* separators, dfuKeyword* keywords);  // returns 0 or -1

// Makes the tokenizer skip comments between `start` and `end`, which have one or two characters
// each. With a null `end`, such a comment ends with its line.
void dfuFileParseAddComment(dfuFile* file, const char* start, const char* end);

int32_t dfuFileParseToken(dfuFile* file);
const char* dfuFileParseTokenText(const dfuFile* file);
int32_t dfuFileParseKeyword(const dfuFile* file);  // keyword in the text, or DFU_PARSE_STRING

int dfuFileParsePushBack(dfuFile* file);  // puts back the last token; -1 when that was done already
int dfuFileParseExpect(dfuFile* file, int32_t type);  // returns 0 when the next token has that type
int dfuFileParseSkip(dfuFile* file);  // returns -1 at the end of the input or after an error

// Reads `count` numbers. Returns 0, or -1 at the first token that isn't a number; the numbers
// before it are stored. The integer functions also fail for a fraction and for a number that
// doesn't fit into 32 bits. dfuFileParseIntArray accepts 2^31 to 2^32 - 1 and stores their bits;
// dfuFileParseIntArrayExact fails for them.
int dfuFileParseDoubleArray(dfuFile* file, int32_t count, double* numbers);
int dfuFileParseFloatArray(dfuFile* file, int32_t count, float* numbers);
int dfuFileParseIntArray(dfuFile* file, int32_t count, int32_t* numbers);
int dfuFileParseIntArrayExact(dfuFile* file, int32_t count, int32_t* numbers);
