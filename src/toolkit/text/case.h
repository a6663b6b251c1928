// Upper and lower case of whole 16-bit texts. The destination may be the source. Both answer 1.
#pragma once

int btk_wcsupr(const char16_t* source, char16_t* destination);
int btk_wcslwr(const char16_t* source, char16_t* destination);
