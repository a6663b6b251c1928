// Named views of a structure file, in the order of addition.
#pragma once

#include <cstdint>

struct dvfFile;

// The recipe's filter rejects the view, so it isn't written.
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

// Returns copies of a chain of views, with `file` as their owner. The caller must make the chain
// the list of `file`.
dvfViewState* dvfViewStateCopyList(const dvfViewState* first, dvfFile* file);
