// Tells quickly whether calls are being recorded or replayed.
#pragma once

#include <atomic>
#include <cstdint>

enum btkSbFlag : uint32_t {
  BTK_SB_RECORD = 1,
  BTK_SB_REPLAY = 2,  // always set together with RECORD, since a replay makes a new recording
};
inline constinit std::atomic<uint32_t> btkSbFlagWord{0};
inline uint32_t btkSbFlags() { return btkSbFlagWord.load(std::memory_order_relaxed); }
inline bool btkSbIsReplay() { return btkSbFlags() & BTK_SB_REPLAY; }
