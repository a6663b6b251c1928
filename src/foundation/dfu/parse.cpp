#include "foundation/dfu/parse.h"

#include <cctype>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "foundation/dfu/file_private.h"
#include "foundation/dfu/token_private.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/text.h"

namespace {

#define WHITE_SPACE " \t\n\r\x1a\f"
constexpr char kWhiteSpace[] = WHITE_SPACE;
constexpr char kWordChars[] = "/\\abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";
constexpr char kSeparators[] = ",{}()=" WHITE_SPACE;

enum CharacterClass : uint8_t {
  CLASS_SPACE = 0x1,
  CLASS_WORD = 0x2,
  CLASS_SEPARATOR = 0x4,
  CLASS_COMMENT = 0x8,
};

void mark(dfuFile* file, const char* characters, CharacterClass flag) {
  for (; *characters; characters++) file->token.classes[static_cast<uint8_t>(*characters)] |= flag;
}

bool is(const dfuFile* file, int character, CharacterClass flag) {
  return character >= 0 && (file->token.classes[character] & flag);
}

// Reads the next character and returns true if it is `wanted`. Otherwise leaves it to be read again
// and returns false.
bool take(dfuFile* file, char wanted) {
  const int character = dfuTokenNextChar(file);
  if (character == static_cast<uint8_t>(wanted)) return true;
  dfuTokenGiveBack(file, character);
  return false;
}

bool isSign(int character) { return character == '+' || character == '-'; }

// A text can have several styles of comments, such as those from a '#' to the end of the line. Each
// style has an index from 0. Returns the index of the style whose opening delimiter begins with
// `character`, and reads the rest of the delimiter. Returns -1 when no comment begins here.
int32_t findComment(dfuFile* file, int character) {
  if (!is(file, character, CLASS_COMMENT)) return -1;
  for (int32_t i = file->token.commentCount - 1; i >= 0; i--) {
    const char* start = file->token.commentStarts[i];
    if (character == static_cast<uint8_t>(start[0]) && (!start[1] || take(file, start[1]))) {
      return i;
    }
  }
  return -1;
}

void skipComment(dfuFile* file, const char* end) {
  int character;
  while ((character = dfuTokenNextChar(file)) >= 0) {
    if (character == static_cast<uint8_t>(end[0]) && (!end[1] || take(file, end[1]))) return;
  }
}

// Skips white space and comments. Returns the next character, or -1 at the end of the input.
int nextSignificantChar(dfuFile* file) {
  for (;;) {
    const int character = dfuTokenNextChar(file);
    if (character < 0) return -1;
    const int32_t comment = findComment(file, character);
    if (comment >= 0) {
      skipComment(file, file->token.commentEnds[comment]);
    } else if (!is(file, character, CLASS_SPACE)) {
      return character;
    }
  }
}

// ---- Quoted strings

// Returns the next character of a quoted string. CR LF and a single CR are read as a line feed.
int nextStringChar(dfuFile* file) {
  const int character = dfuTokenNextChar(file);
  if (character != '\r') return character;
  take(file, '\n');
  return '\n';
}

// Reads the next digit of a numbered escape such as "\x41", and returns its value. `base` is 16 or
// 8. For any other character, reports error `code`, returns -1 and leaves the character to be read
// again.
int escapeDigit(dfuFile* file, int base, int32_t code, const char* message) {
  const int character = dfuTokenNextChar(file);
  const int digit = dpgHexDigit(character);
  if (digit >= 0 && digit < base) return digit;
  dfuTokenGiveBack(file, character);
  return dpgError(code, 2, "%s", message);
}

// Reads the rest of a numbered escape such as "\0x41" or "\101", whose first digit was already
// read. Returns the character for which the escape stands. Returns -1 for a damaged escape, which
// is then left out of the text.
int numberedEscape(dfuFile* file, int first) {
  if (take(file, 'x') || take(file, 'X')) {
    const int high = escapeDigit(file, 16, 2005, "Error in hex string.\n");
    const int low = high < 0 ? -1 : escapeDigit(file, 16, 2006, "Error in hex string.\n");
    return low < 0 ? -1 : high * 16 + low;
  }
  if (first > '7') return dpgError(2009, 2, "Error in octal string.\n");
  const int middle = escapeDigit(file, 8, 2008, "Error in octal string.");
  const int low = middle < 0 ? -1 : escapeDigit(file, 8, 2007, "Error in octal string");
  return low < 0 ? -1 : ((first - '0') * 64 + middle * 8 + low) & 0xFF;
}

// Reads the rest of an escape such as "\n", whose backslash was already read. Returns the character
// for which the escape stands, or -1 when it stands for none.
int readEscape(dfuFile* file) {
  const int character = nextStringChar(file);
  switch (character) {
    case -1:
    case '\n':
      return -1;
    case '"':
    case '\\':
      return character;
    case 'b':
      return '\b';
    case 'n':
      return '\n';
    case 'r':
      return '\r';
    case 't':
      return '\t';
  }
  if (isdigit(character)) return numberedEscape(file, character);
  dpgError(2010, 2, "Unknown \\ directive.\n");
  return character;
}

int32_t readString(dfuFile* file) {
  for (;;) {
    int character = nextStringChar(file);
    if (character < 0) return DFU_PARSE_ERROR;
    if (character == '"') {
      if (!(file->flags & DFU_JOIN_STRINGS)) return DFU_PARSE_STRING;
      character = nextSignificantChar(file);
      if (character == '"') continue;
      dfuTokenGiveBack(file, character);
      return DFU_PARSE_STRING;
    }
    if (character == '\\' && (file->flags & DFU_ESCAPES)) {
      character = readEscape(file);
      if (character < 0) continue;
    }
    if (!dfuTokenAppend(file, character)) return DFU_PARSE_ERROR;
  }
}

// ---- Numbers

// Reads a number character by character, and decides for each whether it still belongs to the
// number.
class NumberScanner {
 public:
  // Decides whether `character` continues the number that is being read. If so, returns the
  // character to append to the number's text. Returns 0 when the number has ended before it.
  char accept(int character) {
    const bool afterZero = length_ == 1 && last_ == '0';
    const bool afterExponent = last_ == 'e' || last_ == 'E';
    char taken = 0;
    if (isdigit(character) || (length_ == 0 && isSign(character))) {
      taken = static_cast<char>(character);
    } else if (isHex) {
      if (isxdigit(character)) taken = static_cast<char>(character);
    } else if (afterZero && (character == 'x' || character == 'X')) {
      taken = 'x';
      isHex = true;
    } else if (!hasExponent_ && (character == 'e' || character == 'E')) {
      taken = static_cast<char>(character);
      hasExponent_ = true;
    } else if (!hasExponent_ && hasPoint_ && character == 'D') {
      taken = 'e';
      hasExponent_ = true;
    } else if (!hasPoint_ && character == '.') {
      taken = '.';
      hasPoint_ = true;
    } else if (hasExponent_ && afterExponent && isSign(character)) {
      taken = static_cast<char>(character);
    }
    if (taken) {
      last_ = taken;
      length_++;
    }
    return taken;
  }

