// Passes damaged formats, input and formulas to this folder's functions, see
// foundation/fuzz/fuzz.h.
#include "toolkit/fuzz.h"

#include <cstring>
#include <memory>
#include <utility>

#include "platform/plat/text.h"
#include "toolkit/core/abort.h"
#include "toolkit/runtime/expression.h"
#include "toolkit/runtime/message_format.h"
#include "toolkit/runtime/print.h"
#include "toolkit/runtime/scan.h"
#include "toolkit/runtime/wide_number.h"

namespace {

using fuzz::below;
using fuzz::check;

// Copies a text to a block of exactly its size, so that the sanitizer notices a
// read beyond its end.
template <class Unit>
std::unique_ptr<Unit[]> blockOf(const std::basic_string<Unit>& text) {
  auto block = std::make_unique<Unit[]>(text.size() + 1);
  std::copy(text.begin(), text.end(), block.get());
  return block;
}

// Prints into a buffer of random size, and checks that the text ends within the buffer, even if it
// had to be cut.
template <class Unit, class Print, class... Arguments>
void printTo(Print print, const Unit* format, Arguments... arguments) {
  const size_t room = 1 + below(60);
  const auto text = std::make_unique<Unit[]>(room);
  const int length = print(text.get(), room, format, arguments...);
  check(length >= 0, "length");
  const size_t stored = std::char_traits<Unit>::length(text.get());
  check(stored <= static_cast<size_t>(length) && stored < room, "end of the text");
}

template <class... Arguments>
void printAs(const std::string& format, const char* original, Arguments... arguments) {
  const auto own = blockOf(std::string(format.c_str()));
  if (!btk_format_fits(own.get(), original)) return;
  printTo(btk_snprintf, own.get(), arguments...);
  printTo(btk_snwprintf, blockOf(plat::ToUtf16(own.get())).get(), arguments...);
}

void printFormat(const std::string& format) {
  const auto text = blockOf<char>("d\xC3\xA9j\xC3\xA0 \xFF");
  const auto wide = blockOf<char16_t>(u"d\xE9j\xE0 \xD83D\xDE00\xD83D");
  int32_t count = 0;
  printAs(format, "%s%d%f", text.get(), 42, 1e300);
  printAs(format, "%ls%lld%c%f%s", wide.get(), int64_t{-42}, 'x', -0.5, text.get());
  printAs(format, "%g%d%d%n", 1e-5, 7, -8, &count);
}

// Reads values from `text` with btk_sscanf, to find out whether that ever writes beyond its
// targets. All values are stored at the same address, `target`, because nobody uses them. There
// must be room for the whole text in 16-bit units.
template <size_t... Index>
int scanInto(const char* text, const char* format, char* target, std::index_sequence<Index...>) {
  return btk_sscanf(text, format, (target + 0 * Index)...);
}

const char* const kScanFormats[] = {"%s%d%f", "%ls %[a-z]%i", "%2$s %1$lf,%5lc%n", "%*s%x%3c%lld"};

void scanText(const std::string& bytes) {
  const auto text = blockOf(std::string(bytes.c_str()));
  const auto target = std::make_unique<char[]>(2 * bytes.size() + 20);
  const auto arguments = std::make_index_sequence<8>();
  for (const char* format : kScanFormats) scanInto(text.get(), format, target.get(), arguments);
}

void scanFormat(const std::string& bytes) {
  const auto format = blockOf(std::string(bytes.substr(0, 120).c_str()));
  const char text[] = "12 -0x1f abc,1.5e3 d\xC3\xA9j\xC3\xA0 7%8 9";
  char target[2 * sizeof(text) + 20];
  scanInto(text, format.get(), target, std::make_index_sequence<64>());
}

void readFormula(const std::string& bytes) {
  const auto text = blockOf(plat::ToUtf16(bytes.c_str()));
  double value = 0;
  if (wexpr_evaluate_ok(text.get(), &value)) check(value - value == 0, "a finite result");
  wstr_to_double(text.get());
  if (wstr_is_integer(text.get())) check(wstr_is_real(text.get()), "integers are real");
  int32_t denominator = 1;
  wstr_parse_fraction(text.get(), nullptr, nullptr, &denominator);
  check(denominator != 0, "denominator");
}

void readMessage(const std::string& bytes) {
  const auto text = blockOf(std::string(bytes.c_str()));
  btkMessageArguments arguments;
  msg_format_scan_args(text.get(), &arguments);
  const char* at = strchr(text.get(), '%');
  btkPrintfType type = BTK_PRINTF_INT;
  std::string spec;
  while (at && type != BTK_PRINTF_INVALID) {
    parse_conver_spec(&at, &type, &spec);
    at = strchr(at, '%');
  }
}

std::vector<fuzz::Reader> makeReaders() {
  btk_set_abort_hook([](const char*, const char*, int, const char*) { return 0; });
  return {
      {"print",
       printFormat,
       {"%s: %5d of %-8.3f|", "%3$+.2e %1$s %2$#x", "%.*s %1$s%%", "%10.4ls %lld\xC3\xA9%c",
        "%*2$d %08.3g", "%g %d %d%n", "%pd%I64d"}},
      {"scanned text", scanText, {"abc 12 1.5e-3", "d\xC3\xA9j\xC3\xA0 xyz 0x1F", "-017,nan 1e+"}},
      {"scan format", scanFormat, {"%d %i%s", "%*5[^,],%lf %ls", "%2$3d%1$s%n%%", "%c%C%p%hhu"}},
      {"formula",
       readFormula,
       {"sin(30)*2^-3+max(1,pi)", "if(1<2 & ~(3==4),\"ab\"+itos(5),1)", "-1 1/2", " 1.5e3 "}},
      {"message", readMessage, {"%CModel %0s has %1d parts", "%-08.3lf %*.*s %lld%ws"}},
  };
}

}  // namespace

int main(int argc, char** argv) { return fuzz::run(argc, argv, makeReaders); }
