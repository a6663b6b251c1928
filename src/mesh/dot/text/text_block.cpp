/*
 * Turns an annotation text with % codes into a tree of laid-out nodes. The text is first composed
 * and converted to Latin-1, so that one byte stands for one letter, and then read once from front
 * to back. Style codes only change the parser's state, which is copied into the nodes that follow;
 * characters, scripts, frames and lines are appended to the node that is open. A node is laid out
 * when it is closed, so its children have their sizes before it needs them, and the root comes
 * last. The caller gives the tree back with dotTextFreeBlock.
 */
#include "mesh/dot/text/text_block.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string>
#include <string_view>

#include "foundation/dpg/charset.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/pool.h"
#include "foundation/dpg/text.h"
#include "mesh/dot/module.h"
#include "mesh/dot/text/stroke_font.h"
#include "mesh/dot/text/text_layout.h"
#include "mesh/dot/text/text_symbol.h"
#include "platform/plat/letters.h"

namespace {

constexpr float kDefaultItalic = 20;
constexpr float kDefaultUnderline = 0.1f;
// Largest slant (in degrees) and size factor that a text may ask for. Greater values are errors and
// are ignored: such a text would be larger than the model around it.
constexpr float kMaxItalic = 80;
constexpr float kMaxSizeFactor = 1000;
constexpr char kSymbolByCode = 2;

struct BoxSign {
  char sign;
  uint32_t flag;
};
constexpr BoxSign kStarts[] = {{'<', DOT_TEXT_START_POINTED},
                               {'{', DOT_TEXT_START_INVISIBLE},
                               {'(', DOT_TEXT_START_ROUND},
                               {'[', DOT_TEXT_START_SQUARE}};
constexpr BoxSign kEnds[] = {{'>', DOT_TEXT_END_POINTED},
                             {'}', DOT_TEXT_END_INVISIBLE},
                             {')', DOT_TEXT_END_ROUND},
                             {']', DOT_TEXT_END_SQUARE}};

// Returns the flag of a sign, or 0 if the table lacks it. No flag in the tables is 0, so the
// result serves as the condition too.
template <size_t N>
uint32_t flagOf(const BoxSign (&signs)[N], char wanted) {
  for (const auto [sign, flag] : signs) {
    if (sign == wanted) return flag;
  }
  return 0;
}

// Keeps one open node, `current_`, to which everything is appended. Style isn't tied to nodes: a
// size or slant that is set inside a frame still holds after the frame's end.
class Parser {
 public:
  Parser(const char* text, std::string_view latin, float symbolWidening)
      : text_(text), rest_(latin), widening_(symbolWidening) {
    // append() reads `lastChild` of new nodes and nothing here sets it, so the pool has to hand
    // out nodes whose links are null.
    root_ = dpgPoolNew<dotTextNode>();
    root_->placement = DOT_PLACE_LINE_LEFT;
    root_->spare = 1;
    current_ = root_;
  }

  dotTextNode* parse() {
    while (!rest_.empty()) {
      const char character = take();
      if (character == '\n') {
        newLine(0);
      } else if (character == '%') {
        escape();
      } else {
        addCharacter(dotFontGetGlyph(static_cast<uint8_t>(character)), 0);
      }
    }
    // The last line of a well-formed text is still open here and is closed without a message.
    // Whatever is open after that is a script or a frame that lacks its end.
    leaveLines();
    if (current_ != root_) dpgError(7004, 1, "Block termination missing [%s]\n", text_);
    dotTextLayoutBlock(root_);
    return root_;
  }

 private:
  char take() {
    const char character = rest_.front();
    rest_.remove_prefix(1);
    return character;
  }

  std::string_view take(size_t count) {
    const std::string_view part = rest_.substr(0, count);
    rest_.remove_prefix(part.size());
    return part;
  }

  bool skip(char character) {
    if (rest_.empty() || rest_.front() != character) return false;
    rest_.remove_prefix(1);
    return true;
  }

  void escape() {
    size_t count = 0;
    while (!rest_.empty() && rest_.front() >= '0' && rest_.front() <= '9') {
      // The count is limited by the length of the text, so multiplying it by 10 can't overflow,
      // however many digits there are. "%99999999999999999999Zabc" simply takes the rest of the
      // text as its argument.
      count = std::min<size_t>(10 * count + (take() - '0'), rest_.size());
    }
    if (rest_.empty()) return;
    const char command = take();
    // Symbols branch off before the argument is taken, because they read at least one character
    // even without a count and may need digits beyond it.
    if (command == 'S') {
      addSymbol(count);
      return;
    }
    const std::string_view argument = take(count);
    // An unknown letter passes both functions without effect, but its argument is consumed:
    // "%3ZabcA" leaves just "A".
    if (!changeStyle(command, argument)) changeStructure(command);
  }

