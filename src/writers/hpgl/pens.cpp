/*
 * Turns the appearances of a drawing into plotter pens, line types and the commands that select
 * them. collect() gathers the distinct colours and patterns of all groups, and header() defines
 * them under their list positions. After that, strokeOf() looks an appearance up in the same
 * lists, and change() compares the result with the stroke last selected. Collecting must be
 * finished before header() is called, or strokes could use numbers that the plotter doesn't know.
 */
#include "writers/hpgl/pens.h"

#include <algorithm>
#include <bit>
#include <charconv>

#include "foundation/dpg/error.h"
#include "foundation/dpg/monitor.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/module.h"
#include "writers/shared/output_file.h"

namespace hpgl {
namespace {

using writers::decimal;

// The limit on pens includes the two that the list starts with.
constexpr size_t kMostPens = 256, kMostLineTypes = 256, kMostEntries = 20;

std::string colourOf(const dappMaterial* material) {
  std::string text;
  for (const float part : material->diffuse) {
    if (!text.empty()) text += ',';
    // Maps 0 to 1 onto 0 to 254, so 0.5 gives 127. The mask keeps larger results within a byte by
    // wrapping round: 256 becomes 0.
    text += std::to_string(static_cast<int>(part * 254) & 0xFF);
  }
  return text;
}

// Returns true if an appearance has a line pattern such as "D10U5": dashes (pen down) that are
// twice as long as the gaps (pen up). A pattern without gaps is a solid line.
bool hasPattern(const dappAppearance* appearance) {
  const dappImageRef* pattern = appearance->imageRef;
  return pattern && pattern->name && std::string(pattern->name).find('U') != std::string::npos;
}

// Returns the index of a text in the list, or -1.
int find(const std::vector<std::string>& texts, const std::string& text) {
  const auto found = std::find(texts.begin(), texts.end(), text);
  return found == texts.end() ? -1 : static_cast<int>(found - texts.begin());
}

// Returns the lengths in a line pattern such as "D10U5", dashes and gaps in turn, beginning with a
// dash. A dot has the length -1.
std::vector<double> lengthsOf(const std::string& pattern) {
  std::vector<double> lengths;
  // Starting with 'U' makes a pattern that begins with a gap get a dash of length 0 first: "U5D10"
  // gives 0, 5, 10.
  char previous = 'U';
  for (size_t i = 0; i < pattern.size();) {
    const char letter = pattern[i];
    if (letter != 'D' && letter != 'U') {
      dpgWarning(1, "Line style format error [%s]\n", pattern.c_str());
      break;
    }
    if (lengths.size() == kMostEntries) {
      dpgWarning(1, "Line style dash limit reached for style [%s]\n", pattern.c_str());
      break;
    }
    // Two equal letters in a row need an empty entry between them, to keep dashes and gaps in
    // turn: "D10D5" gives 10, 0, 5. `i` stays put, and as `previous` now matches no letter, the
    // next round reads this one normally.
    if (letter == previous) {
      lengths.push_back(0);
      previous = 0;
      continue;
    }
    int length = 0;
    const char* end = pattern.data() + pattern.size();
    // Without digits, from_chars leaves `length` at 0 and returns its start, so `i` still moves
    // past the letter. This is how a lone "D" becomes a dot.
    const char* rest = std::from_chars(pattern.data() + i + 1, end, length).ptr;
    i = static_cast<size_t>(rest - pattern.data());
    lengths.push_back(letter == 'D' && length == 0 ? -1 : length);
    previous = letter;
  }
  return lengths;
}

// Returns the dashes and gaps of a line pattern as percentages of its whole length, such as
// ",66.6667,33.3333". Plotters need them so.
std::string sharesOf(const std::string& pattern) {
  std::vector<double> lengths = lengthsOf(pattern);
  double total = 0;
  for (const double length : lengths) total += std::max(length, 0.0);
  // A dot gets a thousandth of the length of all dashes and gaps, and then adds to the total so
  // that the shares still make up 100. For "D10U5DU5" the total is 20, the dot 0.02 and its share
  // about 0.0999.
  const double dot = total * 0.001;
  for (double& length : lengths) {
    if (length >= 0) continue;
    length = dot;
    total += dot;
  }
  // Covers an empty list and a pattern of dots alone, where the division below would be by zero.
  // The line is then one unbroken dash.
  if (total == 0) return ",100";
  std::string text;
  for (const double length : lengths) text += "," + decimal(length * 100 / total, 4);
  return text;
}

}  // namespace

void Pens::collect(const dotGroup* group) {
  const dappAppearance* appearance = group->appearance;
  if (!appearance) return;
  // Returns before `first_` is set, so the default appearance can't become its own replacement.
  if (appearance == dotDefaultAppearance) {
    hasDefault_ = true;
    return;
  }
  if (!first_) first_ = appearance;
  if (appearance->material) {
    const std::string colour = colourOf(appearance->material);
    // When the list is full, further colours are dropped, and strokeOf() draws them with pen 0.
    if (find(pens_, colour) < 0 && pens_.size() < kMostPens) pens_.push_back(colour);
  }
  if (!hasPattern(appearance)) return;
  const std::string pattern = appearance->imageRef->name;
  if (find(lineTypes_, pattern) >= 0 || lineTypes_.size() == kMostLineTypes) return;
  lineTypes_.push_back(pattern);
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_RECORDS, "Got Line type %d [%s]\n",
             static_cast<int>(lineTypes_.size()), pattern.c_str());
}

