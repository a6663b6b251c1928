// Inside the library: a parsed formula, which the parser passes to the evaluator.
#pragma once

#include <string>
#include <variant>
#include <vector>

#include "toolkit/runtime/expression.h"

namespace expression {

using Value = std::variant<double, std::u16string, bool>;

inline constexpr size_t kLongestText = 80;

enum Operator {
  OPERAND = -1,  // not an operator but a value
  ADD = 0,
  SUBTRACT = 1,
  MULTIPLY = 2,
  DIVIDE = 3,
  POWER = 4,
  OPEN = 5,  // a parenthesis, used only while parsing
  MINUS = 7,
  SIN = 9,
  COS = 10,
  TAN = 11,
  ASIN = 12,
  ACOS = 13,
  ATAN = 14,
  SINH = 15,
  COSH = 16,
  TANH = 17,
  SQRT = 18,
  LOG = 19,  // to base 10
  LN = 20,
  EXP = 21,
  ABS = 22,
  TRUE_ = 32,
  FALSE_ = 33,
  PI = 34,
  ITOS = 35,
  ATAN2 = 48,
  MIN = 49,
  MAX = 50,
  IF = 51,
  LESS = 109,
  GREATER = 110,
  NOT_GREATER = 111,
  NOT_LESS = 112,
  EQUAL = 113,
  UNEQUAL = 114,
  AND = 115,
  OR = 116,
  NOT = 117,
};

struct Token {
  Operator code = OPERAND;
  Value value;  // valid if `code` is OPERAND
};

}  // namespace expression

// Evaluates a formula in postfix notation, where each operator follows its operands.
btkExpressionStatus wexpr_eval_postfix(const std::vector<expression::Token>& tokens,
                                       expression::Value* value);

btkExpressionStatus wexpr_parse_and_eval(const char16_t* text, expression::Value* value);
