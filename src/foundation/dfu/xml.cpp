#include "foundation/dfu/xml.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstring>
#include <string>
#include <string_view>
#include <utility>

#include "foundation/dfu/token_private.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/text.h"
#include "platform/plat/text.h"

namespace {

constexpr char kByteOrderMark[] = "\xEF\xBB\xBF";
constexpr uint32_t kLastCharacter = 0x10FFFF;
constexpr int32_t kUnknownElement = -1;  // the tag of an unknown element is open

int32_t fail(const dfuFile* file, int32_t code, const char* problem) {
  if (file->readFailed) return DFU_XML_ERROR;  // the error was already reported
  return dpgError(code, 1, "%s in file %s on line %d\n", problem, file->name, file->token.line);
}

bool ends(const char* terminators, int character) {
  return character < 0 || dpgIsSpace(character) || (character && strchr(terminators, character));
}

// Appends a character of the file to the token's text, which is UTF-8. Returns false when the text
// gets too long.
bool append(dfuFile* file, int character) {
  if (!file->token.isLatin1 || character < 0x80) return dfuTokenAppend(file, character);
  const char text[] = {static_cast<char>(character), '\0'};
  char utf8[4];
  const size_t length = dpgCp1252ToUtf8(text, utf8);  // this set has all letters of Latin-1
  return std::all_of(utf8, utf8 + length, [=](char byte) { return dfuTokenAppend(file, byte); });
}

// Appends the next characters to the token's text, up to white space or one of `terminators`.
// Returns the character that ended the word, or -1 at the end of the input.
int readWord(dfuFile* file, const char* terminators) {
  for (;;) {
    const int character = dfuTokenNextChar(file);
    if (ends(terminators, character)) return character;
    if (!append(file, character)) return -1;
  }
}

// Returns the first character that isn't white space: `character`, which was read last, or a later
// one. Returns -1 at the end of the input.
int skipSpace(dfuFile* file, int character) {
  while (character >= 0 && dpgIsSpace(character)) character = dfuTokenNextChar(file);
  return character;
}

int32_t currentNameId(const dfuFile* file) {
  const dfuKeyword* keyword = dfuTokenFindName(file, false);
  return keyword ? keyword->id : 0;
}

// Decodes the reference "&#NUMBER;" or "&#xNUMBER;" at the start of `text`, which ends at
// `textEnd`. Returns its character, or "" for an invalid number; `length` receives the length of
// the reference.
std::string numberedCharacter(const char* text, const char* textEnd, size_t* length) {
  const int base = text[2] == 'x' ? 16 : 10;
  const char* const first = text + (base == 16 ? 3 : 2);
  uint32_t code = 0;
  const auto [end, error] = std::from_chars(first, textEnd, code, base);
  *length = end - text + (*end == ';');
  if (end == first) return "";
  if (!dpgUtf8IsEnabled()) return std::string(1, static_cast<char>(code));
  const bool isSurrogate = code >= 0xD800 && code < 0xE000;
  if (error != std::errc() || code == 0 || code > kLastCharacter || isSurrogate) return "";
  if (code < 0x10000) return plat::ToUtf8(std::u16string(1, static_cast<char16_t>(code)));
  code -= 0x10000;
  const char16_t pair[] = {static_cast<char16_t>(0xD800 | code >> 10),
                           static_cast<char16_t>(0xDC00 | (code & 0x3FF))};
  return plat::ToUtf8({pair, 2});
}

// Replaces the references in the token's text by their characters. This works in place, since no
// character is longer than its reference.
void decodeReferences(dfuFile* file) {
  constexpr struct {
    const char* reference;
    char character;
  } kNamed[] = {{"&quot;", '"'}, {"&apos;", '\''}, {"&amp;", '&'}, {"&lt;", '<'}, {"&gt;", '>'}};

  char* to = file->token.text;
  const char* const end = to + file->token.textLength;
  for (const char* from = to; from < end;) {
    if (from[0] == '&' && from[1] == '#') {
      size_t length;
      const std::string character = numberedCharacter(from, end, &length);
      if (!character.empty()) {
        to = std::copy(character.begin(), character.end(), to);
        from += length;
        continue;
      }
    } else if (from[0] == '&') {
      const auto* named = std::find_if(std::begin(kNamed), std::end(kNamed), [&](const auto& row) {
        return strncmp(from, row.reference, strlen(row.reference)) == 0;
      });
      if (named != std::end(kNamed)) {
        *to++ = named->character;
        from += strlen(named->reference);
        continue;
      }
    }
    *to++ = *from++;
  }
  *to = '\0';
  file->token.textLength = static_cast<int32_t>(to - file->token.text);
}

// Reads the value of an attribute up to the closing quote. Returns false when the input ends
// before.
bool readQuoted(dfuFile* file, int quote) {
  for (;;) {
    const int character = dfuTokenNextChar(file);
    if (character == quote) break;
    if (character < 0 || !append(file, character)) return false;
  }
  decodeReferences(file);
  return true;
}

int32_t readAttribute(dfuFile* file, int first) {
  constexpr char kTerminators[] = "<>=/";
  dfuTokenGiveBack(file, first);
  dfuTokenClear(file);
  int character = skipSpace(file, readWord(file, kTerminators));
  if (character < 0) return fail(file, 2028, "Unexpected end of an attribute");
  if (character != '=') return fail(file, 2027, "Expected '='");
  file->token.id = currentNameId(file);
  snprintf(file->token.attribute, sizeof file->token.attribute, "%s", file->token.text);

  dfuTokenClear(file);
  character = dfuTokenNextChar(file);
  while (character >= 0 && dpgIsSpace(character)) {  // it is part of a value without quotes
    dfuTokenAppend(file, character);
    character = dfuTokenNextChar(file);
  }
  if (character == '"' || character == '\'') {
    dfuTokenClear(file);
    if (readQuoted(file, character)) return DFU_XML_ATTRIBUTE;
    return fail(file, 2028, "Unexpected end of an attribute");
  }
  dfuTokenGiveBack(file, character);
  character = readWord(file, kTerminators);
  if (character < 0) return fail(file, 2028, "Unexpected end of an attribute");
  dfuTokenGiveBack(file, character);
  return DFU_XML_ATTRIBUTE;
}

// Skips a comment whose "<!--" has already been read. Returns 0, or an error code below 0 when the
// input ends before the comment.
int32_t skipComment(dfuFile* file) {
  int dashes = 0;
  for (;;) {
    const int character = dfuTokenNextChar(file);
    if (character < 0) return fail(file, 2021, "Unexpected end of a comment");
    if (character == '>' && dashes >= 2) return 0;
    dashes = character == '-' ? dashes + 1 : 0;
  }
}

// Skips an instruction whose "<?" has already been read. Returns 0, or an error code below 0 when
// the input ends before the instruction.
int32_t skipInstruction(dfuFile* file) {
  int previous = 0;
  for (;;) {
    const int character = dfuTokenNextChar(file);
    if (character < 0) return fail(file, 2022, "Unexpected end of a declaration");
    if (character == '>' && previous == '?') return 0;
    previous = character;
  }
}

// Skips a document type whose "<!DOCTYPE" has already been read. It may contain declarations,
// comments and instructions, such as in <!DOCTYPE order [<!ENTITY maker "a > b">]>. Returns 0, or
// an error code below 0 when the input ends before the document type.
int32_t skipDocumentType(dfuFile* file) {
  int quote = 0;  // the one that ends the current text in quotes
  for (int depth = 1; depth > 0;) {
    int character = dfuTokenNextChar(file);
    if (character < 0) return fail(file, 2022, "Unexpected end of a declaration");
    if (quote) {
      if (character == quote) quote = 0;
    } else if (character == '"' || character == '\'') {
      quote = character;
    } else if (character == '>') {
      depth--;
    } else if (character == '<') {
      int32_t error = 0;
      character = dfuTokenNextChar(file);
      if (character == '!') character = dfuTokenNextChar(file);
      if (character == '?') {
        error = skipInstruction(file);
      } else if (character == '-') {
        dfuTokenNextChar(file);  // the second dash
        error = skipComment(file);
      } else {
        depth++;
      }
      if (error) return error;
    }
  }
  return 0;
}

// Reads the file in the encoding that it declares at its beginning. `declaration` is the text
// between '<' and '>', such as: ?xml version="1.0" encoding="ISO-8859-1"?
void useEncoding(dfuFile* file, const std::string& declaration) {
  constexpr char kQuotes[] = "\"'";
  const size_t name = declaration.find("encoding");
  const size_t quote = declaration.find_first_of(kQuotes, name);
  if (!declaration.starts_with("?xml ") || quote == std::string::npos) return;
  const size_t end = declaration.find_first_of(kQuotes, quote + 1);
  const std::string encoding = dpgLowered(declaration.substr(quote + 1, end - quote - 1));
  file->token.isLatin1 = encoding == "iso-8859-1" || encoding == "windows-1252";
  if (!file->token.isLatin1 && encoding != "utf-8" && encoding != "us-ascii") {
    dpgWarning(1, "[%s] is read as UTF-8, since its encoding \"%s\" isn't supported\n", file->name,
               encoding.c_str());
  }
}

// Appends the characters of a CDATA section to the token's text. Its "<![CDATA[" has already been
// read. Returns 0, or an error code below 0 when the input ends before the section.
int32_t readCharacterData(dfuFile* file) {
  int brackets = 0;
  for (;;) {
    const int character = dfuTokenNextChar(file);
    if (character == '>' && brackets >= 2) break;
    if (character < 0 || !append(file, character)) {
      return fail(file, 2029, "Unexpected end of a text");
    }
    if (character == '&') {  // it begins no reference, so it must survive decodeReferences
      for (const char letter : {'a', 'm', 'p', ';'}) append(file, letter);
    }
    brackets = character == ']' ? brackets + 1 : 0;
  }
  file->token.textLength -= 2;
  file->token.text[file->token.textLength] = '\0';
  return 0;
}

// Reads a comment, a declaration or a CDATA section whose "<!" or "<?" has already been read;
// `mark` is the '!' or '?'. Only a CDATA section adds to the token's text. Returns 0, or an error
// code below 0 when the input ends too early.
int32_t readDeclaration(dfuFile* file, int mark) {
  int character = dfuTokenNextChar(file);
  if (mark == '!' && character == '-') {
    character = dfuTokenNextChar(file);
    if (character == '-') return skipComment(file);
  }
  std::string declaration(1, static_cast<char>(mark));
  // An instruction, such as <?go a > b?>, ends with "?>". For <?xml ...>, '>' alone is enough.
  const auto isEnd = [&] {
    return character == '>' &&
           (mark == '!' || declaration.ends_with('?') || declaration.starts_with("?xml "));
  };
  for (; character >= 0 && !isEnd(); character = dfuTokenNextChar(file)) {
    declaration += static_cast<char>(character);
    if (declaration == "![CDATA[") return readCharacterData(file);
    if (declaration == "!DOCTYPE") return skipDocumentType(file);
  }
  if (character < 0) return fail(file, 2022, "Unexpected end of a declaration");
  useEncoding(file, declaration);
  return 0;
}

int32_t readEndTag(dfuFile* file) {
  dfuTokenClear(file);
  if (skipSpace(file, readWord(file, "<>")) != '>') return fail(file, 2023, "expected '>'");
  file->token.id = currentNameId(file);
  return DFU_XML_END;
}

int32_t readStartTag(dfuFile* file, int first) {
  dfuTokenGiveBack(file, first);
  dfuTokenClear(file);
  const int character = readWord(file, "<>/");
  if (character < 0) return fail(file, 2024, "Unexpected end of a tag");
  file->token.id = currentNameId(file);
  if (character != '>') {
    dfuTokenGiveBack(file, character);
    file->token.openElement = file->token.id ? file->token.id : kUnknownElement;
  }
  return DFU_XML_START;
}

// Reads a start or end tag whose '<' has already been read.
int32_t readTag(dfuFile* file) {
  const int character = dfuTokenNextChar(file);
  if (character < 0) return fail(file, 2024, "Unexpected end of a tag");
  return character == '/' ? readEndTag(file) : readStartTag(file, character);
}

int32_t readSlash(dfuFile* file) {
  if (dfuTokenNextChar(file) != '>') return fail(file, 2026, "Expected '>'");
  file->token.id = std::max(file->token.openElement, 0);
  file->token.openElement = 0;
  return DFU_XML_END;
}

// Removes white space at both ends of the token's text.
void trimText(dfuFile* file) {
  dfuTokenState* token = &file->token;
  while (token->textLength > 0 && dpgIsSpace(token->text[token->textLength - 1])) {
    token->textLength--;
  }
  int32_t first = 0;
  while (first < token->textLength && dpgIsSpace(token->text[first])) first++;
  token->textLength -= first;
  memmove(token->text, token->text + first, token->textLength);
  token->text[token->textLength] = '\0';
}

// Makes a token of the text that was collected between two tags. Returns false when there is none.
bool finishText(dfuFile* file) {
  trimText(file);
  const dfuTokenState& token = file->token;
  if (token.textLength == 0 || strcmp(token.text, kByteOrderMark) == 0) return false;
  char* const secondQuote = token.text[0] == '"' ? strchr(token.text + 1, '"') : nullptr;
  if (secondQuote == token.text + token.textLength - 1) {
    token.text[0] = *secondQuote = ' ';
    trimText(file);
  }
  decodeReferences(file);
  return true;
}

// A text that stands wholly in quotes may have a '<' in them. Returns whether the one that was read
// last is such a character; otherwise it begins a tag. The token's text is what precedes it.
bool isQuotedCharacter(dfuFile* file) {
  const char* text = file->token.text;
  while (dpgIsSpace(*text)) text++;
  if (*text != '"' || strchr(text + 1, '"')) return false;
  const int64_t position = dfuFileTell(file);
  int previous = '<', character = dfuFileReadChar(file);
  const auto isMarkup = [&] { return previous == '<' && strchr("/!?", character); };
  while (character >= 0 && character != '"' && !isMarkup()) {
    previous = std::exchange(character, dfuFileReadChar(file));
  }
  const bool isClosed = character == '"';
  do character = dfuFileReadChar(file);
  while (character >= 0 && dpgIsSpace(character));
  return dfuFileSeek(file, position, SEEK_SET) == 0 && isClosed && character == '<';
}

// Returns whether the text begins with the byte-order mark of UTF-16, which no UTF-8 text has.
bool beginsAsUtf16(std::string_view text) {
  return text.starts_with("\xFF\xFE") || text.starts_with("\xFE\xFF");
}

int32_t endInput(const dfuFile* file) {
  return dfuFileReadFailed(file) ? fail(file, 2029, "Read error") : DFU_XML_END_OF_INPUT;
}

// Reads what stands outside of tags up to the next tag: a text, or this tag if there is no text.
// Comments and declarations are left out.
int32_t readContent(dfuFile* file) {
  bool isTag = std::exchange(file->token.isTagNext, false);
  bool isQuoted = false;  // up to the closing quote, each '<' belongs to the text
  dfuTokenClear(file);
  while (!isTag) {
    const int character = dfuTokenNextChar(file);
    if (character < 0) break;
    if (character == '"') isQuoted = false;
    if (character == '<' && !isQuoted) {
      const int mark = dfuTokenNextChar(file);
      if (mark == '!' || mark == '?') {
        if (const int32_t error = readDeclaration(file, mark)) return error;
        continue;
      }
      dfuTokenGiveBack(file, mark);
      isQuoted = isQuotedCharacter(file);
      isTag = !isQuoted;
    }
    if (!isTag && !append(file, character)) break;
  }
  if (beginsAsUtf16(file->token.text)) {
    return fail(file, 2035, "Text in UTF-16, where only UTF-8 and Latin-1 can be read,");
  }
  const bool isText = finishText(file);
  if (!isTag) return isText ? fail(file, 2029, "Unexpected end of a text") : endInput(file);
  if (!isText) return readTag(file);
  file->token.isTagNext = true;
  return DFU_XML_TEXT;
}

int32_t readXmlToken(dfuFile* file) {
  if (!file->token.openElement) return readContent(file);
  const int character = skipSpace(file, dfuTokenNextChar(file));
  if (character < 0) return endInput(file);
  if (character == '<') return fail(file, 2020, "Unexpected '<'");
  if (character == '/') return readSlash(file);
  if (character != '>') return readAttribute(file, character);
  file->token.openElement = 0;
  return readContent(file);
}

const char* nameOf(const dfuFile* file, int32_t id) {
  for (const dfuKeyword* keyword = file->token.keywords; id && *keyword->name; keyword++) {
    if (keyword->id == id) return keyword->name;
  }
  return "<UNKNOWN>";
}

}  // namespace

