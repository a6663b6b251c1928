#include "foundation/dfu/parse.h"

#include <cctype>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "foundation/dfu/token_private.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"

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

void Mark(dfuFile* file, const char* characters, CharacterClass flag) {
  for (; *characters; ++characters) file->token.classes[static_cast<uint8_t>(*characters)] |= flag;
}

bool Is(const dfuFile* file, int character, CharacterClass flag) {
  return character >= 0 && (file->token.classes[character] & flag);
}

// Takes the next character if it is `wanted`.
bool Take(dfuFile* file, char wanted) {
  const int character = dfuTokenNextChar(file);
  if (character == static_cast<uint8_t>(wanted)) return true;
  dfuTokenGiveBack(file, character);
  return false;
}

bool IsSign(int character) { return character == '+' || character == '-'; }

// The number of the comment that starts with `character`, -1 when none does.
int32_t FindComment(dfuFile* file, int character) {
  if (!Is(file, character, CLASS_COMMENT)) return -1;
  for (int32_t i = file->token.commentCount - 1; i >= 0; --i) {
    const char* start = file->token.commentStarts[i];
    if (character == static_cast<uint8_t>(start[0]) && (!start[1] || Take(file, start[1]))) {
      return i;
    }
  }
  return -1;
}

void SkipComment(dfuFile* file, const char* end) {
  int character;
  while ((character = dfuTokenNextChar(file)) >= 0) {
    if (character == static_cast<uint8_t>(end[0]) && (!end[1] || Take(file, end[1]))) return;
  }
}

// The next character behind white space and comments; -1 at the end of input.
int NextSignificantChar(dfuFile* file) {
  for (;;) {
    const int character = dfuTokenNextChar(file);
    if (character < 0) return -1;
    const int32_t comment = FindComment(file, character);
    if (comment >= 0) {
      SkipComment(file, file->token.commentEnds[comment]);
    } else if (!Is(file, character, CLASS_SPACE)) {
      return character;
    }
  }
}

// ---- Quoted strings

// Line ends in a string are single line feeds.
int NextStringChar(dfuFile* file) {
  const int character = dfuTokenNextChar(file);
  if (character != '\r') return character;
  Take(file, '\n');
  return '\n';
}

// The next digit of an escape, or -1 after error `code`; then the character is read again.
int EscapeDigit(dfuFile* file, int base, int32_t code, const char* message) {
  const int character = dfuTokenNextChar(file);
  int digit = -1;
  if (character >= '0' && character <= '9') digit = character - '0';
  if (isxdigit(character) && digit < 0) digit = tolower(character) - 'a' + 10;
  if (digit >= 0 && digit < base) return digit;
  dfuTokenGiveBack(file, character);
  return dpgError(code, 2, "%s", message);
}

// "\0x41" or "\101", behind the first digit. -1 when damaged: such an escape is left out.
int NumberedEscape(dfuFile* file, int first) {
  if (Take(file, 'x') || Take(file, 'X')) {
    const int high = EscapeDigit(file, 16, 2005, "Error in hex string.\n");
    const int low = high < 0 ? -1 : EscapeDigit(file, 16, 2006, "Error in hex string.\n");
    return low < 0 ? -1 : high * 16 + low;
  }
  if (first > '7') return dpgError(2009, 2, "Error in octal string.\n");
  const int middle = EscapeDigit(file, 8, 2008, "Error in octal string.");
  const int low = middle < 0 ? -1 : EscapeDigit(file, 8, 2007, "Error in octal string");
  return low < 0 ? -1 : ((first - '0') * 64 + middle * 8 + low) & 0xFF;
}

// What stands for the escape behind a backslash; -1 for nothing.
int ReadEscape(dfuFile* file) {
  const int character = NextStringChar(file);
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
  if (isdigit(character)) return NumberedEscape(file, character);
  dpgError(2010, 2, "Unknown \\ directive.\n");
  return character;
}

int32_t ReadString(dfuFile* file) {
  for (;;) {
    int character = NextStringChar(file);
    if (character < 0) return DFU_PARSE_ERROR;
    if (character == '"') {
      if (!(file->flags & DFU_JOIN_STRINGS)) return DFU_PARSE_STRING;
      character = NextSignificantChar(file);
      if (character == '"') continue;
      dfuTokenGiveBack(file, character);
      return DFU_PARSE_STRING;
    }
    if (character == '\\' && (file->flags & DFU_ESCAPES)) {
      character = ReadEscape(file);
      if (character < 0) continue;
    }
    if (!dfuTokenAppend(file, character)) return DFU_PARSE_ERROR;
  }
}

// ---- Numbers

