#include "mesh/dot/text/stroke_font.h"

#include <algorithm>
#include <array>
#include <cassert>
#include <charconv>
#include <cmath>
#include <cstring>
#include <forward_list>
#include <map>
#include <optional>
#include <sstream>
#include <string>
#include <vector>

#include "foundation/dpg/message.h"
#include "mesh/dot/text/stroke_glyphs.h"
#include "mesh/dot/text/text_symbol.h"

namespace {

// Size of the square cell in which each glyph is drawn. The lengths below have the same unit.
constexpr float kCell = 30;
constexpr float kBaseLine = 6;  // above the bottom of the cell
constexpr float kCapitals = 18;
constexpr float kLetterSpace = 3.75f;  // free space on each side of a letter
constexpr float kSymbolSpace = 2.5f;
constexpr float kAccentGap = 1.5f;
constexpr float kHatch = 1.1f;  // distance between the lines that fill an area
// Arcs are drawn with segments of this length, where capital letters are 18 high. Longer segments
// would show corners, shorter ones would need many lines.
constexpr float kChord = 2.5f;
// Letters within symbols are narrowed by this factor, since the cells of symbols are square.
constexpr float kLetterAspect = 0.64f;

struct Point {
  float x;
  float y;
};

struct Drawing {
  std::vector<std::pair<Point, Point>> lines;
  std::optional<float> width;

  void add(const Drawing& part, Point place, float scaleX = 1, float scaleY = 1) {
    const auto map = [&](Point p) { return Point{place.x + scaleX * p.x, place.y + scaleY * p.y}; };
    for (const auto& [a, b] : part.lines) lines.emplace_back(map(a), map(b));
  }

  // Returns the smallest and the greatest value of x or y (`axis`) in the drawing.
  std::pair<float, float> extent(float Point::*axis) const {
    std::pair<float, float> range = {kCell, -kCell};
    for (const auto& [a, b] : lines) {
      range.first = std::min({range.first, a.*axis, b.*axis});
      range.second = std::max({range.second, a.*axis, b.*axis});
    }
    return range;
  }
};

using Drawings = std::map<std::string, Drawing>;

// Draws one glyph from its description, a line of text in stroke_glyphs.cpp, token by token.
class Sketcher {
 public:
  // `letters` are the finished letters, which may occur within symbols; null while the letters
  // themselves are drawn. `others` are the glyphs drawn so far.
  Sketcher(const Drawings* letters, const Drawings& others) : letters_(letters), others_(others) {}

  Drawing drawing;

  void add(const std::string& token) {
    token_ = token;
    at_ = token_.data();
    if (skip('"')) {
      addLetters();
    } else if (skip('(')) {
      addCircle();
    } else if (!strchr("-.0123456789~^", token[0])) {
      addPart();
    } else if (token.find(',') != std::string::npos) {
      addPoint();
    } else {
      drawing.width = number();
    }
    if (*at_) fail();
  }

 private:
  [[noreturn]] void fail() const { dpgFatal("Stroke font: \"%s\" isn't clear\n", token_.c_str()); }

  bool skip(char character) {
    if (*at_ != character) return false;
    at_++;
    return true;
  }

  float number() {
    float value = 0;
    const auto [next, error] = std::from_chars(at_, token_.data() + token_.size(), value);
    if (error != std::errc()) fail();
    at_ = next;
    return value;
  }

  Point point() {
    const float x = number();
    if (!skip(',')) fail();
    return {x, number()};
  }

  Point place() { return skip('@') ? point() : Point{0, 0}; }

  void addPoint() {
    const bool level = skip('~');
    const bool upright = skip('^');
    const Point next = point();
    if (level || upright) {
      arcTo(next, level);
    } else {
      lineTo(next);
    }
    if (skip('>')) addHead();
    if (skip('#')) fill();
    if (skip(';')) stroke_.clear();
  }

  void lineTo(Point next) {
    if (!stroke_.empty()) drawing.lines.emplace_back(stroke_.back(), next);
    stroke_.push_back(next);
  }

  void arcTo(Point end, bool level) {
    if (stroke_.empty()) fail();
    const Point start = stroke_.back();
    const float dx = end.x - start.x, dy = end.y - start.y;
    const int steps = 2 + static_cast<int>(std::max(std::fabs(dx), std::fabs(dy)) / kChord);
    for (int i = 1; i < steps; i++) {
      const float angle = static_cast<float>(M_PI_2) * i / steps;
      const float early = std::sin(angle), late = 1 - std::cos(angle);
      lineTo({start.x + dx * (level ? early : late), start.y + dy * (level ? late : early)});
    }
    lineTo(end);
  }