  // ---- Commands that affect later characters

  bool changeStyle(char command, std::string_view argument) {
    // A known letter counts as handled even if its argument is rejected, so it is never tried as a
    // structure code.
    switch (command) {
      case 'C':
        if (const float factor = number(argument, 0); factor > 0 && factor <= kMaxSizeFactor) {
          setSizeFactor(factor);
        }
        return true;
      case 'c':
        setSizeFactor(1);
        return true;
      case 'F':
        if (argument == "p" || argument == "proportional") flags_ |= DOT_TEXT_PROPORTIONAL;
        if (argument == "f" || argument == "fixed") flags_ &= ~DOT_TEXT_PROPORTIONAL;
        return true;
      case 'I':
        if (const float angle = number(argument, kDefaultItalic); std::fabs(angle) <= kMaxItalic) {
          italicAngle_ = angle;
          flags_ |= DOT_TEXT_ITALIC;
        }
        return true;
      case 'i':
        italicAngle_ = 0;
        flags_ &= ~DOT_TEXT_ITALIC;
        return true;
      case 'U':
        underlineOffset_ = number(argument, kDefaultUnderline);
        flags_ |= DOT_TEXT_UNDERLINE;
        return true;
      case 'u':
        flags_ &= ~DOT_TEXT_UNDERLINE;
        return true;
      case 'j':
        justify(argument);
        return true;
      default:
        return false;
    }
  }

  // Converts the argument of a formatting code, such as the ".5" in "%2C.5", to a number. Returns
  // `missing` if it is empty and 0 if it isn't a number.
  static float number(std::string_view argument, float missing) {
    if (argument.empty()) return missing;
    while (!argument.empty() && argument.front() == ' ') argument.remove_prefix(1);
    float value = 0;
    // Reading stops at the first character that doesn't fit, so "5mm" gives 5. Without digits, or
    // with a value out of range, `value` stays 0.
    std::from_chars(argument.data(), argument.data() + argument.size(), value);
    // from_chars also accepts "inf" and "nan", which would spread through the sizes of the layout.
    return std::isfinite(value) ? value : 0;
  }

  void setSizeFactor(float factor) {
    // `scale_` also contains the halving by open scripts, so only the old factor is divided out.
    // In a superscript (0.5) a factor of 2 gives 1, and "%c" then returns to 0.5.
    scale_ = scale_ / sizeFactor_ * factor;
    sizeFactor_ = factor;
  }

  // Takes effect at the next newLine(). The first line isn't affected: wrapInLine() gives it the
  // placement of the node around it. An empty or unknown argument changes nothing.
  void justify(std::string_view argument) {
    switch (argument.empty() ? 0 : argument.front()) {
      case 'b':
        dpgWarning(2, "Justify BOTH is not currently supported\n");
        [[fallthrough]];
      case 'l':
        linePlacement_ = DOT_PLACE_LINE_LEFT;
        break;
      case 'c':
        linePlacement_ = DOT_PLACE_LINE_CENTRE;
        break;
      case 'r':
        linePlacement_ = DOT_PLACE_LINE_RIGHT;
        break;
    }
  }

  // ---- Commands that add something to the layout

  void changeStructure(char command) {
    if (const uint32_t start = flagOf(kStarts, command)) {
      startBox(start);
    } else if (const uint32_t end = flagOf(kEnds, command)) {
      endBox(end);
    } else if (command == '%') {
      addCharacter(dotFontGetGlyph('%'), 0);
    } else if (command == '+') {
      startScript(DOT_TEXT_SUPERSCRIPT, DOT_PLACE_SUPERSCRIPT);
    } else if (command == '-') {
      startSubscript();
    } else if (command == '#') {
      endScript();
    } else if (command == 'n') {
      newLine(0);
    } else if (command == '_') {
      newLine(DOT_TEXT_UNDERLINE);
    } else if (command == '|') {
      addCharacter(dotFontGetSeparator(), DOT_TEXT_SEPARATOR);
    } else if (command == 'L' && skip('S')) {
      skipBraces();  // ignores a line spacing
    } else if (command == '$' && !rest_.empty() && rest_.front() == '{') {
      skipBraces();  // ignores the name of a font
    }
  }

