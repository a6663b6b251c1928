// Converts the texts of dimensions, which the host writes in a small language. Only groups,
// "{0:...}", are shown. They contain text and codes:
//
//   @D            the value, once in a line; in a box for a basic dimension
//   @S            the dimension's symbol in place of the value
//   @O            nothing in place of the value
//   @+ @- @#      superscript, subscript, end of both
//   &name         the value of another dimension or of a parameter, alone in its group
//   }}            a brace
//
// "@[" and "@]" between groups begin and end a box.
#include "converter/annotations/dimension_text.h"

#include <algorithm>
#include <string_view>

#include "converter/annotations/dimension_references.h"
#include "converter/annotations/dimension_value.h"
#include "converter/annotations/text_codes.h"
#include "converter/annotations/text_symbols.h"
#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/options.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"

namespace {

// ---- The language

// A text of the host consists of groups such as "{0:...}". Removes the beginning of a group, such
// as "{0:", from the text. Returns false and changes nothing when the text doesn't begin with one.
bool enterGroup(std::string_view* text) {
  if (!text->starts_with('{')) return false;
  const size_t colon = text->find_first_not_of("0123456789", 1);
  if (colon == std::string_view::npos || colon == 1 || (*text)[colon] != ':') return false;
  text->remove_prefix(colon + 1);
  return true;
}

// The text of a dimension can contain the value of a parameter or of another dimension. In its
// place stands a reference with the name of the parameter or the other dimension: "&name}". Removes
// a reference from the beginning of the text and returns the name. Returns "" when the text doesn't
// begin with one, as in "&A @D}", which contains a code.
std::string_view takeReference(std::string_view* text) {
  const size_t end = text->find_first_of("@}");
  if (!text->starts_with('&') || end == text->npos || (*text)[end] == '@' || end == 1) return "";
  const std::string_view name = text->substr(1, end - 1);
  text->remove_prefix(end + 1);
  return name;
}

// Converts the prefix or the suffix of a basic dimension to a text of the output, without the
// blanks around it.
std::string withoutBlanks(const char16_t* text) {
  const std::string converted = dtarnWstringConvertSymbols(text);
  const size_t start = converted.find_first_not_of(' ');
  if (start == std::string::npos) return "";
  return converted.substr(start, converted.find_last_not_of(' ') + 1 - start);
}

class LineWriter {
 public:
  LineWriter(dtarnFile* job, const ZemModelitem* dimension, const dtarnDimensionValue& value,
             bool isBasic)
      : job_(job), dimension_(dimension), value_(value), isBasic_(isBasic) {
    char16_t prefix[ZEM_LINE_SIZE] = {}, suffix[ZEM_LINE_SIZE] = {};
    if (!isBasic) return;
    if (ZemDimensionPrefixGet(dimension, prefix) == 0) prefix_ = withoutBlanks(prefix);
    if (ZemDimensionSuffixGet(dimension, suffix) == 0) suffix_ = withoutBlanks(suffix);
  }

  // Converts one line of the dimension's text and appends it to `text`. Returns false after it has
  // reported an error.
  bool write(std::string_view line) {
    monitorDimension("Dimension text: %s\n", std::string(line).c_str());
    rest_ = line;
    hasValue = isInSymbolFont_ = false;
    const size_t start = text.size();
    boxed_ = {};
    while (!rest_.empty()) {
      if (!enterGroup(&rest_)) {
        if (!writeBetweenGroups()) return false;
      } else if (!writeGroup()) {
        return false;
      }
    }
    if (script_ != Script::NONE) endScript();
    if (boxed_.end > boxed_.start) addBox(start);
    return true;
  }

  // Closes a box that the host's text has opened but not closed.
  void finish() { setBox(false); }

  std::string text;       // of all lines
  bool hasValue = false;  // whether the last line contains the value

 private:
  char take() {
    const char c = rest_[0];
    rest_.remove_prefix(1);
    return c;
  }

  bool writeBetweenGroups() {
    const char c = take();
    if (c == '\n') return true;
    if (c == '{') {
      text += c;
      return true;
    }
    if (c != '@') {
      dpgError(56156, 1, "Unexpected format string %c\n", c);
      return false;
    }
    if (rest_.empty()) {
      text += c;
      return true;
    }
    const char code = take();
    if (code != '[' && code != ']') {
      dpgError(56155, 1, "Unexpected format string @%c\n", code);
      return false;
    }
    setBox(code == '[');
    return true;
  }

