/*
 * Keeps ICU converters for reuse, at most one idle per encoding row, along with sets of the
 * characters that the encodings can represent. A btkConverter takes the idle converter out of its
 * slot or opens a new one, and owns it alone until its destructor puts it back. The slots change
 * only by atomic operations, so no lock is needed. ICU's error codes are also mapped to btkStatus
 * here.
 */
#include "toolkit/unicode/converters.h"

#include <atomic>

#include "platform/plat/env.h"
#include "toolkit/unicode/callbacks.h"

namespace {

std::atomic<UConverter*> idle[BTK_ENC_ROWS];
std::atomic<USet*> sets[BTK_ENC_ROWS];

// Makes a converter stop at text that it can't convert. By default, ICU silently drops invisible
// characters, such as soft hyphens.
void stopAtErrors(UConverter* converter) {
  UErrorCode ignored = U_ZERO_ERROR;
  ucnv_setFromUCallBack(converter, fromu_cb_stop, nullptr, nullptr, nullptr, &ignored);
  ucnv_setToUCallBack(converter, tou_cb_stop, nullptr, nullptr, nullptr, &ignored);
}

}  // namespace

btkConverter::btkConverter(int32_t encoding) : row_(btk_resolve_encoding(encoding)) {
  converter_ = idle[row_].exchange(nullptr);
  if (converter_) return;
  const btkEncodingRow* const row = btk_encoding_row(row_);
  converter_ = ucnv_open(row->table ? row->table : row->name, &error);
  if (!converter_) return;
  stopAtErrors(converter_);
  // Needed only for a new converter: the setting never changes while the process runs, and a reset
  // keeps it.
  ucnv_setFallback(converter_, btk_encoding_uses_fallback());
}

btkConverter::~btkConverter() {
  if (!converter_) return;
  stopAtErrors(converter_);  // also forgets the owner's context, which may be destroyed already
  // Drops a half-read character or shift state. This must precede the exchange, after which
  // another thread may take the converter.
  ucnv_reset(converter_);
  // Closes the converter that was in the slot, if another owner of the same row has returned one
  // meanwhile.
  ucnv_close(idle[row_].exchange(converter_));
}

const USet* btk_encoding_unicode_set(int32_t encoding) {
  std::atomic<USet*>& kept = sets[btk_resolve_encoding(encoding)];
  if (const USet* set = kept) return set;
  const btkConverter converter(encoding);
  if (!converter) return nullptr;
  USet* set = uset_openEmpty();
  UErrorCode error = U_ZERO_ERROR;
  ucnv_getUnicodeSet(converter, set, UCNV_ROUNDTRIP_SET, &error);
  uset_freeze(set);
  USet* other = nullptr;
  // If another thread has stored its set first, `other` receives that set and this one is closed.
  // After an ICU error `other` stays null and nothing is kept, so the next call tries again.
  if (U_SUCCESS(error) && kept.compare_exchange_strong(other, set)) return set;
  uset_close(set);
  return other;
}

bool btk_encoding_uses_fallback() {
  static const bool isSet = plat::FindEnv("BTK_UNICODE_ALWAYS_USE_FALLBACK");
  return isSet;
}

// Sets that btk_encoding_unicode_set has returned become invalid here. Converters in use aren't in
// `idle` and stay open.
void btk_close_converters() {
  for (auto& converter : idle) ucnv_close(converter.exchange(nullptr));
  for (auto& set : sets) uset_close(set.exchange(nullptr));
}

btkStatus btk_status_from_uerror(int32_t error) {
  // ICU's warnings are negative and count as success.
  if (error <= 0) return BTK_E_OK;
  switch (error) {
    case U_ILLEGAL_ARGUMENT_ERROR:
      return BTK_E_INVALID_ARG;
    case U_MISSING_RESOURCE_ERROR:
    case U_FILE_ACCESS_ERROR:
    case U_INVALID_TABLE_FILE:
      return BTK_E_NOT_FOUND;
    case U_INVALID_FORMAT_ERROR:
    case U_INVALID_TABLE_FORMAT:
      return BTK_E_INVALID_FORMAT;
    case U_MESSAGE_PARSE_ERROR:
    case U_PARSE_ERROR:
      return BTK_E_PARSE_ERROR;
    case U_MEMORY_ALLOCATION_ERROR:
      return BTK_E_NO_MEMORY;
    case U_INDEX_OUTOFBOUNDS_ERROR:
      return BTK_E_OUT_OF_RANGE;
    case U_INVALID_CHAR_FOUND:
    case U_TRUNCATED_CHAR_FOUND:
    case U_ILLEGAL_CHAR_FOUND:
    case U_ILLEGAL_ESCAPE_SEQUENCE:
    case U_UNSUPPORTED_ESCAPE_SEQUENCE:
      return BTK_E_INVALID_CHAR_SEQUENCE;
    case U_BUFFER_OVERFLOW_ERROR:
    case U_NO_SPACE_AVAILABLE:
      return BTK_E_BUFFER_OVERFLOW;
    case U_UNSUPPORTED_ERROR:
      return BTK_E_UNSUPPORTED;
    case U_NO_WRITE_PERMISSION:
      return BTK_E_ACCESS_DENIED;
    default:
      return BTK_E_ERROR;
  }
}
