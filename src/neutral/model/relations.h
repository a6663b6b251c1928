// Structured relations: trees that compute a value from literals and parameters. Only programs
// outside the repository use this header.
//
// The value of a relation is null when it can't be computed, because of operands of different
// kinds, an unknown operation, a parameter without a value, or a relation that contains itself.
#pragma once

#include "neutral/schema/models.h"
#include "neutral/schema/parameters.h"
#include "neutral/schema/values.h"

using ndRelation = xrchandle<ND_StructRelation_L03>;
using ndValueL03 = xrchandle<ND_Value_L03>;

// Finds the parameters that a relation (a formula) names. Callers of evaluateRelation implement
// this. Both functions return null when there is no such parameter.
class RelationResolver {
 public:
  virtual xrchandle<ND_ParameterDef_L03> findParameterDef(const xstring& name) = 0;
  virtual ndValueL03 findValue(const xstring& name) = 0;

 protected:
  ~RelationResolver() = default;
};

// Computes the value of a relation, which is a formula with parameters; null when that isn't
// possible. Units and tolerances are ignored. When a parameter is compared whose values are
// restricted to an enumeration, "less" and "greater" follow the order of the enumeration.
ndValueL03 evaluateRelation(const ndRelation& relation, RelationResolver& resolver);

// ---- Building

enum ndUnaryOperation : xint { ND_DEFINED, ND_NOT };
enum ndBinaryOperation : xint { ND_PLUS = 1, ND_EQUAL, ND_LESS, ND_GREATER, ND_OR, ND_AND };

ndRelation makeLiteral(bool value);
ndRelation makeLiteral(xint value);
ndRelation makeLiteral(const xstring& value);
inline ndRelation makeLiteral(xbool value) { return makeLiteral(value == 1); }
// Without these two, a pointer to a text would be converted to bool.
inline ndRelation makeLiteral(const char* value) { return makeLiteral(xstring(value)); }
inline ndRelation makeLiteral(const char16_t* value) { return makeLiteral(xstring(value)); }
ndRelation makeReference(const xstring& parameter);
ndRelation makeUnOperation(xint operation, const ndRelation& operand);
ndRelation makeBinOperation(xint operation, const ndRelation& left, const ndRelation& right);
inline ndRelation makePlus(const ndRelation& left, const ndRelation& right) {
  return makeBinOperation(ND_PLUS, left, right);
}
inline ndRelation makeLess(const ndRelation& left, const ndRelation& right) {
  return makeBinOperation(ND_LESS, left, right);
}
ndRelation makeSwitch(const ndRelation& condition, const ndRelation& whenTrue,
                      const ndRelation& whenFalse);

// Returns the definition of the parameter "RELEASE_STATUS". Its value is computed from the model's
// release level: "Released to customers" if that is at least "Released", else "Not released to
// customers".
xrchandle<ND_ParameterDef_L03> buildReleaseStatusDef();