dfuFile* dfuXmlFileOpen(const char* name, FILE* stream, uint32_t flags, dfuKeyword* keywords) {
  if (!keywords) return nullptr;
  dfuFile* file = dfuFileOpen(name, stream, flags);
  if (file && !(file->flags & DFU_WRITE)) dfuXmlAttach(file, flags, keywords);
  return file;
}

int dfuXmlAttach(dfuFile* file, uint32_t flags, dfuKeyword* keywords) {
  return dfuTokenAttach(file, DFU_XML, flags, keywords, 1) ? 0 : -1;
}

int32_t dfuXmlTokenRead(dfuFile* file) { return file->token.type = readXmlToken(file); }

const char* dfuXmlTokenName(const dfuFile* file) { return nameOf(file, file->token.id); }

int dfuXmlError(const dfuFile* file, int32_t expectedType, int32_t expectedId) {
  // An element that isn't in the table of names is shown as it stands in the file.
  const bool isUnknownElement = file->token.type == DFU_XML_START && file->token.id == 0;
  const std::string name = isUnknownElement ? file->token.text : dfuXmlTokenName(file);
  const std::string expected = nameOf(file, expectedId);
  std::string message;
  switch (file->token.type) {
    case DFU_XML_END_OF_INPUT:
      message = "Unexpected [EOF]";
      break;
    case DFU_XML_ERROR:
      message = "Read error";
      break;
    case DFU_XML_START:
      message = "Unexpected token <" + name + ">";
      break;
    case DFU_XML_END:
      message = "Unexpected token </" + name + ">";
      break;
    case DFU_XML_ATTRIBUTE:
      message = "Unexpected attribute " + name;
      break;
    case DFU_XML_TEXT:
      message = "Unexpected value";
      break;
  }
  message += std::string(" in file ") + file->name + " on line " + std::to_string(file->token.line);
  switch (expectedType) {
    case DFU_XML_END_OF_INPUT:
      message += " - expected [EOF]";
      break;
    case DFU_XML_START:
      message += " - expected token <" + expected + ">";
      break;
    case DFU_XML_END:
      message += " - expected token </" + expected + ">";
      break;
    case DFU_XML_ATTRIBUTE:
      message += " - expected attribute " + expected;
      break;
    case DFU_XML_TEXT:
      message += " - expected a value";
      break;
  }
  return dpgError(2019, 1, "%s\n", message.c_str());
}
