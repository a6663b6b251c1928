#include "readers/ol/markup_text.h"

namespace ol {

// Old texts have four codes: \\S1^2; for a superscript and a subscript, %%v for a vertical bar,
// %%SA for the symbol A, and %%Z for nothing. %%Z separates characters that would otherwise be a
// code by chance.
std::string markupTextConvert(std::string_view text) {
  enum { PLAIN, SUPERSCRIPT, SUBSCRIPT } script = PLAIN;
  std::string result;
  const auto take = [&](std::string_view start) {
    const bool found = text.starts_with(start);
    if (found) text.remove_prefix(start.size());
    return found;
  };
  while (!text.empty()) {
    if (take("%%Z")) continue;
    if (take("%%v")) {
      result += "%|";
    } else if (text.size() > 3 && take("%%S")) {
      result.append("%1S").append(1, text[0]);
      text.remove_prefix(1);
    } else if (take("%%") || take("%")) {
      result += "%%";  // a percent sign, even if it isn't doubled
    } else if (take("\\\\S^")) {
      result += "%-";
      script = SUBSCRIPT;
    } else if (take("\\\\S")) {
      result += "%+";
      script = SUPERSCRIPT;
    } else if (script == SUPERSCRIPT && take("^;")) {
      result += "%#";
      script = PLAIN;
    } else if (script == SUPERSCRIPT && take("^")) {
      result += "%-";
      script = SUBSCRIPT;
    } else if (script == SUBSCRIPT && (take(";") || take("\n"))) {
      result += "%#";
      script = PLAIN;
    } else {
      result += text[0];
      text.remove_prefix(1);
    }
  }
  if (script != PLAIN) result += "%#";
  return result;
}

}  // namespace ol
