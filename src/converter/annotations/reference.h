// What annotations speak of and point at: selections of the host as references of the output.
#pragma once

#include <cstdint>
#include <string>

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfMarkup;

// Adds what the selection names, in the form that the job's shape files have. `isLeader` marks what
// a leader points at. `usesSection`: the annotation speaks of a cross section.
void dtarnFileMarkupAddReference(dtarnFile* job, dvfMarkup* markup, ZemSelection selection,
                                 bool isLeader, bool usesSection);

// The same for references of the host, collections included. What can't be selected is reported and
// left out.
void dtarnMarkUpAddAnnotationRef(dtarnFile* job, dvfMarkup* markup,
                                 const ZemAnnotationReference* references, int32_t count,
                                 bool isLeader, bool usesSection);

// Those that name a single thing; others are reported and left out. They mark what the annotation
// points at. `annotations` names its kind in messages.
void dtarnMarkupAddSingleReferences(dtarnFile* job, dvfMarkup* markup,
                                    const ZemAnnotationReference* references, int32_t count,
                                    const char* annotations, bool usesSection);

// For dvfMarkupLeaderSetReference. Both texts are empty for what can't be referred to.
struct dtarnReferenceIds {
  std::string path;       // "/40/7": to the component that holds the item; "" in the model itself
  std::string id;         // "E42"
  int32_t itemType = -1;  // ZEM_ITEM_...; -1 when the host can't say
};
dtarnReferenceIds dtarnSelectionGetReferenceIds(dtarnFile* job, ZemSelection selection);

// Where the selection is, in the coordinates of the model that is being converted. False, reported,
// when the host doesn't know.
bool dtarnSelectionGetModelPoint(const dtarnFile* job, ZemSelection selection, double point[3]);

// From the coordinates of the component that holds the selected item into the same ones.
void dtarnSelectionLeaveComponent(const dtarnFile* job, ZemSelection selection, double point[3]);