  void skipBraces() {
    while (!rest_.empty()) {
      const char character = take();
      if (character == '}') return;
      if (character == '{' && !rest_.empty()) take();
    }
  }

  // Links a new node as the last child of `parent`. It doesn't touch `current_`; callers that open
  // the node set it themselves.
  dotTextNode* append(dotTextNode* parent, uint32_t flags, uint8_t placement) {
    dotTextNode* node = dpgPoolNew<dotTextNode>();
    node->flags = flags;
    node->placement = placement;
    node->parent = parent;
    node->previous = parent->lastChild;
    (parent->lastChild ? parent->lastChild->next : parent->firstChild) = node;
    parent->lastChild = node;
    return node;
  }

  void addCharacter(const dotGlyph* glyph, uint32_t flags) {
    if (!glyph) return;
    // Neighbouring characters share a base line even if their sizes differ. At the start, or after
    // a script or frame, there is no character whose base line could be followed.
    const bool followsCharacter = current_->lastChild && current_->lastChild->glyph;
    dotTextNode* node =
        append(current_, flags_ | flags, followsCharacter ? DOT_PLACE_BASELINE : DOT_PLACE_MIDDLE);
    node->glyph = glyph;
    node->height = scale_;
    // With characters of 2 x 3 the widening is 0.5, so a symbol of normal size is 1.5 wide, which
    // makes its cell 3 x 3.
    node->width = flags & DOT_TEXT_SYMBOL ? scale_ + widening_ : scale_;
    if (node->flags & DOT_TEXT_PROPORTIONAL) node->width *= glyph->advance;
    if (flags & DOT_TEXT_SYMBOL) lastSymbolWidth_ = node->width;
    node->italicAngle = italicAngle_;
    node->underlineOffset = underlineOffset_;
  }

  // Adds the symbol that the next `count` characters of the text describe. At least one character
  // is read, even if `count` is 0.
  void addSymbol(size_t count) {
    if (rest_.empty()) return;
    const std::string_view argument = take(std::max<size_t>(count, 1));
    // Without the cast, Latin-1 characters above 127 could turn into negative codes.
    const dotGlyph* glyph = dotFontGetSymbol(static_cast<uint8_t>(argument[0]));
    if (argument[0] == kSymbolByCode) {
      constexpr size_t kDigits = 4;
      std::string digits(argument.substr(1, kDigits));
      // The digits may lie within the counted argument or behind it. "%5S" has byte 2 and all four
      // digits in it and takes none here; "%1S" has only byte 2 and takes four.
      digits += take(kDigits - digits.size());
      uint32_t code = 0;
      std::from_chars(digits.data(), digits.data() + digits.size(), code, 16);
      glyph = dotFontGetExtra(dotTextFindExtraGlyph(code));
    }
    addCharacter(glyph, DOT_TEXT_SYMBOL);
  }

  // The halving multiplies, so a script within a script has a quarter of the size. endScript()
  // undoes one step.
  void startScript(uint32_t flag, uint8_t placement) {
    current_ = append(current_, flags_ | flag, placement);
    scale_ *= 0.5f;
  }

  // Starts a subscript. Directly after a superscript, it is placed below the superscript, not to
  // the right of it.
  void startSubscript() {
    if (current_->flags & DOT_TEXT_SUPERSCRIPT) {
      // The superscript is closed without doubling `scale_`, since the subscript has the same
      // size. A single "%#" therefore ends the pair.
      dotTextLayoutBlock(current_);
      current_ = append(current_->parent, flags_ | DOT_TEXT_SUBSCRIPT, DOT_PLACE_STACKED);
    } else {
      startScript(DOT_TEXT_SUBSCRIPT, DOT_PLACE_SUBSCRIPT);
    }
  }

  void endScript() {
    if (!(current_->flags & (DOT_TEXT_SUPERSCRIPT | DOT_TEXT_SUBSCRIPT))) {
      dpgError(7003, 1, "Termination of subscript when not in this mode [%s]\n", text_);
      return;
    }
    leave();
    scale_ *= 2;
  }

  void startBox(uint32_t flag) {
    dotTextNode* box = append(current_, flags_ | flag, DOT_PLACE_MIDDLE);
    // The layout needs the size of the characters here; it replaces these values by the size of
    // the whole frame.
    box->width = box->height = scale_;
    if (flag == DOT_TEXT_START_POINTED && skip('|')) box->flags |= DOT_TEXT_START_BAR;
    if (flag == DOT_TEXT_START_SQUARE) {
      if (skip('<')) {
        box->flags |= DOT_TEXT_START_ARROW;
        // Copied now, because a symbol inside the frame changes `lastSymbolWidth_` before the
        // frame is laid out.
        box->arrowWidth = lastSymbolWidth_;
      } else if (skip('(')) {
        box->flags |= DOT_TEXT_START_CIRCLE;
      }
    }
    current_ = box;
  }

