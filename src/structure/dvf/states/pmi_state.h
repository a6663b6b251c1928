// Whether an author state (a saved presentation of the model) shows an annotation, and where it
// places the annotation's text.
#pragma once

#include <cstdint>

struct dvfStateNode;

enum dvfPmiStateFlag : uint8_t {
  DVF_PMI_STATE_SET = 0x1,
  DVF_PMI_STATE_VISIBLE = 0x2,
  DVF_PMI_STATE_TRANSFORM = 0x4,  // `transform` is set
};

enum dvfPmiStateKind : uint8_t { DVF_PMI_STATE_DATUM = 0, DVF_PMI_STATE_ANNOTATION = 1 };

struct dvfPmiState {
  dvfPmiState* next;
  dvfPmiState* previous;
  dvfStateNode* owner;
  char* name;         // the annotation's id
  double* transform;  // translation in the fourth row; null if the text isn't moved
  uint8_t flags;      // DVF_PMI_STATE_...
  uint8_t kind;       // DVF_PMI_STATE_ANNOTATION; other values are written as a datum
};

dvfPmiState* dvfPmiStateCreate();
void dvfPmiStateDelete(dvfPmiState* pmi);
void dvfPmiStateSetName(dvfPmiState* pmi, const char* name);
void dvfPmiStateSetKind(dvfPmiState* pmi, uint8_t kind);
// Sets where an author state (a saved presentation of the model) places the text of an annotation.
// Does nothing if `pmi` is null.
void dvfPmiStateSetTransform(dvfPmiState* pmi, const double transform[16]);
void dvfStateNodeAddPmi(dvfStateNode* node, dvfPmiState* pmi);
