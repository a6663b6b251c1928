// Formulas in wide text, for places where a user may type one instead of a number: "sin(30)*2^3",
// "if(1<2, 3, 4)", "max(1, pi)".
//
// Angles are in degrees. Numbers that differ by less than 1e-9 are equal. Texts in quotes and truth values may
// occur inside a formula; its result is a number.
#pragma once

#include <cstdint>

enum btkExpressionStatus : int32_t {
  BTK_EXPRESSION_OK = 0,
  BTK_EXPRESSION_SYNTAX = 11,   // also when the result is no number
  BTK_EXPRESSION_OPERAND = 92,  // of another kind, or outside the function's domain
};

// `value` may be null, and is left alone after a failure.
btkExpressionStatus wexpr_evaluate(const char16_t* expression, double* value);
bool wexpr_evaluate_ok(const char16_t* expression, double* value);
bool wexpr_is_valid(const char16_t* expression);
