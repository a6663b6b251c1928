/*
 * Makes line styles for edges and collects them in lists that hold no two equal styles if filled
 * through dglEdgeLineStyleListAdd. A style starts with defaults, and the setters store a value
 * together with a flag that marks it as set. A style is in at most one list and points back to it,
 * so deleting a style also takes it out of its list. Deleting a list deletes its styles.
 */
#include "geometry/dgl/edge_style.h"

#include <algorithm>
#include <cassert>
#include <cstdlib>
#include <cstring>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"

namespace {

constexpr int32_t kMaxPattern = 6;
// The thickness of a new style. It is stored without DGL_STYLE_THICKNESS, so the flag tells a
// chosen value from this default.
constexpr float kThickness = 0.088f;

template <class T>
void set(dglEdgeLineStyle* style, T* field, T value, dglEdgeLineStyleFlag flag) {
  *field = value;
  // Flags are only added, so a field stays marked even if it is set back to its default.
  style->flags |= flag;
}

}  // namespace

dglEdgeLineStyle* dglEdgeLineStyleCreate(uint8_t type, const float* pattern, int32_t length) {
  // Only a custom style takes the pattern, which must have 1 to 6 entries. For other types both
  // arguments are ignored, and the style has a null pattern of length 0.
  const bool custom = type == dglEDGELINESTYLE_CUSTOM;
  if (custom && (!pattern || length < 1 || length > kMaxPattern)) {
    dpgError(9067, 1,
             "Edge Line style type is set to dglEDGELINESTYLE_CUSTOM. Please provide pattern array "
             "and its length(MAX LENGTH is: 6) while creation of EdgeLineStyle.\n");
    return nullptr;
  }
  // The zeroed memory leaves the flags clear, the offsets and opacity at 0 and the style outside
  // any list.
  auto* style = static_cast<dglEdgeLineStyle*>(dpgCalloc(1, sizeof(dglEdgeLineStyle)));
  style->type = type;
  style->thickness = kThickness;
  if (custom) {
    // The style owns this copy, so the caller's array may change or go away afterwards.
    style->pattern = static_cast<float*>(dpgMalloc(length * sizeof(float)));
    std::copy_n(pattern, length, style->pattern);
    style->patternLength = length;
  }
  return style;
}

void dglEdgeLineStyleDelete(dglEdgeLineStyle* style) {
  dglEdgeLineStyleDetach(style);
  free(style->pattern);
  free(style);
}

void dglEdgeLineStyleDetach(dglEdgeLineStyle* style) {
  dglEdgeLineStyleList* list = style->list;
  if (!list) return;
  dglEdgeLineStyle* previous = nullptr;
  // The links run forward only, so the style before this one has to be searched for. Taking C out
  // of A, B, C finds B, which becomes the tail. Taking out a sole style leaves head and tail null.
  for (dglEdgeLineStyle* s = list->head; s && s != style; s = s->next) previous = s;
  (previous ? previous->next : list->head) = style->next;
  if (list->tail == style) list->tail = previous;
  style->next = nullptr;
  style->list = nullptr;
}

int dglEdgeLineStylePatternCompare(const dglEdgeLineStyle* a, const dglEdgeLineStyle* b) {
  // Covers two styles without a pattern as well. The result is 0 for equal and 1 for different,
  // and gives no order for sorting.
  if (a->pattern == b->pattern) return 0;
  if (!a->pattern || !b->pattern || a->patternLength != b->patternLength) return 1;
  return !std::equal(a->pattern, a->pattern + a->patternLength, b->pattern);
}

int dglEdgeLineStyleCompare(const dglEdgeLineStyle* a, const dglEdgeLineStyle* b) {
  if (a == b) return 0;
  if (!a || !b) return 1;
  // Numbers must match exactly, without a tolerance. `flags` takes no part, so a style whose
  // thickness was set to the default value equals one that was left alone.
  const bool equal = a->type == b->type && dglEdgeLineStylePatternCompare(a, b) == 0 &&
                     a->thickness == b->thickness && a->startOffset == b->startOffset &&
                     a->endOffset == b->endOffset && a->startStyle == b->startStyle &&
                     a->endStyle == b->endStyle && a->opacity == b->opacity;
  return !equal;
}

