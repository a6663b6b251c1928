// Compares conversions between UTF-8 and UTF-16 with those of ICU.
//
// Compare "…/ours" with "…/theirs" from the same run: "ours" should take no longer. Names have 5 to
// 60 characters; the text has 10 million bytes.
#include <benchmark/benchmark.h>
#include <unicode/ustring.h>

#include <random>
#include <string>
#include <vector>

#include "toolkit/unicode/utf_text.h"

namespace {

enum Script { ASCII, CZECH, JAPANESE, MIXED };

// Script indexes this array, so both must keep the same order. A hex escape takes in all hex
// digits that follow it: a letter from a to f right after one would change the character. The
// letters here each fit in one UTF-16 unit; a surrogate pair would be torn apart, since wideText
// picks single units.
constexpr const char16_t* kLetters[] = {
    u"abcdefghijklmnopqrstuvwxyz_0123456789",
    u"abcdefghijklmnoprstuvyz\x11B\x161\x10D\x159\x17E\xFD\xE1\xED\xE9 ",
    u"\x90E8\x54C1\x7D44\x7ACB\x56F3\x3042\x3044\x3046\x30A2\x30A4\x30A6\x30AB\x30AD",
    u"part_001\xE9\x90E8\x54C1-assembly\x11B\x161",
};

std::u16string wideText(Script script, size_t length, std::mt19937* random) {
  const std::u16string letters = kLetters[script];
  std::u16string text;
  while (text.size() < length) text += letters[(*random)() % letters.size()];
  return text;
}

std::string narrow(const std::u16string& wide) {
  // A UTF-16 unit needs at most three bytes in UTF-8, as \x90E8 does, so the result fits before
  // the real length is known.
  std::string text(3 * wide.size(), 0);
  int32_t length = 0;
  UErrorCode error = U_ZERO_ERROR;
  u_strToUTF8(text.data(), text.size(), &length, wide.data(), wide.size(), &error);
  text.resize(length);
  return text;
}

std::vector<std::u16string> wideTexts(const benchmark::State& state) {
  // The fixed seed gives "ours" and "theirs" the same texts.
  std::mt19937 random(1);
  const auto script = static_cast<Script>(state.range(0));
  if (state.range(1)) return {wideText(script, 10000000, &random)};
  std::vector<std::u16string> names;
  // The remainder is 0 to 55, so lengths run from 5 to 60 units.
  for (int i = 0; i < 1024; i++) names.push_back(wideText(script, 5 + random() % 56, &random));
  return names;
}

void toWide(benchmark::State& state, bool isOurs) {
  std::vector<std::string> texts;
  size_t longest = 0;
  for (const std::u16string& wide : wideTexts(state)) {
    texts.push_back(narrow(wide));
    // The wide text has as many units as the conversion back will write; one more holds the
    // terminator.
    longest = std::max(longest, wide.size() + 1);
  }
  // Allocated before the timed loop, so that only the conversion is measured.
  std::vector<char16_t> result(longest);
  size_t at = 0;
  int64_t bytes = 0;
  for (auto _ : state) {
    const std::string& text = texts[at++ % texts.size()];
    if (isOurs) {
      size_t length;
      // Both converters get -1 instead of a length, which for ICU means that the text ends at its
      // terminator.
      utf8_to_wcs_buf_builtin(result.data(), longest, &length, text.data(), -1);
    } else {
      int32_t length;
      UErrorCode error = U_ZERO_ERROR;
      u_strFromUTF8(result.data(), longest, &length, text.data(), -1, &error);
    }
    // Together with ClobberMemory, this makes the compiler treat the result as read, so it can't
    // drop the conversion.
    benchmark::DoNotOptimize(result.data());
    benchmark::ClobberMemory();
    bytes += text.size();
  }
  state.SetBytesProcessed(bytes);
}

void toNarrow(benchmark::State& state, bool isOurs) {
  const std::vector<std::u16string> texts = wideTexts(state);
  size_t longest = 0;
  for (const std::u16string& text : texts) longest = std::max(longest, 3 * text.size() + 1);
  std::vector<char> result(longest);
  size_t at = 0;
  int64_t units = 0;
  for (auto _ : state) {
    const std::u16string& text = texts[at++ % texts.size()];
    if (isOurs) {
      size_t length;
      wcs_to_utf8_builtin(result.data(), longest, &length, text.data(), -1);
    } else {
      int32_t length;
      UErrorCode error = U_ZERO_ERROR;
      u_strToUTF8(result.data(), longest, &length, text.data(), -1, &error);
    }
    benchmark::DoNotOptimize(result.data());
    benchmark::ClobberMemory();
    units += text.size();
  }
  // Speed counts the input: two bytes per UTF-16 unit here, but UTF-8 bytes in toWide. Ten
  // Japanese letters count as 20 here and 30 there, so compare speeds within one direction only.
  state.SetBytesProcessed(2 * units);
}

void scripts(benchmark::internal::Benchmark* b) {
  // The order of the names matches range(0) and range(1) in wideTexts; the product gives eight
  // runs per benchmark.
  b->ArgNames({"script", "long"})->ArgsProduct({{ASCII, CZECH, JAPANESE, MIXED}, {0, 1}});
}

BENCHMARK_CAPTURE(toWide, ours, true)->Apply(scripts);
BENCHMARK_CAPTURE(toWide, theirs, false)->Apply(scripts);
BENCHMARK_CAPTURE(toNarrow, ours, true)->Apply(scripts);
BENCHMARK_CAPTURE(toNarrow, theirs, false)->Apply(scripts);

}  // namespace
