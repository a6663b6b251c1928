// Converts the host's selections to references in the output. They tell to which items an
// annotation refers, and at which items its leaders point.
#pragma once

#include <cstdint>
#include <string>

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfMarkup;

// Stores in the annotation `markup` that it refers to the selected item. `isLeader` is also stored:
// it tells that a leader of the annotation points at this item. If the annotation refers to a cross
// section, `usesSection` must be true, because edges of the section don't belong to a component.
void dtarnFileMarkupAddReference(dtarnFile* job, dvfMarkup* markup, ZemSelection selection,
                                 bool isLeader, bool usesSection);

// Adds references to all items that are listed in `references`, the host's list for an annotation.
// This includes the members of collections. Items that can't be selected are reported and left out.
void dtarnMarkUpAddAnnotationRef(dtarnFile* job, dvfMarkup* markup,
                                 const ZemAnnotationReference* references, int32_t count,
                                 bool isLeader, bool usesSection);

// An annotation can have leaders, lines that lead to items of the model. Adds references to the
// single items that are listed in `references`, as items to which leaders lead. Collections of
// items are reported and left out. `annotations` names the kind of annotation for messages.
void dtarnMarkupAddSingleReferences(dtarnFile* job, dvfMarkup* markup,
                                    const ZemAnnotationReference* references, int32_t count,
                                    const char* annotations, bool usesSection);

// How the output refers to an item: by the path to its component and by its id there. Both are
// empty when the output can't refer to the item.
struct dtarnReferenceIds {
  std::string path;       // to the component with the item, such as "/40/7"; "" in the model itself
  std::string id;         // such as "E42"
  int32_t itemType = -1;  // ZEM_ITEM_...; -1 when the host can't tell
};
dtarnReferenceIds dtarnSelectionGetReferenceIds(dtarnFile* job, ZemSelection selection);

// A selection is an item with a point on it. Gives this point in the coordinates of the model that
// is being converted. Returns false after it has reported that the host doesn't know the point.
bool dtarnSelectionGetModelPoint(const dtarnFile* job, ZemSelection selection, double point[3]);

// Converts a point from the coordinates of the component that contains the selected item to those
// of the model that is being converted.
void dtarnSelectionLeaveComponent(const dtarnFile* job, ZemSelection selection, double point[3]);
