// Converts whole texts between encodings. The same code writes into a buffer, makes a new text, or
// only determines the length of the result.
#include <algorithm>

#include "toolkit/unicode/callbacks.h"
#include "toolkit/unicode/codec.h"
#include "toolkit/unicode/encodings.h"
#include "toolkit/unicode/text_target.h"

namespace {

// ---- Where the converted text goes. If `to` is null, the text is only measured

template <class Unit>
struct Output {
  Unit* to;
  size_t room;
  size_t* length;
};

template <class Unit>
struct Block {
  Unit** to;
  size_t* length;
};

// Defines the function transcode(target, from, count) twice: for a buffer as target it calls
// `bufferName`, and for a new text it calls `blockName`. These are functions of utf_text.h.
#define TRANSCODE(bufferName, blockName, To, From)                                 \
  btkStatus transcode(const Output<To>& target, const From* from, int64_t count) { \
    return bufferName(target.to, target.room, target.length, from, count);         \
  }                                                                                \
  btkStatus transcode(const Block<To>& target, const From* from, int64_t count) {  \
    return blockName(target.to, target.length, from, count);                       \
  }
TRANSCODE(conv_mbs_copy_buf, conv_mbs_copy_alloc, char, char)
TRANSCODE(conv_wcs_copy_buf, conv_wcs_copy_alloc, char16_t, char16_t)
TRANSCODE(utf8_to_wcs_buf_builtin, utf8_to_wcs_builtin, char16_t, char)
TRANSCODE(utf8_to_u32_buf_builtin, utf8_to_u32_alloc_builtin, char32_t, char)
TRANSCODE(wcs_to_utf8_builtin, wcs_to_utf8_alloc_builtin, char, char16_t)
TRANSCODE(wcs_to_u32_buf_builtin, wcs_to_u32_alloc_builtin, char32_t, char16_t)
TRANSCODE(u32_to_utf8_buf_builtin, u32_to_utf8_alloc_builtin, char, char32_t)
btkStatus transcode(const Output<char16_t>& target, const char32_t* from, int64_t count) {
  return u32_to_wcs_buf_builtin(target.to, target.room, target.length, from, count);
}

// Converts a whole text with `codec`, which mustn't have been used yet, and adds a terminating zero
// of `zeros` code units.
template <class To, class From>
btkStatus put(const Output<To>& target, btkCodec<To, From>* codec, const From* from,
              const From* end, size_t zeros) {
  size_t length = 0;
  UErrorCode error;
  if (!target.to) {
    To unused[512];
    do {
      To* at = unused;
      error = codec->convert(&at, std::end(unused), &from, end, true);
      length += at - unused;
    } while (error == U_BUFFER_OVERFLOW_ERROR);
  } else if (target.room < zeros) {
    std::fill_n(target.to, target.room, 0);
    error = target.room > 0 ? U_BUFFER_OVERFLOW_ERROR
            : from < end    ? U_ILLEGAL_ARGUMENT_ERROR
                            : U_ZERO_ERROR;
  } else {
    const size_t most = BTK_ESCAPE_LENGTH * (end - from);  // `room` may be as large as SIZE_MAX
    To* const limit = target.to + std::min(target.room - zeros, most);
    const From* const start = from;
    To* at = target.to;
    error = codec->convert(&at, limit, &from, end, true);
    if (error == U_BUFFER_OVERFLOW_ERROR) at = codec->fit(target.to, limit, start, end);
    std::fill_n(at, zeros, 0);
    length = at - target.to;
  }
  if (target.length) *target.length = length;
  return btk_status_from_uerror(error);
}

template <class To, class From>
btkStatus put(const Block<To>& target, btkCodec<To, From>* codec, const From* from, const From* end,
              size_t zeros) {
  if (!target.to) return put(Output<To>{nullptr, 0, target.length}, codec, from, end, zeros);
  if (!from) return transcode(target, static_cast<const To*>(nullptr), 0);
  btkChunkBuf<To> text;
  UErrorCode error;
  do {
    error = codec->convert(&text.place.at, text.place.end, &from, end, true);
  } while (error == U_BUFFER_OVERFLOW_ERROR && text.NextChunk());
  size_t length = text.length();
  for (; zeros > 1; zeros--) text.Append(0);
  bool isComplete;
  *target.to = text.Finish(nullptr, &isComplete);
  if (target.length) *target.length = isComplete ? length : 0;
  return isComplete ? btk_status_from_uerror(error) : BTK_E_NO_MEMORY;
}

// ---- Whole texts. Text between ICU and UTF-8 or UTF-32 passes through UTF-16

bool isUtf8(const btkEncodingRow* row) { return row->is_unicode && row->unit_size == 1; }

// Returns the position of the terminating zero, or the end of the first `count` bytes if there is
// none before that. The terminating zero has `unitSize` bytes.
const char* endOf(const char* text, int64_t count, size_t unitSize) {
  if (unitSize == 1) return utf::endOf(text, count);
  const char* at = text;
  for (size_t left = count; left >= unitSize; left -= unitSize, at += unitSize) {
    if (std::all_of(at, at + unitSize, [](char byte) { return byte == 0; })) return at;
  }
  return text + count;
}

// Replaces the escapes in a text, such as "=%%%...%=" (escape.h), by the characters for which they
// stand. Returns the new length. This is for stateful encodings, in which escapes can't be
// recognised before the text was converted to UTF-16.
size_t readEscapes(char16_t* text, size_t length) {
  char16_t* to = text;
  const char16_t* const end = text + length;
  for (const char16_t* at = text; at < end;) {
    char16_t units[BTK_ESCAPE_UNITS];
    int count;
    bool isCut;
    if (const char16_t* next = escape_run_check_u16(at, end)) {
      to = std::copy(at, next, to);
      at = next;
    } else if (const char16_t* next = escape_decode(at, end, units, &count, &isCut)) {
      to = std::copy_n(units, count, to);
      at = next;
    } else {
      *to++ = *at++;
    }
  }
  *to = 0;
  return to - text;
}

// The UTF-16 form of a text, which is needed between two conversions. read(buffer) has to write the
// text into a buffer for `most` code units and a zero. If `from` is null, `read` isn't called and
// `units` is null.
struct Pivot {
  template <class Read>
  Pivot(const void* from, size_t most, const Read& read) {
    if (!from) return;
    units = static_cast<char16_t*>(btk_alloc((most + 1) * sizeof(char16_t)));
    status = units ? read(Output<char16_t>{units, most + 1, &length}) : BTK_E_NO_MEMORY;
  }
  ~Pivot() { btk_dealloc(units); }
  Pivot(const Pivot&) = delete;

