// Converts selections of the host to references in the output. They tell what annotations refer to
// and point at.
#pragma once

#include <cstdint>
#include <string>

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfMarkup;

// Adds a reference to the selected item to the markup, in the form of the job's shape files.
// `isLeader` marks an item at which a leader points. `usesSection` means that the annotation refers
// to a cross section.
void dtarnFileMarkupAddReference(dtarnFile* job, dvfMarkup* markup, ZemSelection selection,
                                 bool isLeader, bool usesSection);

// Adds references for all items that the host's references name, including collections. Items that
// can't be selected are reported and left out.
void dtarnMarkUpAddAnnotationRef(dtarnFile* job, dvfMarkup* markup,
                                 const ZemAnnotationReference* references, int32_t count,
                                 bool isLeader, bool usesSection);

// Adds references for the single items among the host's references, and marks them as targets of
// leaders. Collections are reported and left out. `annotations` names the kind of annotation in
// messages.
void dtarnMarkupAddSingleReferences(dtarnFile* job, dvfMarkup* markup,
                                    const ZemAnnotationReference* references, int32_t count,
                                    const char* annotations, bool usesSection);

// A reference to an item, for dvfMarkupLeaderSetReference. `path` and `id` are empty when the item
// can't be referred to.
struct dtarnReferenceIds {
  std::string path;       // to the component with the item, such as "/40/7"; "" in the model itself
  std::string id;         // such as "E42"
  int32_t itemType = -1;  // ZEM_ITEM_...; -1 when the host can't tell
};
dtarnReferenceIds dtarnSelectionGetReferenceIds(dtarnFile* job, ZemSelection selection);

// Gives the selected point in the coordinates of the model that is being converted. Returns false
// after it has reported that the host doesn't know it.
bool dtarnSelectionGetModelPoint(const dtarnFile* job, ZemSelection selection, double point[3]);

// Converts a point from the coordinates of the component with the selected item to those of the
// model that is being converted.
void dtarnSelectionLeaveComponent(const dtarnFile* job, ZemSelection selection, double point[3]);
