// Operations whose own modules aren't there yet, each done in a plain way that is enough for a
// conversion. When a module comes, its definition moves there and goes from here.

#include <wctype.h>

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <type_traits>

#include "platform/plat/file.h"
#include "platform/plat/text.h"
#include "toolkit/core/abort.h"
#include "toolkit/core/report.h"
#include "toolkit/text/case.h"
#include "toolkit/text/convert.h"
#include "toolkit/text/encodings.h"
#include "toolkit/text/format.h"
#include "toolkit/text/language.h"
#include "toolkit/text/message.h"
#include "toolkit/utilities/session.h"

namespace {

// No language was chosen yet; lang_locale_entry answers "" for this value.
int currentLanguage = -1;
int runMode = 0;
btkAbortHook abortHook = nullptr;

// The C library knows the case of all characters only in a locale of its own, which takes long to load.
struct CaseLocale {
  ~CaseLocale() {
    if (locale) freelocale(locale);
  }
  // Must stay declared before the two mappings, since members are initialised in this order and
  // both use it. If the locale can't be loaded, the mappings are null and mapCase copies the text
  // unchanged.
  const locale_t locale = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  const wctrans_t toUpper = locale ? wctrans_l("toupper", locale) : nullptr;
  const wctrans_t toLower = locale ? wctrans_l("tolower", locale) : nullptr;
};

// Maps one unit to one unit, so the length stays the same and `destination` may be the same buffer
// as `source`. It needs room for the terminator too.
int mapCase(const char16_t* source, char16_t* destination, const wctrans_t CaseLocale::*direction) {
  // Loaded on the first call and then kept, because loading is slow.
  static const CaseLocale cases;
  const wctrans_t mapping = cases.*direction;
  for (;; source++, destination++) {
    wint_t mapped = mapping ? towctrans_l(*source, mapping, cases.locale) : *source;
    *destination = mapped <= 0xFFFF ? static_cast<char16_t>(mapped) : *source;
    // Tested after the write, so that the terminator is copied as well.
    if (*source == 0) break;
  }
  return 1;
}

template <class Unit>
std::basic_string<Unit> unitsOf(std::u16string_view character) {
  // The size of the unit decides the encoding: the euro sign becomes three bytes as char, but one
  // unit as char16_t.
  if constexpr (sizeof(Unit) == 1) {
    return plat::ToUtf8(character);
  } else {
    return std::u16string(character);
  }
}

// All encodings but UTF-16 are UTF-8 until the toolkit knows code pages, so no character is ever lost.
template <class To, class From>
int convert(To* destination, size_t room, size_t* length, const From* source, int64_t count) {
  if (length) *length = 0;
  // Even an empty result needs one unit for the terminator. A null `destination` is allowed and
  // only measures.
  if (destination && room == 0) return BTK_CONVERT_BAD_ARGUMENT;
  // Reading stops at `count` units or at a zero, whichever comes first. A negative count never
  // matches, so only the zero ends the text. A null source is an empty text.
  size_t units = 0;  // of the source
  while (source && static_cast<int64_t>(units) != count && source[units] != 0) units++;
  std::u16string text;
  if constexpr (sizeof(From) == 1) {
    text = plat::ToUtf16({source, units});
  } else {
    text.assign(source, units);
  }
  int status = BTK_CONVERT_OK;
  size_t written = 0;
  // Goes on by whole characters, so a full buffer never ends in the middle of one.
  for (size_t i = 0; i < text.size() && status == BTK_CONVERT_OK;) {
    const auto isHalf = [&](size_t at, int half) {
      return at < text.size() && (text[at] & 0xFC00) == half;
    };
    const bool isPair = isHalf(i, 0xD800) && isHalf(i + 1, 0xDC00);
    const bool isIllegal = !isPair && (text[i] & 0xF800) == 0xD800;
    const auto character = unitsOf<To>({&text[i], isPair ? size_t{2} : size_t{1}});
    // Half of a surrogate pair without its partner is an error only if the unit type changes.
    // Otherwise it is passed on.
    if (isIllegal && !std::is_same_v<To, From>) {
      status = BTK_CONVERT_ILLEGAL;
    } else if (destination && character.size() >= room - written) {
      // The comparison keeps one unit free for the terminator. With room 4, "ab" leaves 2, so a
      // character of three bytes doesn't fit and the result is "ab".
      status = BTK_CONVERT_FULL;
    } else {
      if (destination) character.copy(destination + written, character.size());
      written += character.size();
      i += isPair ? 2 : 1;
    }
  }
  // After an error too, the part converted so far is terminated, and `length` counts it without
  // the terminator.
  if (destination) destination[written] = 0;
  if (length) *length = written;
  return status;
}

// Whether the C library reads the format as the toolkit does.
bool isPlain(const char* format) {
  for (const char* at = strchr(format, '%'); at; at = strchr(at, '%')) {
    // Skips flags, width and precision, then the size. In "%-5.2lf" that leaves "-5.2", "l" and
    // the conversion "f".
    at += 1 + strspn(at + 1, "0123456789$*.+-# ");
    const size_t size = strspn(at, "hljztL");
    const char conversion = at[size];
    // The test for zero is needed because strchr also finds the terminator of its text.
    const bool isText = conversion && strchr("sc[", conversion);
    // The C library would print "%pd" as a pointer followed by the letter "d".
    const bool isPath = conversion == 'p' && (at[size + 1] == 'd' || at[size + 1] == 'f');
    // A size before a text conversion is refused, because "%ls" means wchar_t to the C library,
    // which has 32 bits on Linux, not 16.
    if (!conversion || !strchr("diouxXeEfFgGscpn[%", conversion) || (isText && size > 0) ||
        isPath) {
      fprintf(stderr, "The format \"%s\" isn't supported yet\n", format);
      return false;
    }
    // Also steps over the second sign of "%%", which would otherwise begin a new conversion.
    at += size + 1;
  }
  return true;
}

}  // namespace

