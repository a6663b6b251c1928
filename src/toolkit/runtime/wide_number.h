// Reading numbers from wide text, and checking whether a text is a number. The decimal point is a
// point in every locale.
#pragma once

#include <cstdint>

// ---- Reading
//
// The functions below convert a text to a number. `end` may be null; it receives the position after
// the number, or the start of the text when that doesn't begin with a number.

int32_t wstr_to_int(const char16_t* text);
double wstr_to_double(const char16_t* text);
double wstr_to_double_end(const char16_t* text, const char16_t** end);

// Reads a whole number with the given base. If it doesn't fit into 32 bits, the result is the
// largest or smallest number, and errno becomes ERANGE. wstr_to_long_errno does the same but
// returns this error, or 0 on success.
int32_t wstr_to_long(const char16_t* text, const char16_t** end, int base);
int wstr_to_long_errno(const char16_t* text, const char16_t** end, int base, int32_t* value);

// ---- Checking input of a user
//
// The functions below return true if the whole text is a number of the given kind. Blanks before
// and after it are ignored. For null they return false.

bool wstr_is_integer(const char16_t* text);
bool wstr_is_real(const char16_t* text);    // also "5." and ".5"; the exponent must be below 39
bool wstr_is_number(const char16_t* text);  // like wstr_is_real, but not "5."
bool wstr_is_fraction(const char16_t* text);
// Reads a fraction. "-1 1/2" gives the whole number -1 and the fraction 1/2, "-3/4" gives 0 and
// -3/4, and "3" gives 3 and 0/1. Returns false if the text is no fraction. The pointers for the
// results may be null.
bool wstr_parse_fraction(const char16_t* text, int32_t* whole, int32_t* numerator,
                         int32_t* denominator);

// Returns true when two numbers agree in their first twelve digits. Numbers below 1e-30 count as
// zero, and zero equals only zero.
bool double_approx_equal(double a, double b);
