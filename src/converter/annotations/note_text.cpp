#include "converter/annotations/note_text.h"

#include <algorithm>
#include <vector>

#include "converter/annotations/setup.h"
#include "converter/annotations/text_codes.h"
#include "converter/annotations/text_props.h"
#include "converter/annotations/text_symbols.h"
#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/host_handle.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/markup/markup.h"

namespace {

constexpr size_t kMaxDepth = 15;  // greatest depth of notes in notes
constexpr char kNotShown[] = "***";

constexpr uint32_t bit(int attribute) { return 1u << attribute; }
constexpr uint32_t kUpper = bit(ZEM_TEXT_SUPERSCRIPT), kLower = bit(ZEM_TEXT_SUBSCRIPT);
constexpr uint32_t kUnderlined = bit(ZEM_TEXT_UNDERLINED);
constexpr uint32_t kJoined = bit(ZEM_TEXT_BOXED_WITH_NEXT);
constexpr uint32_t kBoxed = bit(ZEM_TEXT_BOXED) | kJoined;

// The position of a text run (a piece of text in one style), for messages.
struct Place {
  int line;  // from 1, like `run`
  int run;
  int note;
};

class Writer {
 public:
  Writer(dtarnFile* job, const dvfMarkup* markup, dtarnTextProps* props, std::vector<int32_t>* path)
      : job_(job),
        props_(props),
        path_(path),
        drawType_(dvfMarkupDrawType(markup)),
        markup_(markup),
        asLines_(dtarnMarkupHasTextAsLines(job, markup)) {}

  bool write(const ZemModelitem* note) {
    int status = ZemAnnotationUpdate(note);
    if (status != 0) {
      dpgWarning(1, "ZemAnnotationUpdate failed for Note %d - error %d\n", note->id, status);
    }
    dtarnHostArray<ZemTextLine> lines;
    status = ZemAnnotationLinesCollect(note, &lines.data);
    if (status != 0 || !lines.measure()) {
      dpgWarning(1, "ZemAnnotationLinesCollect failed for Note %d - error %d\n", note->id, status);
      return false;
    }
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL,
               "Generating text for note (%d %d): %d lines\n", note->id, note->type, lines.count);
    lineCount = lines.count;
    for (int i = 0; i < lines.count; i++) {
      if (!writeLine(lines.data[i], {i + 1, 0, note->id})) return false;
    }
    return true;
  }

  std::string text;
  int32_t lineCount = 0;
  int32_t runCount = 0;  // including those of notes in this note

 private:
  bool writeLine(ZemTextLine line, Place place) {
    dtarnHostArray<ZemTextRun> runs;
    const int status = ZemAnnotationlineTextsCollect(line, &runs.data);
    if (status != 0 || !runs.measure()) {
      dpgWarning(1, "ZemAnnotationlineTextsCollect failed for line %d of Note %d - error %d\n",
                 place.line, place.note, status);
      return false;
    }
    if (runs.count == 0) return true;
    if (hasLines_) text += '\n';
    hasLines_ = true;
    previous_ = 0;
    // If a run shows another note, writeRun writes and counts the runs of that note. The host lists
    // these next, so they are skipped here.
    const int before = runCount;
    for (int i = 0; i < runs.count; i = runCount - before) {
      place.run = i + 1;
      if (!writeRun(runs.data[i], place)) return false;
      runCount++;
    }
    endLine();
    return true;
  }

  // Ends the attributes of the line's last run.
  void endLine() {
    if (asLines_ ? previous_ & kUnderlined : isUnderlined_) text += "%u";
    isUnderlined_ = false;
    if (previous_ & (kUpper | kLower)) text += kCodeScriptEnd;
    if (previous_ & kBoxed) text += kCodeBoxClose;
  }

  bool writeRun(ZemTextRun run, const Place& place) {
    const uint32_t current = attributesOf(run, place);
    writeChanges(current);
    previous_ = current;
    bool isWritten = false;
    if (!writeCallout(run, place, &isWritten)) return false;
    return isWritten || writeOwnText(run, place);
  }