// ---- Encodings

#define DECODER(name, To, From)                                                               \
  int name(To* destination, size_t room, size_t* length, const From* source, int64_t count) { \
    return convert(destination, room, length, source, count);                                 \
  }
// The unnamed number is ignored. Nothing counts as lossy, because convert stops with an error
// instead of replacing a character.
#define ENCODER(name, To, From)                                                             \
  int name(To* destination, size_t room, size_t* length, const From* source, int64_t count, \
           uint32_t, int* isLossy) {                                                        \
    if (isLossy) *isLossy = 0;                                                              \
    return convert(destination, room, length, source, count);                               \
  }

// The unit types alone choose the conversion, so the "mbs" and "native" variants behave alike.
DECODER(mbs_to_u16_buf, char16_t, char)
DECODER(mbs_to_u8_buf, char, char)
DECODER(native_to_u16_buf, char16_t, char)
DECODER(native_to_u8_buf, char, char)
DECODER(native_wcs_to_unicode, char16_t, char16_t)
DECODER(native_wcs_to_u8_buf, char, char16_t)
ENCODER(u16_to_mbs_buf, char, char16_t)
ENCODER(u8_to_mbs_buf, char, char)
ENCODER(u16_to_native_buf, char, char16_t)
ENCODER(u8_to_native_buf, char, char)
ENCODER(unicode_to_native_wcs, char16_t, char16_t)
ENCODER(u8_to_native_wcs_buf, char16_t, char)

#undef DECODER
#undef ENCODER

// ---- Formatted output and input

int btk_vfprintf(FILE* stream, const char* format, va_list arguments) {
  return isPlain(format) ? vfprintf(stream, format, arguments) : -1;
}

int btk_vprintf(const char* format, va_list arguments) {
  return btk_vfprintf(stdout, format, arguments);
}

int btk_vfwprintf(FILE* stream, const char16_t* format, va_list arguments) {
  // The output is UTF-8 here too, and "%s" expects a char text although the format is wide.
  return btk_vfprintf(stream, plat::ToUtf8(format).c_str(), arguments);
}

int btk_vwprintf(const char16_t* format, va_list arguments) {
  return btk_vfwprintf(stdout, format, arguments);
}

