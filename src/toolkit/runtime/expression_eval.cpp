/*
 * Computes formulas that are already in postfix order, with a stack of values. An operand is
 * pushed; an operator takes its operands from the top and leaves one result, so 2 3 * 4 + goes
 * through 6 to 10. applyOperator() chooses the `calculate` overload by the types of the operands.
 * An empty or unusable result ends the evaluation with BTK_EXPRESSION_OPERAND, while a wrong
 * number of values gives BTK_EXPRESSION_SYNTAX.
 */
#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "toolkit/runtime/expression_token.h"

namespace {

using namespace expression;

constexpr double kNear = 1e-9;        // closer numbers are equal
constexpr double kLargestPower = 85;  // e^85 still fits into single precision
constexpr double kNearWhole = 1e-4;  // exponents that are so close to a whole number count as whole
constexpr double kDegree = std::numbers::pi / 180;

// The result of an operation; empty when the operands have the wrong type or value.
using Result = std::optional<Value>;

bool isNear(double a, double b) { return std::abs(a - b) < kNear; }

Result power(double a, double b) {
  // Zero to any power but 0 is 0, even to a negative one; 0^0 has no value. This must come first
  // because the logarithm below needs a base other than 0.
  if (std::abs(a) < kNear) return isNear(b, 0) ? Result() : 0.0;
  // The product is the exponent of e that gives the size of the result. For 10^400 it is about
  // 921, which is too large, so there is no value. For 0.5^2000 it is about -1386, and the result
  // is taken as 0.
  if (std::abs(b * std::log(std::abs(a))) > kLargestPower) {
    const bool isTiny = std::abs(a) < 1 ? b > 0 : b < 0;
    return isTiny ? Result(0.0) : Result();
  }
  if (a > 0) return std::pow(a, b);
  // A negative base needs a whole exponent, and its parity gives the sign: (-2)^3 has the
  // magnitude 8 and an odd exponent, so it is -8. The exponent 1/3 is too far from a whole number
  // and gives no value.
  const double whole = std::round(b);
  if (std::abs(b - whole) > kNearWhole) return {};
  const double magnitude = std::pow(-a, b);
  return std::fmod(whole, 2) == 0 ? magnitude : -magnitude;
}

Result tangent(double degrees) {
  // The tangent has poles at 90 degrees plus multiples of 180. Adding 90 moves them to multiples
  // of 180, where rounding can leave a remainder just above 0 or just below 180, so both ends are
  // tested.
  const double toPole = std::fmod(std::abs(degrees + 90), 180);
  if (toPole < kNear || 180 - toPole < kNear) return {};
  return std::tan(degrees * kDegree);
}

std::u16string wholeText(double x) {
  if (std::abs(x) <= kNear) return u"";
  std::u16string digits;
  // Rounds halves away from zero and collects the digits from the last to the first: 12.6 becomes
  // 13, then '3' and '1'. A value that rounds to 0 yields no digit, so 0.3 gives "" and -0.3 gives
  // "-".
  for (double n = std::floor(std::abs(x) + 0.5); n >= 1; n = std::floor(n / 10)) {
    digits += static_cast<char16_t>('0' + static_cast<int>(std::fmod(n, 10)));
  }
  if (x < 0) digits += '-';
  return {digits.rbegin(), digits.rend()};
}

Result calculate(Operator code, double x) {
  const bool isSmall = std::abs(x) <= kLargestPower;
  const bool isSine = std::abs(x) <= 1;
  switch (code) {
    case MINUS:
      return -x;
    case SIN:
      return std::sin(x * kDegree);
    case COS:
      return std::cos(x * kDegree);
    case TAN:
      return tangent(x);
    case ASIN:
      return isSine ? Result(std::asin(x) / kDegree) : Result();
    case ACOS:
      return isSine ? Result(std::acos(x) / kDegree) : Result();
    case ATAN:
      return std::atan(x) / kDegree;
    case SINH:
      return isSmall ? Result(std::sinh(x)) : Result();
    case COSH:
      return isSmall ? Result(std::cosh(x)) : Result();
    case TANH:
      return isSmall ? Result(std::tanh(x)) : Result();
    case SQRT:
      return x >= 0 ? Result(std::sqrt(x)) : Result();
    case LOG:
      return x > 0 ? Result(std::log10(x)) : Result();
    case LN:
      return x > 0 ? Result(std::log(x)) : Result();
    case EXP:
      // There is no range test here: exp(1000) is infinite, and isUsable() refuses it.
      return std::exp(x);
    case ABS:
      return std::abs(x);
    case ITOS:
      return wholeText(x);
    default:
      return {};
  }
}

Result calculate(Operator code, double a, double b) {
  switch (code) {
    case ADD:
      return a + b;
    case SUBTRACT:
      return a - b;
    case MULTIPLY:
      return a * b;
    case DIVIDE:
      return b != 0 ? Result(a / b) : Result();
    case POWER:
      return power(a, b);
    case ATAN2:
      // Without the special case, signs would decide the angle of operands that count as zero:
      // std::atan2(0.0, -1e-12) is 180 degrees.
      return isNear(a, 0) && isNear(b, 0) ? 0.0 : std::atan2(a, b) / kDegree;
    case MIN:
      return isNear(a, b) ? a : std::min(a, b);
    case MAX:
      return isNear(a, b) ? a : std::max(a, b);
    case LESS:
      // Near numbers count as equal in all six comparisons, so exactly one of LESS, EQUAL and
      // GREATER holds for two numbers. 1 < 1+1e-10 is false.
      return a < b && !isNear(a, b);
    case GREATER:
      return a > b && !isNear(a, b);
    case NOT_GREATER:
      return a < b || isNear(a, b);
    case NOT_LESS:
      return a > b || isNear(a, b);
    case EQUAL:
      return isNear(a, b);
    case UNEQUAL:
      return !isNear(a, b);
    default:
      return {};
  }
}

Result calculate(Operator code, const std::u16string& a, const std::u16string& b) {
  if (code == EQUAL) return a == b;
  if (code == UNEQUAL) return a != b;
  if (code == ADD) return a + b;
  return {};
}

Result calculate(Operator code, bool a, bool b) {
  switch (code) {
    case AND:
      return a && b;
    case OR:
      return a || b;
    case EQUAL:
      return a == b;
    case UNEQUAL:
      return a != b;
    default:
      return {};
  }
}

size_t operandsOf(Operator code) {
  switch (code) {
    case TRUE_:
    case FALSE_:
    case PI:
      return 0;
    case IF:
      return 3;
    case ADD:
    case SUBTRACT:
    case MULTIPLY:
    case DIVIDE:
    case POWER:
    case ATAN2:
    case MIN:
    case MAX:
      return 2;
    default:
      // Relies on the numbers in the enum: from LESS upwards, operators take two operands, except
      // NOT. Others not listed above take one, so a new operator must fit this or get its own
      // case.
      return code >= LESS && code != NOT ? 2 : 1;
  }
}

Result applyOperator(Operator code, const Value* operands) {
  switch (operandsOf(code)) {
    case 0:
      if (code == PI) return std::numbers::pi;
      return code == TRUE_;
    case 1:
      if (const double* x = std::get_if<double>(operands)) return calculate(code, *x);
      if (const bool* is = std::get_if<bool>(operands); is && code == NOT) return !*is;
      return {};
    case 2:
      return std::visit(
          [code](const auto& a, const auto& b) -> Result {
            // Operands of different types, as in "1+true", have no `calculate` overload and give
            // an empty result.
            if constexpr (std::is_same_v<decltype(a), decltype(b)>) return calculate(code, a, b);
            return {};
          },
          operands[0], operands[1]);
    default:
      const bool* condition = std::get_if<bool>(operands);
      // The operands are the condition, the value if true and the value if false. Both values have
      // been computed by now, so "if(1<2,3,1/0)" fails although 1/0 isn't chosen.
      return condition ? Result(operands[*condition ? 1 : 2]) : Result();
  }
}

// Catches what single operations let through: numbers that overflowed, and joined texts of more
// than 80 characters.
bool isUsable(const Result& result) {
  if (!result) return false;
  if (const double* number = std::get_if<double>(&*result)) return std::isfinite(*number);
  const std::u16string* text = std::get_if<std::u16string>(&*result);
  return !text || text->size() <= kLongestText;
}

}  // namespace

btkExpressionStatus wexpr_eval_postfix(const std::vector<Token>& tokens, Value* value) {
  std::vector<Value> values;
  for (const auto& [code, operand] : tokens) {
    if (code == OPERAND) {
      values.push_back(operand);
      continue;
    }
    const size_t count = operandsOf(code);
    // Must precede the next line, which would otherwise point before the first value.
    if (values.size() < count) return BTK_EXPRESSION_SYNTAX;
    // Points to the leftmost operand, so operands arrive in the order in which they were written.
    // They must stay on the stack until the result exists.
    const Result result = applyOperator(code, values.data() + values.size() - count);
    if (!isUsable(result)) return BTK_EXPRESSION_OPERAND;
    values.resize(values.size() - count);
    values.push_back(*result);
  }
  // An empty formula leaves no value, and "1 2" leaves two.
  if (values.size() != 1) return BTK_EXPRESSION_SYNTAX;
  *value = values[0];
  return BTK_EXPRESSION_OK;
}
