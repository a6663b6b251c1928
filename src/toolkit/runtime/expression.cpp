// The parser of formulas. It handles precedence with a stack of operators that wait for their right
// operand (Dijkstra's shunting-yard algorithm).
#include "toolkit/runtime/expression.h"

#include <cmath>
#include <string_view>
#include <utility>

#include "toolkit/runtime/expression_token.h"
#include "toolkit/runtime/format_spec.h"
#include "toolkit/runtime/wide_number.h"

namespace {

using namespace expression;

constexpr int kLeastExponent = -31, kLargestExponent = 32;
constexpr size_t kLongestNumber = 499;  // characters

// Names are compared as a whole and after conversion to lower case, so entries here must be in
// lower case. Where `hasArguments` is true, a '(' must follow the name.
constexpr struct {
  std::u16string_view name;
  Operator code;
  bool hasArguments;
} kNames[] = {
    {u"itos", ITOS, true},   {u"sin", SIN, true},     {u"cos", COS, true},
    {u"tan", TAN, true},     {u"asin", ASIN, true},   {u"acos", ACOS, true},
    {u"atan2", ATAN2, true}, {u"atan", ATAN, true},   {u"sinh", SINH, true},
    {u"cosh", COSH, true},   {u"tanh", TANH, true},   {u"sqrt", SQRT, true},
    {u"log", LOG, true},     {u"ln", LN, true},       {u"exp", EXP, true},
    {u"abs", ABS, true},     {u"true", TRUE_, false}, {u"false", FALSE_, false},
    {u"pi", PI, false},      {u"min", MIN, true},     {u"max", MAX, true},
    {u"if", IF, true},
};

// Returns the precedence of an operator. Operators with a lower number are applied first.
int levelOf(Operator code) {
  switch (code) {
    case MINUS:
    case NOT:
      return 1;
    case POWER:
      return 2;
    case MULTIPLY:
    case DIVIDE:
      return 3;
    case ADD:
    case SUBTRACT:
      return 4;
    case LESS:
    case GREATER:
    case NOT_GREATER:
    case NOT_LESS:
      return 5;
    case EQUAL:
    case UNEQUAL:
      return 6;
    case AND:
    case OR:
      return 7;
    // Functions and named constants get 0, so they are applied before any operator that follows
    // them. An open parenthesis gets 0 too, but isFirst() handles it before it looks at levels.
    default:
      return 0;
  }
}

// Returns true when an operator that waits for its right operand must be applied before the
// operator `next`, which follows that operand: in "2*3+4", '*' comes before '+'.
bool isFirst(Operator waiting, Operator next) {
  // An open parenthesis stays on the stack until its ')' arrives, and a new one completes nothing
  // that waits below it.
  if (waiting == OPEN || next == OPEN) return false;
  if (waiting == MINUS && next == POWER) return false;  // -2^2 is -4
  const int level = levelOf(next);
  // Operators of the same level are applied from left to right, so 2^3^2 is 8^2 = 64. Level 1 is
  // excluded because its operators stand before their operand: in "--2", the first sign must still
  // wait when the second one arrives.
  return levelOf(waiting) < level || (levelOf(waiting) == level && level > 1);
}

// A line break is not a blank, since the formula ends there.
bool isBlank(char16_t unit) { return unit == ' ' || unit == '\t' || unit == '\\'; }
using format::isDigit;
// Digits belong to names because of "atan2". A name can't begin with one, as readToken() tests for
// numbers first.
bool isNamePart(char16_t unit) {
  const char16_t lower = unit | 0x20;
  return (lower >= 'a' && lower <= 'z') || unit == '_' || isDigit(unit);
}

class Parser {
 public:
  explicit Parser(const char16_t* text) : at_(text) {}

  // Operands go straight to `tokens`, while operators wait on the stack until their right operand
  // is complete: "2*3+4" becomes 2 3 * 4 +. Missing or surplus operands, as in "1 2", aren't
  // noticed here but in wexpr_eval_postfix().
  bool parse() {
    skipBlanks();
    // A leading '+' is dropped. Otherwise isOperandNext() refuses a formula that begins with an
    // operator such as '*', and notes whether it begins with a sign.
    if (skip('+')) {
      skipBlanks();
    } else if (!isOperandNext()) {
      return false;
    }
    while (*at_ && *at_ != '\n') {
      if (!readToken()) return false;
      skipBlanks();
    }
    while (!waiting_.empty()) {
      // A parenthesis that is still waiting at the end was never closed, as in "(1+2".
      if (waiting_.back() == OPEN) return false;
      output();
    }
    return true;
  }

  std::vector<Token> tokens;

 private:
  void skipBlanks() {
    while (isBlank(*at_)) at_++;
  }
  bool skip(char16_t unit) {
    if (*at_ != unit) return false;
    at_++;
    return true;
  }

  // Returns true when an operand or a sign can follow at this place. After an operator, no other
  // operator may follow except '-', which is a sign then.
  bool isOperandNext() {
    skipBlanks();
    // The flag describes the very next token. If that is a '-', push() runs this check again
    // behind it, so the flag can't remain set for a later '-'.
    isSign_ = *at_ == '-';
    // The end of the text passes this test. "2*" is therefore parsed, and fails later because '*'
    // finds only one value.
    return std::u16string_view(u"*+,/^").find(*at_) == std::u16string_view::npos;
  }

  void output() {
    tokens.emplace_back().code = waiting_.back();
    waiting_.pop_back();
  }
  void outputUntilOpen() {
    while (!waiting_.empty() && waiting_.back() != OPEN) output();
  }
  bool push(Operator code) {
    if (!isOperandNext()) return false;
    while (!waiting_.empty() && isFirst(waiting_.back(), code)) output();
    waiting_.push_back(code);
    return true;
  }

