// Writes a list in a single line, unless it contains a list or a comment. In that case each of
// these begins a new, indented line, and so does the ')'. There is an empty line between lists on
// the top level.
#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "toolkit/documents/list_text.h"
#include "toolkit/memory/array.h"
#include "toolkit/runtime/print.h"
#include "toolkit/text/convert.h"

namespace {

constexpr size_t kIndent = 4;

class Writer {
 public:
  // Writes to `text`, beginning at a depth of `depth` nested lists. If `text` is null, only the
  // size of the text is calculated.
  Writer(std::string* text, size_t depth) : text_(text), depth_(depth) {}

  // Writes a node with everything below it, and returns the size of the text. Without a text to
  // write to, only calculates the size.
  size_t write(const sexp_atom* root) {
    struct Open {
      const sexp_atom* atom;
      int32_t next;  // index of the next child
      bool hasBreak;
    };
    std::vector<Open> open = {{root, 0, false}};
    start(root);
    while (!open.empty()) {
      Open& last = open.back();
      if (last.next < last.atom->childCount) {
        const sexp_atom* child = last.atom->children[last.next++];
        last.hasBreak |= start(child);
        open.push_back({child, 0, false});
        continue;
      }
      const bool hasBreak = end(last.atom, last.hasBreak);
      open.pop_back();
      if (!open.empty()) open.back().hasBreak |= hasBreak;
    }
    return size_;
  }

 private:
  void put(std::string_view piece) {
    size_ += piece.size();
    if (text_) *text_ += piece;
  }
  void indent() {
    size_ += kIndent * depth_;
    if (text_) text_->append(kIndent * depth_, ' ');
  }

  void breakLine() {
    put("\n");
    isAtLineStart_ = true;
    hasSeparator_ = false;
  }

  void separate() {
    if (hasSeparator_) {
      put(" ");
    } else if (isAtLineStart_) {
      indent();
    }
    isAtLineStart_ = false;
    hasSeparator_ = true;
  }

  // start() writes the beginning of a node, up to its children, and end() writes the rest after
  // them. Both return true if a new line was begun. A directive, which is a line that begins with
  // '#', stays on one line with everything in it.
  bool start(const sexp_atom* atom) {
    const bool hasBreak =
        hasSeparator_ && directives_ == 0 &&
        (atom->type == SEXP_COMMENT || atom->type == SEXP_DIRECTIVE || atom->type == SEXP_LIST);
    if (hasBreak) breakLine();
    switch (atom->type) {
      case SEXP_NONE:
        break;
      case SEXP_COMMENT:
        put("!");
        put(atom->text);
        breakLine();
        return true;
      case SEXP_DIRECTIVE:
        if (hasSeparator_) put(" ");
        put("#");
        put(atom->text);
        isAtLineStart_ = false;
        hasSeparator_ = true;
        directives_++;
        break;
      case SEXP_LIST:
        separate();
        put("(");
        put(atom->text);
        depth_++;
        break;
      default:
        separate();
        writeValue(atom);
    }
    return hasBreak;
  }

  bool end(const sexp_atom* atom, bool hasBreak) {
    if (atom->type == SEXP_DIRECTIVE) {
      if (--directives_ == 0 && !isAtLineStart_) breakLine();
      return true;
    }
    if (atom->type != SEXP_LIST) return hasBreak;
    depth_--;
    if (hasBreak && directives_ == 0) {
      if (hasSeparator_) breakLine();
      indent();
    }
    put(")");
    if (directives_ == 0) {
      breakLine();
      hasSeparator_ = atom->parent && !atom->parent->parent;
    }
    return hasBreak;
  }

  void writeValue(const sexp_atom* atom) {
    char digits[512];  // the largest number has 309 digits before the point and 6 after it
    if (atom->type == SEXP_INTEGER) {
      put(std::to_string(atom->integer));
    } else if (atom->type == SEXP_REAL) {
      btk_sprintf(digits, "%lf", atom->real);
      put(digits);
    } else if (atom->type == SEXP_WORD) {
      put(atom->text);
    } else {
      writeString(atom->text);
    }
  }

  // Writes a string in quotes. Each quote in it gets a backslash in front. Backslashes directly
  // before a quote, or at the end, are doubled.
  void writeString(const char* text) {
    put("\"");
    size_t slashes = 0;  // directly before the next character
    for (; *text; text++) {
      if (*text == '"') put(std::string(slashes + 1, '\\'));
      put({text, 1});
      slashes = *text == '\\' ? slashes + 1 : 0;
    }
    put(std::string(slashes, '\\') + '"');
  }

  std::string* text_;
  size_t size_ = 0;
  size_t depth_;
  bool isAtLineStart_ = true;
  bool hasSeparator_ = false;  // before the next item
  int32_t directives_ = 0;     // number of directives that haven't ended yet
};

std::optional<std::string> written(const sexp_atom* atom) {
  std::string text;
  if (!sexp_write_atom(&text, atom, 0)) return std::nullopt;
  return text;
}

}  // namespace

// Appends the tree `atom` to the text. Returns false if an array couldn't hold the result. The size
// is calculated before anything is written, because a small tree with deeply nested lists could
// take all memory through its indentation.
bool sexp_write_atom(std::string* text, const sexp_atom* atom, int32_t depth) {
  const size_t size = Writer(nullptr, depth).write(atom);
  if (size >= INT32_MAX - std::min<size_t>(text->size(), INT32_MAX)) return false;
  text->reserve(text->size() + size);
  Writer(text, depth).write(atom);
  return true;
}

char* sexp_write(const sexp_atom* atom) {
  const auto text = atom ? written(atom) : std::nullopt;
  if (!text) return nullptr;
  char* array = nullptr;
  xar_alloc_or_append(&array, static_cast<int32_t>(text->size() + 1), 1, 1, text->c_str());
  return array;
}

void sexp_write_free(char** text) { xar_free(text); }

char16_t* sexp_write_wide(const sexp_atom* atom) {
  const auto text = atom ? written(atom) : std::nullopt;
  return text ? str_to_wstr_dup(text->c_str()) : nullptr;
}

void sexp_write_wide_free(char16_t** text) { freemem_and_null(text); }
