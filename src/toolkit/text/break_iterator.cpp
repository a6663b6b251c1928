/*
 * Finds characters, words, lines and sentences with an ICU break iterator in UTF-8, UTF-16 or
 * UTF-32 text. ICU reads the first two forms in place, so the caller's text must outlive its use.
 * UTF-32 is converted to UTF-16 in wide_, and starts_ records where each character begins there,
 * so that offsets can be translated on the way into ICU and back.
 */
#include "toolkit/text/break_iterator.h"

#include <algorithm>
#include <new>

#include "toolkit/text/languages.h"
#include "toolkit/unicode/converters.h"
#include "toolkit/unicode/strings.h"
#include "toolkit/unicode/utf_inline.h"

btkUBreakIter::btkUBreakIter(int32_t language, btkBreakKind kind) {
  const char* const locale = btk_language_locale(language >= 0 && language <= 20 ? language : 0);
  UErrorCode error = U_ZERO_ERROR;
  iterator_ = ubrk_open(static_cast<UBreakIteratorType>(kind), locale, nullptr, 0, &error);
}

btkUBreakIter::~btkUBreakIter() { ubrk_close(iterator_); }

btkStatus btkUBreakIter::SetText(int32_t form, const void* text, int64_t length) {
  if (!iterator_) return BTK_E_NOT_INITIALIZED;
  // Checked before anything is cleared, so an unsupported form leaves the previous text set.
  if (form != 1 && form != 2 && form != 4) return BTK_E_UNSUPPORTED;
  wide_.clear();
  starts_.clear();
  if (form == 4) {
    const btkStatus status = setWide(static_cast<const char32_t*>(text), length);
    if (status != BTK_E_OK) return status;
    // ICU reads from wide_ from here on, so it must stay unchanged until the next text is set.
    text = wide_.data();
    length = wide_.size();
  }
  UErrorCode error = U_ZERO_ERROR;
  UText* const opened =
      form == 1 ? utext_openUTF8(nullptr, static_cast<const char*>(text), length, &error)
                : utext_openUChars(nullptr, static_cast<const char16_t*>(text), length, &error);
  ubrk_setUText(iterator_, opened, &error);  // stores the address of the text, not the text itself
  utext_close(opened);
  return btk_status_from_uerror(error);
}

btkStatus btkUBreakIter::setWide(const char32_t* text, int64_t length) {
  if (!text) length = 0;
  if (length < 0) length = u32_strlen(text);
  // A character may take two UTF-16 units, so this limit keeps the offsets within int32_t.
  if (length > INT32_MAX / 2) return BTK_E_OUT_OF_RANGE;
  for (const char32_t* const end = text + length; text < end; text++) {
    char32_t character;
    if (!utf::read(text, end, &character)) character = 0xFFFD;
    char16_t units[2];
    starts_.push_back(wide_.size());
    wide_.append(units, utf::write(character, units));
  }
  // The end needs an entry too: for three characters of which the second is a surrogate pair,
  // starts_ is 0, 1, 3, 4.
  starts_.push_back(wide_.size());
  return BTK_E_OK;
}

// With starts_ of 0, 1, 3, 4, offset 2 becomes 3, and 9 becomes 5, one behind the end, so that ICU
// sees it as out of range.
int32_t btkUBreakIter::toWide(int32_t offset) const {
  if (starts_.empty() || offset < 0) return offset;
  return static_cast<size_t>(offset) < starts_.size() ? starts_[offset] : wide_.size() + 1;
}
// Inverts toWide with a binary search, as starts_ ascends: 3 becomes 2. The -1 with which ICU
// reports that there is no further boundary passes unchanged.
int32_t btkUBreakIter::fromWide(int32_t offset) const {
  if (starts_.empty() || offset < 0) return offset;
  return std::lower_bound(starts_.begin(), starts_.end(), offset) - starts_.begin();
}

int32_t btkUBreakIter::Next() { return fromWide(ubrk_next(iterator_)); }
int32_t btkUBreakIter::Previous() { return fromWide(ubrk_previous(iterator_)); }
int32_t btkUBreakIter::Following(int32_t offset) {
  return fromWide(ubrk_following(iterator_, toWide(offset)));
}
int32_t btkUBreakIter::Preceding(int32_t offset) {
  return fromWide(ubrk_preceding(iterator_, toWide(offset)));
}

btkStatus btk_break_iter_open(btkUBreakIter** iterator, int32_t language, btkBreakKind kind) {
  if (!iterator) return BTK_E_INVALID_ARG;
  *iterator = new (std::nothrow) btkUBreakIter(language, kind);
  if (!*iterator) return BTK_E_NO_MEMORY;
  if (**iterator) return BTK_E_OK;
  btk_break_iter_close(iterator);
  return BTK_E_INIT_FAILED;
}

// Clears the caller's pointer, so a second call returns 0 instead of deleting twice.
int btk_break_iter_close(btkUBreakIter** iterator) {
  if (!iterator || !*iterator) return 0;
  delete *iterator;
  *iterator = nullptr;
  return 1;
}

btkStatus btk_break_iter_set_text_u8(btkUBreakIter* iterator, const char* text) {
  return iterator->SetText(1, text, -1);
}
btkStatus btk_break_iter_set_text_u16(btkUBreakIter* iterator, const char16_t* text) {
  return iterator->SetText(2, text, -1);
}
int32_t btk_break_iter_next(btkUBreakIter* iterator) { return iterator->Next(); }
int32_t btk_break_iter_previous(btkUBreakIter* iterator) { return iterator->Previous(); }
int32_t btk_break_iter_following(btkUBreakIter* iterator, int32_t offset) {
  return iterator->Following(offset);
}
int32_t btk_break_iter_preceding(btkUBreakIter* iterator, int32_t offset) {
  return iterator->Preceding(offset);
}