std::string Pens::header() const {
  std::string text;
  for (size_t i = 0; i < pens_.size(); i++) text += "PC" + std::to_string(i) + "," + pens_[i];
  for (size_t i = 0; i < lineTypes_.size(); i++) {
    // Line types are numbered from 1 because 0 stands for solid in a Stroke; pens are numbered
    // from 0.
    text += "UL" + std::to_string(i + 1) + sharesOf(lineTypes_[i]);
  }
  return text;
}

const dappAppearance* Pens::lookOf(const dotGroup* group) const {
  // The result is null if a drawing has no appearance but the default one. strokeOf() accepts that
  // and returns a plain Stroke.
  return group->appearance == dotDefaultAppearance ? first_ : group->appearance;
}

Stroke Pens::strokeOf(const dappAppearance* appearance) const {
  Stroke stroke;
  if (!appearance) return stroke;
  if (appearance->material) {
    stroke.pen = std::max(find(pens_, colourOf(appearance->material)), 0);
  }
  if (const dappImageRef* pattern = appearance->imageRef) {
    // The values are floats stored as integer bits. The width applies to solid lines too, but the
    // repeat length is read only for a pattern that is in the list.
    stroke.width = std::bit_cast<float>(pattern->values[1]);
    const int type = hasPattern(appearance) ? find(lineTypes_, pattern->name) : -1;
    if (type >= 0) {
      stroke.lineType = type + 1;
      stroke.length = std::bit_cast<float>(pattern->values[0]);
    }
  }
  return stroke;
}

// Returns an empty text if nothing differs. The result must be written to the drawing at once and
// in order, because `current_` then counts as selected. Its pen starts at -1, so the first call
// selects a pen in any case.
std::string Pens::change(const Stroke& stroke) {
  const auto monitor = [](const char* format, auto... values) {
    dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_RECORDS, format, values...);
  };
  std::string text;
  if (stroke.pen != current_.pen) {
    monitor("Setting pen to %d\n", stroke.pen);
    text += "SP" + std::to_string(stroke.pen);
  }
  if (stroke.width != current_.width) {
    monitor("Setting line width to %g\n", stroke.width);
    // Multiplying by 1000 turns the default 0.00025 into 0.25, the width that the writer sets at
    // the start of a drawing.
    text += "PW" + decimal(stroke.width * 1000.0, 4);
  }
  // The repeat length has no meaning for a solid line, so it is compared only for patterns, where
  // a new length alone is enough to send the command again.
  if (stroke.lineType == 0) {
    if (current_.lineType != 0) {
      monitor("Setting line type to 0\n");
      text += "LT;";
    }
  } else if (stroke.lineType != current_.lineType || stroke.length != current_.length) {
    monitor("Setting line type to %d %g\n", stroke.lineType, stroke.length);
    text +=
        "LT" + std::to_string(stroke.lineType) + "," + decimal(stroke.length * 1000.0, 4) + ",1";
  }
  current_ = stroke;
  return text;
}

}  // namespace hpgl