  // The host's text of a dimension consists of groups, "{0:...}". Converts the content of a group,
  // up to its closing brace or the end of the line. Returns false after it has reported an error.
  bool writeGroup() {
    if (writeReference()) return true;
    while (!rest_.empty()) {
      const char c = rest_[0];
      if (c == '\x01' || c == '\x02') {
        isInSymbolFont_ = c == '\x01';
        take();
      } else if (isInSymbolFont_) {
        dtarnTextCharConvert(&rest_, &text);
      } else if (dtarnTextSymbolCharConvert(&rest_, &text)) {
        continue;
      } else if (rest_.starts_with("}}")) {
        text += '}';
        rest_.remove_prefix(2);
      } else if (c == '}') {
        take();
        return true;
      } else if (c == '%') {
        text += kCodePercent;
        take();
      } else if (c == '@' && rest_.size() > 1) {
        take();
        if (!writeEscape(take())) return false;
      } else {
        text += take();
      }
    }
    return true;
  }

  bool writeReference() {
    std::string_view behind = rest_;
    const std::string_view name = takeReference(&behind);
    std::string shown;
    if (name.empty() || !dtarnFileGetReferencedValue(job_, std::string(name), &shown)) return false;
    text += shown;
    rest_ = behind;
    return true;
  }

  bool writeEscape(char code) {
    switch (code) {
      case 'D':
        if (!hasValue) writeValue();
        return true;
      case 'S':
        return hasValue || writeSymbol();
      case 'O':
        hasValue = true;
        return true;
      case '+':
        text += kCodeUpper;
        script_ = Script::UPPER;
        return true;
      case '-':
        if (text.size() == upperEnd_) {  // one script is above the other
          text.resize(text.size() - std::string_view(kCodeScriptEnd).size());
          text += kCodeLower;
        } else {
          text += std::string(kCodeLower) + "%1C2";
        }
        script_ = Script::LOWER;
        return true;
      case '#':
        endScript();
        return true;
      default:
        text += {'@', code};
        return true;
    }
  }

  void endScript() {
    text += kCodeScriptEnd;
    if (script_ == Script::UPPER) upperEnd_ = text.size();
    script_ = Script::NONE;
  }

  // Writes the dimension's value with its tolerance. If the host doesn't give the value, it is left
  // out, but the rest of the text is still written.
  void writeValue() {
    const size_t start = text.size();
    text += dtarnDimensionValueText(dimension_, value_);
    hasValue = true;
    if (isBasic_ && !isBoxOpen_) boxed_ = {start, text.size()};
  }

  bool writeSymbol() {
    char16_t symbol[ZEM_NAME_SIZE] = {};
    if (ZemDimensionSymbolGet(dimension_, symbol) != 0) {
      dpgError(56154, 1, "ZemDimensionSymbolGet failed in dtarnFileConvertDimensionTextLine\n");
      return false;
    }
    hasValue = true;
    text += dtarnTextNarrow(symbol);
    return true;
  }

  // ---- Boxes

  // A basic dimension, one with an exact value, has a box around its prefix, its value and its
  // suffix. Adds this box to the last line, which begins at `start` in the text. Other texts in the
  // line stay outside.
  void addBox(size_t start) {
    const std::string_view line = std::string_view(text).substr(start);
    const std::string_view before = line.substr(0, boxed_.start - start);
    const std::string_view prefix = before.substr(0, before.find_last_not_of(' ') + 1);
    if (!prefix_.empty() && prefix.ends_with(prefix_)) {
      boxed_.start = start + prefix.size() - prefix_.size();
    }
    const size_t suffix = text.find_first_not_of(' ', boxed_.end);
    if (!suffix_.empty() && suffix != std::string::npos &&
        text.compare(suffix, suffix_.size(), suffix_) == 0) {
      boxed_.end = suffix + suffix_.size();
    }
    text.insert(boxed_.end, kCodeBoxClose);
    text.insert(boxed_.start, dtarnCodeBoxOpen(std::string_view(text).substr(boxed_.start)));
  }

  // Writes the code that opens or closes a box of the host's text, which can contain several lines.
  // Does nothing if the box is already open or closed.
  void setBox(bool isOpen) {
    if (isBoxOpen_ == isOpen) return;
    isBoxOpen_ = isOpen;
    text += isOpen ? kCodeBoxOpen : kCodeBoxClose;
  }

  dtarnFile* const job_;
  const ZemModelitem* const dimension_;
  const dtarnDimensionValue& value_;
  const bool isBasic_;
  // Only set for a basic dimension, one whose value stands in a box.
  std::string prefix_, suffix_;

