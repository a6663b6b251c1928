/*
 * Checks relations by building small trees, evaluating them, and comparing the result as text. The
 * resolver stands in for a model with a single parameter, whose value and order a test can change
 * between evaluations. The tests cover the rules for each kind of operand, the release status
 * built from them, and trees whose shape is the difficulty: loops, shared parts and great depth.
 */
#include "neutral/model/relations.h"

#include <gtest/gtest.h>

#include "neutral/model/values.h"

namespace {

// Strings are put in quotes, so that the text "2" can't pass for the number 2, nor the text "none"
// for a missing value. The last case expects a string, so results of other kinds don't belong
// here.
std::string textOf(const ndValueL03& value) {
  if (value.isNull()) return "none";
  const auto simple = value->getValue();
  switch (simple->getdiscr()) {
    case ND_BOOL:
      return simple->getBool() ? "true" : "false";
    case ND_INTEGER:
      return std::to_string(simple->getInteger());
    case ND_REAL:
      return std::to_string(simple->getReal());
    default:
      return '"' + std::string(simple->getString().c_str()) + '"';
  }
}

// One parameter with a release level, which may be restricted to an order.
class Resolver : public RelationResolver {
 public:
  xrchandle<ND_ParameterDef_L03> findParameterDef(const xstring& name) override {
    // Without an order there is no definition, and the evaluation has to compare levels as plain
    // text.
    if (order.empty() || !(name == "KOB_RELEASE_LEVEL")) return nullptr;
    const auto entries = xnew<ND_EnumRestriction_L03>();
    // A literal node is only a short way to make the value; the entry is the value inside it.
    for (const char* entry : order) entries->append(makeLiteral(entry)->getLiteral());
    const auto restriction = xnew<ND_ValueRestriction_L03_i>();
    restriction->setEnum(entries);
    const auto definition = xnew<ND_ParameterDef_L03_i>();
    definition->setRestriction(restriction);
    return definition;
  }
  ndValueL03 findValue(const xstring& name) override {
    return name == "KOB_RELEASE_LEVEL" ? makeLiteral(level)->getLiteral() : nullptr;
  }

