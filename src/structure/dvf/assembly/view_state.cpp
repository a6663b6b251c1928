/*
 * Creates, changes, lists and copies views. A view's record comes from the pool and its name from
 * the heap, so it must be released through dvfStateRemove. `file` says whose list a view is in,
 * and adding and detaching keep it in step with that list.
 */
#include "structure/dvf/assembly/view_state.h"

#include <cassert>
#include <cstring>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "structure/dvf/file.h"
#include "structure/dvf/list.h"
#include "structure/dvf/shapes/coordinates.h"

dvfViewState* dvfViewStateCreate() {
  dvfViewState* view = dpgPoolNew<dvfViewState>();
  // Steps of 5 reach elements 0, 5, 10 and 15, the diagonal of a 4x4 matrix.
  for (int i = 0; i < 16; i += 5) view->matrix[i] = 1;
  return view;
}

void dvfViewStateSetName(dvfViewState* view, const char* name) {
  dpgReplaceText(&view->name, name);
}

void dvfViewStateSetMatrix(const dvfFile* file, dvfViewState* view, const double matrix[16]) {
  memmove(view->matrix, matrix, sizeof view->matrix);
  dvfFileScaleViewMatrix(file, view->matrix);
}

void dvfFileAddState(dvfFile* file, dvfViewState* view) {
  assert(!view->file);
  dvfListAppend(&file->views, view);
  view->file = file;
}

void dvfViewStateDetach(dvfViewState* view) {
  if (view->file) dvfListRemove(&view->file->views, view);
  view->file = nullptr;
  view->next = nullptr;
}

void dvfStateRemove(dvfViewState* view) {
  dvfViewStateDetach(view);
  free(view->name);
  dpgPoolDelete(view);
}

dvfViewState* dvfViewStateCopyList(const dvfViewState* first, dvfFile* file) {
  dvfViewState* copies = nullptr;
  // `end` is the link to fill next, which keeps the order without a special case for the first
  // copy.
  dvfViewState** end = &copies;
  for (; first; first = first->next) {
    dvfViewState* copy = dvfViewStateCreate();
    // With `file` set already, a copy would fail the assertion in dvfFileAddState.
    copy->file = file;
    copy->name = dpgStrdup(first->name);
    memcpy(copy->matrix, first->matrix, sizeof copy->matrix);
    copy->flags = first->flags;
    *end = copy;
    end = &copy->next;
  }
  return copies;
}
