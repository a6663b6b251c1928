// Clocks and waiting.
#pragma once

#include <cstdint>

namespace plat {

int64_t TickMs();     // since the machine started
int64_t ElapsedMs();  // since this process first asked
void SleepMs(int milliseconds);

}  // namespace plat
