#pragma once

#include <cstdint>

namespace plat {

int64_t TickMs();     // milliseconds since the machine started
int64_t ElapsedMs();  // milliseconds since the first call of ElapsedMs
void SleepMs(int milliseconds);

}  // namespace plat
