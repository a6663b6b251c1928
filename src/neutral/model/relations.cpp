/*
 * Evaluates relation trees by recursion and builds them. The evaluator picks a rule by the kind of
 * node, evaluates the operands, and hands two values of the same kind to `combine`, which unpacks
 * them and leaves the work to the overloads for adding, comparing and being there. A null handle
 * stands for "no value" and usually travels up to the root. The state for finding loops and
 * reusing results lives for one evaluation. The builders check nothing, so wrong operations and
 * missing operands only show up during evaluation.
 */
#include "neutral/model/relations.h"

#include <algorithm>
#include <cstring>
#include <unordered_map>

#include "neutral/model/values.h"

namespace {

using SimpleValue = xrchandle<ND_SimpleValue_L03>;

// Covers both a missing value and a value without content, so callers need only one check for
// null.
SimpleValue simpleOf(const ndValueL03& value) {
  return xisobject(value.get()) ? value->getValue() : nullptr;
}

// The setter decides which member of the union is filled, and it alone determines `Content`. The
// type_identity_t keeps the second argument out of the deduction, so a plain nullptr or the int
// sum of two xbool values is simply converted.
template <class Content>
ndValueL03 makeValue(void (ND_SimpleValue_L03::*setter)(Content),
                     std::type_identity_t<Content> content) {
  const auto simple = xnew<ND_SimpleValue_L03_i>();
  (simple.get()->*setter)(content);
  const auto value = xnew<ND_Value_L03_i>();
  value->setValue(simple);
  return value;
}

ndValueL03 makeBool(bool value) { return makeValue(&ND_SimpleValue_L03::setBool, value); }

// ---- The kinds of operands: what adding, comparing and being there means

ndValueL03 sum(xbool a, xbool b) { return makeValue(&ND_SimpleValue_L03::setInteger, a + b); }
ndValueL03 sum(xint a, xint b) {  // wraps round
  // Signed overflow would be undefined, so the sum is formed with unsigned numbers: 2147483647 + 1
  // gives -2147483648.
  return makeValue(&ND_SimpleValue_L03::setInteger, static_cast<xint>(uint32_t(a) + uint32_t(b)));
}
ndValueL03 sum(xreal a, xreal b) { return makeValue(&ND_SimpleValue_L03::setReal, a + b); }
// Also used for time strings, whose sum therefore becomes an ordinary string. A null text adds
// nothing: "a" plus null is "a".
ndValueL03 sum(const xstring& a, const xstring& b) {
  return makeValue(&ND_SimpleValue_L03::setString, xstring(a.c_str(), b.c_str()));
}
// Icons, links and users can't be added, so their sum is an empty value of the same type.
ndValueL03 sum(const xrchandle<ND_Icon_L03>&, const xrchandle<ND_Icon_L03>&) {
  return makeValue(&ND_SimpleValue_L03::setIcon, nullptr);
}
ndValueL03 sum(const xrchandle<ND_Link_L03>&, const xrchandle<ND_Link_L03>&) {
  return makeValue(&ND_SimpleValue_L03::setLink, nullptr);
}
ndValueL03 sum(const xrchandle<ND_User_L03>&, const xrchandle<ND_User_L03>&) {
  return makeValue(&ND_SimpleValue_L03::setUser, nullptr);
}

// The text by which two objects count as equal, even if they are different objects. It takes a
// reference, so the caller must have checked for null.
xstring keyOf(ND_Icon_L03& icon) { return icon.getName(); }
xstring keyOf(ND_Link_L03& link) { return link.getURL(); }
xstring keyOf(ND_User_L03& user) { return user.getEmail(); }

template <class T>
bool isThere(const T& value) {
  return value != 0;
}
// An empty text is there; only a null text isn't. So "or" of a null and an empty text is true, and
// "and" is false.
bool isThere(const xstring& value) { return !value.IsNull(); }
template <class T>
bool isThere(const xrchandle<T>& value) {
  return xisobject(value.get());
}

template <class T>
bool isEqual(const T& a, const T& b) {
  return a == b;
}
template <class T>
bool isEqual(const xrchandle<T>& a, const xrchandle<T>& b) {
  // Two absent objects are equal, and an absent one differs from a present one. This must come
  // first, since keyOf needs both objects.
  if (!isThere(a) || !isThere(b)) return isThere(a) == isThere(b);
  return keyOf(*a) == keyOf(*b);
}

template <class T>
bool isLess(const T& a, const T& b) {
  return a < b;
}
// Compares character codes, not numbers: "2" is not less than "10", because '2' comes after '1'.
bool isLess(const xstring& a, const xstring& b) { return strcmp(a.c_str(), b.c_str()) < 0; }
// Objects have no order, so both "less" and "greater" are false for them, not null.
template <class T>
bool isLess(const xrchandle<T>&, const xrchandle<T>&) {
  return false;
}

// Applies an operation to two unpacked operands. Everything but the sum gives a bool. "Greater" is
// "less" with the operands swapped, so each type needs only one ordering.
template <class T>
ndValueL03 combine(xint operation, const T& a, const T& b) {
  switch (operation) {
    case ND_PLUS:
      return sum(a, b);
    case ND_EQUAL:
      return makeBool(isEqual(a, b));
    case ND_LESS:
      return makeBool(isLess(a, b));
    case ND_GREATER:
      return makeBool(isLess(b, a));
    case ND_OR:
      return makeBool(isThere(a) || isThere(b));
    case ND_AND:
      return makeBool(isThere(a) && isThere(b));
    default:
      return nullptr;
  }
}

// Unpacks two values and calls the template above with their contents. Both must be present and
// have the same discriminator, because only that of `a` is looked at; evaluateBinOperation checks
// this beforehand.
ndValueL03 combine(xint operation, const SimpleValue& a, const SimpleValue& b) {
  switch (a->getdiscr()) {
    case ND_BOOL:
      // Adding two bools counts them: true plus true is the integer 2.
      return combine(operation, a->getBool(), b->getBool());
    case ND_INTEGER:
      return combine(operation, a->getInteger(), b->getInteger());
    case ND_REAL:
      return combine(operation, a->getReal(), b->getReal());
    case ND_STRING:
      return combine(operation, a->getString(), b->getString());
    case ND_TIME_STRING:
      return combine(operation, a->getTimeString(), b->getTimeString());
    case ND_ICON:
      return combine(operation, a->getIcon(), b->getIcon());
    case ND_LINK:
      return combine(operation, a->getLink(), b->getLink());
    case ND_USER:
      return combine(operation, a->getUser(), b->getUser());
    default:
      return nullptr;
  }
}

// ---- Enumerations

// Returns true when two values are the same entry of an enumeration. Real numbers and links can't
// be entries.
bool isSameEntry(const SimpleValue& a, const SimpleValue& b) {
  // Besides ruling out different kinds, this ensures that the member read from `b` below is the
  // one that is set.
  if (a->getdiscr() != b->getdiscr()) return false;
  switch (a->getdiscr()) {
    case ND_BOOL:
      return isEqual(a->getBool(), b->getBool());
    case ND_INTEGER:
      return isEqual(a->getInteger(), b->getInteger());
    case ND_STRING:
      return isEqual(a->getString(), b->getString());
    case ND_TIME_STRING:
      return isEqual(a->getTimeString(), b->getTimeString());
    case ND_ICON:
      return isEqual(a->getIcon(), b->getIcon());
    case ND_USER:
      return isEqual(a->getUser(), b->getUser());
    default:
      return false;
  }
}

// Returns the index of the first entry equal to the value, or -1. Null entries are passed over but
// still count as positions, and of duplicates the first one decides.
xint enumPosition(const xrchandle<ND_EnumRestriction_L03>& entries, const SimpleValue& value) {
  for (int i = 0; i < entries->getarraysize(); i++) {
    const SimpleValue entry = simpleOf(entries->get(i));
    if (xisobject(entry.get()) && isSameEntry(value, entry)) return i;
  }
  return -1;
}

// A relation is a formula. If it consists only of a parameter whose values are restricted to an
// enumeration, returns that enumeration, else null.
xrchandle<ND_EnumRestriction_L03> findEnumeration(RelationResolver& resolver,
                                                  const ndRelation& relation) {
  constexpr xint kReference = 2, kEnumeration = 2;  // labels of the unions
  // Only a bare reference qualifies. Once the parameter is part of a larger formula, its result
  // needn't be an entry of the enumeration.
  if (relation->getdiscr() != kReference) return nullptr;
  const auto definition = resolver.findParameterDef(relation->getReference());
  const auto restriction = xisobject(definition.get()) ? definition->getRestriction() : nullptr;
  if (!xisobject(restriction.get()) || restriction->getdiscr() != kEnumeration) return nullptr;
  return restriction->getEnum();
}

// ---- The walk through the tree

class Evaluator {
 public:
  explicit Evaluator(RelationResolver& resolver) : resolver_(resolver) {}

