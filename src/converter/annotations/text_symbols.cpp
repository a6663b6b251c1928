#include "converter/annotations/text_symbols.h"

#include <algorithm>
#include <cstdint>
#include <iterator>

#include "converter/annotations/text_codes.h"
#include "foundation/dpg/error.h"
#include "mesh/dot/text/text_symbol.h"
#include "platform/plat/text.h"

namespace {

constexpr char kSymbolsStart = 1, kSymbolsEnd = 2;
constexpr char kSymbolByCode = 2;  // after "%1S"; four digits follow

// Each pair is a character of the host's symbol font and the character for the same symbol in our
// own symbol font.
constexpr char kFont[][2] = {
    {'p', 'p'}, {'q', 'q'}, {'^', '^'}, {'`', '`'}, {'s', 's'}, {'m', 'm'}, {'n', 'n'},  {'c', 'c'},
    {'e', 'e'}, {'g', 'g'}, {'k', 'k'}, {'d', 'd'}, {'a', 'a'}, {'f', 'f'}, {'j', 'j'},  {'r', 'r'},
    {'h', 'h'}, {'i', 'i'}, {'l', 'b'}, {'"', 't'}, {'!', 'u'}, {'b', 'V'}, {'v', 'z'},  {'w', 'y'},
    {'y', 'Y'}, {'x', 'Z'}, {'z', 'X'}, {' ', 'x'}, {'%', 'l'}, {'o', 'W'}, {'U', 'U'},  {'u', 'w'},
    {'t', 'v'}, {'#', 'P'}, {'$', 'D'}, {'R', 'R'}, {'T', 'T'}, {'|', 0},   {0x7f, 'E'},
};

struct Character {
  uint32_t codePoint;
  size_t length;  // in bytes
};
constexpr uint32_t kNoSymbol = 0x110000;  // beyond Unicode

// Decodes the first UTF-8 character of the text. If the text is damaged, a single byte counts as a
// character.
Character decode(std::string_view text) {
  const auto byte = [text](size_t i) { return static_cast<uint8_t>(text[i]); };
  if (byte(0) < 0x80) return {byte(0), 1};
  const auto continues = [&](size_t i) { return i < text.size() && (byte(i) & 0xC0) == 0x80; };
  if ((byte(0) & 0xE0) == 0xC0 && continues(1)) {
    return {(byte(0) & 0x1Fu) << 6 | (byte(1) & 0x3Fu), 2};
  }
  if ((byte(0) & 0xF0) == 0xE0 && continues(1) && continues(2)) {
    return {(byte(0) & 0x0Fu) << 12 | (byte(1) & 0x3Fu) << 6 | (byte(2) & 0x3Fu), 3};
  }
  size_t length = 1;
  while (byte(0) >= 0xF0 && length < 4 && continues(length)) length++;
  return {kNoSymbol, length};
}

// In the texts of the output, a code stands for each drawing symbol, such as a diameter sign.
// Writes this code for a Unicode character. Returns false and writes nothing if the character isn't
// a drawing symbol.
bool writeUnicodeSymbol(uint32_t codePoint, std::string* output) {
  const int32_t code = dotTextGetSymbolCode(codePoint);
  if (code == 0) return false;
  if (code > 0) {
    dtarnSymbolWrite(static_cast<char>(code), output);
    return true;
  }
  char digits[5] = "";
  dotTextGetSymbolText(codePoint, digits);
  *output += kCodeSymbol;
  *output += kSymbolByCode;
  *output += digits;
  return true;
}

void writeOrdinary(std::string_view character, std::string* output) {
  if (character == "\n") {
    *output += kCodeNewLine;
  } else if (character == "%") {
    *output += kCodePercent;
  } else {
    *output += character;
  }
}

// Removes the first character from `text` and writes it to `output`. A drawing symbol, such as a
// diameter sign, is written as the code that stands for it in the texts of the output.
void writeNext(std::string_view* text, std::string* output) {
  if (dtarnTextSymbolCharConvert(text, output)) return;
  const size_t length = decode(*text).length;
  writeOrdinary(text->substr(0, length), output);
  text->remove_prefix(length);
}

// Converts a text and returns the result. This function converts the characters of the host's
// symbol font. For all other characters it calls write(&rest, &output), which must convert the
// beginning of `rest` and remove it there.
template <class Write>
std::string convert(std::string_view text, Write write) {
  std::string output;
  for (bool inSymbols = false; !text.empty();) {
    if (text[0] == kSymbolsStart || text[0] == kSymbolsEnd) {
      inSymbols = text[0] == kSymbolsStart;
      text.remove_prefix(1);
    } else if (inSymbols) {
      dtarnTextCharConvert(&text, &output);
    } else {
      write(&text, &output);
    }
  }
  return output;
}

}  // namespace

void dtarnSymbolWrite(char symbol, std::string* output) {
  if (symbol == '|') {
    *output += kCodeBar;
    return;
  }
  const auto* found = std::find_if(std::begin(kFont), std::end(kFont),
                                   [symbol](const auto& entry) { return entry[0] == symbol; });
  if (found == std::end(kFont)) {
    dpgWarning(3, "Unexpected note symbol %c (0x%x)\n", symbol, static_cast<uint8_t>(symbol));
    writeOrdinary({&symbol, 1}, output);
    return;
  }
  *output += kCodeSymbol;
  *output += (*found)[1];
}

void dtarnTextCharConvert(std::string_view* text, std::string* output) {
  const Character character = decode(*text);
  const std::string_view bytes = text->substr(0, character.length);
  text->remove_prefix(character.length);
  if (character.codePoint < 0x80) {
    dtarnSymbolWrite(static_cast<char>(character.codePoint), output);
    return;
  }
  if (character.length != 2) return;  // the font has no such character
  switch (character.codePoint) {
    case 149:
      return dtarnSymbolWrite('U', output);
    case 150:
      return dtarnSymbolWrite('T', output);
    case 151:
      return dtarnSymbolWrite('R', output);
    default:
      dpgWarning(3, "Unexpected note symbol %s (0x%x)\n", std::string(bytes).c_str(),
                 character.codePoint);
      *output += bytes;
  }
}

bool dtarnTextSymbolCharConvert(std::string_view* text, std::string* output) {
  const Character character = decode(*text);
  if (!writeUnicodeSymbol(character.codePoint, output)) return false;
  text->remove_prefix(character.length);
  return true;
}

std::string dtarnTextConvertSymbolCodes(std::string_view text) { return convert(text, writeNext); }

std::string dtarnNoteTextConvertSymbols(std::string_view text) {
  return convert(text, [](std::string_view* rest, std::string* output) {
    *output += rest->front() == '%' ? kCodePercent : rest->substr(0, 1);
    rest->remove_prefix(1);
  });
}

std::string dtarnWstringConvertSymbols(const char16_t* text) {
  return dtarnTextConvertSymbolCodes(dtarnTextNarrow(text));
}

std::string dtarnTextNarrow(const char16_t* text) {
  constexpr char16_t kUnknown = 0xFFFD;
  const auto isFirstHalf = [](char16_t c) { return (c & 0xFC00) == 0xD800; };
  const auto isSecondHalf = [](char16_t c) { return (c & 0xFC00) == 0xDC00; };
  std::u16string whole = text ? text : u"";
  for (size_t i = 0; i < whole.size(); i++) {
    if (isFirstHalf(whole[i]) && i + 1 < whole.size() && isSecondHalf(whole[i + 1])) {
      i++;
    } else if (isFirstHalf(whole[i]) || isSecondHalf(whole[i])) {
      whole[i] = kUnknown;
    }
  }
  return plat::ToUtf8(whole);
}
