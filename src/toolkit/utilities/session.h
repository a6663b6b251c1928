// What the host's session asks of the toolkit.
#pragma once

int set_run_mode(int mode);   // 0 normal, others are test modes; returns the mode before
void btk_switch_to_narrow();  // text in the native code page instead of UTF-8, once per process
bool path_is_directory(const char* path);
