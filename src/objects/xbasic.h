// The basic types of the object framework. Each type has two reserved values: nil means "no value",
// and uninit "never set". Files and interfaces contain these values, too, so they must not change.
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
struct xreserved {  // for whole numbers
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

// The address that a pointer has when it is uninit ("never set"). Such a pointer is called the
// uninit marker. It must not be dereferenced or counted. A null pointer means nil ("no value").
inline constexpr uintptr_t xuninitAddress = 22;

inline bool xisobject(const void* pointer) {
  return pointer && reinterpret_cast<uintptr_t>(pointer) != xuninitAddress;
}
template <class T>
T* xuninit() {
  return static_cast<T*>(reinterpret_cast<void*>(xuninitAddress));
}

// ---- Collections of basic types, see xcontainers.h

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
