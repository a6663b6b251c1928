// Converts parameters of the host into attribute groups of structure nodes. Models, components and
// other items have parameters.
//
//   dvfAttributeGroup* group = dvfAttributeGroupCreate();
//   dtarnParameterVisitData visit = {job, group};
//   dtarnVisitParameters(&item, &visit);
//   dtarnAttachGroup(node, group, "TARN Parameters");
#pragma once

#include <string>

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfAssembly;
struct dvfAttributeGroup;

struct dtarnParameterVisitData {
  dtarnFile* job;
  dvfAttributeGroup* group;  // if null, the parameters are only searched for a copyright notice
  bool withUnits = false;    // append the unit to the name: "MASS  (kg)"
  std::string prefix = {};   // put before each parameter's name
};

// Adds all parameters of `owner`, such as a model or a feature, to the attribute group in `visit`.
// Reports failures.
void dtarnVisitParameters(const ZemModelitem* owner, dtarnParameterVisitData* visit);

// Formats a number with a fixed number of decimals, such as "12.500000". A small number that would
// lose digits this way is written with significant digits instead, such as "7.85e-09".
std::string dtarnNumberToString(double number, int decimals = 6);

// Writes the absolute value of a number with this number of decimals into `text`: "12.50" for -12.5
// and 2. Always returns 0.
int dtarnFixedPointFormat(std::string* text, double number, int digits);

// Converts a parameter's value to text. Returns false after a warning if the type is unknown.
bool dtarnParamvalueToString(const ZemParamvalue* value, std::string* text);

// Gives an attribute group its name and adds it to the node, which owns it from then on. An empty
// group is deleted instead. Does nothing if the group already belongs to the node.
void dtarnAttachGroup(dvfAssembly* node, dvfAttributeGroup* group, const char* name);

// Adds the parameters of the component itself, not of its model, as the group "TARN Component
// Parameters".
void dtarnComponentSetParameters(dtarnFile* job, const ZemFeature* component, dvfAssembly* node);