  uint32_t attributesOf(ZemTextRun run, const Place& place) {
    dtarnHostArray<int> attributes;
    const int status = ZemAnnotationtextAttributesGet(run, &attributes.data);
    if (status != 0 || !attributes.measure()) {
      warn("ZemAnnotationtextAttributesGet", place, status);
      return 0;
    }
    uint32_t mask = 0;
    for (int i = 0; i < attributes.count; i++) {
      if (attributes.data[i] >= 0 && attributes.data[i] < 32) mask |= bit(attributes.data[i]);
    }
    return mask;
  }

  // Writes the codes between two text runs: they end the attributes of the previous run, such as a
  // box, and begin those of the current one. `current` has a bit for each attribute.
  void writeChanges(uint32_t current) {
    uint32_t ended = previous_, started = current;
    const bool continuesBox = (previous_ & kJoined) && (current & kBoxed);
    if (continuesBox || !((previous_ | current) & kBoxed)) {
      ended = previous_ & ~current & ~kBoxed;
      started = current & ~previous_ & ~kBoxed;
    }
    if (asLines_ && ended & kUnderlined) text += "%u";
    if (ended & kLower || (ended & kUpper && !(started & kLower))) text += kCodeScriptEnd;
    if (asLines_) {
      if (started & kUnderlined) text += "%U";
    } else {
      endStyle(&isItalic_, "%i");
      endStyle(&isUnderlined_, "%u");
      endStyle(&isBold_, "%b");
    }
    if (ended & kBoxed) text += kCodeBoxClose;
    if (started & kBoxed) text += kCodeBoxOpen;
    if (started & kUpper) text += kCodeUpper;
    if (started & kLower) text += std::string(kCodeLower) + (ended & kUpper ? "" : "%1C2");
  }

  void endStyle(bool* isOn, const char* code) {
    if (*isOn) text += code;
    *isOn = false;
  }

  // ---- What a run shows of another annotation

  // If the text run shows another annotation, such as a dimension, writes the text of that
  // annotation. Sets `isWritten` to true if the caller needn't write anything else for this run.
  // Returns false when the whole note can't be written.
  bool writeCallout(ZemTextRun run, const Place& place, bool* isWritten) {
    int kind = 0;
    ZemModelitem item = {};
    const int status = ZemAnnotationtextCalloutGet(run, &kind, &item);
    if (status != 0) {
      if (status != ZEM_TK_E_NOT_FOUND) warn("ZemAnnotationtextCalloutGet", place, status);
      return true;
    }
    std::string shown;
    switch (kind) {
      case ZEM_CALLOUT_DIMENSION:
      case ZEM_CALLOUT_REF_DIMENSION:
        *isWritten = dtarnDimensionGetText(job_, &item, &shown);
        if (!*isWritten) warn("dtarnDimensionGetText", place);
        text += shown;
        return true;
      case ZEM_CALLOUT_GTOL:
        *isWritten = dtarnGtolGetText(&item, &shown);
        if (!*isWritten) {
          warn("dtarnGtolGetText", place);
        } else {
          text += kCodeRowsOpen + shown + kCodeRowsClose;
        }
        return true;
      case ZEM_CALLOUT_NOTE:
        *isWritten = true;
        return writeNote(item, place);
      default:
        return true;
    }
  }

  bool writeNote(const ZemModelitem& note, const Place& place) {
    if (path_->size() >= kMaxDepth ||
        std::find(path_->begin(), path_->end(), note.id) != path_->end()) {
      text += kNotShown;
      return true;
    }
    path_->push_back(note.id);
    Writer inner(job_, markup_, props_, path_);
    inner.font_ = font_;
    const bool isWritten = inner.write(&note);
    path_->pop_back();
    if (!isWritten) {
      warn("dtarnNoteGetText", place);
      return false;
    }
    text += inner.text;
    font_ = inner.font_;
    runCount += inner.runCount;
    return true;
  }

  static void warn(const char* function, const Place& place) {
    dpgWarning(1, "%s failed for text %d of line %d of Note %d\n", function, place.run, place.line,
               place.note);
  }
  static void warn(const char* function, const Place& place, int status) {
    dpgWarning(1, "%s failed for text %d of line %d of Note %d - error %d\n", function, place.run,
               place.line, place.note, status);
  }

  // ---- Its own text