  // Returns null for a missing relation, for one that is already being evaluated further up, and
  // for one below the depth limit. Otherwise it computes the value once and reuses it whenever the
  // same node turns up again.
  ndValueL03 evaluate(const ndRelation& relation) {
    if (!xisobject(relation.get()) || path_.size() >= kDeepest ||
        std::find(path_.begin(), path_.end(), relation.get()) != path_.end()) {
      return nullptr;
    }
    const auto known = values_.find(relation);
    // Null results are kept as well, so a part that can't be computed isn't tried again.
    if (known != values_.end()) return known->second.value;
    path_.push_back(relation);
    ndValueL03 value = evaluateNode(*relation);
    // The path must contain only the ancestors of the current node. If finished nodes stayed in
    // it, a part used by two operands would be taken for a loop.
    path_.pop_back();
    values_.emplace(relation, Known{relation, value});
    return value;
  }

 private:
  // The maximum depth of a relation. Each level needs some memory on the stack; relations written
  // by people have a dozen levels.
  static constexpr size_t kDeepest = 1000;

  ndValueL03 evaluateNode(ND_StructRelation_L03& relation) {
    switch (relation.getdiscr()) {
      case 1:
        // This is the value object of the tree itself, not a copy, so changing the result of an
        // evaluation can change the relation.
        return relation.getLiteral();
      case 2:
        return resolver_.findValue(relation.getReference());
      case 3:
        return evaluateUnOperation(relation.getUnOper());
      case 4:
        return evaluateBinOperation(relation.getBinOper());
      case 5:
        return evaluateSwitch(relation.getSwitch());
      default:
        return nullptr;
    }
  }

