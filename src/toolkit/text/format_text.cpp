#include "toolkit/text/format_text.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "platform/plat/text.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/arguments.h"
#include "toolkit/runtime/format_spec.h"
#include "toolkit/runtime/print.h"
#include "toolkit/runtime/scan.h"
#include "toolkit/runtime/streams.h"
#include "toolkit/text/ring.h"

// ---- Output

char* str_vprintf_alloc(char* to, const char* format, va_list arguments) {
  return btk_ring_vprintf(to, -1, format, arguments);
}
char* str_printf_alloc(char* to, const char* format, ...) {
  BTK_WITH_ARGUMENTS(str_vprintf_alloc(to, format, arguments))
}

int str_fputs_len(const char* text, FILE* stream) {
  return btk_fputs(text, stream) < 0 ? -1 : static_cast<int>(strlen(text));
}

namespace {

int putFormatted(FILE* stream, const char* format, va_list arguments) {
  if (!btk_is_format(format)) return 0;
  const char* text = str_vprintf_alloc(nullptr, format, arguments);
  return text ? std::max(str_fputs_len(text, stream), 0) : 0;
}

}  // namespace

int str_fprintf(FILE* stream, const char* format, ...) {
  BTK_WITH_ARGUMENTS(putFormatted(stream, format, arguments))
}

int wstr_sprintf(char16_t* to, const char* format, ...) {
  BTK_WITH_ARGUMENTS(btk_vswprintf(to, SIZE_MAX, plat::ToUtf16(format).c_str(), arguments))
}

const char16_t* int_to_wstr_static(int number) {
  static constinit thread_local char16_t text[12] = {};
  btk_snwprintf(text, std::size(text), u"%d", number);
  return text;
}

int zem_wprintf_xar(char16_t** to, const char16_t* format, ...) {
  std::u16string text;
  va_list arguments;
  va_start(arguments, format);
  while (*format) {
    if (*format != '%') {
      text += *format++;
      continue;
    }
    format++;
    const bool isWide = *format == 'w' && (format[1] == 's' || format[1] == 'c');
    if (isWide) format++;
    if (*format == 's' && isWide) {
      const auto* argument = va_arg(arguments, const char16_t*);
      text += argument ? argument : u"(null)";
    } else if (*format == 's') {
      const auto* argument = va_arg(arguments, const char*);
      text += plat::ToUtf16(argument ? argument : "(null)");
    } else if (*format == 'c' && isWide) {
      text += static_cast<char16_t>(va_arg(arguments, int));
    } else if (*format == 'c') {
      const char character = static_cast<char>(va_arg(arguments, int));
      text += plat::ToUtf16({&character, 1});
    } else if (*format == 'd') {
      text += int_to_wstr_static(va_arg(arguments, int));
    } else {
      dbg_err_crash("zem_wprintf_xar", "undefined format");
    }
    if (*format) format++;
  }
  va_end(arguments);
  const auto length = static_cast<int32_t>(text.size());
  if (!xar_alloc_or_resize(to, length + 1, sizeof(char16_t), 5)) return 0;
  memcpy(*to, text.c_str(), (length + 1) * sizeof(char16_t));
  return length;
}

// ---- Input

int str_vsscanf_ex(const char* text, uint32_t* consumed, const char* format, va_list arguments) {
  char* start = const_cast<char*>(text);  // the text is only read
  btkSinkContext source = {nullptr, start, start, start + strlen(text)};
  int64_t count = 0;
  const int stored = btk_scanf_stream_low(&source, &btk_memory_sink_ops, format, arguments, &count);
  if (consumed) *consumed = static_cast<uint32_t>(count);
  return stored;
}
int str_vsscanf(const char* text, const char* format, va_list arguments) {
  return str_vsscanf_ex(text, nullptr, format, arguments);
}
int str_sscanf(const char* text, const char* format, ...) {
  BTK_WITH_ARGUMENTS(str_vsscanf(text, format, arguments))
}
int wstr_sscanf(const char16_t* text, const char* format, ...) {
  BTK_WITH_ARGUMENTS(str_vsscanf(plat::ToUtf8(text).c_str(), format, arguments))
}

namespace {

int scanLine(FILE* stream, const char* format, va_list arguments) {
  char line[512];
  return btk_fgets(line, sizeof(line), stream) ? str_vsscanf(line, format, arguments) : -1;
}

}  // namespace

int str_fscanf_line(FILE* stream, const char* format, ...) {
  BTK_WITH_ARGUMENTS(scanLine(stream, format, arguments))
}
int str_scanf_line(const char* format, ...) {
  BTK_WITH_ARGUMENTS(scanLine(btk_stdin(), format, arguments))
}
