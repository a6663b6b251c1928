// What the host's session asks of the toolkit.
#pragma once

#include <cstdint>

bool path_is_directory(const char* path);
int32_t unique_session_name_mode();  // 1: names may hold punctuation