  bool readToken();
  bool readText();
  bool readNumber();
  bool readName();

  const char16_t* at_;
  bool isSign_ = false;  // the '-' at the current position is a sign
  std::vector<Operator> waiting_;
};

bool Parser::readToken() {
  const char16_t unit = *at_;
  if (isDigit(unit) || unit == '.') return readNumber();
  if (isNamePart(unit)) return readName();
  // readNumber() and readName() begin with the current character, so the position may move only
  // after them. The cases below find it behind `unit`.
  at_++;
  switch (unit) {
    case '"':
      return readText();
    case '+':
      return push(ADD);
    case '-':
      return push(isSign_ ? MINUS : SUBTRACT);
    case '*':
      return push(MULTIPLY);
    case '/':
      return push(DIVIDE);
    case '^':
      return push(POWER);
    case '&':
      return push(AND);
    case '|':
      return push(OR);
    case '(':
      return push(OPEN);
    case ')':
      // Everything back to the '(' is complete now. A function name below the '(' stays on the
      // stack until the next operator, comma, ')' or the end moves it to `tokens`, behind its
      // arguments.
      outputUntilOpen();
      if (waiting_.empty()) return false;
      waiting_.pop_back();
      return true;
    case ',':
      // A comma completes one argument but leaves the '(' in place for the next. If no '(' is
      // waiting, as in "1+2,3", the comma is an error.
      outputUntilOpen();
      return !waiting_.empty() && isOperandNext();
    case '<':
      return push(skip('=') ? NOT_GREATER : skip('>') ? UNEQUAL : LESS);
    case '>':
      return push(skip('=') ? NOT_LESS : GREATER);
    case '~':
      return push(skip('=') ? UNEQUAL : NOT);
    case '!':
      return skip('=') && push(UNEQUAL);
    case '=':
      if (skip('=')) return push(EQUAL);
      if (skip('<')) return push(NOT_GREATER);
      return skip('>') && push(NOT_LESS);
    default:
      return false;
  }
}

// Begins behind the opening quote. There is no escape character, so a text can't contain a quote.
// The limit is tested before a character is added: 80 characters followed by the closing quote
// pass, an 81st fails.
bool Parser::readText() {
  std::u16string text;
  for (; *at_ != '"'; at_++) {
    if (!*at_ || *at_ == '\n' || text.size() == kLongestText) return false;
    text += *at_;
  }
  at_++;
  tokens.emplace_back().value = std::move(text);
  return true;
}

bool Parser::readNumber() {
  const char16_t* start = at_;
  const auto skipDigits = [this] {
    const char16_t* before = at_;
    while (isDigit(*at_)) at_++;
    return at_ > before;
  };
  bool hasDigits = skipDigits();
  if (skip('.')) hasDigits |= skipDigits();
  // "5." and ".5" are numbers, but a lone "." is not.
  if (!hasDigits) return false;
  if (skip('e') || skip('E')) {
    const char16_t* exponent = at_;
    if (!skip('-')) skip('+');
    if (!skipDigits()) return false;
    const int32_t number = wstr_to_int(std::u16string(exponent, at_).c_str());
    // The limits apply to the written exponent, not to the value: "1e33" is refused although a
    // double could hold it.
    if (number < kLeastExponent || number > kLargestExponent) return false;
  }
  const std::u16string text(start, at_);
  const double value = wstr_to_double(text.c_str());
  // A number within the length limit can still exceed the range of a double, which ends near
  // 1.8e308, so the value is tested as well.
  if (text.size() > kLongestNumber || !std::isfinite(value)) return false;
  tokens.emplace_back().value = value;
  return true;
}

bool Parser::readName() {
  std::u16string name;
  // Setting bit 0x20 turns capital letters into small ones. It would turn '_' (0x5F) into 0x7F, so
  // '_' is copied as it is.
  for (; isNamePart(*at_); at_++) name += isDigit(*at_) || *at_ == '_' ? *at_ : *at_ | 0x20;
  for (const auto& known : kNames) {
    if (known.name != name) continue;
    // A name begins an operand, so no waiting operator is complete yet and none is moved.
    // Constants wait here as well, as operators without operands: "2*pi" becomes 2 pi *.
    waiting_.push_back(known.code);
    if (!known.hasArguments) return true;
    skipBlanks();
    // The '(' is only looked at; readToken() reads it next and pushes it.
    return *at_ == '(';
  }
  return false;
}

}  // namespace

btkExpressionStatus wexpr_parse_and_eval(const char16_t* text, Value* value) {
  Parser parser(text);
  return parser.parse() ? wexpr_eval_postfix(parser.tokens, value) : BTK_EXPRESSION_SYNTAX;
}

btkExpressionStatus wexpr_evaluate(const char16_t* expression, double* value) {
  Value result;
  const btkExpressionStatus status = wexpr_parse_and_eval(expression, &result);
  if (status != BTK_EXPRESSION_OK) return status;
  const double* number = std::get_if<double>(&result);
  // A formula such as "1<2" is evaluated without an error, but its result is a truth value.
  if (!number) return BTK_EXPRESSION_SYNTAX;
  if (value) *value = *number;
  return BTK_EXPRESSION_OK;
}
bool wexpr_evaluate_ok(const char16_t* expression, double* value) {
  return wexpr_evaluate(expression, value) == BTK_EXPRESSION_OK;
}
bool wexpr_is_valid(const char16_t* expression) { return wexpr_evaluate_ok(expression, nullptr); }
