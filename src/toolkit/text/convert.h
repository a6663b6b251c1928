// Narrow text to 16-bit text and back. The caller sizes the destination, which is answered.
#pragma once

char16_t* str_to_wstr(char16_t* destination, const char* source);
char* wstr_to_str(char* destination, const char16_t* source);