  char16_t* units = nullptr;
  size_t length = 0;
  btkStatus status = BTK_E_OK;
};

// Returns how many of the `count` units of a text need to be converted to fill the target. The
// longest form of a character is an escape, and each makes at least one unit of the target. So one
// escape for each unit of the target is enough, and one more to find out whether the text fits.
template <class To>
int64_t usefulCount(const Output<To>& target, int64_t count) {
  constexpr uint64_t kMost = BTK_ESCAPE_LENGTH;
  if (!target.to || target.room >= INT64_MAX / kMost) return count;
  return static_cast<int64_t>(std::min(static_cast<uint64_t>(count), kMost * (target.room + 1)));
}
template <class To>
int64_t usefulCount(const Block<To>&, int64_t count) {
  return count;
}

// Copies UTF-8 text up to its first invalid character. Text from other programs may contain such
// characters.
template <class Target>
btkStatus copyUtf8(const Target& target, const char* from, int64_t count) {
  const char* stop = from;
  int64_t unused = 0;
  const btkUtfResult result =
      from ? utf8_to_u16_count(&unused, &stop, utf::endOf(from, count)) : BTK_UTF_DONE;
  const btkStatus written = transcode(target, from, stop - from);
  return written == BTK_E_OK ? utf::statusOf(result) : written;
}

template <class To, class From, template <class> class Target>
btkStatus transcodeUtf8(const Target<To>& target, const From* from, int64_t count,
                        int32_t encoding) {
  if constexpr (sizeof(To) == 1 && sizeof(From) == 1) {
    if (encoding == BTK_ENC_UTF8) return copyUtf8(target, from, count);
  }
  return transcode(target, from, count);
}

template <class Unit, template <class> class Target>
btkStatus readNarrow(const Target<Unit>& target, const char* from, int64_t count, int32_t encoding,
                     bool hasEscapes = true) {
  const int32_t number = btk_resolve_encoding(encoding);
  const btkEncodingRow* row = btk_encoding_row(number);
  if (isUtf8(row)) return transcodeUtf8(target, from, count, number);
  if constexpr (sizeof(Unit) == 2) {
    const char* const end = from ? endOf(from, count, row->unit_size) : nullptr;
    if (from == end) return transcode(target, from ? u"" : nullptr, 0);
    if (!row->is_stateful || !hasEscapes) {
      btkCodec<char16_t, char> codec(number, btkIsEucJp(row) ? tou_cb_eucjp_stop : tou_cb_stop,
                                     nullptr, hasEscapes);
      return put(target, &codec, from, end, 1);
    }
  }
  if (!row->is_stateful) count = usefulCount(target, count);
  const size_t bytes = from ? endOf(from, count, row->unit_size) - from : 0;
  Pivot wide(from, bytes, [&](const Output<char16_t>& units) {
    return readNarrow(units, from, bytes, number, hasEscapes && !row->is_stateful);
  });
  if (row->is_stateful && hasEscapes && wide.units) {
    wide.length = readEscapes(wide.units, wide.length);
  }
  const btkStatus written = transcode(target, wide.units, wide.length);
  return written == BTK_E_OK ? wide.status : written;
}

template <class Unit, template <class> class Target>
btkStatus writeNarrow(const Target<char>& target, const Unit* from, int64_t count, int32_t encoding,
                      uint32_t substitute, int32_t* isLossy, bool hasEscapes) {
  if (isLossy) *isLossy = 0;
  const int32_t number = btk_resolve_encoding(encoding);
  const btkEncodingRow* row = btk_encoding_row(number);
  if (isUtf8(row)) return transcodeUtf8(target, from, count, number);
  if constexpr (sizeof(Unit) == 2) {
    const Unit* const end = from ? utf::endOf(from, count) : nullptr;
    if (from == end && row->unit_size == 1) return transcode(target, from ? "" : nullptr, 0);
    const btkSubstContext context(row, substitute, isLossy);
    btkCodec<char, char16_t> codec(number, context.callback(), &context, hasEscapes);
    return put(target, &codec, from, end, row->unit_size);
  } else {
    const size_t length = from ? utf::endOf(from, usefulCount(target, count)) - from : 0;
    // One code unit of the text becomes at most this number of UTF-16 units.
    constexpr size_t kMostUnits = sizeof(Unit) / 2 + 1;
    const Pivot wide(from, kMostUnits * length,
                     [&](const Output<char16_t>& units) { return transcode(units, from, length); });
    const btkStatus written =
        writeNarrow(target, wide.units, wide.length, number, substitute, isLossy, hasEscapes);
    return written == BTK_E_OK ? wide.status : written;
  }
}

template <class Unit, template <class> class Target>
btkStatus writeNarrow(const Target<char>& target, const Unit* from, int64_t count, int32_t encoding,
                      uint32_t substitute, int32_t* isLossy) {
  return writeNarrow(target, from, count, encoding, substitute, isLossy,
                     substitute == BTK_SUBST_ESCAPE);
}

// Converts text from one narrow encoding to another. Escapes, which stand for characters that an
// encoding lacks (escape.h), are copied, unless the target encoding is a form of Unicode.
template <template <class> class Target>
btkStatus rewriteNarrow(const Target<char>& target, int32_t targetEncoding, const char* from,
                        int64_t count, int32_t sourceEncoding, uint32_t substitute,
                        int32_t* isLossy) {
  const btkEncodingRow* const source = btk_encoding_row(sourceEncoding);
  if (!source->is_stateful) count = usefulCount(target, count);
  const size_t bytes = from ? endOf(from, count, source->unit_size) - from : 0;
  const Pivot wide(from, bytes, [&](const Output<char16_t>& units) {
    return readNarrow(units, from, bytes, sourceEncoding,
                      btk_encoding_row(targetEncoding)->is_unicode);
  });
  const btkStatus written =
      writeNarrow(target, wide.units, wide.length, targetEncoding, substitute, isLossy,
                  substitute == BTK_SUBST_ESCAPE && source->is_unicode);
  return written == BTK_E_OK ? wide.status : written;
}

}  // namespace

