/*
 * Converts text between bytes in some encoding and UTF-16, piece by piece, through a handle that
 * keeps its state from call to call. A handle holds a reader for bytes and a writer for UTF-16,
 * each with its own state, so one handle can serve both directions. Going from one encoding to
 * another takes two handles: the source's reader fills a pivot buffer with UTF-16, and the
 * target's writer empties it.
 */
#include "toolkit/unicode/stream_converter.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <new>
#include <string_view>

#include "toolkit/unicode/callbacks.h"
#include "toolkit/unicode/codec.h"
#include "toolkit/unicode/converters.h"
#include "toolkit/unicode/escape_reader.h"

namespace {

// Characters of EUC-JP for which ICU and Windows use different characters of Unicode: first ICU's,
// then that of Windows.
constexpr btkUnitChange kJapaneseChanges[] = {{0xA6, 0xFFE4},   {0x2014, 0x2015}, {0x2016, 0x2225},
                                              {0x2212, 0xFF0D}, {0x301C, 0xFF5E}, {}};

const btkUnitChange* changesOf(int32_t row) {
  return btkIsEucJp(btk_encoding_row(row)) ? kJapaneseChanges : nullptr;
}

// The replacement character U+FFFD in UTF-8, UTF-16 and UTF-32, in the order of btkEncoding.
constexpr std::string_view kReplacement[] = {{"\xEF\xBF\xBD", 3},
                                             {"\xFD\xFF", 2},
                                             {"\xFF\xFD", 2},
                                             {"\xFD\xFF\0\0", 4},
                                             {"\0\0\xFF\xFD", 4}};

// Returns what is written for characters that the encoding lacks. UTF-8, UTF-16 and UTF-32 lack
// only halves of surrogate pairs. These become U+FFFD, or in UTF-8 the byte that the caller has
// chosen.
btkSubstContext missingFrom(int32_t encoding, uint32_t substitute) {
  btkSubstContext context(btk_encoding_row(encoding), substitute, nullptr);
  context.changes = changesOf(encoding);
  context.keepsBytes = true;
  const bool isByte = context.callback() == fromu_cb_subst && context.length == 1;
  // A chosen byte such as '?' stays where a code unit is one byte. In UTF-16 and UTF-32 it would
  // shift the units behind it, so U+FFFD takes its place.
  if (context.row->is_unicode && !(isByte && context.row->unit_size == 1)) {
    // Rows 0 and 1 share the first entry, row 2 takes the second. `std::max` keeps row 0 from an
    // index of -1.
    const std::string_view bytes = kReplacement[std::max(encoding, 1) - 1];
    context.length = bytes.copy(context.bytes, bytes.size());
  }
  return context;
}

}  // namespace

// `missing` has to be declared before both codecs, because members are initialized in this order
// and the constructor reads `missing.row` for them. A handle mustn't be copied member by member:
// the copy's `pivot` would point into the `units` of the old one.
class btkUConverter {
 public:
  btkUConverter(int32_t row, uint32_t substitute);

  // Text waiting in the pivot came from this reader, so it is dropped as well.
  void resetReader() {
    reader.reset();
    escapes.reset();
    pivot.read = pivot.written = pivot.start;
  }

  const int32_t encoding;
  const uint32_t substitute;
  const btkSubstContext missing;
  const btkToUSubstContext unreadable = {{0xFFFD}, 1, nullptr};
  btkCodec<char16_t, char> reader;
  btkEscapeReader escapes;  // for stateful encodings only
  // Text that btk_uconv_convert has read from this encoding, but not written yet, because the
  // target was full.
  char16_t units[512];
  btkPivot pivot = {units, units, units, std::end(units)};
  btkCodec<char, char16_t> writer;
};

// Unreadable bytes become U+FFFD where code units are larger than a byte. Elsewhere a callback
// keeps them as characters, with one of its own for EUC-JP.
btkUConverter::btkUConverter(int32_t row, uint32_t substitute)
    : encoding(row),
      substitute(substitute),
      missing(missingFrom(row, substitute)),
      reader(row,
             missing.row->unit_size > 1 ? tou_cb_subst
             : btkIsEucJp(missing.row)  ? tou_cb_eucjp_keep
                                        : tou_cb_keep_bytes,
             &unreadable, true, changesOf(row)),
      writer(row,
             missing.row->is_unicode || missing.callback() == fromu_cb_subst ? fromu_cb_subst_all
                                                                             : missing.callback(),
             &missing, substitute == BTK_SUBST_ESCAPE, changesOf(row)) {}

btkStatus btk_uconv_open(btkUConverter** converter, int32_t encoding, int32_t substitute) {
  if (!converter) return BTK_E_INVALID_ARG;
  *converter = new (std::nothrow)
      btkUConverter(btk_resolve_encoding(encoding), static_cast<uint32_t>(substitute));
  if (!*converter) return BTK_E_NO_MEMORY;
  if (U_SUCCESS((*converter)->reader.open())) return BTK_E_OK;
  // Also sets the caller's pointer to null, so a failed call leaves no handle behind.
  btk_uconv_close(converter);
  return BTK_E_CHARCONV_INIT_ERROR;
}

