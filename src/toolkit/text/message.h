// Lines of the toolkit on standard output.
#pragma once

int msg_printf(const char* format, ...) __attribute__((format(printf, 1, 2)));