  std::vector<const char*> order;
  const char* level = "";
};

// Built by hand, because makeLiteral has no overload for real numbers.
ndRelation real(double number) {
  const auto simple = xnew<ND_SimpleValue_L03_i>();
  simple->setReal(number);
  const auto value = xnew<ND_Value_L03_i>();
  value->setValue(simple);
  const auto relation = xnew<ND_StructRelation_L03_i>();
  relation->setLiteral(value);
  return relation;
}

// Starts from a literal with a real number and sets an icon in its value, which switches the union
// to the new kind.
ndRelation icon(const char* name) {
  const auto relation = real(0);
  relation->getLiteral()->getValue()->setIcon(xnew<ND_Icon_L03_i>(name, "any"));
  return relation;
}

TEST(Relations, CombineOperandsOfOneKind) {
  // The resolver doesn't know "?", so this relation is valid but has no value.
  const ndRelation missing = makeReference("?"), two = makeLiteral(2), ten = makeLiteral(10);
  // These two differ: a null text isn't there, an empty one is.
  const ndRelation null = makeLiteral(xstring()), empty = makeLiteral("");
  const struct {
    ndRelation relation;
    const char* value;
  } cases[] = {
      {makeBinOperation(ND_LESS, two, ten), "true"},
      {makeBinOperation(ND_GREATER, two, ten), "false"},
      {makeBinOperation(ND_LESS, makeLiteral("2"), makeLiteral("10")), "false"},
      {makeBinOperation(ND_EQUAL, makeLiteral(1), real(1)), "none"},
      {makeBinOperation(ND_PLUS, makeLiteral(true), makeLiteral(true)), "2"},
      {makeBinOperation(ND_PLUS, makeLiteral(2147483647), makeLiteral(1)), "-2147483648"},
      {makeBinOperation(ND_PLUS, real(1.5), real(2)), "3.500000"},
      {makeBinOperation(ND_PLUS, makeLiteral("a"), null), "\"a\""},
      {makeBinOperation(ND_OR, null, empty), "true"},
      {makeBinOperation(ND_AND, null, empty), "false"},
      {makeBinOperation(ND_EQUAL, icon("a"), icon("a")), "true"},
      {makeBinOperation(ND_LESS, icon("a"), icon("b")), "false"},
      {makeBinOperation(7, two, ten), "none"},
      {makeBinOperation(ND_PLUS, two, missing), "none"},
      {makeBinOperation(ND_PLUS, two, nullptr), "none"},
      {makeUnOperation(ND_DEFINED, missing), "false"},
      {makeUnOperation(ND_NOT, missing), "none"},
      {makeUnOperation(ND_NOT, empty), "false"},
      {makeUnOperation(ND_NOT, null), "true"},
      {makeUnOperation(ND_NOT, real(0)), "none"},
      {makeSwitch(makeLiteral(true), two, ten), "2"},
      {makeSwitch(makeLiteral(xbool{1}), two, ten), "2"},
      {makeBinOperation(ND_PLUS, makeLiteral(u"a"), makeLiteral("b")), "\"ab\""},
      {makeSwitch(makeLiteral(false), two, ten), "10"},
      {makeSwitch(makeLiteral(1), two, ten), "none"},
      {nullptr, "none"},
  };
  Resolver resolver;
  for (const auto& c : cases) {
    // Names the row of the table in a failure message, as all rows share one check.
    SCOPED_TRACE(&c - cases);
    EXPECT_EQ(textOf(evaluateRelation(c.relation, resolver)), c.value);
  }
}

TEST(Relations, TellTheReleaseStatus) {
  const auto definition = buildReleaseStatusDef();
  const auto relation = definition->getRestriction()->getRelation();
  Resolver resolver;
  // "Work" comes before "Released", so it gives the longer text starting with "Not". "Lost" isn't
  // an entry and has no position, so nothing can be computed for it.
  resolver.order = {"Work", "Released"};
  for (const auto& [level, status] : {std::pair("Work", "\"Not released to customers\""),
                                      {"Released", "\"Released to customers\""},
                                      {"Lost", "none"}}) {
    resolver.level = level;
    EXPECT_EQ(textOf(evaluateRelation(relation, resolver)), status);
  }
  resolver.order.clear();  // then levels are in alphabetical order
  resolver.level = "Work";
  EXPECT_EQ(textOf(evaluateRelation(relation, resolver)), "\"Released to customers\"");
}

TEST(Relations, MaySharePartsButNotContainThemselves) {
  Resolver resolver;
  // The node has to exist before it can be its own operand, so it starts with another operation
  // that is replaced at once.
  const ndRelation loop = makeUnOperation(ND_NOT, nullptr);
  loop->setBinOper(xnew<ND_SR_BinOperation_L03_i>(ND_PLUS, xnew<ND_RelOperand_L03_i>(loop),
                                                  xnew<ND_RelOperand_L03_i>(loop)));
  EXPECT_EQ(textOf(evaluateRelation(loop, resolver)), "none");
  // The node holds references to itself through its operands; unless they are removed, it would
  // never be freed.
  loop->setBinOper(nullptr);  // lets go of itself

  ndRelation shared = makeLiteral(true);
  // Both operands are the same node at each level. Evaluated separately, they would lead to 2 to
  // the power of 100 visits of the literal; with kept values each node is computed once.
  for (int i = 0; i < 100; i++) shared = makeBinOperation(ND_AND, shared, shared);
  EXPECT_EQ(textOf(evaluateRelation(shared, resolver)), "true");

  ndRelation deep = makeLiteral(0);
  // The left operands form a chain of 5000 levels, beyond the limit of 1000. The result must be
  // null, not 5000 and not an exhausted stack.
  for (int i = 0; i < 5000; i++) deep = makeBinOperation(ND_PLUS, deep, makeLiteral(1));
  EXPECT_EQ(textOf(evaluateRelation(deep, resolver)), "none");
}

}  // namespace
