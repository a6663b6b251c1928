#include "mesh/dot/text/text_layout.h"

#include <algorithm>
#include <cmath>

#include "foundation/dpg/pool.h"
#include "mesh/dot/text/text_block.h"

namespace {

constexpr float kRadians = 0.017453292f;
constexpr float kBaseLine = 0.8f;  // height of the base line in a cell, measured from the top
// Where the arrow symbol ends within its cell, relative to the cell's width.
constexpr float kArrowEnd = 0.741442f;
constexpr float kNoWidth = 1.f / (1 << 21);  // if a cell is narrower, its proportions are ignored

struct Extent {
  float left;
  float top;
  float right;
  float bottom;

  float height() const { return bottom - top; }
};

void place(dotTextNode* node, const Extent& extent) {
  const dotTextNode* previous = node->previous;
  const float middle = (extent.top + extent.bottom) / 2;
  node->x = extent.right;
  switch (node->placement) {
    case DOT_PLACE_TOP:
      node->y = extent.top;
      break;
    case DOT_PLACE_MIDDLE:
      if (node->flags & DOT_TEXT_START_ARROW) node->x -= (1 - kArrowEnd) * node->arrowWidth;
      node->y = middle - node->height / 2;
      break;
    case DOT_PLACE_BOTTOM:
      node->y = extent.bottom - node->height;
      break;
    case DOT_PLACE_LINE_RIGHT:
      node->x = extent.right - node->width;
      node->y = extent.bottom;
      break;
    case DOT_PLACE_LINE_CENTRE:
      node->x = (extent.right + extent.left - node->width) / 2;
      node->y = extent.bottom;
      break;
    case DOT_PLACE_LINE_LEFT:
      node->x = extent.left;
      node->y = extent.bottom;
      break;
    case DOT_PLACE_SUPERSCRIPT:
      node->y = middle - node->height;
      break;
    case DOT_PLACE_SUBSCRIPT:
      node->y = middle;
      break;
    case DOT_PLACE_STACKED:
      node->x = previous->x;
      node->y = previous->y + previous->height;
      break;
    case DOT_PLACE_BASELINE:
      node->x = previous->x + previous->width;
      node->y = previous->y + kBaseLine * (previous->height - node->height);
      break;
  }

  const float before = dotTextSlant(previous), own = dotTextSlant(node);
  node->x -= before * (node->y - previous->y);
  if (own > before) node->x += (own - before) * kBaseLine * node->height;
}

// Places the children of a node side by side or below each other, and returns the extent of the
// whole. The first child is at the origin. If it is a superscript or subscript, the second child is
// aligned with its top or bottom.
Extent placeChildren(dotTextNode* first) {
  first->x = first->y = 0;
  Extent extent = {0, 0, first->width, first->height};
  extent.left -= std::max(dotTextSlant(first), 0.f) * kBaseLine * first->width;
  if (dotTextNode* second = first->next; second && second->placement == DOT_PLACE_MIDDLE) {
    if (first->placement == DOT_PLACE_SUPERSCRIPT) second->placement = DOT_PLACE_TOP;
    if (first->placement == DOT_PLACE_SUBSCRIPT) second->placement = DOT_PLACE_BOTTOM;
  }
  for (dotTextNode* node = first->next; node; node = node->next) {
    place(node, extent);
    extent.left = std::min(extent.left, node->x);
    extent.top = std::min(extent.top, node->y);
    extent.right = std::max(extent.right, node->x + node->width);
    extent.bottom = std::max(extent.bottom, node->y + node->height);
  }
  return extent;
}

// Widens the extent of some text by the space that the outline of its frame needs. `scale` is the
// size of the characters.
void addMargins(uint32_t flags, float scale, Extent* extent) {
  if (scale > extent->height()) {
    extent->top -= (scale - extent->height()) / 2;
    extent->bottom = extent->top + scale;
  }
  const auto margin = [&](uint32_t pointed, uint32_t round, uint32_t square) {
    if (!(flags & (pointed | round | square))) return 0.f;
    const float taper = flags & pointed ? kPointedEnd : flags & round ? kRoundEnd : 0;
    return scale / 2 + taper * extent->height();
  };
  extent->left -= margin(DOT_TEXT_START_POINTED, DOT_TEXT_START_ROUND, DOT_TEXT_START_SQUARE);
  extent->right += margin(DOT_TEXT_END_POINTED, DOT_TEXT_END_ROUND, DOT_TEXT_END_SQUARE);
}

}  // namespace

float dotTextSlant(const dotTextNode* node) {
  const bool italic = (node->flags & (DOT_TEXT_ITALIC | DOT_TEXT_SEPARATOR)) == DOT_TEXT_ITALIC;
  return italic ? std::tan(node->italicAngle * kRadians) : 0;
}

void dotTextLayoutBlock(dotTextNode* node) {
  Extent extent = {0, 0, 0, 0};
  if (node->firstChild) {
    extent = placeChildren(node->firstChild);
  } else if (node->flags & DOT_TEXT_LINE) {
    extent.bottom = 1;
  }
  if (node->flags & DOT_TEXT_BOX) addMargins(node->flags, node->height, &extent);

  for (dotTextNode* child = node->firstChild; child; child = child->next) {
    if (child->flags & DOT_TEXT_SEPARATOR) {
      child->y = extent.top;
      child->height = extent.height();
    }
    child->x -= extent.left;
    child->y -= extent.top;
  }
  node->width = extent.right - extent.left;
  node->height = extent.height();
}

void dotTextFreeBlock(dotTextNode* root) {
  for (dotTextNode* node = root; node;) {
    if (node->firstChild) {
      dotTextNode* child = node->firstChild;
      node->firstChild = nullptr;
      node = child;
      continue;
    }
    dotTextNode* next = node == root ? nullptr : node->next ? node->next : node->parent;
    dpgPoolDelete(node);
    node = next;
  }
}

int dotTextGetCharSize(const char* text, float width, float height, float size[2]) {
  if (!text) return -1;
  dotTextNode* root = dotTextCreateBlock(text, dotTextSymbolWidening(width, height));
  size[0] = width * root->width;
  size[1] = height * root->height;
  dotTextFreeBlock(root);
  return 0;
}

float dotTextSymbolWidening(float width, float height) {
  return std::fabs(width) > kNoWidth ? height / width - 1 : 0;
}
