// How an author state (a saved presentation of the model) shows a component: from which direction,
// and which part of the picture is visible.
#pragma once

#include <cstdint>

struct dvfStateNode;

enum dvfStateViewFlag : uint8_t {
  DVF_STATE_VIEW_PREFERRED = 0x1,
  DVF_STATE_VIEW_CAMERA = 0x6,  // mask: ORTHOGRAPHIC, PERSPECTIVE or 0 if unknown
  DVF_STATE_VIEW_ORTHOGRAPHIC = 0x2,
  DVF_STATE_VIEW_PERSPECTIVE = 0x6,
  DVF_STATE_VIEW_ORIENTATION = 0x8,  // `orientation` is set; likewise for PAN and VIEWPORT
  DVF_STATE_VIEW_PAN = 0x10,
  DVF_STATE_VIEW_VIEWPORT = 0x20,
};

struct dvfStateView {
  dvfStateView* next;
  dvfStateView* previous;
  dvfStateNode* owner;
  char* id;
  char* name;
  double orientation[4];  // quaternion
  double pan[2];
  double viewport[2];  // width and height
  uint8_t flags;       // DVF_STATE_VIEW_...
};

dvfStateView* dvfStateViewCreate();
void dvfStateViewDelete(dvfStateView* view);
void dvfStateViewDetach(dvfStateView* view);
void dvfStateViewSetId(dvfStateView* view, const char* id);
void dvfStateViewSetName(dvfStateView* view, const char* name);
void dvfStateNodeAddView(dvfStateNode* node, dvfStateView* view);
