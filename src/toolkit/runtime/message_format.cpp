#include "toolkit/runtime/message_format.h"

#include <algorithm>
#include <cstring>

#include "platform/plat/ascii.h"
#include "toolkit/core/abort.h"

namespace {

constexpr struct {
  const char* suffix;
  const char* replacement;  // null: the specification is kept as it is
  btkPrintfType type;
} kSpecifications[] = {
    // The first row whose `suffix` stands at the end of a specification is used, such as "ld" for
    // "%5ld". Upper and lower case count as equal, except for %S.
    {"I64d", nullptr, BTK_PRINTF_INT64}, {"I64i", nullptr, BTK_PRINTF_INT64},
    {"I64o", nullptr, BTK_PRINTF_INT64}, {"I64u", nullptr, BTK_PRINTF_INT64},
    {"I64x", nullptr, BTK_PRINTF_INT64}, {"ld", nullptr, BTK_PRINTF_LONG},
    {"li", nullptr, BTK_PRINTF_LONG},    {"lo", nullptr, BTK_PRINTF_LONG},
    {"lu", nullptr, BTK_PRINTF_LONG},    {"lx", nullptr, BTK_PRINTF_LONG},
    {"lld", "I64d", BTK_PRINTF_INT64},   {"lli", "I64i", BTK_PRINTF_INT64},
    {"llo", "I64o", BTK_PRINTF_INT64},   {"llu", "I64u", BTK_PRINTF_INT64},
    {"llx", "I64x", BTK_PRINTF_INT64},   {"hd", nullptr, BTK_PRINTF_INT},
    {"hi", nullptr, BTK_PRINTF_INT},     {"ho", nullptr, BTK_PRINTF_INT},
    {"hu", nullptr, BTK_PRINTF_INT},     {"hx", nullptr, BTK_PRINTF_INT},
    {"pd", "s", BTK_PRINTF_PATH},        {"pf", "s", BTK_PRINTF_FILE_PATH},
    {"d", nullptr, BTK_PRINTF_INT},      {"f", nullptr, BTK_PRINTF_DOUBLE},
    {"lf", nullptr, BTK_PRINTF_DOUBLE},  {"s", nullptr, BTK_PRINTF_TEXT},
    {"ws", "s", BTK_PRINTF_WIDE_TEXT},   {"S", "s", BTK_PRINTF_WIDE_TEXT},
    {"e", nullptr, BTK_PRINTF_DOUBLE},   {"le", nullptr, BTK_PRINTF_DOUBLE},
    {"g", nullptr, BTK_PRINTF_DOUBLE},   {"lg", nullptr, BTK_PRINTF_DOUBLE},
    {"c", nullptr, BTK_PRINTF_INT},      {"i", nullptr, BTK_PRINTF_INT},
    {"o", nullptr, BTK_PRINTF_INT},      {"u", nullptr, BTK_PRINTF_INT},
    {"x", nullptr, BTK_PRINTF_INT},      {"p", nullptr, BTK_PRINTF_POINTER},
};

}  // namespace

int parse_conver_spec(const char** format, btkPrintfType* type, std::string* spec) {
  const char* at = *format;
  while (*at && !plat::IsLetter(*at)) at++;
  spec->assign(*format, at);
  const auto stars = static_cast<int>(std::count(spec->begin(), spec->end(), '*'));
  for (const auto& [suffix, replacement, kind] : kSpecifications) {
    const size_t length = strlen(suffix);
    // Specifications are compared without regard to case, but %s and %S mean different types of
    // text. So 'S' must match exactly.
    if (!plat::StartsIgnoringCase(at, suffix) || (*at == 'S' && *suffix != 'S')) continue;
    spec->append(replacement ? replacement : std::string(at, length));
    *format = at + length;
    *type = kind;
    return stars;
  }
  *type = BTK_PRINTF_INVALID;
  btk_abort("Invalid printf specifier!", "parse_conver_spec", "message_format.cpp", __LINE__);
  return 0;
}

int32_t msg_format_scan_args(const char* format, btkMessageArguments* arguments) {
  *arguments = {};
  const char* at = format;
  if (strncmp(at, "%C", 2) == 0) at += 2;
  while ((at = strchr(at, '%'))) {
    at++;
    if (*at == '%' || *at == 'Q') {
      at++;
      continue;
    }
    if (*at < '0' || *at > '9') return BTK_MESSAGE_WRONG;
    const int number = *at - '0';
    while (*at && !plat::IsLetter(*at)) at++;
    btkMessageType type = BTK_MESSAGE_NONE;
    switch (*at) {
      case 's':
      case 'S':
        type = BTK_MESSAGE_TEXT;
        break;
      case 'w':
      case 'W':
        type = BTK_MESSAGE_WIDE_TEXT;
        break;
      case 'd':
        type = BTK_MESSAGE_INT;
        break;
      case 'e':
      case 'f':
      case 'g':
        type = BTK_MESSAGE_DOUBLE;
        break;
      case 'q':
        at++;
        continue;
      default:
        return BTK_MESSAGE_WRONG;
    }
    at++;
    arguments->at[number].type = type;
    arguments->count = std::max(arguments->count, number + 1);
  }
  return 0;
}

int32_t zem_status_to_tk_error(int32_t status) {
  switch (status) {
    case 4:  // not found
      return -4;
    case 9:  // can't be opened
      return -24;
    case 105:  // exists already
      return -5;
    default:
      return -1;
  }
}