uint8_t dglEdgeLineStyleGetType(const dglEdgeLineStyle* style) { return style->type; }
const float* dglEdgeLineStyleGetPattern(const dglEdgeLineStyle* style) { return style->pattern; }
int32_t dglEdgeLineStyleGetPatternLength(const dglEdgeLineStyle* style) {
  return style->patternLength;
}
float dglEdgeLineStyleGetThickness(const dglEdgeLineStyle* style) { return style->thickness; }
float dglEdgeLineStyleGetStartOffset(const dglEdgeLineStyle* style) { return style->startOffset; }
float dglEdgeLineStyleGetEndOffset(const dglEdgeLineStyle* style) { return style->endOffset; }
uint8_t dglEdgeLineStyleGetStartStyle(const dglEdgeLineStyle* style) { return style->startStyle; }
uint8_t dglEdgeLineStyleGetEndStyle(const dglEdgeLineStyle* style) { return style->endStyle; }
float dglEdgeLineStyleGetOpacity(const dglEdgeLineStyle* style) { return style->opacity; }

void dglEdgeLineStyleSetThickness(dglEdgeLineStyle* style, float value) {
  set(style, &style->thickness, value, DGL_STYLE_THICKNESS);
}

void dglEdgeLineStyleSetStartOffset(dglEdgeLineStyle* style, float value) {
  set(style, &style->startOffset, value, DGL_STYLE_START_OFFSET);
}

void dglEdgeLineStyleSetEndOffset(dglEdgeLineStyle* style, float value) {
  set(style, &style->endOffset, value, DGL_STYLE_END_OFFSET);
}

void dglEdgeLineStyleSetStartStyle(dglEdgeLineStyle* style, uint8_t value) {
  // A value of 0 changes nothing: an earlier start style and its flag stay. The end style follows
  // the same rule.
  if (value) set(style, &style->startStyle, value, DGL_STYLE_START_STYLE);
}

void dglEdgeLineStyleSetEndStyle(dglEdgeLineStyle* style, uint8_t value) {
  if (value) set(style, &style->endStyle, value, DGL_STYLE_END_STYLE);
}

void dglEdgeLineStyleSetOpacity(dglEdgeLineStyle* style, float value) {
  set(style, &style->opacity, value, DGL_STYLE_OPACITY);
}

dglEdgeLineStyleList* dglEdgeLineStyleListCreate() {
  return static_cast<dglEdgeLineStyleList*>(dpgCalloc(1, sizeof(dglEdgeLineStyleList)));
}

// Each deletion detaches the style, which moves the head on to the next one until the list is
// empty.
void dglEdgeLineStyleListDelete(dglEdgeLineStyleList* list) {
  while (list->head) dglEdgeLineStyleDelete(list->head);
  free(list);
}

dglEdgeLineStyle* dglEdgeLineStyleListAppend(dglEdgeLineStyleList* list, dglEdgeLineStyle* style) {
  // A style has only one `next`, so it must be detached before it can go into another list.
  assert(!style->list);
  dglEdgeLineStyle* tail = list->tail;
  (tail ? tail->next : list->head) = style;
  list->tail = style;
  style->next = nullptr;
  style->list = list;
  // The style that was last before, or null if the list was empty.
  return tail;
}

dglEdgeLineStyle* dglEdgeLineStyleListAdd(dglEdgeLineStyleList* list, dglEdgeLineStyle* style) {
  if (!list || !style) return nullptr;
  for (dglEdgeLineStyle* known = list->head; known; known = known->next) {
    // The caller must go on with the returned style. When an equal one is found, `style` is
    // neither linked nor freed and remains the caller's to delete.
    if (dglEdgeLineStyleCompare(known, style) == 0) return known;
  }
  dglEdgeLineStyleListAppend(list, style);
  return style;
}

// If several styles have this type, the one added first is returned; null if there is none.
dglEdgeLineStyle* dglEdgeLineStyleListFind(const dglEdgeLineStyleList* list, uint8_t type) {
  dglEdgeLineStyle* style = list->head;
  while (style && style->type != type) style = style->next;
  return style;
}