  // An operand may be missing or may hold no relation; both end as a null relation, for which
  // evaluate returns null.
  static ndRelation relationOf(const xrchandle<ND_RelOperand_L03>& operand) {
    return xisobject(operand.get()) ? operand->getRelation() : nullptr;
  }
  SimpleValue simple(const xrchandle<ND_RelOperand_L03>& operand) {
    return simpleOf(evaluate(relationOf(operand)));
  }

  ndValueL03 evaluateUnOperation(const xrchandle<ND_SR_UnOperation_L03>& node) {
    if (!xisobject(node.get())) return nullptr;
    const SimpleValue value = simple(node->getOperand());
    const bool hasValue = xisobject(value.get());
    // The one operation that turns a missing value into a result: it answers false where others
    // give null. A value whose discriminator is xintNil has no content and counts as undefined
    // too.
    if (node->getOperation() == ND_DEFINED) {
      return makeBool(hasValue && value->getdiscr() != xintNil);
    }
    if (node->getOperation() != ND_NOT || !hasValue) return nullptr;
    // Only these kinds can be negated. For a text, "not" asks whether it is null, so an empty text
    // gives false. A real number gives null, even if it is 0.
    switch (value->getdiscr()) {
      case ND_BOOL:
        return makeBool(!isThere(value->getBool()));
      case ND_INTEGER:
        return makeBool(!isThere(value->getInteger()));
      case ND_STRING:
        return makeBool(!isThere(value->getString()));
      default:
        return nullptr;
    }
  }

  ndValueL03 evaluateBinOperation(const xrchandle<ND_SR_BinOperation_L03>& node) {
    if (!xisobject(node.get())) return nullptr;
    const xint operation = node->getOperation();
    // Both sides are evaluated, whatever the operation. "Or" therefore gives null when the right
    // side has no value, even if the left side is true.
    const SimpleValue left = simple(node->getOperand1()), right = simple(node->getOperand2());
    if (!xisobject(left.get()) || !xisobject(right.get()) ||
        left->getdiscr() != right->getdiscr()) {
      return nullptr;
    }
    // The other operations don't depend on an order, so they skip the search for an enumeration.
    // If both operands have one, that of the left operand is used.
    if (operation == ND_LESS || operation == ND_GREATER) {
      auto order = findEnumeration(resolver_, relationOf(node->getOperand1()));
      if (!xisobject(order.get())) {
        order = findEnumeration(resolver_, relationOf(node->getOperand2()));
      }
      if (xisobject(order.get())) {
        // Positions are compared in place of the values. With the entries "Work" and "Released",
        // "Work" is 0 and "Released" is 1, so "Work" is less, although it comes later in the
        // alphabet.
        const xint a = enumPosition(order, left), b = enumPosition(order, right);
        // A value that isn't an entry has no place in the order, so the comparison has no result
        // instead of falling back on the alphabet.
        return a < 0 || b < 0 ? nullptr : combine(operation, a, b);
      }
    }
    return combine(operation, left, right);
  }

