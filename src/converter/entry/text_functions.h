// More functions of the host interface that need no host (records.h): whole texts between encodings,
// formatted output and input. All pass on to the toolkit.
#pragma once

#include <type_traits>

#include "host/interface/common.h"
#include "toolkit/text/encodings.h"
#include "toolkit/text/format.h"

// ---- Encodings

inline int zemConvertStatus(int status) {
  // A bad argument, a bad index and an illegal text give the same status, so the caller can't tell
  // them apart. A code that isn't listed becomes a general error.
  switch (status) {
    case BTK_CONVERT_OK:
      return ZEM_TK_NO_ERROR;
    case BTK_CONVERT_BAD_ARGUMENT:
    case BTK_CONVERT_BAD_INDEX:
    case BTK_CONVERT_ILLEGAL:
      return ZEM_TK_BAD_INPUTS;
    case BTK_CONVERT_FULL:
      return ZEM_TK_LINE_TOO_LONG;
    default:
      return ZEM_TK_GENERAL_ERROR;
  }
}

// Gives a toolkit function the parameters and status codes of the host interface. The type of
// `Convert` selects a specialization and yields To and From. A function of any other type doesn't
// compile, because this template has no body.
template <auto Convert>
struct zemConversion;

// `length` is -1 for a text up to its end. Without a destination the text is only checked.
template <class To, class From, btkDecoder<To, From>* Convert>
struct zemConversion<Convert> {
  static int call(To* destination, int capacity, const From* source, int length) {
    // The capacity is checked only with a destination: a null destination with capacity 0 passes,
    // but a buffer with capacity 0 is refused.
    if (!source || length < -1 || (destination && capacity < 1)) return ZEM_TK_BAD_INPUTS;
    // This count is dropped, so the caller gets a status but not the length.
    size_t written = 0;
    return zemConvertStatus(Convert(destination, capacity, &written, source, length));
  }
};

// `isSubstituted` may be null.
template <class To, class From, btkEncoder<To, From>* Convert>
struct zemConversion<Convert> {
  static int call(To* destination, int capacity, const From* source, int length, To substitute,
                  int* isSubstituted) {
    if (!source || length < -1 || (destination && capacity < 1)) return ZEM_TK_BAD_INPUTS;
    size_t written = 0;
    // Removes the sign of the substitute. Where char is signed, the byte 0xBF is -65 and would
    // stay negative in a wider signed type, but as an unsigned char it is 191.
    return zemConvertStatus(Convert(destination, capacity, &written, source, length,
                                    std::make_unsigned_t<To>(substitute), isSubstituted));
  }
};

// The type of the toolkit function decides the parameters: with a btkEncoder the call also takes
// `substitute` and `isSubstituted`, with a btkDecoder it doesn't.
constexpr auto* ZemStringToUtf16 = zemConversion<mbs_to_u16_buf>::call;
constexpr auto* ZemStringToUtf8 = zemConversion<mbs_to_u8_buf>::call;
constexpr auto* ZemNativeToUtf16 = zemConversion<native_to_u16_buf>::call;
constexpr auto* ZemNativeToUtf8 = zemConversion<native_to_u8_buf>::call;
constexpr auto* ZemWstringToUtf16 = zemConversion<native_wcs_to_unicode>::call;
constexpr auto* ZemWstringToUtf8 = zemConversion<native_wcs_to_u8_buf>::call;
constexpr auto* ZemUtf16ToString = zemConversion<u16_to_mbs_buf>::call;
constexpr auto* ZemUtf8ToString = zemConversion<u8_to_mbs_buf>::call;
constexpr auto* ZemUtf16ToNative = zemConversion<u16_to_native_buf>::call;
constexpr auto* ZemUtf8ToNative = zemConversion<u8_to_native_buf>::call;
constexpr auto* ZemUtf16ToWstring = zemConversion<unicode_to_native_wcs>::call;
constexpr auto* ZemUtf8ToWstring = zemConversion<u8_to_native_wcs_buf>::call;

// ---- Formatted output and input, each with an argument list and with arguments of its own

template <auto List>
struct zemVariadic;

// The specializations differ in the number of fixed parameters before the list. ZemVswprintf has
// two, text and format, so ZemSwprintf comes from the next one.
template <class A, int (*List)(A, va_list)>
struct zemVariadic<List> {
  static int call(A a, ...) {
    va_list arguments;
    // va_start must name the last fixed parameter, here `a`, and `b` or `c` in the others.
    va_start(arguments, a);
    const int result = List(a, arguments);
    // The result is kept in a variable because va_end has to run before the return.
    va_end(arguments);
    return result;
  }
};

template <class A, class B, int (*List)(A, B, va_list)>
struct zemVariadic<List> {
  static int call(A a, B b, ...) {
    va_list arguments;
    va_start(arguments, b);
    const int result = List(a, b, arguments);
    va_end(arguments);
    return result;
  }
};

template <class A, class B, class C, int (*List)(A, B, C, va_list)>
struct zemVariadic<List> {
  static int call(A a, B b, C c, ...) {
    va_list arguments;
    va_start(arguments, c);
    const int result = List(a, b, c, arguments);
    va_end(arguments);
    return result;
  }
};

// The caller's text has room for everything.
inline int ZemVswprintf(char16_t* text, const char16_t* format, va_list arguments) {
  // The toolkit function takes a size, for which this function has no parameter. SIZE_MAX
  // therefore means no limit.
  return btk_vswprintf(text, SIZE_MAX, format, arguments);
}
// These pointers are constexpr because zemVariadic takes them as template arguments below.
constexpr auto* ZemVprintf = btk_vprintf;
constexpr auto* ZemVwprintf = btk_vwprintf;
constexpr auto* ZemVfprintf = btk_vfprintf;
constexpr auto* ZemVfwprintf = btk_vfwprintf;
constexpr auto* ZemVsprintf = btk_vsprintf;
constexpr auto* ZemVsnprintf = btk_vsnprintf;
constexpr auto* ZemVscanf = btk_vscanf;
constexpr auto* ZemVwscanf = btk_vwscanf;
constexpr auto* ZemVfscanf = btk_vfscanf;
constexpr auto* ZemVfwscanf = btk_vfwscanf;
constexpr auto* ZemVsscanf = btk_vsscanf;
constexpr auto* ZemVswscanf = btk_vswscanf;

constexpr auto* ZemPrintf = zemVariadic<ZemVprintf>::call;
constexpr auto* ZemWprintf = zemVariadic<ZemVwprintf>::call;
constexpr auto* ZemFprintf = zemVariadic<ZemVfprintf>::call;
constexpr auto* ZemFwprintf = zemVariadic<ZemVfwprintf>::call;
constexpr auto* ZemSprintf = zemVariadic<ZemVsprintf>::call;
constexpr auto* ZemSnprintf = zemVariadic<ZemVsnprintf>::call;
constexpr auto* ZemSwprintf = zemVariadic<ZemVswprintf>::call;
// For input, the arguments after the format are pointers to the places that receive the values.
constexpr auto* ZemScanf = zemVariadic<ZemVscanf>::call;
constexpr auto* ZemWscanf = zemVariadic<ZemVwscanf>::call;
constexpr auto* ZemFscanf = zemVariadic<ZemVfscanf>::call;
constexpr auto* ZemFwscanf = zemVariadic<ZemVfwscanf>::call;
constexpr auto* ZemSscanf = zemVariadic<ZemVsscanf>::call;
constexpr auto* ZemSwscanf = zemVariadic<ZemVswscanf>::call;