  std::string_view rest_;  // of the line
  bool isInSymbolFont_ = false;
  struct {
    size_t start = 0, end = 0;
  } boxed_;  // where the line's value stands in the text; empty if it needs no box
  bool isBoxOpen_ = false;
  enum class Script { NONE, UPPER, LOWER } script_ = Script::NONE;
  size_t upperEnd_ = std::string::npos;  // where the last superscript was closed
};

// ---- What other annotations attach

struct LabelPlacement {
  enum { UNKNOWN, AT_END, UNDER_VALUE } place = UNKNOWN;
};

bool labelsStandUnderValue(dtarnFile* job) {
  auto& place = job->record<LabelPlacement>().place;
  if (place == LabelPlacement::UNKNOWN) {
    std::string option;
    if (dtarnConfigoptGet("tolerance_placement", &option) != 0) {
      dpgWarning(1, "Failed to get gtol placement from Tarn configuration file\n");
    }
    const bool isUnder = dpgStricmp(option.c_str(), "under_value") == 0;
    place = isUnder ? LabelPlacement::UNDER_VALUE : LabelPlacement::AT_END;
  }
  return place == LabelPlacement::UNDER_VALUE;
}

void addLabels(dtarnFile* job, const dtarnAnnotationRecord& record, dtarnDimensionText* text) {
  if (!record.datumLabelText.empty()) {
    size_t place = std::string::npos;
    if (labelsStandUnderValue(job)) {
      place = text->text.find('\n');
      for (int i = 0; i < text->valueLine && place != std::string::npos; i++) {
        place = text->text.find('\n', place + 1);
      }
    }
    text->text.insert(std::min(place, text->text.size()), "\n" + record.datumLabelText);
  }
  // Datum tags, the letters of datums, can be attached to the dimension. This is the text that they
  // have added to it. If it begins with character 1, its first line only names the datum and isn't
  // shown.
  const std::string& tag = record.setDatumTagText;
  if (!tag.starts_with('\x01')) {
    if (!tag.empty()) text->text += "\n" + tag;
  } else if (const size_t end = tag.find('\n'); end != std::string::npos) {
    text->text += tag.substr(end);
  }
}

}  // namespace

dtarnNotation dtarnDimensionGetNotation(const ZemModelitem* dimension) {
  int flag = 0;
  if (ZemDimensionIsBasic(dimension, &flag) == 0 && flag == 1) return DTARN_NOTATION_BASIC;
  if (ZemDimensionIsInspection(dimension, &flag) == 0 && flag == 1) {
    return DTARN_NOTATION_INSPECTION;
  }
  return DTARN_NOTATION_PLAIN;
}

bool dtarnDimensionGetLines(dtarnFile* job, const dtarnAnnotationRecord& record,
                            const dtarnDimensionValue& value, dtarnNotation notation,
                            dtarnDimensionText* text) {
  const ZemModelitem* dimension = &record.item;
  dtarnHostArray<ZemLine> lines;
  const int status = ZemDimensionTextGet(dimension, &lines.data);
  if ((status != 0 && status != ZEM_TK_E_NOT_FOUND) || !lines.measure()) {
    dpgError(56157, 1, "ZemDimensionTextGet failed in dtarnFileConvertDimensionText(%d)\n", status);
    return false;
  }
  LineWriter writer(job, dimension, value, notation == DTARN_NOTATION_BASIC);
  const auto write = [&](const std::string& line) {
    if (writer.write(line)) return true;
    dpgError(56158, 1, "Failed to convert text for dimension %d\n", dimension->id);
    return false;
  };
  if (status == ZEM_TK_E_NOT_FOUND && !write("{0:@D}")) return false;
  for (int i = 0; i < lines.count; i++) {
    if (i > 0) writer.text += '\n';
    if (!write(dtarnTextNarrow(lines.data[i]))) return false;
    if (writer.hasValue) text->valueLine = i;
  }
  writer.finish();
  if (writer.text.empty()) {
    dpgError(56159, 1, "Failed to get text for Dimension %d\n", dimension->id);
    return false;
  }
  if (notation == DTARN_NOTATION_INSPECTION) writer.text = "%(" + writer.text + "%)";
  text->text = std::move(writer.text);
  addLabels(job, record, text);
  monitorDimension("Converted dimension (id = %d): %s\n", dimension->id, text->text.c_str());
  return true;
}
