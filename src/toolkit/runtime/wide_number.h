// Numbers in wide text: reading them, and telling whether a text is one. The decimal point is a point in every
// locale.
#pragma once

#include <cstdint>

// ---- Reading. `end`, if given, is where the number ends: the start of the text when there is none.

int32_t wstr_to_int(const char16_t* text);
double wstr_to_double(const char16_t* text);
double wstr_to_double_end(const char16_t* text, const char16_t** end);

// Beyond 32 bits the largest or smallest number, with ERANGE. _errno answers that, or 0.
int32_t wstr_to_long(const char16_t* text, const char16_t** end, int base);
int wstr_to_long_errno(const char16_t* text, const char16_t** end, int base, int32_t* value);

// ---- What a user may have typed. Blanks around it don't matter; null is no number.

bool wstr_is_integer(const char16_t* text);
bool wstr_is_real(const char16_t* text);    // also "5." and ".5"; the exponent is below 39
bool wstr_is_number(const char16_t* text);  // not "5."
bool wstr_is_fraction(const char16_t* text);
// "-1 1/2" is -1 and 1/2, "-3/4" is 0 and -3/4, "3" is 3 and 0/1. Addresses may be null.
bool wstr_parse_fraction(const char16_t* text, int32_t* whole, int32_t* numerator,
                         int32_t* denominator);

// To twelve digits of `a`. Below 1e-30 a number is zero, which equals only zero.
bool double_approx_equal(double a, double b);