// ---- The entry points

#define FROM_NARROW(form, Unit)                                                                    \
  btkStatus mbs_to_##form##_enc_buf(Unit* to, size_t room, size_t* length, const char* from,       \
                                    int64_t count, int32_t encoding) {                             \
    return readNarrow(Output<Unit>{to, room, length}, from, count, encoding);                      \
  }                                                                                                \
  btkStatus mbs_to_##form##_enc_alloc(Unit** to, size_t* length, const char* from, int64_t count,  \
                                      int32_t encoding) {                                          \
    return readNarrow(Block<Unit>{to, length}, from, count, encoding);                             \
  }                                                                                                \
  btkStatus mbs_to_##form##_buf(Unit* to, size_t room, size_t* length, const char* from,           \
                                int64_t count) {                                                   \
    return mbs_to_##form##_enc_buf(to, room, length, from, count, BTK_ENC_DEFAULT);                \
  }                                                                                                \
  btkStatus native_to_##form##_buf(Unit* to, size_t room, size_t* length, const char* from,        \
                                   int64_t count) {                                                \
    return mbs_to_##form##_enc_buf(to, room, length, from, count, BTK_ENC_NATIVE);                 \
  }                                                                                                \
  btkStatus mbs_to_##form##_alloc(Unit** to, size_t* length, const char* from, int64_t count) {    \
    return mbs_to_##form##_enc_alloc(to, length, from, count, BTK_ENC_DEFAULT);                    \
  }                                                                                                \
  btkStatus native_to_##form##_alloc(Unit** to, size_t* length, const char* from, int64_t count) { \
    return mbs_to_##form##_enc_alloc(to, length, from, count, BTK_ENC_NATIVE);                     \
  }
