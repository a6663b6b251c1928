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

// Adds one parameter to the group, and takes the copyright notice that it may choose. `data` is a
// dtarnParameterVisitData. 0 always.
int dtarnParameterVisitAction(const ZemParameter* parameter, int status, void* data);

// All parameters of an item. A failure is reported.
void dtarnVisitParameters(const ZemModelitem* owner, dtarnParameterVisitData* visit);

// False (reported) for a parameter that the host can't tell, or of an unknown type.
bool dtarnParameterToString(const ZemParameter* parameter, std::string* name, std::string* value,
                            bool withUnits);
bool dtarnParamvalueToString(const ZemParamvalue* value, std::string* text);

// Names the group and adds it to the node, or deletes it when it is empty. One that the node has
// already stays where it is.
void dtarnAttachGroup(dvfAssembly* node, dvfAttributeGroup* group, const char* name);

// "TARN Component Parameters": those of the component itself, not of its model.
void dtarnComponentSetParameters(dtarnFile* job, const ZemFeature* component, dvfAssembly* node);
