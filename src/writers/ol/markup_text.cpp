#include "writers/ol/markup_text.h"

#include <algorithm>

#include "foundation/dpg/charset.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"

namespace ol {
namespace {

enum Error { SUPERSCRIPT_WITHIN = 11140, SUBSCRIPT_WITHIN, NO_SCRIPT, SCRIPT_WITHOUT_END };

constexpr char16_t kDegree = 0xB0, kPlusMinus = 0xB1;

// Returns a character in the character set of the model. Texts are still in that set here, and are
// converted to that of the file later.
std::string sign(char16_t character) {
  char bytes[4];
  const int size = dpgCharToCharSet(dpgCharSetGetSystem(), character, bytes);
  return {bytes, static_cast<size_t>(std::max(size, 0))};
}

class OldCodes {
 public:
  explicit OldCodes(const std::string& text) : text_(text) {}

  std::string converted() {
    while (at_ < text_.size()) {
      const char c = text_[at_++];
      if (c == '%') {
        convertCode();
      } else {
        addCharacter(c);
      }
    }
    if (script_ != NONE) report(SCRIPT_WITHOUT_END, "Missing termination of subscript mode");
    return result_;
  }

 private:
  enum Script { NONE, SUPERSCRIPT, SUBSCRIPT };

  // Adds an ordinary character to the result. In shape files of version 6, two backslashes or
  // percent signs in a row begin a code, such as "%%v". So if they are ordinary text, they are
  // followed by "%%Z", which prevents that.
  void addCharacter(char c) {
    const bool second = (c == '\\' || c == '%') && result_.ends_with(c);
    result_ += c;
    if (second && at_ < text_.size()) result_ += "%%Z";
  }

  void convertCode() {
    size_t argument = 0;
    while (at_ < text_.size() && text_[at_] >= '0' && text_[at_] <= '9') {
      argument = std::min(10 * argument + (text_[at_++] - '0'), text_.size());
    }
    if (at_ == text_.size()) return;
    switch (text_[at_++]) {
      case '+':
        startSuperscript();
        break;
      case '-':
        startSubscript();
        break;
      case '#':
        endScript();
        break;
      case '%':
        addCharacter('%');
        break;
      case 'S':
        if (at_ < text_.size()) addSymbol(text_[at_]);
        break;
      case 'Z':
        result_ += "%%Z";
        break;
      case '|':
        result_ += "%%v";
        break;
      case 'L':
        skipLineSpacing();
        break;
    }
    at_ = std::min(at_ + argument, text_.size());
  }

  void startSuperscript() {
    if (script_ != NONE) {
      return report(SUPERSCRIPT_WITHIN, "Change to superscript when already in this mode");
    }
    result_ += "\\\\S";
    script_ = SUPERSCRIPT;
  }

  void startSubscript() {
    if (script_ == SUBSCRIPT) {
      return report(SUBSCRIPT_WITHIN, "Change to subscript when already in this mode");
    }
    result_ += script_ == NONE ? "\\\\S^" : "^";
    script_ = SUBSCRIPT;
  }

  void endScript() {
    if (script_ == NONE) {
      return report(NO_SCRIPT, "Termination of subscript when not in this mode");
    }
    result_ += script_ == SUPERSCRIPT ? "^;" : ";";
    script_ = NONE;
  }

  void addSymbol(char symbol) {
    if (symbol == 'D') {
      result_ += sign(kDegree);
    } else if (symbol == 'P') {
      result_ += sign(kPlusMinus);
    } else {
      result_.append("%%S") += symbol;
    }
  }

  // Skips the rest of a code for line spacing such as "%LS{0.32}".
  void skipLineSpacing() {
    if (at_ == text_.size() || text_[at_] != 'S') return;
    const size_t end = text_.find('}', at_);
    at_ = end == text_.npos ? text_.size() : end + 1;
  }

  void report(Error error, const char* what) const {
    dpgError(error, 1, "%s [%s]\n", what, text_.c_str());
  }

  const std::string& text_;
  size_t at_ = 0;
  std::string result_;
  Script script_ = NONE;
};

void replaceAll(std::string* text, std::string_view code, const std::string& by) {
  for (size_t at = text->find(code); at != text->npos; at = text->find(code, at + by.size())) {
    text->replace(at, code.size(), by);
  }
}

}  // namespace

std::string textWithSigns(const std::string& text) {
  std::string result = text;
  replaceAll(&result, "%1SD", sign(kDegree));
  replaceAll(&result, "%1SP", sign(kPlusMinus));
  return result;
}

std::string textInOldCodes(const std::string& text) { return OldCodes(text).converted(); }

}  // namespace ol
