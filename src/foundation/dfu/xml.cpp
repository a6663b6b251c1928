#include "foundation/dfu/xml.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>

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

int32_t currentNameId(const dfuFile* file) {
  const dfuKeyword* keyword = dfuTokenFindName(file, false);
  return keyword ? keyword->id : 0;
}

// Decodes the reference "&#NUMBER;" at the start of `text`. Returns its character, or "" for an
// invalid number; `length` receives the length of the reference.
std::string numberedCharacter(const char* text, size_t* length) {
  const char* digit = text + 2;
  uint32_t code = 0;
  for (; *digit >= '0' && *digit <= '9'; digit++) {
    code = std::min<uint32_t>(code * 10 + (*digit - '0'), kLastCharacter + 1);
  }
  *length = digit - text + (*digit == ';');
  if (digit == text + 2) return "";
  if (!dpgUtf8IsEnabled()) return std::string(1, static_cast<char>(code));
  if (code == 0 || code > kLastCharacter || (code >= 0xD800 && code < 0xE000)) return "";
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
  } kNamed[] = {{"&quot;", '"'}, {"&amp;", '&'}, {"&lt;", '<'}, {"&gt;", '>'}};

  char* to = file->token.text;
  for (const char* from = to; from < file->token.text + file->token.textLength;) {
    if (from[0] == '&' && from[1] == '#') {
      size_t length;
      const std::string character = numberedCharacter(from, &length);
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
bool readQuoted(dfuFile* file) {
  for (;;) {
    const int character = dfuTokenNextChar(file);
    if (character == '"') break;
    if (character < 0 || !append(file, character)) return false;
  }
  decodeReferences(file);
  file->token.isDecoded = true;
  return true;
}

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

// Reads a text between tags, whose first character has already been read. Returns the token's type.
int32_t readText(dfuFile* file, int first) {
  dfuTokenClear(file);
  file->token.isDecoded = false;
  int character = first;
  if (character == '"') {
    if (!readQuoted(file)) return fail(file, 2029, "Unexpected end of a text");
  } else {
    while (character >= 0 && character != '<' && character != '>' && append(file, character)) {
      character = dfuTokenNextChar(file);
    }
    if (character != '<' && character != '>') return fail(file, 2029, "Unexpected end of a text");
    dfuTokenGiveBack(file, character);
  }
  trimText(file);
  return DFU_XML_TEXT;
}

int32_t readAttribute(dfuFile* file, int first) {
  constexpr char kTerminators[] = "<>=/";
  dfuTokenGiveBack(file, first);
  dfuTokenClear(file);
  int character = readWord(file, kTerminators);
  if (character < 0) return fail(file, 2028, "Unexpected end of an attribute");
  if (character != '=') return fail(file, 2027, "Expected '='");
  file->token.id = currentNameId(file);
  snprintf(file->token.attribute, sizeof file->token.attribute, "%s", file->token.text);

  dfuTokenClear(file);
  character = dfuTokenNextChar(file);
  if (character == '"') {
    if (readQuoted(file)) return DFU_XML_ATTRIBUTE;
    return fail(file, 2028, "Unexpected end of an attribute");
  }
  if (dpgIsSpace(character)) {  // this white space is part of the value
    dfuTokenAppend(file, character);
  } else {
    dfuTokenGiveBack(file, character);
  }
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

// Skips a comment or a declaration whose "<!" or "<?" has already been read; `mark` is the '!' or
// '?'. Returns 0, or an error code below 0 when the input ends too early.
int32_t skipDeclaration(dfuFile* file, int mark) {
  int character = dfuTokenNextChar(file);
  if (mark == '!' && character == '-') {
    character = dfuTokenNextChar(file);
    if (character == '-') return skipComment(file);
  }
  std::string declaration(1, static_cast<char>(mark));
  for (; character >= 0 && character != '>'; character = dfuTokenNextChar(file)) {
    declaration += static_cast<char>(character);
  }
  if (character < 0) return fail(file, 2022, "Unexpected end of a declaration");
  useEncoding(file, declaration);
  return 0;
}

int32_t readEndTag(dfuFile* file) {
  dfuTokenClear(file);
  if (readWord(file, "<>") != '>') return fail(file, 2023, "expected '>'");
  file->token.id = currentNameId(file);
  return DFU_XML_END;
}

int32_t readStartTag(dfuFile* file, int first) {
  dfuTokenGiveBack(file, first);
  dfuTokenClear(file);
  const int character = readWord(file, "<>");
  if (character < 0) return fail(file, 2024, "Unexpected end of a tag");
  file->token.id = currentNameId(file);
  if (character != '>') {
    dfuTokenGiveBack(file, character);
    file->token.openElement = file->token.id ? file->token.id : kUnknownElement;
  }
  return DFU_XML_START;
}

// Reads what follows a '<'. Returns the token's type, or 0 when this was a comment or a
// declaration, which is skipped. The next token must then be read.
int32_t readMarkup(dfuFile* file) {
  if (file->token.openElement) return fail(file, 2020, "Unexpected '<'");
  const int character = dfuTokenNextChar(file);
  if (character < 0) return fail(file, 2024, "Unexpected end of a tag");
  if (character == '!' || character == '?') return skipDeclaration(file, character);
  if (character == '/') return readEndTag(file);
  return readStartTag(file, character);
}

int32_t readSlash(dfuFile* file) {
  if (dfuTokenNextChar(file) != '>') return fail(file, 2026, "Expected '>'");
  file->token.id = std::max(file->token.openElement, 0);
  file->token.openElement = 0;
  return DFU_XML_END;
}

int32_t readXmlToken(dfuFile* file) {
  for (;;) {
    int character = dfuTokenNextChar(file);
    while (character >= 0 && dpgIsSpace(character)) character = dfuTokenNextChar(file);

    int32_t type = 0;
    if (character < 0) {
      if (dfuFileReadFailed(file)) return fail(file, 2029, "Read error");
      return DFU_XML_END_OF_INPUT;
    }
    if (character == '<') {
      type = readMarkup(file);
    } else if (character == '>') {
      if (!file->token.openElement) return fail(file, 2025, "Unexpected '>'");
      file->token.openElement = 0;
    } else if (!file->token.openElement) {
      type = readText(file, character);
      if (type == DFU_XML_TEXT && strcmp(file->token.text, kByteOrderMark) == 0) type = 0;
    } else {
      type = character == '/' ? readSlash(file) : readAttribute(file, character);
    }
    if (type != 0) return type;
  }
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

void dfuXmlTextDecode(dfuFile* file) {
  if (!file->token.isDecoded) decodeReferences(file);
  file->token.isDecoded = true;
}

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
