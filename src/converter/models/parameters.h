// Parameters of the host as attributes of the product: those of models, of components, and of what
// else has some.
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
  dvfAttributeGroup* group;  // null: the parameters may only choose a copyright notice
  bool withUnits = false;    // "MASS  (kg)"
  std::string prefix = {};   // of the names
};

// All parameters of an item. A failure is reported.
void dtarnVisitParameters(const ZemModelitem* owner, dtarnParameterVisitData* visit);

// "12.500000". A small number that would lose digits in this way keeps as many as there are decimals:
// "7.85e-09".
std::string dtarnNumberToString(double number, int decimals = 6);

// "12.50" for -12.5 and two digits behind the point: the number without its sign. Returns 0.
int dtarnFixedPointFormat(std::string* text, double number, int digits);

// False (reported) for a value of an unknown type.
bool dtarnParamvalueToString(const ZemParamvalue* value, std::string* text);

// Names the group and adds it to the node, or deletes it when it is empty. One that the node has
// already stays where it is.
void dtarnAttachGroup(dvfAssembly* node, dvfAttributeGroup* group, const char* name);

// "TARN Component Parameters": those of the component itself, not of its model.
void dtarnComponentSetParameters(dtarnFile* job, const ZemFeature* component, dvfAssembly* node);
