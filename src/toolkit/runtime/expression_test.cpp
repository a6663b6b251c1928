/*
 * Checks the evaluator through its public functions, with tables of fixed formulas and with random
 * ones. For a random formula, the expected value is computed in C++ while the text is being built,
 * so the two must describe the same calculation. The generators have fixed seeds, so each run
 * tests the same formulas.
 */
#include "toolkit/runtime/expression.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "platform/plat/text.h"

TEST(Expression, Values) {
  // Some rows check several things in one sum. The arc functions give 180 + 90 + 45 = 315, and the
  // row with three calls of itos gives 1 for each text that matches, so 3.
  const struct {
    const char16_t* text;
    double value;
  } cases[] = {
      {u"sin(30)*2^3", 4},
      {u"-2^2", -4},
      {u"2^3^2", 64},
      {u"2*-3", -6},
      {u"2^-1", 0.5},
      {u"--2", 2},
      {u"+2", 2},
      {u"1 \\ + 2", 3},
      {u"SIN (30)", 0.5},
      {u"1e32/1E+31", 10},
      {u".5+5.", 5.5},
      {u"2*pi", 2 * M_PI},
      {u"1+2\n garbage", 3},
      {u"atan2(1,1)", 45},
      {u"atan2(0,0)", 0},
      {u"acos(-1)+asin(1)+atan(1)", 315},
      {u"(-2)^3", -8},
      {u"0^-1", 0},
      {u"0.5^2000", 0},
      {u"2^-5000", 0},
      {u"max(1,2)+min(3,4)", 5},
      {u"log(100)+ln(exp(3))+sqrt(9)+abs(-1)", 9},
      {u"sinh(0)+cosh(0)+tanh(0)", 1},
      {u"if(1<2,3,4)", 3},
      {u"if(1<1+1e-10,3,4)", 4},
      {u"if(1<=1+1e-10 & ~false,3,4)", 3},
      {u"if(1=<2,if(2=>1,if(3<>4,if(3~=4,if(3!=4,1,0),0),0),0),0)", 1},
      {u"if(itos(12.6)==\"13\",1,0)", 1},
      {u"if(\"a\"+\"b\"==\"ab\" | true,1,0)", 1},
      {u"if(itos(0.3)==\"\",1,0)+if(itos(-0.3)==\"-\",1,0)+if(itos(-20)==\"-20\",1,0)", 3},
      {u"if((1<2)==true,1,0)", 1},
  };
  for (const auto& c : cases) {
    // No row expects -99, so a call that reports success without storing a value fails the test.
    double value = -99;
    EXPECT_EQ(wexpr_evaluate(c.text, &value), BTK_EXPRESSION_OK) << plat::ToUtf8(c.text);
    // The tolerance is relative for values above 1 and absolute below, where a relative one would
    // shrink to nothing for an expected 0.
    EXPECT_NEAR(value, c.value, 1e-12 * std::max(1.0, std::abs(c.value))) << plat::ToUtf8(c.text);
  }
}

TEST(Expression, Faults) {
  // 80 characters is the longest text allowed. One more is a syntax error when it stands between
  // the quotes, but an operand error when "+" joins two texts to 81 characters, because then the
  // evaluator finds it.
  const std::u16string letters(80, 'x');
  const std::u16string fits = u"if(\"" + letters + u"\"==\"\",1,0)";
  // The syntax errors come from different stages: "2*+3" fails in the parser, "sin()" in the
  // evaluator for lack of a value, and "1<2" only because its result isn't a number.
  const struct {
    std::u16string text;
    btkExpressionStatus status;
  } cases[] = {
      {u"", BTK_EXPRESSION_SYNTAX},
      {u"2*+3", BTK_EXPRESSION_SYNTAX},
      {u"*2", BTK_EXPRESSION_SYNTAX},
      {u"2*", BTK_EXPRESSION_SYNTAX},
      {u"sin 30", BTK_EXPRESSION_SYNTAX},
      {u"sin()", BTK_EXPRESSION_SYNTAX},
      {u"x+1", BTK_EXPRESSION_SYNTAX},
      {u"1e33", BTK_EXPRESSION_SYNTAX},
      {u"1e-32", BTK_EXPRESSION_SYNTAX},
      {u"1e", BTK_EXPRESSION_SYNTAX},
      {u".", BTK_EXPRESSION_SYNTAX},
      {std::u16string(500, '1'), BTK_EXPRESSION_SYNTAX},
      {u"1 2", BTK_EXPRESSION_SYNTAX},
      {u"1<2", BTK_EXPRESSION_SYNTAX},
      {u"1=2", BTK_EXPRESSION_SYNTAX},
      {u"!2", BTK_EXPRESSION_SYNTAX},
      {u"(1+2", BTK_EXPRESSION_SYNTAX},
      {u"1+2)", BTK_EXPRESSION_SYNTAX},
      {u"1+2,3", BTK_EXPRESSION_SYNTAX},
      {u"\"a", BTK_EXPRESSION_SYNTAX},
      {fits, BTK_EXPRESSION_OK},
      {u"if(\"x" + letters + u"\"==\"\",1,0)", BTK_EXPRESSION_SYNTAX},
      {u"if(\"x\"+\"" + letters + u"\"==\"\",1,0)", BTK_EXPRESSION_OPERAND},
      {u"tan(90)", BTK_EXPRESSION_OPERAND},
      {u"tan(-270)", BTK_EXPRESSION_OPERAND},
      {u"(-8)^(1/3)", BTK_EXPRESSION_OPERAND},
      {u"0^0", BTK_EXPRESSION_OPERAND},
      {u"10^400", BTK_EXPRESSION_OPERAND},
      {u"exp(1000)", BTK_EXPRESSION_OPERAND},
      {u"sinh(86)", BTK_EXPRESSION_OPERAND},
      {u"1/0", BTK_EXPRESSION_OPERAND},
      {u"sqrt(-1)", BTK_EXPRESSION_OPERAND},
      {u"ln(0)", BTK_EXPRESSION_OPERAND},
      {u"asin(2)", BTK_EXPRESSION_OPERAND},
      {u"if(1,3,4)", BTK_EXPRESSION_OPERAND},
      {u"1+true", BTK_EXPRESSION_OPERAND},
      {u"\"a\"<\"b\"", BTK_EXPRESSION_OPERAND},
  };
  for (const auto& c : cases) {
    // Passing null also checks that a successful formula, the row with `fits`, doesn't need a
    // place for its value.
    EXPECT_EQ(wexpr_evaluate(c.text.c_str(), nullptr), c.status) << plat::ToUtf8(c.text);
  }
}