  bool isHex = false;

 private:
  bool hasPoint_ = false;
  bool hasExponent_ = false;
  char last_ = 0;
  int length_ = 0;
};

// Returns true when `text` begins with a digit, which may follow a sign, a decimal point or both.
bool startsNumber(const char* text) {
  if (isSign(*text)) text++;
  if (*text == '.') text++;
  return isdigit(static_cast<uint8_t>(*text));
}

// Converts a number to a 32-bit integer: rounds it towards zero and keeps the low 32 bits, so that
// 4294967295 becomes -1.
int32_t truncate(double number) {
  if (!(std::fabs(number) < 0x1p63)) return 0;  // doesn't fit into 64 bits
  return static_cast<int32_t>(static_cast<int64_t>(number));
}

int32_t readNumber(dfuFile* file, int character) {
  NumberScanner scanner;
  while (character >= 0) {
    const char taken = scanner.accept(character);
    if (!taken) break;
    if (!dfuTokenAppend(file, taken)) return DFU_PARSE_ERROR;
    character = dfuTokenNextChar(file);
  }
  dfuTokenGiveBack(file, character);

  dfuTokenState* token = &file->token;
  if (scanner.isHex) {
    const uint32_t value = static_cast<uint32_t>(strtoul(token->text + 2, nullptr, 16));
    token->integer = static_cast<int32_t>(value);
    token->number = value;
    return DFU_PARSE_NUMBER;
  }
  if (!startsNumber(token->text)) {
    return token->textLength == 1 ? token->text[0] : +DFU_PARSE_STRING;
  }
  token->number = strtod(token->text, nullptr);
  token->integer = truncate(token->number);
  return DFU_PARSE_NUMBER;
}

// ---- Words

int32_t readWord(dfuFile* file, int character) {
  do {
    if (!dfuTokenAppend(file, character)) return DFU_PARSE_ERROR;
    character = dfuTokenNextChar(file);
  } while (character >= 0 && !is(file, character, CLASS_SEPARATOR));
  dfuTokenGiveBack(file, character);
  return dfuFileParseKeyword(file);
}

int32_t readToken(dfuFile* file) {
  const int character = nextSignificantChar(file);
  dfuTokenClear(file);
  if (character < 0) return dfuFileReadFailed(file) ? DFU_PARSE_ERROR : DFU_PARSE_END_OF_INPUT;
  if (character == '"') return readString(file);
  if (isdigit(character) || isSign(character) || character == '.') {
    return readNumber(file, character);
  }
  if (is(file, character, CLASS_WORD)) return readWord(file, character);
  dfuTokenAppend(file, character);
  return character;
}

// Reads `count` numbers and passes each to `store` with its index. Returns false at the first token
// that isn't a number, or when `store` returns false because the number doesn't fit.
template <class Store>
bool readNumbers(dfuFile* file, int32_t count, Store store) {
  for (int32_t i = 0; i < count; i++) {
    if (dfuFileParseToken(file) != DFU_PARSE_NUMBER || !store(i, file->token)) return false;
  }
  return true;
}

}  // namespace

