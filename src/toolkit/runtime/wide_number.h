// Reading numbers from wide text, and checking whether a text is a number. The decimal point is a
// point in every locale.
#pragma once

#include <cstdint>

// ---- Reading
//
// `end`, unless it is null, receives the end of the number, or the start of the
// text when there is none.

int32_t wstr_to_int(const char16_t* text);
double wstr_to_double(const char16_t* text);
double wstr_to_double_end(const char16_t* text, const char16_t** end);

// A value that doesn't fit into 32 bits gives the largest or smallest number and sets errno to
// ERANGE. wstr_to_long_errno returns that error, or 0.
int32_t wstr_to_long(const char16_t* text, const char16_t** end, int base);
int wstr_to_long_errno(const char16_t* text, const char16_t** end, int base, int32_t* value);

// ---- Checking input of a user
//
// Blanks before and after the number are ignored. Null isn't a number.

bool wstr_is_integer(const char16_t* text);
bool wstr_is_real(const char16_t* text);    // also "5." and ".5"; the exponent must be below 39
bool wstr_is_number(const char16_t* text);  // like wstr_is_real, but not "5."
bool wstr_is_fraction(const char16_t* text);
// Splits "-1 1/2" into -1 and 1/2, "-3/4" into 0 and -3/4, and "3" into 3 and 0/1. The
// pointers may be null.
bool wstr_parse_fraction(const char16_t* text, int32_t* whole, int32_t* numerator,
                         int32_t* denominator);

// True when `a` and `b` are equal to twelve digits of `a`. Numbers below 1e-30 count as zero, and
// zero equals only zero.
bool double_approx_equal(double a, double b);