  void addCircle() {
    const float r = number();
    if (!skip(')')) fail();
    const Point c = place();
    stroke_ = {{c.x, c.y + r}};
    arcTo({c.x - r, c.y}, true);
    arcTo({c.x, c.y - r}, false);
    arcTo({c.x + r, c.y}, true);
    arcTo({c.x, c.y + r}, false);
    stroke_.clear();
  }

  void addHead() {
    constexpr float kLength = 6.5f, kHalfWidth = 2;
    if (stroke_.size() < 2) fail();
    const Point tip = stroke_.back();
    Point from = tip;
    float length = 0;
    for (size_t i = stroke_.size() - 1; i > 0 && length < kLength; i--) {
      from = stroke_[i - 1];
      length = std::hypot(from.x - tip.x, from.y - tip.y);
    }
    const float dx = (from.x - tip.x) / length, dy = (from.y - tip.y) / length;
    const auto base = [&](float side) {
      return Point{tip.x + kLength * dx - side * dy, tip.y + kLength * dy + side * dx};
    };
    drawing.lines.emplace_back(base(-kHalfWidth), base(kHalfWidth));
    for (const float part : {-1.f, -0.5f, 0.5f, 1.f}) {
      drawing.lines.emplace_back(tip, base(part * kHalfWidth));
    }
  }

  void fill() {
    const auto [low, high] = std::minmax_element(stroke_.begin(), stroke_.end(),
                                                 [](Point a, Point b) { return a.y < b.y; });
    for (float y = low->y + kHatch; y < high->y; y += kHatch) {
      std::vector<float> crossings;
      for (size_t i = 1; i < stroke_.size(); i++) {
        const Point a = stroke_[i - 1], b = stroke_[i];
        if ((a.y <= y) == (b.y <= y)) continue;
        crossings.push_back(a.x + (y - a.y) / (b.y - a.y) * (b.x - a.x));
      }
      std::sort(crossings.begin(), crossings.end());
      for (size_t i = 1; i < crossings.size(); i += 2) {
        drawing.lines.emplace_back(Point{crossings[i - 1], y}, Point{crossings[i], y});
      }
    }
  }

  void addLetters() {
    const std::string word(at_, strcspn(at_, "\""));
    at_ += word.size();
    if (!skip('"')) fail();
    const float scaleY = number();
    const float scaleX = letters_ ? scaleY * kLetterAspect : scaleY;
    const Point centre = place();
    const Drawings& letters = letters_ ? *letters_ : others_;

    const float space = 2 * kLetterSpace * scaleX;
    float width = -space;
    for (const char letter : word) width += *letters.at({letter}).width * scaleX + space;
    Point corner = {centre.x - width / 2, centre.y - kCapitals / 2 * scaleY};
    for (const char letter : word) {
      const Drawing& part = letters.at({letter});
      drawing.add(part, corner, scaleX, scaleY);
      corner.x += *part.width * scaleX + space;
    }
  }

  // Adds another glyph to this one, such as an accent to a letter. In letters, every part after the
  // first is an accent: it is centred above or below the letter. In symbols all parts keep their
  // position.
  void addPart() {
    const std::string name(at_, strcspn(at_, "@"));
    const auto found = others_.find(name);
    if (found == others_.end()) fail();
    at_ += name.size();
    const Drawing& part = found->second;
    Point place = this->place();
    if (!letters_ && !drawing.lines.empty()) {
      place.x = (*drawing.width - *part.width) / 2;
      const bool hangs = part.extent(&Point::y).first < 0;
      if (!hangs) place.y = drawing.extent(&Point::y).second + kAccentGap;
    } else if (!drawing.width) {
      drawing.width = part.width;
    }
    drawing.add(part, place);
  }

  const Drawings* letters_;
  const Drawings& others_;
  std::vector<Point> stroke_;
  std::string token_;
  const char* at_ = nullptr;
};

Drawings draw(const char* text, const Drawings* letters) {
  Drawings drawings;
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) {
    std::istringstream tokens(line);
    std::string name;
    if (!(tokens >> name)) continue;
    Sketcher sketcher(letters, drawings);
    for (std::string token; tokens >> token;) sketcher.add(token);
    drawings[name] = std::move(sketcher.drawing);
  }
  return drawings;
}

struct Font {
  Font() {
    const Drawings drawnLetters = draw(dotLetterDrawings, nullptr);
    addLetters(drawnLetters);
    addSymbols(drawnLetters, draw(dotSymbolDrawings, &drawnLetters));
  }