dfuFile* dfuFileParseOpen(const char* name, FILE* stream, uint32_t flags, const char* whiteSpace,
                          const char* wordChars, const char* separators, dfuKeyword* keywords) {
  if (!keywords) return nullptr;
  dfuFile* file = dfuFileOpen(name, stream, flags);
  if (!file) return nullptr;
  if (dfuFileParseAttach(file, flags, whiteSpace, wordChars, separators, keywords) == 0) {
    return file;
  }
  dfuFileClose(file);
  return nullptr;
}

int dfuFileParseAttach(dfuFile* file, uint32_t flags, const char* whiteSpace, const char* wordChars,
                       const char* separators, dfuKeyword* keywords) {
  if (!dfuTokenAttach(file, DFU_PARSER, flags, keywords, 257)) return -1;
  file->token.classes = static_cast<uint8_t*>(dpgCalloc(256, 1));
  mark(file, whiteSpace ? whiteSpace : kWhiteSpace, CLASS_SPACE);
  mark(file, wordChars ? wordChars : kWordChars, CLASS_WORD);
  mark(file, separators ? separators : kSeparators, CLASS_SEPARATOR);
  if (!(file->flags & DFU_IGNORE_CASE)) return 0;
  for (const dfuKeyword* keyword = keywords; *keyword->name; keyword++) {
    for (const char* c = keyword->name; *c; c++) {
      if (*c >= 'A' && *c <= 'Z') {
        dpgFatal("Found upper case letter in dfu case insensitive token\n");
      }
    }
  }
  return 0;
}

void dfuFileParseAddComment(dfuFile* file, const char* start, const char* end) {
  if (!start || !*start) return;
  if (!end || !*end) end = "\n";
  if (strlen(start) > 2) {
    dpgFatal("Invalid start comment given to dfuFileParseAddComment - too long\n");
  }
  if (strlen(end) > 2) {
    dpgFatal("Invalid end comment given to dfuFileParseAddComment - too long\n");
  }
  dfuTokenState* token = &file->token;
  const int32_t index = token->commentCount++;
  const size_t size = 2 * static_cast<size_t>(token->commentCount);
  token->commentStarts = static_cast<char(*)[2]>(dpgRealloc(token->commentStarts, size));
  token->commentEnds = static_cast<char(*)[2]>(dpgRealloc(token->commentEnds, size));
  memcpy(token->commentStarts[index], start, 2);  // the second may be the terminating zero
  memcpy(token->commentEnds[index], end, 2);
  token->classes[static_cast<uint8_t>(*start)] |= CLASS_COMMENT;
}

int32_t dfuFileParseToken(dfuFile* file) {
  if (file->flags & DFU_TOKEN_HELD) {
    file->flags &= ~DFU_TOKEN_HELD;
    return file->token.type;
  }
  return file->token.type = readToken(file);
}

const char* dfuFileParseTokenText(const dfuFile* file) {
  if (file->token.type == DFU_PARSE_END_OF_INPUT) return "PARSER_EOF";
  if (file->token.type == DFU_PARSE_ERROR) return "PARSER_ERROR";
  return file->token.text;
}

int32_t dfuFileParseKeyword(const dfuFile* file) {
  const dfuKeyword* keyword = dfuTokenFindName(file, file->flags & DFU_IGNORE_CASE);
  return keyword ? keyword->id : +DFU_PARSE_STRING;
}

int dfuFileParsePushBack(dfuFile* file) {
  if (file->flags & DFU_TOKEN_HELD) return -1;
  file->flags |= DFU_TOKEN_HELD;
  return 0;
}

int dfuFileParseExpect(dfuFile* file, int32_t type) {
  return dfuStatus(dfuFileParseToken(file) == type);
}

int dfuFileParseSkip(dfuFile* file) {
  const int32_t type = dfuFileParseToken(file);
  return dfuStatus(type != DFU_PARSE_END_OF_INPUT && type != DFU_PARSE_ERROR);
}

int dfuFileParseDoubleArray(dfuFile* file, int32_t count, double* numbers) {
  return dfuStatus(readNumbers(file, count, [&](int32_t i, const dfuTokenState& token) {
    numbers[i] = token.number;
    return true;
  }));
}

int dfuFileParseFloatArray(dfuFile* file, int32_t count, float* numbers) {
  return dfuStatus(readNumbers(file, count, [&](int32_t i, const dfuTokenState& token) {
    numbers[i] = static_cast<float>(token.number);
    return true;
  }));
}

int dfuFileParseIntArray(dfuFile* file, int32_t count, int32_t* numbers) {
  return dfuStatus(readNumbers(file, count, [&](int32_t i, const dfuTokenState& token) {
    numbers[i] = truncate(token.number);
    return token.number == std::trunc(token.number) && token.number >= INT32_MIN &&
           token.number <= UINT32_MAX;
  }));
}

int dfuFileParseIntArrayExact(dfuFile* file, int32_t count, int32_t* numbers) {
  return dfuStatus(readNumbers(file, count, [&](int32_t i, const dfuTokenState& token) {
    numbers[i] = token.integer;
    return token.number == token.integer;
  }));
}
