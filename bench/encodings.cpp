// Compares conversions between narrow encodings and Unicode with those of ICU.
//
// Compare "…/ours" with "…/theirs" from the same run: "ours" should take no longer. "…/theirs kept
// open/" is the best possible time: only the conversion itself, with a converter that no other
// thread may use.
#include "toolkit/unicode/encodings.h"

#include <benchmark/benchmark.h>
#include <unicode/ucnv.h>

#include <string>

namespace {

struct Sample {
  const char* name;
  int32_t encoding;
  const char16_t* text;
};
// Some literals are split because a hexadecimal escape takes in all hexadecimal digits that
// follow: without the break, the "ce" after \xE8 would become part of the character.
const Sample kSamples[] = {
    {"english", BTK_ENC_LATIN1, u"Housing, left side (2 parts) "},
    {"french", BTK_ENC_LATIN1,
     u"Pi\xE8"
     u"ce d\xE9tach\xE9"
     u"e, c\xF4t\xE9 gauche "},
    {"czech", BTK_ENC_CP1250, u"P\x159\xEDli\x161 \x17Elu\x165ou\x10Dk\xFD k\x16F\x148 "},
    {"japanese", BTK_ENC_SJIS, u"\x90E8\x54C1\x306E\x5DE6\x5074\x30CF\x30A6\x30B8\x30F3\x30B0"},
    {"japanese and numbers", BTK_ENC_SJIS, u"\x90E8\x54C1 12-345\x306E\x5DE6\x5074, 2 "},
};

// The input for one benchmark in both directions, prepared before the timed loop, with a buffer
// for the wide result.
struct Texts {
  std::u16string wide, target;
  std::string narrow;

  Texts(const Sample& sample, int repeats) {
    for (int i = 0; i < repeats; i++) wide += sample.text;
    // Two bytes for each UTF-16 unit suffice for the encodings in kSamples. The sample "japanese"
    // with 3000 repeats has 30000 units, each of which takes two bytes in Shift-JIS, so 60000 of
    // the 60001 bytes are used. The string is then cut to the real length, because the readers
    // take its size as the length of their input.
    narrow.resize(2 * wide.size() + 1);
    size_t length;
    u16_to_mbs_enc_buf(narrow.data(), narrow.size(), &length, sample.encoding, wide.data(),
                       wide.size(), BTK_SUBST_STOP, nullptr);
    narrow.resize(length);
    // The additional unit leaves room for the terminating zero that ICU writes if there is space.
    target.resize(wide.size() + 1);
  }
};

void readOurs(benchmark::State& state, const Sample& sample, int repeats) {
  Texts texts(sample, repeats);
  for (auto _ : state) {
    size_t length;
    mbs_to_u16_enc_buf(texts.target.data(), texts.target.size(), &length, texts.narrow.data(),
                       texts.narrow.size(), sample.encoding);
    benchmark::DoNotOptimize(length);
  }
}

// With `isKeptOpen` false, each pass opens and closes a converter, and this is part of the time.
// With true, the first pass opens it and the later ones use it again, which works because
// ucnv_toUChars resets the converter before it starts.
template <bool isKeptOpen>
void readTheirs(benchmark::State& state, const Sample& sample, int repeats) {
  Texts texts(sample, repeats);
  UErrorCode error = U_ZERO_ERROR;
  UConverter* converter = nullptr;
  for (auto _ : state) {
    if (!converter) converter = ucnv_open(btk_encoding_name(sample.encoding), &error);
    benchmark::DoNotOptimize(ucnv_toUChars(converter, texts.target.data(), texts.target.size(),
                                           texts.narrow.data(), texts.narrow.size(), &error));
    if (isKeptOpen) continue;
    ucnv_close(converter);
    converter = nullptr;
  }
  // Closes the converter that was kept open. In the other case the pointer is null by now, which
  // ucnv_close ignores.
  ucnv_close(converter);
}

void writeOurs(benchmark::State& state, const Sample& sample, int repeats) {
  Texts texts(sample, repeats);
  // The size comes from the same text converted in advance, plus one byte for a terminating zero.
  // Writing to a buffer of its own leaves `texts` as it was.
  std::string target(texts.narrow.size() + 1, 0);
  for (auto _ : state) {
    size_t length;
    u16_to_mbs_enc_buf(target.data(), target.size(), &length, sample.encoding, texts.wide.data(),
                       texts.wide.size(), BTK_SUBST_ESCAPE, nullptr);
    benchmark::DoNotOptimize(length);
  }
}

template <bool isKeptOpen>
void writeTheirs(benchmark::State& state, const Sample& sample, int repeats) {
  Texts texts(sample, repeats);
  std::string target(texts.narrow.size() + 1, 0);
  UErrorCode error = U_ZERO_ERROR;
  UConverter* converter = nullptr;
  for (auto _ : state) {
    if (!converter) converter = ucnv_open(btk_encoding_name(sample.encoding), &error);
    benchmark::DoNotOptimize(ucnv_fromUChars(converter, target.data(), target.size(),
                                             texts.wide.data(), texts.wide.size(), &error));
    if (isKeptOpen) continue;
    ucnv_close(converter);
    converter = nullptr;
  }
  ucnv_close(converter);
}

// The initializer runs before main and serves to register the benchmarks; the value itself carries
// no information. It must come after kSamples and the functions it uses.
const bool isRegistered = [] {
  for (const Sample& sample : kSamples) {
    // A single repeat stands for a short name, where the cost per call dominates, and 3000 repeats
    // for a long text, where the cost per character does. "english" has 29 characters, so its text
    // has 87000.
    for (const int repeats : {1, 3000}) {
      const std::string name = sample.name + std::string(repeats == 1 ? " name" : " text");
      // Puts the direction and the contender in front of the sample, as in "reading/ours/czech
      // name", so that names differ only in the middle part for runs that belong together.
      const auto add = [&](const char* what, auto run) {
        benchmark::RegisterBenchmark((what + name).c_str(), run, sample, repeats);
      };
      add("reading/ours/", readOurs);
      add("reading/theirs/", readTheirs<false>);
      add("reading/theirs kept open/", readTheirs<true>);
      add("writing/ours/", writeOurs);
      add("writing/theirs/", writeTheirs<false>);
      add("writing/theirs kept open/", writeTheirs<true>);
    }
  }
  return true;
}();

}  // namespace
