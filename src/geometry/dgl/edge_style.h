// Line styles of edges and datum axes.
#pragma once

#include <cstdint>

struct dglEdgeLineStyleList;

constexpr uint8_t dglEDGELINESTYLE_CUSTOM = 1;  // has a dash pattern

enum dglEdgeLineStyleFlag : uint32_t {
  DGL_STYLE_THICKNESS = 0x1,
  DGL_STYLE_START_OFFSET = 0x2,
  DGL_STYLE_END_OFFSET = 0x4,
  DGL_STYLE_START_STYLE = 0x8,
  DGL_STYLE_END_STYLE = 0x10,
  DGL_STYLE_OPACITY = 0x20,
};

struct dglEdgeLineStyle {
  dglEdgeLineStyle* next;
  dglEdgeLineStyleList* list;  // null while unlinked
  uint8_t type;
  float* pattern;  // owned; custom styles only
  int32_t patternLength;
  uint32_t flags;  // DGL_STYLE_... for each field below that was set
  float thickness;
  float startOffset;
  float endOffset;
  uint8_t startStyle;
  uint8_t endStyle;
  float opacity;
};

struct dglEdgeLineStyleList {
  dglEdgeLineStyle* head;
  dglEdgeLineStyle* tail;
};

// Creates a line style with a copy of the dash pattern, which has `length` entries. A custom style
// needs one to six entries; otherwise the function reports error 9067 and returns null.
dglEdgeLineStyle* dglEdgeLineStyleCreate(uint8_t type, const float* pattern, int32_t length);
void dglEdgeLineStyleDelete(dglEdgeLineStyle* style);
void dglEdgeLineStyleDetach(dglEdgeLineStyle* style);

// Returns 0 when the styles are equal, else 1. Their flags aren't compared.
int dglEdgeLineStyleCompare(const dglEdgeLineStyle* a, const dglEdgeLineStyle* b);
int dglEdgeLineStylePatternCompare(const dglEdgeLineStyle* a, const dglEdgeLineStyle* b);

uint8_t dglEdgeLineStyleGetType(const dglEdgeLineStyle* style);
const float* dglEdgeLineStyleGetPattern(const dglEdgeLineStyle* style);
int32_t dglEdgeLineStyleGetPatternLength(const dglEdgeLineStyle* style);
float dglEdgeLineStyleGetThickness(const dglEdgeLineStyle* style);
float dglEdgeLineStyleGetStartOffset(const dglEdgeLineStyle* style);
float dglEdgeLineStyleGetEndOffset(const dglEdgeLineStyle* style);
uint8_t dglEdgeLineStyleGetStartStyle(const dglEdgeLineStyle* style);
uint8_t dglEdgeLineStyleGetEndStyle(const dglEdgeLineStyle* style);
float dglEdgeLineStyleGetOpacity(const dglEdgeLineStyle* style);

// Each of these setters changes one field of the style and sets the flag that marks the field as
// used. A start or end style of 0 is ignored.
void dglEdgeLineStyleSetThickness(dglEdgeLineStyle* style, float value);
void dglEdgeLineStyleSetStartOffset(dglEdgeLineStyle* style, float value);
void dglEdgeLineStyleSetEndOffset(dglEdgeLineStyle* style, float value);
void dglEdgeLineStyleSetStartStyle(dglEdgeLineStyle* style, uint8_t value);
void dglEdgeLineStyleSetEndStyle(dglEdgeLineStyle* style, uint8_t value);
void dglEdgeLineStyleSetOpacity(dglEdgeLineStyle* style, float value);

dglEdgeLineStyleList* dglEdgeLineStyleListCreate();
void dglEdgeLineStyleListDelete(dglEdgeLineStyleList* list);  // with its styles

// Appends a style to a list. Returns the style that was the last one before, or null when the list
// was empty.
dglEdgeLineStyle* dglEdgeLineStyleListAppend(dglEdgeLineStyleList* list, dglEdgeLineStyle* style);

// Returns the style in the list that equals `style`, or appends `style` when there is none. When
// another style is returned, `style` still belongs to the caller.
dglEdgeLineStyle* dglEdgeLineStyleListAdd(dglEdgeLineStyleList* list, dglEdgeLineStyle* style);
dglEdgeLineStyle* dglEdgeLineStyleListFind(const dglEdgeLineStyleList* list, uint8_t type);