FROM_NARROW(u16, char16_t)
FROM_NARROW(u32, char32_t)
FROM_NARROW(u8, char)

#define TO_NARROW(form, Unit)                                                                      \
  btkStatus form##_to_mbs_enc_buf(char* to, size_t room, size_t* length, int32_t encoding,         \
                                  const Unit* from, int64_t count, uint32_t substitute,            \
                                  int32_t* isLossy) {                                              \
    return writeNarrow(Output<char>{to, room, length}, from, count, encoding, substitute,          \
                       isLossy);                                                                   \
  }                                                                                                \
  btkStatus form##_to_mbs_enc_alloc(char** to, size_t* length, int32_t encoding, const Unit* from, \
                                    int64_t count, uint32_t substitute, int32_t* isLossy) {        \
    return writeNarrow(Block<char>{to, length}, from, count, encoding, substitute, isLossy);       \
  }                                                                                                \
  btkStatus form##_to_mbs_buf(char* to, size_t room, size_t* length, const Unit* from,             \
                              int64_t count, uint32_t substitute, int32_t* isLossy) {              \
    return form##_to_mbs_enc_buf(to, room, length, BTK_ENC_DEFAULT, from, count, substitute,       \
                                 isLossy);                                                         \
  }                                                                                                \
  btkStatus form##_to_native_buf(char* to, size_t room, size_t* length, const Unit* from,          \
                                 int64_t count, uint32_t substitute, int32_t* isLossy) {           \
    return form##_to_mbs_enc_buf(to, room, length, BTK_ENC_NATIVE, from, count, substitute,        \
                                 isLossy);                                                         \
  }                                                                                                \
  btkStatus form##_to_mbs_alloc(char** to, size_t* length, const Unit* from, int64_t count,        \
                                uint32_t substitute, int32_t* isLossy) {                           \
    return form##_to_mbs_enc_alloc(to, length, BTK_ENC_DEFAULT, from, count, substitute, isLossy); \
  }                                                                                                \
  btkStatus form##_to_native_alloc(char** to, size_t* length, const Unit* from, int64_t count,     \
                                   uint32_t substitute, int32_t* isLossy) {                        \
    return form##_to_mbs_enc_alloc(to, length, BTK_ENC_NATIVE, from, count, substitute, isLossy);  \
  }
TO_NARROW(u16, char16_t)
TO_NARROW(u32, char32_t)
TO_NARROW(u8, char)

btkStatus mbs_to_mbs_enc_buf(char* to, size_t room, size_t* length, int32_t targetEncoding,
                             const char* from, int64_t count, int32_t sourceEncoding,
                             uint32_t substitute, int32_t* isLossy) {
  return rewriteNarrow(Output<char>{to, room, length}, targetEncoding, from, count, sourceEncoding,
                       substitute, isLossy);
}

btkStatus mbs_to_mbs_enc_alloc(char** to, size_t* length, int32_t targetEncoding, const char* from,
                               int64_t count, int32_t sourceEncoding, uint32_t substitute,
                               int32_t* isLossy) {
  return rewriteNarrow(Block<char>{to, length}, targetEncoding, from, count, sourceEncoding,
                       substitute, isLossy);
}