  void endBox(uint32_t flag) {
    leaveLines();
    // Any start goes with any end: "%[A%>" has one square and one pointed end. While a script is
    // open inside the frame, the end isn't accepted.
    if (!(current_->flags & DOT_TEXT_BOX)) {
      dpgError(7001, 1, "Found end box without a matching start box [%s]\n", text_);
      return;
    }
    current_->flags |= flag;
    if (flag == DOT_TEXT_END_POINTED && skip('|')) current_->flags |= DOT_TEXT_END_BAR;
    leave();
  }

  // Ends the current line and starts a new one. With DOT_TEXT_UNDERLINE in `flag` the new line has
  // a rule above it.
  void newLine(uint32_t flag) {
    // Before its first line break a node holds its contents directly. Wrapping them makes all
    // lines siblings, so "%n" alone gives two empty lines.
    if (!(current_->flags & DOT_TEXT_LINE)) wrapInLine();
    dotTextNode* parent = current_->parent;
    leave();
    // `flags_` is left out, because its underline bit would mean a rule above the line.
    current_ = append(parent, DOT_TEXT_LINE | flag, linePlacement_);
  }

  // Creates a line within the current node and moves everything that the node contains into it.
  void wrapInLine() {
    dotTextNode* first = current_->firstChild;
    dotTextNode* last = current_->lastChild;
    // Cleared first, so that append() makes the line the only child. The old children keep their
    // links to each other and only change their parent.
    current_->firstChild = current_->lastChild = nullptr;
    dotTextNode* line = append(current_, DOT_TEXT_LINE, current_->placement);
    line->firstChild = first;
    line->lastChild = last;
    for (dotTextNode* child = first; child; child = child->next) child->parent = line;
    current_ = line;
  }

  void leaveLines() {
    while (current_->flags & DOT_TEXT_LINE) leave();
  }

  // Must not be called for the root, which has no parent. Callers ensure this by testing for a
  // line, script or frame, none of which the root is.
  void leave() {
    dotTextLayoutBlock(current_);
    current_ = current_->parent;
  }

  const char* text_;
  // A view of the caller's string, which must outlive the parser.
  std::string_view rest_;
  const float widening_;
  dotTextNode* root_;
  dotTextNode* current_;
  // Size of the next character: the size factor, halved for each open script.
  float scale_ = 1;
  float sizeFactor_ = 1;
  uint32_t flags_ = 0;
  float italicAngle_ = 0;
  float underlineOffset_ = 0;
  float lastSymbolWidth_ = 0;
  uint8_t linePlacement_ = DOT_PLACE_LINE_LEFT;
};

// Converts a text to the characters of the font. '?' stands for those that it lacks.
std::string latinOf(const char* text) {
  // An "e" with a separate accent has no single Latin-1 character, but the composed letter has.
  // The temporary string lives until the end of the statement, so the conversion can still read
  // it.
  return dpgStringConvert(DPG_CHARSET_LATIN1, DPG_CHARSET_UTF8,
                          dpgStringHasHighBytes(text) ? plat::Composed(text).c_str() : text);
}

}  // namespace

std::string dotTextFindUndrawable(const char* text) {
  if (!dpgStringHasHighBytes(text)) return {};
  const std::string composed = plat::Composed(text);
  std::string_view rest = composed;
  std::string undrawable;
  while (!rest.empty()) {
    const std::string letter(plat::TakeCharacter(&rest));
    // Each letter is converted alone. Once a real question mark is excluded, the result "?" can
    // only mean that the letter is missing.
    if (letter != "?" && latinOf(letter.c_str()) == "?") {
      undrawable += letter;
    } else if (!undrawable.empty()) {
      break;
    }
  }
  return undrawable;
}

dotTextNode* dotTextCreateBlock(const char* text, float symbolWidening) {
  const std::string latin = latinOf(text);
  const int32_t module = dpgMonitorModuleRegister("dot");
  if (latin != text) {
    dpgMonitor(module, DOT_MONITOR_TEXTS, "Create Text block for [%s] : [%s]\n", text,
               latin.c_str());
  } else {
    dpgMonitor(module, DOT_MONITOR_TEXTS, "Create Text block for [%s]\n", text);
  }
  return Parser(text, latin, symbolWidening).parse();
}