// Decides character by character what still belongs to a number.
class NumberScanner {
 public:
  // The character as it is stored, 0 when the number ends before it.
  char accept(int character) {
    const bool afterZero = length_ == 1 && last_ == '0';
    const bool afterExponent = last_ == 'e' || last_ == 'E';
    char taken = 0;
    if (isdigit(character) || (length_ == 0 && IsSign(character))) {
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
    } else if (hasExponent_ && afterExponent && IsSign(character)) {
      taken = static_cast<char>(character);
    }
    if (taken) {
      last_ = taken;
      ++length_;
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

// True for a digit behind at most a sign and a point.
bool StartsNumber(const char* text) {
  if (IsSign(*text)) ++text;
  if (*text == '.') ++text;
  return isdigit(static_cast<uint8_t>(*text));
}

// Towards zero, keeping the low 32 bits.
int32_t Truncate(double number) {
  if (!(std::fabs(number) < 9.2e18)) return 0;
  return static_cast<int32_t>(static_cast<int64_t>(number));
}

int32_t ReadNumber(dfuFile* file, int character) {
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
  if (!StartsNumber(token->text)) {
    return token->textLength == 1 ? token->text[0] : +DFU_PARSE_STRING;
  }
  token->number = strtod(token->text, nullptr);
  token->integer = Truncate(token->number);
  return DFU_PARSE_NUMBER;
}

// ---- Words

int32_t ReadWord(dfuFile* file, int character) {
  do {
    if (!dfuTokenAppend(file, character)) return DFU_PARSE_ERROR;
    character = dfuTokenNextChar(file);
  } while (character >= 0 && !Is(file, character, CLASS_SEPARATOR));
  dfuTokenGiveBack(file, character);
  return dfuFileParseKeyword(file);
}

int32_t ReadToken(dfuFile* file) {
  const int character = NextSignificantChar(file);
  dfuTokenClear(file);
  if (character < 0) return dfuFileReadFailed(file) ? DFU_PARSE_ERROR : DFU_PARSE_END_OF_INPUT;
  if (character == '"') return ReadString(file);
  if (isdigit(character) || IsSign(character) || character == '.') {
    return ReadNumber(file, character);
  }
  if (Is(file, character, CLASS_WORD)) return ReadWord(file, character);
  dfuTokenAppend(file, character);
  return character;
}

// Stores each of `count` numbers with `store`, which answers whether it fitted.
template <class Store>
int ReadNumbers(dfuFile* file, int32_t count, Store store) {
  for (int32_t i = 0; i < count; ++i) {
    if (dfuFileParseToken(file) != DFU_PARSE_NUMBER || !store(i, file->token)) return -1;
  }
  return 0;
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
  if (dfuTokenAttach(file, DFU_PARSER, flags, keywords) != 0) return -1;
  if (flags & DFU_LOCALE) dfuFileForceNumericLocale(file);
  file->token.classes = static_cast<uint8_t*>(dpgCalloc(256, 1));
  Mark(file, whiteSpace ? whiteSpace : kWhiteSpace, CLASS_SPACE);
  Mark(file, wordChars ? wordChars : kWordChars, CLASS_WORD);
  Mark(file, separators ? separators : kSeparators, CLASS_SEPARATOR);
  if (!(file->flags & DFU_IGNORE_CASE)) return 0;
  for (const dfuKeyword* keyword = keywords; *keyword->name; ++keyword) {
    for (const char* c = keyword->name; *c; ++c) {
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
  return file->token.type = ReadToken(file);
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
  return dfuFileParseToken(file) == type ? 0 : -1;
}

int dfuFileParseSkip(dfuFile* file) {
  const int32_t type = dfuFileParseToken(file);
  return type == DFU_PARSE_END_OF_INPUT || type == DFU_PARSE_ERROR ? -1 : 0;
}

int dfuFileParseDoubleArray(dfuFile* file, int32_t count, double* numbers) {
  return ReadNumbers(file, count, [&](int32_t i, const dfuTokenState& token) {
    numbers[i] = token.number;
    return true;
  });
}

int dfuFileParseFloatArray(dfuFile* file, int32_t count, float* numbers) {
  return ReadNumbers(file, count, [&](int32_t i, const dfuTokenState& token) {
    numbers[i] = static_cast<float>(token.number);
    return true;
  });
}

int dfuFileParseIntArray(dfuFile* file, int32_t count, int32_t* numbers) {
  return ReadNumbers(file, count, [&](int32_t i, const dfuTokenState& token) {
    numbers[i] = Truncate(token.number);
    return token.number == std::trunc(token.number) && token.number >= INT32_MIN &&
           token.number <= UINT32_MAX;
  });
}

int dfuFileParseIntArrayExact(dfuFile* file, int32_t count, int32_t* numbers) {
  return ReadNumbers(file, count, [&](int32_t i, const dfuTokenState& token) {
    numbers[i] = token.integer;
    return token.number == token.integer;
  });
}