int btk_vsprintf(char* text, const char* format, va_list arguments) {
  // There is no limit, so `text` must have room for the whole result. A refused format leaves it
  // untouched.
  return isPlain(format) ? vsprintf(text, format, arguments) : -1;
}

int btk_vsnprintf(char* text, size_t room, const char* format, va_list arguments) {
  return isPlain(format) ? vsnprintf(text, room, format, arguments) : -1;
}

int btk_vswprintf(char16_t* text, size_t room, const char16_t* format, va_list arguments) {
  const std::string narrowFormat = plat::ToUtf8(format);
  char* narrow = nullptr;
  // The format is checked first, so nothing has been allocated when it is refused.
  if (!isPlain(narrowFormat.c_str()) || vasprintf(&narrow, narrowFormat.c_str(), arguments) < 0) {
    return -1;
  }
  const std::u16string whole = plat::ToUtf16(narrow);
  free(narrow);
  // Cuts the text to fit, but the whole length is returned: "hello" with room 4 stores "hel" and
  // returns 5. With room 0 nothing is written.
  if (room > 0) text[whole.copy(text, room - 1)] = 0;
  return static_cast<int>(whole.size());
}

int btk_vfscanf(FILE* stream, const char* format, va_list arguments) {
  // A refused format gives -1, which callers can't tell from the end of the input.
  return isPlain(format) ? vfscanf(stream, format, arguments) : -1;
}

int btk_vscanf(const char* format, va_list arguments) {
  return btk_vfscanf(stdin, format, arguments);
}

int btk_vfwscanf(FILE* stream, const char16_t* format, va_list arguments) {
  // Texts that are read arrive as bytes, so "%s" and "%[" need char buffers.
  return btk_vfscanf(stream, plat::ToUtf8(format).c_str(), arguments);
}

int btk_vwscanf(const char16_t* format, va_list arguments) {
  return btk_vfwscanf(stdin, format, arguments);
}

int btk_vsscanf(const char* text, const char* format, va_list arguments) {
  return isPlain(format) ? vsscanf(text, format, arguments) : -1;
}

int btk_vswscanf(const char16_t* text, const char16_t* format, va_list arguments) {
  // "%n" counts bytes of the UTF-8 copy, not units of `text`.
  return btk_vsscanf(plat::ToUtf8(text).c_str(), plat::ToUtf8(format).c_str(), arguments);
}

// ---- Text

char16_t* str_to_wstr(char16_t* destination, const char* source) {
  std::u16string text = plat::ToUtf16(source);
  // The caller provides room for the text and its terminator. Since the text was converted into a
  // copy, the buffers may overlap.
  memcpy(destination, text.c_str(), (text.size() + 1) * sizeof(char16_t));
  return destination;
}

char* wstr_to_str(char* destination, const char16_t* source) {
  // One UTF-16 unit can take up to three bytes, so `destination` may need three times the units,
  // plus one.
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
  // Failed output counts as nothing printed, so callers never see a negative length.
  return length < 0 ? 0 : length;
}

// ---- Session

int lang_set_current(int code) {
  int before = currentLanguage;
  currentLanguage = code;
  // Returning the old code lets the caller restore it later.
  return before;
}

const char* lang_locale_entry(int code) {
  // The position is the language code, so the order must not change. "usascii" also fills
  // positions 6 and 11.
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

// Drops the message and lets the program go on.
int dbg_err_crash(const char*, const char*, ...) { return 0; }

// ---- Abort

void btk_abort(const char* message, const char* function, const char* file, int line) {
  // A hook that returns 0 cancels the abort, so this function can return to its caller. The hook
  // takes the function name last, unlike the parameters here.
  if (abortHook && abortHook(message, file, line, function) == 0) return;
  if (message) fprintf(stderr, "%s\n", message);
  abort();
}

// There is one hook at a time, and null removes it. To restore the old one later, fetch it with
// btk_get_abort_hook first.
void btk_set_abort_hook(btkAbortHook hook) { abortHook = hook; }
btkAbortHook btk_get_abort_hook() { return abortHook; }
