// Evaluates formulas that a user may type instead of a number: "sin(30)*2^3", "if(1<2, 3, 4)",
// "max(1, pi)". Only programs outside the repository use this header.
//
// Angles are in degrees. Numbers are equal when they differ by less than 1e-9. A formula may
// contain texts in quotes and truth values, but its result must be a number.
#pragma once

#include <cstdint>

enum btkExpressionStatus : int32_t {
  BTK_EXPRESSION_OK = 0,
  BTK_EXPRESSION_SYNTAX = 11,   // also when the result isn't a number
  BTK_EXPRESSION_OPERAND = 92,  // an operand has the wrong type or is outside the function's domain
};

// Calculates the value of a formula. Returns a status; after a failure, `value` is unchanged.
// `value` may be null.
btkExpressionStatus wexpr_evaluate(const char16_t* expression, double* value);
bool wexpr_evaluate_ok(const char16_t* expression, double* value);
bool wexpr_is_valid(const char16_t* expression);