  bool writeOwnText(ZemTextRun run, const Place& place) {
    char16_t* wide = nullptr;
    const int status = ZemAnnotationtextStringGet(run, &wide);
    if (status != 0 || !wide) {
      warn("ZemAnnotationtextStringGet", place, status);
      return false;
    }
    const std::u16string string = wide;
    ZemWstringFree(wide);
    if (string.empty() || string == u"\n") return true;
    if (!asLines_ && (drawType_ == DVF_MARKUP_SCREEN || drawType_ == DVF_MARKUP_PLANAR)) {
      writeStyle(run);
    }
    const std::string own = asLines_ ? dtarnWstringConvertSymbols(string.c_str())
                                     : dtarnNoteTextConvertSymbols(dtarnTextNarrow(string.c_str()));
    if (text.ends_with(kCodeBoxOpen)) {
      text.replace(text.size() - std::string_view(kCodeBoxOpen).size(), std::string::npos,
                   dtarnCodeBoxOpen(own));
    }
    text += own;
    return true;
  }

  void writeStyle(ZemTextRun run) {
    dtarnOwnedTextStyle style;
    if (ZemAnnotationTextTextStyleGet(run, &style.data) != 0 || !style.data) return;
    writeFont(style.data);
    if (drawType_ == DVF_MARKUP_SCREEN) setScreenHeight(style.data);
    if (isItalic_) text += "%I";
    if (isBold_) text += "%B";
    int isUnderlined = 0;
    if (ZemTextStyleUnderlineGet(style.data, &isUnderlined) == 0 && isUnderlined) {
      isUnderlined_ = true;
      text += "%U";
    }
  }

  void writeFont(ZemTextStyle style) {
    char16_t name[ZEM_NAME_SIZE] = {}, kind[ZEM_NAME_SIZE] = {};
    const int status = ZemTextStyleFontTitleGet(style, name, kind);
    if (status == 0) {
      const std::string words = dtarnNarrow(kind);
      const auto has = [&words](const char* word) { return words.find(word) != std::string::npos; };
      isBold_ = has("Bold");
      isItalic_ = has("Italic") || has("Kursiv");
    } else if (status == ZEM_TK_GENERAL_ERROR || status == ZEM_TK_E_NOT_FOUND) {
      int font = 0;
      double slant = 0;
      if (ZemTextFontDefaultIdGet(job_->model->model, &font) == 0) {
        ZemTextFontNameGet(job_->model->model, font, name);
      }
      isItalic_ = ZemTextStyleSlantAngleGet(style, &slant) == 0 && slant != 0;
    } else {
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL,
                 "ZemTextStyleFontGet failed with error [%d]\n", status);
      return;
    }
    const std::string font = dtarnNarrow(name);
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL,
               "Font name ZemTextStyleFontGet [%s]\n", font.c_str());
    // The host's default font needs no code, unless one for another font stands before it. A font
    // name stands in braces, so a name that contains braces itself can't be written.
    const bool needsCode = font != font_ && (status == 0 || !font_.empty());
    if (!needsCode || font.find_first_of("{}") != std::string::npos) return;
    text += "%${" + font + "::" + font + "}";
    font_ = font;
  }

  void setScreenHeight(ZemTextStyle style) {
    constexpr double kStandardHeight = 10.60610;  // of screen texts without a height
    double height = 0;
    const int status = ZemTextStyleHeightGet(style, &height);
    if (status == ZEM_TK_GENERAL_ERROR) height = kStandardHeight;
    if (height > 0) props_->height = height * kScreenTextFactor;
  }

  dtarnFile* const job_;
  dtarnTextProps* const props_;
  std::vector<int32_t>* const path_;  // ids of the notes around this note, and its own id
  const uint32_t drawType_;
  const dvfMarkup* const markup_;
  const bool asLines_;

  bool hasLines_ = false;
  uint32_t previous_ = 0;  // attributes of the previous run in this line
  bool isItalic_ = false, isBold_ = false, isUnderlined_ = false;
  std::string font_;  // the font that the text's last code for a font names
};

}  // namespace

bool dtarnNoteGetText(dtarnFile* job, const ZemModelitem* note, const dvfMarkup* markup,
                      dtarnTextProps* props, dtarnNoteText* text) {
  std::vector<int32_t> path = {note->id};
  Writer writer(job, markup, props, &path);
  if (!writer.write(note)) return false;
  *text = {std::move(writer.text), writer.lineCount};
  return true;
}