void btk_uconv_close(btkUConverter** converter) {
  if (!converter) return;
  delete *converter;
  *converter = nullptr;
}

// The clone gets the encoding and the substitute, but starts anew, without pending bytes or pivot
// text. Null if it can't be opened.
btkUConverter* btk_uconv_clone(const btkUConverter* converter) {
  btkUConverter* clone = nullptr;
  if (converter) {
    btk_uconv_open(&clone, converter->encoding, static_cast<int32_t>(converter->substitute));
  }
  return clone;
}

void btk_uconv_reset(btkUConverter* converter) {
  if (!converter) return;
  converter->resetReader();
  converter->writer.reset();
}

btkStatus btk_uconv_to_unicode(btkUConverter* converter, char16_t** to, char16_t* toEnd,
                               const char** from, const char* fromEnd, bool isLast) {
  return btk_uconv_to_unicode_offsets(converter, to, toEnd, from, fromEnd, nullptr, isLast);
}

btkStatus btk_uconv_to_unicode_offsets(btkUConverter* converter, char16_t** to, char16_t* toEnd,
                                       const char** from, const char* fromEnd, int32_t* offsets,
                                       bool isLast) {
  if (!converter) return BTK_E_INVALID_ARG;
  btkCodec<char16_t, char>& reader = converter->reader;
  return btk_status_from_uerror(
      converter->missing.row->is_stateful
          ? converter->escapes.convert(&reader, to, toEnd, from, fromEnd, isLast, offsets)
          : reader.convert(to, toEnd, from, fromEnd, isLast, offsets));
}

btkStatus btk_uconv_from_unicode(btkUConverter* converter, char** to, char* toEnd,
                                 const char16_t** from, const char16_t* fromEnd, bool isLast) {
  if (!converter) return BTK_E_INVALID_ARG;
  return btk_status_from_uerror(converter->writer.convert(to, toEnd, from, fromEnd, isLast));
}

int32_t btk_uconv_to_pending(const btkUConverter* converter) {
  return converter ? converter->reader.pending() + converter->escapes.pending() : 0;
}
int32_t btk_uconv_from_pending(const btkUConverter* converter) {
  return converter ? converter->writer.pending() : 0;
}

btkStatus btk_uconv_convert_ex(btkUConverter* target, char** to, char* toEnd, btkUConverter* source,
                               const char** from, const char* fromEnd, btkPivot* pivot,
                               bool isFirst, bool isLast, bool isTerminated) {
  if (!target || !source) return BTK_E_INVALID_ARG;
  // Without a pivot from the caller, unwritten text stays with the source handle. A caller's own
  // pivot has to be passed again in the next call, or its rest is lost.
  if (!pivot) pivot = &source->pivot;
  if (!fromEnd) fromEnd = *from + strlen(*from);
  // A call that continues after a full target must not set `isFirst`, since this would drop the
  // text in the pivot.
  if (isFirst) {
    source->resetReader();
    target->writer.reset();
    pivot->read = pivot->written = pivot->start;
  }
  // `read` is the result of the latest reading step. It begins as "the buffer is full", so the loop
  // first writes what an earlier call has left in `pivot`, before it reads more text.
  btkStatus read = BTK_E_BUFFER_OVERFLOW;
  for (;;) {
    const bool isRead = read != BTK_E_BUFFER_OVERFLOW;
    // The writer learns of the end only once the reader has finished. Before that, half of a
    // surrogate pair at the end of the pivot may still get its other half from the next reading
    // step.
    const btkStatus written =
        btk_uconv_from_unicode(target, to, toEnd, &pivot->read, pivot->written, isRead && isLast);
    if (written != BTK_E_OK) return written;
    pivot->read = pivot->written = pivot->start;
    // An error of the reader ends the loop here too, after the text before it has been written.
    // 1400 units take three reading steps through a pivot of 512: 512, 512 and 376.
    if (isRead) break;
    read = btk_uconv_to_unicode(source, &pivot->written, pivot->end, from, fromEnd, isLast);
  }
  if (read != BTK_E_OK || !isLast || !isTerminated) return read;
  const int zeros = target->missing.row->unit_size;
  if (toEnd - *to < zeros) return BTK_E_BUFFER_OVERFLOW;
  // `to` stays in front of the zeros, so the caller doesn't count them as text.
  memset(*to, 0, zeros);
  return BTK_E_OK;
}

btkStatus btk_uconv_convert(btkUConverter* target, char** to, char* toEnd, btkUConverter* source,
                            const char** from, const char* fromEnd, bool isFirst, bool isLast,
                            bool isTerminated) {
  return btk_uconv_convert_ex(target, to, toEnd, source, from, fromEnd, nullptr, isFirst, isLast,
                              isTerminated);
}
