/*
 * Classifies code points as ordinary characters, symbols of the host's font, or symbols with an
 * extra glyph. Most come from a sorted table that is searched by bisection; one block of private
 * codes is handled by arithmetic instead. The other two functions build on dotTextFindExtraGlyph
 * or its result, so an extra glyph takes precedence over a font character.
 */
#include "mesh/dot/text/text_symbol.h"

#include <algorithm>
#include <cstdio>
#include <iterator>

namespace {

// A Unicode character that is a drawing symbol. It has either a character in the host's symbol font
// or the number of an extra glyph.
struct Symbol {
  uint16_t codePoint;
  char character;
  int8_t glyph;
};

constexpr Symbol kSymbols[] = {
    {0x00b0, '$', 0},  {0x00b1, '#', 0}, {0x03a9, '^', 0}, {0x03c9, '`', 0}, {0x2104, 'q', 0},
    {0x2122, 0, 1},    {0x214a, 0, 2},   {0x2190, 0, 3},   {0x2191, 0, 4},   {0x2192, 0, 5},
    {0x2193, 0, 6},    {0x2194, 'b', 0}, {0x2195, 0, 7},   {0x2197, 'h', 0}, {0x21a7, 'x', 0},
    {0x221a, 0, 8},    {0x2220, 'a', 0}, {0x2243, 0, 9},   {0x2248, 0, 10},  {0x2252, 0, 11},
    {0x2260, 0, 12},   {0x2264, 0, 13},  {0x2265, 0, 14},  {0x2300, 'n', 0}, {0x2302, 0, 15},
    {0x2312, 'k', 0},  {0x2313, 'd', 0}, {0x2316, 'j', 0}, {0x232d, 'g', 0}, {0x232f, 'i', 0},
    {0x2330, '"', 0},  {0x2332, 'y', 0}, {0x2333, 'z', 0}, {0x2334, 'v', 0}, {0x2335, 'w', 0},
    {0x23ca, 'l', 0},  {0x23e4, '!', 0}, {0x23e5, 'c', 0}, {0x24b6, 0, 16},  {0x24b8, 0, 17},
    {0x24ba, 0x7f, 0}, {0x24bb, 'u', 0}, {0x24be, 0, 18},  {0x24c1, '%', 0}, {0x24c2, 'm', 0},
    {0x24c5, 'p', 0},  {0x24c7, 0, 72},  {0x24c8, 's', 0}, {0x24c9, 't', 0}, {0x24ca, 0, 19},
    {0x25a1, 'o', 0},  {0x25b7, 0, 71},  {0x25bc, 0, 20},  {0x25bd, 0, 21},  {0x25c6, 0, 22},
    {0x25c7, 0, 23},   {0x25cb, 'e', 0}, {0x25ce, 'r', 0}, {0x25e0, 0, 24},  {0x2605, 0, 25},
    {0x2606, 0, 26},   {0x2afd, 'f', 0}, {0x2b20, 0, 27},  {0x2b21, 0, 28},  {0x2b2d, 0, 29},
    {0x2b6e, 0, 30},   {0x2b6f, 0, 31},  {0x2bca, 0, 32},  {0xe001, 0, 33},  {0xe002, ' ', 0},
};
// The search in find() needs this order, so an entry added in the wrong place stops the build.
static_assert(std::ranges::is_sorted(kSymbols, {}, &Symbol::codePoint));

// The codes from kFirstPrivate to kLastPrivate aren't in kSymbols. Their glyphs have successive
// numbers, which begin with kFirstPrivateGlyph.
constexpr uint32_t kFirstPrivate = 0xe003, kLastPrivate = 0xe027;
// The range yields the glyphs 34 for 0xe003 to 34 + 36 = 70 for 0xe027. The table uses 71 and 72,
// so a longer range would collide with them.
constexpr int32_t kFirstPrivateGlyph = 34;

const Symbol* find(uint32_t codePoint) {
  const Symbol* symbol = std::ranges::lower_bound(kSymbols, codePoint, {}, &Symbol::codePoint);
  // The comparison uses all 32 bits, so 0x100b0 isn't mistaken for 0x00b0.
  return symbol != std::end(kSymbols) && symbol->codePoint == codePoint ? symbol : nullptr;
}

}  // namespace

int32_t dotTextFindExtraGlyph(uint32_t codePoint) {
  if (codePoint >= kFirstPrivate && codePoint <= kLastPrivate) {
    return static_cast<int32_t>(codePoint - kFirstPrivate) + kFirstPrivateGlyph;
  }
  const Symbol* symbol = find(codePoint);
  return symbol ? symbol->glyph : 0;
}

int32_t dotTextGetSymbolCode(uint32_t codePoint) {
  // This test must come first: table entries with a glyph have the character 0, which would make
  // them look like ordinary characters.
  if (dotTextFindExtraGlyph(codePoint)) return -1;
  const Symbol* symbol = find(codePoint);
  return symbol ? symbol->character : 0;
}

void dotTextGetSymbolText(uint32_t codePoint, char buffer[5]) {
  // Any nonzero code counts, including that of a font character: 0x00b0 gives "00B0". For an
  // ordinary character the buffer keeps its old content, so the caller must initialise it or check
  // the code first.
  if (dotTextGetSymbolCode(codePoint)) snprintf(buffer, 5, "%04X", codePoint & 0xffff);
}