  void addLetters(const Drawings& drawings) {
    std::fill_n(letters, 256, letter(drawings.at("missing")));
    for (const auto& [name, drawing] : drawings) {
      const auto* bytes = reinterpret_cast<const uint8_t*>(name.data());
      if (name.size() == 1) letters[bytes[0]] = letter(drawing);
      if (name.size() == 2 && bytes[0] <= 0xc3) {  // a Latin-1 character as two bytes of UTF-8
        letters[(bytes[0] & 3) << 6 | (bytes[1] & 0x3f)] = letter(drawing);
      }
    }
    letters[' '] = letter(drawings.at("space"));
    letters['\t'] = letter(drawings.at("tab"));
    letters['\r'] = letter(drawings.at("none"));
    letters[0xad] = letters['-'];  // soft hyphen
  }

  void addSymbols(const Drawings& drawnLetters, const Drawings& drawings) {
    const dotGlyph missing = symbol(drawings.at("missing"));
    std::fill_n(symbols, 256, missing);
    for (const auto& [name, drawing] : drawnLetters) {
      if (name.size() != 1) continue;
      const float width = *drawing.width * kLetterAspect;
      Drawing narrow;
      narrow.add(drawing, {-width / 2, -kCapitals / 2}, kLetterAspect);
      narrow.width = width;
      symbols[static_cast<uint8_t>(name[0])] = symbol(narrow);
    }
    extras.push_back(missing);
    for (const auto& [name, drawing] : drawings) {
      if (name.size() == 1) symbols[static_cast<uint8_t>(name[0])] = symbol(drawing);
      uint32_t code = 0;
      std::from_chars(name.data(), name.data() + name.size(), code, 16);
      const size_t number = dotTextFindExtraGlyph(code);
      if (!number) continue;
      if (extras.size() <= number) extras.resize(number + 1, missing);
      extras[number] = symbol(drawing);
    }
    // In the host's symbol font, the first character of each pair shows the same symbol as the
    // second one.
    for (const char* pair : {" x", "!u", "\"t", "#P", "$D", "%l", "oW", "\177E"}) {
      symbols[static_cast<uint8_t>(pair[0])] = symbols[static_cast<uint8_t>(pair[1])];
    }
  }

  dotGlyph letter(const Drawing& drawing) {
    const float left = (kCell - *drawing.width) / 2;
    return glyph(drawing, {left, kBaseLine}, left - kLetterSpace,
                 *drawing.width + 2 * kLetterSpace);
  }

  dotGlyph symbol(const Drawing& drawing) {
    auto [low, high] = drawing.extent(&Point::x);
    if (drawing.width) {
      high = *drawing.width / 2;
      low = -high;
    }
    return glyph(drawing, {kCell / 2, kCell / 2}, kCell / 2 + low - kSymbolSpace,
                 high - low + 2 * kSymbolSpace);
  }

  static bool isInCell(Point p) {
    // Tolerance for points at the border of the square cell in which a glyph is drawn: the rounding
    // error of coordinates up to 30 after a few additions.
    constexpr float kRounding = 1e-4f;
    const auto isInside = [](float x) { return x >= -kRounding && x <= kCell + kRounding; };
    return isInside(p.x) && isInside(p.y);
  }

  dotGlyph glyph(const Drawing& drawing, Point origin, float left, float advance) {
    auto& lines = segments.emplace_front();
    for (const auto& [a, b] : drawing.lines) {
      assert(isInCell({origin.x + a.x, origin.y + a.y}));
      assert(isInCell({origin.x + b.x, origin.y + b.y}));
      lines.push_back({(origin.x + a.x) / kCell, (origin.y + a.y) / kCell, (origin.x + b.x) / kCell,
                       (origin.y + b.y) / kCell});
    }
    return {static_cast<int32_t>(lines.size()), reinterpret_cast<const float(*)[4]>(lines.data()),
            left / kCell, advance / kCell};
  }

  dotGlyph letters[256];
  dotGlyph symbols[256];
  std::vector<dotGlyph> extras;
  std::forward_list<std::vector<std::array<float, 4>>> segments;
};

const Font& font() {
  static const Font font;
  return font;
}

}  // namespace

const dotGlyph* dotFontGetGlyph(uint8_t byte) {
  constexpr uint8_t kNoBreakSpace = 0xa0;
  return byte == kNoBreakSpace ? nullptr : &font().letters[byte];
}

const dotGlyph* dotFontGetSymbol(uint8_t byte) { return &font().symbols[byte]; }

const dotGlyph* dotFontGetExtra(int32_t number) {
  const auto& extras = font().extras;
  const bool known = number > 0 && static_cast<size_t>(number) < extras.size();
  return &extras[known ? number : 0];
}

const dotGlyph* dotFontGetSeparator() {
  static const float line[1][4] = {{0.5f, 0, 0.5f, 1}};
  static const dotGlyph separator = {1, line, 0, 1};
  return &separator;
}
