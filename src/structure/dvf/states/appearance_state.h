// An appearance that an author state (a saved presentation of the model) gives to a component or to
// some of its faces.
#pragma once

#include <cstdint>

struct dappAppearance;
struct dvfStateNode;

struct dvfAppearanceState {
  dvfAppearanceState* next;
  dvfAppearanceState* previous;
  dvfStateNode* owner;
  dappAppearance* appearance;  // not owned
  char* faces;                 // null: the whole component
  int32_t index;               // of the appearance in the file being written
};

dvfAppearanceState* dvfAppearanceStateCreate();
void dvfAppearanceStateDelete(dvfAppearanceState* state);
void dvfAppearanceStateDetach(dvfAppearanceState* state);
void dvfAppearanceStateSetFaces(dvfAppearanceState* state, const char* faces);
const char* dvfAppearanceStateGetFaces(const dvfAppearanceState* state);
int32_t dvfAppearanceStateGetIndex(const dvfAppearanceState* state);
void dvfRecordSetIndex(dvfAppearanceState* state, int32_t index);
void dvfStateNodeAddAppearance(dvfStateNode* node, dvfAppearanceState* state);
