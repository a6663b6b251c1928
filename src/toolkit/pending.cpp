// Operations whose own modules aren't there yet, each done in a plain way that is enough for a
// conversion. When a module comes, its definition moves there and goes from here.

#include <wctype.h>

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "platform/plat/file.h"
#include "platform/plat/text.h"
#include "toolkit/core/abort.h"
#include "toolkit/core/report.h"
#include "toolkit/text/case.h"
#include "toolkit/text/convert.h"
#include "toolkit/text/language.h"
#include "toolkit/text/message.h"
#include "toolkit/utilities/session.h"

namespace {

int currentLanguage = -1;
int runMode = 0;
btkAbortHook abortHook = nullptr;

// The C library knows the case of all characters only in a locale of its own, which takes long to load.
struct CaseLocale {
  ~CaseLocale() {
    if (locale) freelocale(locale);
  }
  const locale_t locale = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  const wctrans_t toUpper = locale ? wctrans_l("toupper", locale) : nullptr;
  const wctrans_t toLower = locale ? wctrans_l("tolower", locale) : nullptr;
};

int mapCase(const char16_t* source, char16_t* destination, const wctrans_t CaseLocale::*direction) {
  static const CaseLocale cases;
  const wctrans_t mapping = cases.*direction;
  for (;; source++, destination++) {
    wint_t mapped = mapping ? towctrans_l(*source, mapping, cases.locale) : *source;
    *destination = mapped <= 0xFFFF ? static_cast<char16_t>(mapped) : *source;
    if (*source == 0) break;
  }
  return 1;
}

}  // namespace

// ---- Text

char16_t* str_to_wstr(char16_t* destination, const char* source) {
  std::u16string text = plat::ToUtf16(source);
  memcpy(destination, text.c_str(), (text.size() + 1) * sizeof(char16_t));
  return destination;
}

char* wstr_to_str(char* destination, const char16_t* source) {
  std::string text = plat::ToUtf8(source);
  memcpy(destination, text.c_str(), text.size() + 1);
  return destination;
}

int btk_wcsupr(const char16_t* source, char16_t* destination) {
  return mapCase(source, destination, &CaseLocale::toUpper);
}

int btk_wcslwr(const char16_t* source, char16_t* destination) {
  return mapCase(source, destination, &CaseLocale::toLower);
}

int msg_printf(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  int length = vprintf(format, arguments);
  va_end(arguments);
  return length < 0 ? 0 : length;
}

// ---- Session

int lang_set_current(int code) {
  int before = currentLanguage;
  currentLanguage = code;
  return before;
}

const char* lang_locale_entry(int code) {
  static const char* const names[] = {
      "usascii",   "japanese",   "french",  "german",       "russian",    "italian",
      "usascii",   "spanish",    "korean",  "chinese_tw",   "chinese_cn", "usascii",
      "hebrew",    "greek",      "turkish", "czech",        "polish",     "hungarian",
      "slovenian", "portuguese", "slovak",  "portuguese_br"};
  int count = sizeof(names) / sizeof(names[0]);
  return code >= 0 && code < count ? names[code] : "";
}

int set_run_mode(int mode) {
  int before = runMode;
  runMode = mode;
  return before;
}

// Text of the plug-in stays UTF-8 in both modes; code pages come with the toolkit's converters.
void btk_switch_to_narrow() {}

bool path_is_directory(const char* path) { return plat::IsDirectory(path); }

int dbg_err_crash(const char*, const char*, ...) { return 0; }

// ---- Abort

void btk_abort(const char* message, const char* function, const char* file, int line) {
  if (abortHook && abortHook(message, file, line, function) == 0) return;
  if (message) fprintf(stderr, "%s\n", message);
  abort();
}

void btk_set_abort_hook(btkAbortHook hook) { abortHook = hook; }
btkAbortHook btk_get_abort_hook() { return abortHook; }
