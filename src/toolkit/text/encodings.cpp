#include "toolkit/text/encodings.h"

#include <algorithm>
#include <cerrno>
#include <string_view>
#include <vector>

#include "toolkit/text/languages.h"

namespace {

int32_t legacyEncoding() { return btk_language_legacy_encoding(0); }

int errnoOf(btkStatus status) {
  return status == BTK_E_OK ? 0 : status == BTK_E_NO_MEMORY ? ENOMEM : EILSEQ;
}

// As mbstowcs, through a conversion that always leaves room for a zero.
template <class To, class From>
int64_t convertWhole(To* to, const From* from, size_t room, btkTextToBuffer<To, From>* convert) {
  size_t length = 0;
  btkStatus status = convert(nullptr, 0, &length, from, -1);
  if (to && room > 0) {
    std::vector<To> text(std::min(room, length) + 1);
    status = convert(text.data(), text.size(), &length, from, -1);
    std::copy_n(text.begin(), std::min(room, length + 1), to);
  }
  if (status == BTK_E_BUFFER_OVERFLOW) return static_cast<int64_t>(room);
  if (status == BTK_E_OK) return to && room == 0 ? 0 : static_cast<int64_t>(length);
  errno = errnoOf(status);
  return -1;
}

template <class To, class From>
To* convertToBlock(const From* from, btkTextToBlock<To, From>* convert) {
  To* text = nullptr;
  errno = errnoOf(convert(&text, nullptr, from, -1));
  return text;
}

}  // namespace

btkStatus cnvtab_legacy_to_wcs_buf(char16_t* to, size_t room, size_t* length, const char* from,
                                   int64_t count) {
  return mbs_to_u16_enc_buf(to, room, length, from, count, legacyEncoding());
}
btkStatus cnvtab_legacy_to_wcs_alloc(char16_t** to, size_t* length, const char* from,
                                     int64_t count) {
  return mbs_to_u16_enc_alloc(to, length, from, count, legacyEncoding());
}
btkStatus cnvtab_wcs_to_legacy_buf(char* to, size_t room, size_t* length, const char16_t* from,
                                   int64_t count) {
  return u16_to_mbs_enc_buf(to, room, length, legacyEncoding(), from, count, BTK_SUBST_STOP,
                            nullptr);
}
btkStatus cnvtab_wcs_to_legacy_alloc(char** to, size_t* length, const char16_t* from,
                                     int64_t count) {
  return u16_to_mbs_enc_alloc(to, length, legacyEncoding(), from, count, BTK_SUBST_STOP, nullptr);
}

int64_t cnvtab_legacy_mbstowcs(char16_t* to, const char* from, size_t room) {
  return convertWhole(to, from, room, cnvtab_legacy_to_wcs_buf);
}
int64_t cnvtab_wcstolegacy(char* to, const char16_t* from, size_t room) {
  return convertWhole(to, from, room, cnvtab_wcs_to_legacy_buf);
}
char16_t* cnvtab_legacy_to_wcs_dup(const char* from) {
  return convertToBlock(from, cnvtab_legacy_to_wcs_alloc);
}
char* cnvtab_wcs_to_legacy_dup(const char16_t* from) {
  return convertToBlock(from, cnvtab_wcs_to_legacy_alloc);
}
