// The named views of a structure file, in the order of addition. A view is a saved direction from
// which the model can be shown.
#pragma once

#include <cstdint>

struct dvfFile;

// Flags of a view. DVF_VIEW_REJECTED: the recipe doesn't want a view of this name, so it isn't
// written.
enum dvfViewFlag : uint32_t { DVF_VIEW_REJECTED = 0x1 };

struct dvfViewState {
  dvfViewState* next;
  dvfFile* file;  // null while it is in no list
  char* name;
  double matrix[16];  // from the file's coordinates to the screen's
  uint32_t flags;     // DVF_VIEW_...
};

dvfViewState* dvfViewStateCreate();  // identity matrix
void dvfViewStateSetName(dvfViewState* view, const char* name);
void dvfViewStateSetMatrix(const dvfFile* file, dvfViewState* view, const double matrix[16]);

void dvfFileAddState(dvfFile* file, dvfViewState* view);  // `view` must be in no list
void dvfViewStateDetach(dvfViewState* view);
void dvfStateRemove(dvfViewState* view);  // detaches and frees it

// Returns a copy of the view `first` and of all views after it. The copies belong to `file`, but
// the caller must add them to the file's list of views.
dvfViewState* dvfViewStateCopyList(const dvfViewState* first, dvfFile* file);
