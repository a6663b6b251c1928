#include "toolkit/text/letter_case.h"

#include <algorithm>
#include <atomic>

#include "toolkit/text/system_layer.h"
#include "toolkit/unicode/classes.h"
#include "toolkit/unicode/text_target.h"

namespace {

enum class Case { Lower, Upper };

char inCase(char letter, Case which) {
  if (which == Case::Lower) return letter >= 'A' && letter <= 'Z' ? letter + ('a' - 'A') : letter;
  return letter >= 'a' && letter <= 'z' ? letter - ('a' - 'A') : letter;
}
char16_t inCase(char16_t letter, Case which) {
  return which == Case::Lower ? btk_towlower(letter) : btk_towupper(letter);
}

template <class Unit, class Target>
btkUtfResult change(Target* target, const Unit** from, const Unit* end, Case which) {
  return utf::aroundRuns<Unit>(
      target, from, end, false, [which](Target* to, const Unit** at, const Unit* stop) {
        while (*at < stop) {
          char32_t character;
          const int units = std::max(utf::read(*at, stop, &character), 1);
          const Unit changed = inCase(**at, which);
          const btkUtfResult result = to->put(units == 1 ? &changed : *at, units);
          if (result != BTK_UTF_DONE) return result;
          *at += units;
        }
        return BTK_UTF_DONE;
      });
}

template <class Unit, Case which>
btkStatus toBuffer(Unit* to, size_t room, size_t* length, const Unit* from, int64_t count) {
  return utf::toBuffer(to, room, length, from, count, 0, false,
                       [](auto* target, const Unit** at, const Unit* end) {
                         return change(target, at, end, which);
                       });
}

template <class Unit, Case which>
btkStatus toBlock(Unit** to, size_t* length, const Unit* from, int64_t count) {
  if (!to) return toBuffer<Unit, which>(nullptr, 0, length, from, count);
  return utf::toNewText(to, length, from, count,
                        [](auto* target, const Unit** at, const Unit* end) {
                          return change(target, at, end, which);
                        });
}

template <class Unit>
constexpr btkCaseFunctions<Unit> kOwn = {toBuffer<Unit, Case::Lower>, toBlock<Unit, Case::Lower>,
                                         toBuffer<Unit, Case::Upper>, toBlock<Unit, Case::Upper>};
constexpr btkI18nLayer kWithoutLayer = {0,       kOwn<char>, kOwn<char16_t>, nullptr,
                                        nullptr, nullptr,    nullptr};

constinit std::atomic<const btkI18nLayer*> installed{nullptr};

const btkI18nLayer& table() {
  if (!installed.load(std::memory_order_acquire)) btk_oslayer_start_atexit();
  const btkI18nLayer* const current = installed.load(std::memory_order_acquire);
  return current ? *current : kWithoutLayer;
}

}  // namespace

void btk_casemap_install(const btkI18nLayer* layer) { installed = layer ? layer : &kWithoutLayer; }

#define CASE(name, Unit, group, member)                                                    \
  btkStatus name(Unit* to, size_t room, size_t* length, const Unit* from, int64_t count) { \
    return table().group.member(to, room, length, from, count);                            \
  }                                                                                        \
  btkStatus name##_alloc(Unit** to, size_t* length, const Unit* from, int64_t count) {     \
    return table().group.member##New(to, length, from, count);                             \
  }
CASE(btk_mbs_lower, char, narrow, lower)
CASE(btk_mbs_upper, char, narrow, upper)
CASE(btk_wcs_lower, char16_t, wide, lower)
CASE(btk_wcs_upper, char16_t, wide, upper)
#undef CASE
