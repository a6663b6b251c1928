// Atomic operations on numbers and pointers that threads share. All of them are sequentially
// consistent. Only programs outside the repository use this header.
#pragma once

#include <atomic>
#include <bit>
#include <cstdint>

// Adds `n` to a number and returns its new value. The functions below, up to btk_atomic_xor64,
// return the new value, too.
inline int32_t btk_atomic_add32(int32_t* place, int32_t n) {
  return __atomic_add_fetch(place, n, __ATOMIC_SEQ_CST);
}
inline int64_t btk_atomic_add64(int64_t* place, int64_t n) {
  return __atomic_add_fetch(place, n, __ATOMIC_SEQ_CST);
}
inline int32_t btk_atomic_inc32(int32_t* place) { return btk_atomic_add32(place, 1); }
inline int64_t btk_atomic_inc64(int64_t* place) { return btk_atomic_add64(place, 1); }
inline int32_t btk_atomic_dec32(int32_t* place) { return btk_atomic_add32(place, -1); }
inline int64_t btk_atomic_dec64(int64_t* place) { return btk_atomic_add64(place, -1); }
inline uint32_t btk_atomic_and32(uint32_t* place, uint32_t mask) {
  return __atomic_and_fetch(place, mask, __ATOMIC_SEQ_CST);
}
inline uint64_t btk_atomic_and64(uint64_t* place, uint64_t mask) {
  return __atomic_and_fetch(place, mask, __ATOMIC_SEQ_CST);
}
inline uint32_t btk_atomic_or32(uint32_t* place, uint32_t mask) {
  return __atomic_or_fetch(place, mask, __ATOMIC_SEQ_CST);
}
inline uint64_t btk_atomic_or64(uint64_t* place, uint64_t mask) {
  return __atomic_or_fetch(place, mask, __ATOMIC_SEQ_CST);
}
inline uint32_t btk_atomic_xor32(uint32_t* place, uint32_t mask) {
  return __atomic_xor_fetch(place, mask, __ATOMIC_SEQ_CST);
}
inline uint64_t btk_atomic_xor64(uint64_t* place, uint64_t mask) {
  return __atomic_xor_fetch(place, mask, __ATOMIC_SEQ_CST);
}

// Stores `desired` in the variable if it contains `expected`, and returns the variable's old value.
// So the variable has changed if the result is `expected`. The functions below, up to
// btk_atomic_xchgptr, return the old value, too.
template <class T>
T btkCompareAndSwap(T* place, T expected, T desired) {
  __atomic_compare_exchange_n(place, &expected, desired, false, __ATOMIC_SEQ_CST, __ATOMIC_SEQ_CST);
  return expected;
}
inline int32_t btk_atomic_cas32(int32_t* place, int32_t expected, int32_t desired) {
  return btkCompareAndSwap(place, expected, desired);
}
inline int64_t btk_atomic_cas64(int64_t* place, int64_t expected, int64_t desired) {
  return btkCompareAndSwap(place, expected, desired);
}
inline void* btk_atomic_casptr(void** place, void* expected, void* desired) {
  return btkCompareAndSwap(place, expected, desired);
}
inline int32_t btk_atomic_xchg32(int32_t* place, int32_t value) {
  return __atomic_exchange_n(place, value, __ATOMIC_SEQ_CST);
}
inline int64_t btk_atomic_xchg64(int64_t* place, int64_t value) {
  return __atomic_exchange_n(place, value, __ATOMIC_SEQ_CST);
}
inline void* btk_atomic_xchgptr(void** place, void* value) {
  return __atomic_exchange_n(place, value, __ATOMIC_SEQ_CST);
}

// Returns the number of bits that are set.
inline int32_t btk_popcount64(uint64_t bits) { return std::popcount(bits); }

inline void btk_memory_fence() { std::atomic_thread_fence(std::memory_order_seq_cst); }
inline void btk_load_fence() { std::atomic_thread_fence(std::memory_order_acquire); }
inline void btk_store_fence() { std::atomic_thread_fence(std::memory_order_release); }

#define BTK_SHARED_ACCESS(suffix, Type)                            \
  inline Type btk_load_acquire##suffix(Type const* place) {        \
    return __atomic_load_n(place, __ATOMIC_ACQUIRE);               \
  }                                                                \
  inline Type btk_load_full##suffix(Type const* place) {           \
    return __atomic_load_n(place, __ATOMIC_SEQ_CST);               \
  }                                                                \
  inline void btk_store_release##suffix(Type* place, Type value) { \
    __atomic_store_n(place, value, __ATOMIC_RELEASE);              \
  }                                                                \
  inline void btk_store_full##suffix(Type* place, Type value) {    \
    __atomic_store_n(place, value, __ATOMIC_SEQ_CST);              \
  }
BTK_SHARED_ACCESS(32, int32_t)
BTK_SHARED_ACCESS(64, int64_t)
BTK_SHARED_ACCESS(ptr, void*)
#undef BTK_SHARED_ACCESS