namespace {

// A formula with all its parentheses, and its value.
struct Formula {
  std::string text;
  double value;
};

// Builds a formula from two smaller ones, down to digits from 1 to 9 at depth 0. There is no
// division and no power, and even 32 nines multiplied at depth 5 give only about 3.4e30, so each
// formula must evaluate without an error.
Formula makeFormula(std::mt19937* random, int depth) {
  if (depth == 0) {
    const int number = 1 + (*random)() % 9;
    return {std::to_string(number), static_cast<double>(number)};
  }
  const Formula a = makeFormula(random, depth - 1), b = makeFormula(random, depth - 1);
  switch ((*random)() % 6) {
    case 0:
      return {"(" + a.text + "+" + b.text + ")", a.value + b.value};
    case 1:
      return {"(" + a.text + " - " + b.text + ")", a.value - b.value};
    case 2:
      return {"(" + a.text + "*" + b.text + ")", a.value * b.value};
    case 3:
      // Uses only `a`; `b` has been drawn all the same. The parentheses keep the sign attached to
      // its operand wherever the formula is inserted.
      return {"(-" + a.text + ")", -a.value};
    case 4:
      return {"max(" + a.text + ", " + b.text + ")", std::max(a.value, b.value)};
    default:
      // The values are whole numbers, so two different ones are never within 1e-9 of each other,
      // and the plain `<` here agrees with the evaluator's.
      return {"if(" + a.text + " < " + b.text + "," + a.text + ",7)",
              a.value < b.value ? a.value : 7};
  }
}

}  // namespace

TEST(Expression, NestedOnes) {
  std::mt19937 random(1);
  for (int i = 0; i < 2000; i++) {
    // The depth runs through 1 to 5.
    const Formula formula = makeFormula(&random, 1 + i % 5);
    double value = 0;
    ASSERT_EQ(wexpr_evaluate(plat::ToUtf16(formula.text).c_str(), &value), BTK_EXPRESSION_OK)
        << formula.text;
    ASSERT_DOUBLE_EQ(value, formula.value) << formula.text;
  }
}

// Random formulas without parentheses, so only precedence matters.
TEST(Expression, Precedence) {
  std::mt19937 random(2);
  for (int i = 0; i < 2000; i++) {
    std::string text;
    double sum = 0;
    // Each formula has four terms of three powers, such as "2^3*4^1/5^0". The expected value
    // applies the powers first, then the products and at last the sums, as the parser should.
    for (int term = 0; term < 4; term++) {
      const bool isMinus = term > 0 && random() % 2;
      if (term > 0) text += isMinus ? "-" : "+";
      double product = 1;
      for (int factor = 0; factor < 3; factor++) {
        // Bases from 1 to 9 and exponents from 0 to 3 avoid 0^0 and division by zero.
        const int base = 1 + random() % 9, exponent = random() % 4;
        const bool isOver = factor > 0 && random() % 2;
        if (factor > 0) text += isOver ? "/" : "*";
        text += std::to_string(base) + "^" + std::to_string(exponent);
        // Works from left to right because '*' and '/' have the same precedence: 8/4*2 must be 4,
        // not 1.
        product = isOver ? product / std::pow(base, exponent) : product * std::pow(base, exponent);
      }
      sum += isMinus ? -product : product;
    }
    double value = 0;
    ASSERT_EQ(wexpr_evaluate(plat::ToUtf16(text).c_str(), &value), BTK_EXPRESSION_OK) << text;
    ASSERT_NEAR(value, sum, 1e-9 * std::max(1.0, std::abs(sum))) << text;
  }
}
