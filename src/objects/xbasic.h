// Basic values of the object framework, each with two reserved ones: nil says "no value", uninit
// "never set". They are data and travel through files and interfaces as they are.
#pragma once

#include <cstdint>
#include <limits>

class xany;
class xobject;
class xstring;

using xint = int32_t;
using xlong = int64_t;
using xbyte = int8_t;
using xshort = int16_t;
using xbool = uint8_t;  // 0, 1 or a reserved value
using xreal = double;

template <class T>
struct xreserved {  // the whole numbers
  static constexpr T nil = std::numeric_limits<T>::min();
  static constexpr T uninit = std::numeric_limits<T>::min() + 1;
};
template <>
struct xreserved<xbool> {
  static constexpr xbool nil = 128, uninit = 129;
};
template <>
struct xreserved<xreal> {
  static constexpr xreal nil = 1e126, uninit = 9e125;
};

inline constexpr xint xintNil = xreserved<xint>::nil;
inline constexpr xbool xboolNil = xreserved<xbool>::nil;
inline constexpr xreal xrealNil = xreserved<xreal>::nil;

// ---- Pointers

// A null pointer is nil, this address is uninit. Nothing may be called through it or counted.
inline constexpr uintptr_t xuninitAddress = 22;

inline bool xisobject(const void* pointer) {
  return pointer && reinterpret_cast<uintptr_t>(pointer) != xuninitAddress;
}
template <class T>
T* xuninit() {
  return static_cast<T*>(reinterpret_cast<void*>(xuninitAddress));
}

// ---- Their collections, see xcontainers.h

template <class T>
class xbasicsequence;
using xboolsequence = xbasicsequence<xbool>;
using xintsequence = xbasicsequence<xint>;
using xlongsequence = xbasicsequence<xlong>;
using xbytesequence = xbasicsequence<xbyte>;
using xshortsequence = xbasicsequence<xshort>;
using xrealsequence = xbasicsequence<xreal>;
using xstringsequence = xbasicsequence<xstring>;
using xanysequence = xbasicsequence<xany>;

template <class T>
class xbasicdictionary;
using xbooldictionary = xbasicdictionary<xbool>;
using xintdictionary = xbasicdictionary<xint>;
using xlongdictionary = xbasicdictionary<xlong>;
using xbytedictionary = xbasicdictionary<xbyte>;
using xshortdictionary = xbasicdictionary<xshort>;
using xrealdictionary = xbasicdictionary<xreal>;
using xstringdictionary = xbasicdictionary<xstring>;
using xanydictionary = xbasicdictionary<xany>;