  // Evaluates the condition and then only the chosen variant, so a missing parameter in the other
  // one does no harm. The condition must be a bool: the integer 1 gives null.
  ndValueL03 evaluateSwitch(const xrchandle<ND_SR_Switch_L03>& node) {
    if (!xisobject(node.get())) return nullptr;
    const SimpleValue condition = simple(node->getDiscriminator());
    if (!xisobject(condition.get()) || condition->getdiscr() != ND_BOOL) return nullptr;
    return evaluate(
        relationOf(isThere(condition->getBool()) ? node->getVariant1() : node->getVariant2()));
  }

  RelationResolver& resolver_;
  std::vector<ND_StructRelation_L03*> path_;  // from the root to the current relation
  // A relation (a formula) whose value was already computed, and this value. Relations may share
  // parts; without keeping the values, the work could double with each level.
  struct Known {
    ndRelation relation;  // kept alive, so that no other relation gets its address
    ndValueL03 value;
  };
  std::unordered_map<ND_StructRelation_L03*, Known> values_;
};

// ---- Building

template <class Content>
ndRelation makeNode(void (ND_StructRelation_L03::*setter)(Content),
                    std::type_identity_t<Content> content) {
  const auto relation = xnew<ND_StructRelation_L03_i>();
  (relation.get()->*setter)(content);
  return relation;
}

// Wraps a relation without copying it, so one relation may serve as several operands. Null is
// accepted and shows up only in the evaluation.
xrchandle<ND_RelOperand_L03> operand(const ndRelation& relation) {
  return xnew<ND_RelOperand_L03_i>(relation);
}

}  // namespace

// Each call starts with an empty evaluator, so changed parameter values take effect at the next
// call.
ndValueL03 evaluateRelation(const ndRelation& relation, RelationResolver& resolver) {
  return Evaluator(resolver).evaluate(relation);
}

ndRelation makeLiteral(bool value) {
  return makeNode(&ND_StructRelation_L03::setLiteral, makeBool(value));
}
ndRelation makeLiteral(xint value) {
  return makeNode(&ND_StructRelation_L03::setLiteral,
                  makeValue(&ND_SimpleValue_L03::setInteger, value));
}
ndRelation makeLiteral(const xstring& value) {
  return makeNode(&ND_StructRelation_L03::setLiteral,
                  makeValue(&ND_SimpleValue_L03::setString, value));
}

// The name is looked up only when the relation is evaluated, so the parameter needn't exist yet.
ndRelation makeReference(const xstring& parameter) {
  return makeNode(&ND_StructRelation_L03::setReference, parameter);
}

ndRelation makeUnOperation(xint operation, const ndRelation& value) {
  return makeNode(&ND_StructRelation_L03::setUnOper,
                  xnew<ND_SR_UnOperation_L03_i>(operation, operand(value)));
}

// The operation isn't checked here; an unknown number makes the evaluation return null.
ndRelation makeBinOperation(xint operation, const ndRelation& left, const ndRelation& right) {
  return makeNode(&ND_StructRelation_L03::setBinOper,
                  xnew<ND_SR_BinOperation_L03_i>(operation, operand(left), operand(right)));
}

ndRelation makeSwitch(const ndRelation& condition, const ndRelation& whenTrue,
                      const ndRelation& whenFalse) {
  return makeNode(
      &ND_StructRelation_L03::setSwitch,
      xnew<ND_SR_Switch_L03_i>(operand(condition), operand(whenTrue), operand(whenFalse)));
}

xrchandle<ND_ParameterDef_L03> buildReleaseStatusDef() {
  constexpr xint kComputed = 6;  // class of the definition
  const ndRelation released = makeLiteral("Released");
  // `released` is used twice, as the limit of the comparison and as the result when the level
  // isn't below it. What counts as below depends on the enumeration of KOB_RELEASE_LEVEL, or on
  // the alphabet if it has none.
  const ndRelation status = makeSwitch(makeLess(makeReference("KOB_RELEASE_LEVEL"), released),
                                       makeLiteral("Not released"), released);
  // The ending is added to whichever text the switch returns. If the level can't be compared, the
  // switch is null and so is the whole text.
  const ndRelation text = makePlus(status, makeLiteral(" to customers"));
  const auto restriction = xnew<ND_ValueRestriction_L03_i>();
  restriction->setRelation(text);

  const auto definition = xnew<ND_ParameterDef_L03_i>();
  definition->setTarnName("RELEASE_STATUS");
  definition->setDBName("RELEASE_STATUS");
  definition->setValueType(ND_STRING);
  definition->setRestriction(restriction);
  definition->set_Class(kComputed);
  definition->setIsChanged(false);
  return definition;
}
