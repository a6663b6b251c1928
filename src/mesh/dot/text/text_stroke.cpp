/*
 * Turns texts into line segments, for one text or for a whole octree. dotTextStroke has the text
 * laid out as a tree of nodes, walks that tree from parents to children, and lets a Stroker draw
 * characters, rules and frames from it. The lines go to a group chosen by strokeGroup, which asks
 * the hooks in dotStrokeAppearances about the appearance. The layout tree belongs to dotTextStroke
 * and is freed once the walk is over. dotOctreeStrokeTexts applies this to every text and deletes
 * each one afterwards.
 */
#include "mesh/dot/text/text_stroke.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "foundation/dpg/monitor.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/module.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/text/stroke_font.h"
#include "mesh/dot/text/text_block.h"
#include "mesh/dot/text/text_layout.h"
#include "mesh/dot/vertex.h"

// Both function pointers start as null, and strokeGroup tests each before calling it, so texts can
// be drawn before the hooks are set.
dotStrokeHooks dotStrokeAppearances;

namespace {

constexpr uint32_t kFrameText = 5;  // style of texts in tolerance frames (dotText.style)
constexpr float kFrameStretch = 1.3f;

struct Vector {
  float x;
  float y;
  float z;

  explicit Vector(const float v[3]) : x(v[0]), y(v[1]), z(v[2]) {}
  Vector(float x, float y, float z) : x(x), y(y), z(z) {}
};

Vector operator+(Vector a, Vector b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
Vector operator*(float f, Vector a) { return {f * a.x, f * a.y, f * a.z}; }
float length(Vector a) { return std::sqrt(a.x * a.x + a.y * a.y + a.z * a.z); }

// A node of the layout, with the position of its top left corner in the whole text.
struct PlacedNode {
  // Borrowed from the layout tree, so it must not be used after dotTextFreeBlock.
  const dotTextNode* node;
  float x;
  float y;
  int depth;
};

// Calls `visit` for all nodes of a layout, each parent before its children.
template <class Visit>
void forEachNode(const dotTextNode* root, Visit visit) {
  // Node positions are relative to the parent, so the sums are carried along on an explicit stack.
  // Children are pushed from last to first, and therefore come off the stack from first to last.
  std::vector<PlacedNode> open = {{root, root->x, root->y, 0}};
  while (!open.empty()) {
    const PlacedNode at = open.back();
    open.pop_back();
    visit(at);
    for (const dotTextNode* child = at.node->lastChild; child; child = child->previous) {
      open.push_back({child, at.x + child->x, at.y + child->y, at.depth + 1});
    }
  }
}

// Accepts null, so callers can pass a neighbour that may not exist.
bool isSeparator(const dotTextNode* node) { return node && node->flags & DOT_TEXT_SEPARATOR; }

// Draws single layout nodes in the plane of the text. Layout coordinates have their origin at the
// top left and y pointing down; map() converts them to positions in space.
class Stroker {
 public:
  Stroker(dotOctree* octree, dotGroup* group, const dotText* text)
      : octree_(octree),
        group_(group),
        origin_(text->vertex->coord->pos),
        axisX_(text->axis1),
        axisY_((text->style == kFrameText ? kFrameStretch : 1) * Vector(text->axis2)) {}

  void stroke(const PlacedNode& at) {
    const uint32_t flags = at.node->flags;
    constexpr uint32_t kRule = DOT_TEXT_LINE | DOT_TEXT_UNDERLINE;
    // A node with a glyph counts as a character whatever its flags are, because an underlined
    // character also has DOT_TEXT_UNDERLINE. Nodes that match no case draw nothing, but their
    // children are still visited.
    if (at.node->glyph) {
      strokeCharacter(at);
    } else if ((flags & kRule) == kRule) {
      strokeRule(at);
    } else if (flags & (kVisibleStart | kVisibleEnd)) {
      strokeFrame(at);
    }
  }

 private:
  static constexpr uint32_t kVisibleStart =
      DOT_TEXT_START_POINTED | DOT_TEXT_START_ROUND | DOT_TEXT_START_SQUARE;
  static constexpr uint32_t kVisibleEnd =
      DOT_TEXT_END_POINTED | DOT_TEXT_END_ROUND | DOT_TEXT_END_SQUARE;

  // axisY_ points up while layout y grows downwards, hence the minus sign: the point (2, 1) lies
  // two axisX_ to the right of the origin and one axisY_ below it.
  Vector map(float x, float y) const { return origin_ + x * axisX_ + -y * axisY_; }

  void line(Vector a, Vector b) {
    dotVertex* ends[2];
    for (int i = 0; i < 2; i++) {
      const Vector p = i ? b : a;
      const float position[3] = {p.x, p.y, p.z};
      ends[i] = dotOctreeInsertVertex(octree_, DOT_VERTEX_PLAIN, position, nullptr, nullptr,
                                      nullptr, nullptr);
      if (!ends[i]) return;  // not finite
    }
    dotLineCreate(octree_, group_, ends[0], ends[1]);
  }

  void line(float x1, float y1, float x2, float y2) { line(map(x1, y1), map(x2, y2)); }

  // Returns the upward axis of a character, which is slanted if the character is italic.
  Vector upright(const dotTextNode* node) const {
    // The slant is a ratio of real lengths, but the shift is expressed in units of axisX_. With
    // axes of length 2 and 3 and a slant of 0.2, the factor is 3 * 0.2 / 2 = 0.3, which is a shift
    // of 0.6, or 0.2 of the height.
    const float width = length(axisX_), slant = dotTextSlant(node);
    // The negated comparison also catches NaN, and a zero width would lead to a division by zero.
    if (slant == 0 || !(width > 0)) return axisY_;
    return axisY_ + (length(axisY_) * slant / width) * axisX_;
  }

  void strokeCharacter(const PlacedNode& at) {
    const dotTextNode* node = at.node;
    const dotGlyph* glyph = node->glyph;
    const Vector up = node->height * upright(node);
    // Glyph coordinates start at the bottom left corner and grow upwards. Going down from the top
    // left corner along the slanted axis puts the bottom of an italic character further left, or
    // right if the slant is negative.
    const Vector corner = map(at.x, at.y) + -1 * up;
    // A proportional glyph loses its left bearing, and its advance is stretched to the node's
    // width. With left 0.1, advance 0.5 and width 1, an x of 0.6 becomes (0.6 - 0.1) * 2 = 1.
    // Without a positive advance, the glyph is treated as filling a whole cell.
    const bool proportional = node->flags & DOT_TEXT_PROPORTIONAL && glyph->advance > 0;
    const float left = proportional ? glyph->left : 0;
    const Vector along = (proportional ? node->width / glyph->advance : node->width) * axisX_;
    for (int32_t i = 0; i < glyph->segmentCount; i++) {
      const float* s = glyph->segments[i];
      line(corner + (s[0] - left) * along + s[1] * up, corner + (s[2] - left) * along + s[3] * up);
    }

    if (!(node->flags & DOT_TEXT_UNDERLINE) || isSeparator(node)) return;
    const Vector start = corner + node->underlineOffset * up;
    // After an upright character, the underline starts at the unslanted position, so that it meets
    // the neighbour's underline instead of being displaced by the slant.
    const bool startsItalic =
        dotTextSlant(node) != 0 && node->previous && dotTextSlant(node->previous) == 0;
    line(startsItalic ? corner + node->underlineOffset * node->height * axisY_ : start,
         start + node->width * axisX_);
  }

  // Draws the horizontal rule above a line of text, as wide as the box that contains the line.
  // Between the compartments of a frame, the rule extends to the bars that separate them.
  void strokeRule(const PlacedNode& at) {
    const dotTextNode* parent = at.node->parent;
    // Subtracting the node's own offset gives the left edge of its parent: a node at 3.5 with x =
    // 0.5 has a parent that begins at 3.
    float left = at.x - at.node->x;
    float right = left + parent->width;
    // Half the width of the separator's cell reaches to its middle. A visible frame end on that
    // side stops the rule at the parent's edge.
    if (!(parent->flags & kVisibleStart) && isSeparator(parent->previous)) {
      left -= parent->previous->width / 2;
    }
    if (!(parent->flags & kVisibleEnd) && isSeparator(parent->next)) {
      right += parent->next->width / 2;
    }
    line(left, at.y, right, at.y);
  }

  void strokeFrame(const PlacedNode& at) {
    const dotTextNode* node = at.node;
    // Returns how much of the width an end takes up, the same share that addMargins reserves in
    // the layout. A pointed end on a frame of height 2 shortens the horizontal lines by 1; a
    // straight end takes nothing.
    const auto taper = [&](uint32_t pointed, uint32_t round) {
      return node->height * (node->flags & pointed ? kPointedEnd
                             : node->flags & round ? kRoundEnd
                                                   : 0);
    };
    const float left = at.x + taper(DOT_TEXT_START_POINTED, DOT_TEXT_START_ROUND);
    const float right = at.x + node->width - taper(DOT_TEXT_END_POINTED, DOT_TEXT_END_ROUND);
    line(left, at.y, right, at.y);
    line(left, at.y + node->height, right, at.y + node->height);

    const auto has = [&](uint32_t flag) { return (node->flags & flag) != 0; };
    strokeEnd(left, at.x, at.y, node->height, has(DOT_TEXT_START_POINTED),
              has(DOT_TEXT_START_ROUND), has(DOT_TEXT_START_SQUARE | DOT_TEXT_START_BAR));
    strokeEnd(right, at.x + node->width, at.y, node->height, has(DOT_TEXT_END_POINTED),
              has(DOT_TEXT_END_ROUND), has(DOT_TEXT_END_SQUARE | DOT_TEXT_END_BAR));
  }

  // Draws the left or right end of a frame around a text: pointed, round or straight. `inner` is
  // where the frame's horizontal lines end, `outer` the tip.
  void strokeEnd(float inner, float outer, float top, float height, bool pointed, bool round,
                 bool bar) {
    // For a square end without a taper, `inner` equals `outer`, so the bar lies on the frame's
    // edge.
    if (bar) line(inner, top, inner, top + height);
    if (pointed) {
      line(inner, top, outer, top + height / 2);
      line(outer, top + height / 2, inner, top + height);
    }
    if (round) {
      // Seven points bound six pieces of equal height; 0 lies at `inner` and 1 at `outer`. For a
      // left end from 0.6 to 0, the second point is at 0.6 - 0.55 * 0.6 = 0.27. The same formula
      // serves the right end, where `outer` is larger.
      constexpr float kBulge[] = {0, 0.55f, 0.85f, 1, 0.85f, 0.55f, 0};
      for (int i = 0; i < 6; i++) {
        line(inner + kBulge[i] * (outer - inner), top + i * height / 6,
             inner + kBulge[i + 1] * (outer - inner), top + (i + 1) * height / 6);
      }
    }
  }

  dotOctree* octree_;
  dotGroup* group_;
  const Vector origin_;
  const Vector axisX_;
  const Vector axisY_;
};

// Returns the group to which the lines of a text are added. They must be solid and have no vertex
// data, so this is another group if the text's own doesn't fit.
dotGroup* strokeGroup(dotGroup* group) {
  dappAppearance* appearance = group->appearance;
  const dotStrokeHooks& hooks = dotStrokeAppearances;
  const bool patterned = appearance && hooks.hasLinePattern && hooks.hasLinePattern(appearance);
  // Without a LOD there is nowhere to look for another group, so the text's own group is used even
  // if it doesn't fit.
  if (!group->lod || (!patterned && group->kind == DOT_VERTEX_PLAIN)) return group;
  // If the appearance can't be reduced, the lines stay in the text's own group. On success,
  // `appearance` has been replaced and may be null.
  if (appearance && !(hooks.reduceToMaterial && hooks.reduceToMaterial(&appearance))) return group;
  return dotLodGetGroup(group->lod, appearance, DOT_VERTEX_PLAIN);
}

void report(const dotTextNode* root) {
  const int32_t module = dpgMonitorModuleRegister("dot");
  // Tested before the walk, so the tree isn't traversed for nothing.
  if (!dpgMonitorIsOn(module, DOT_MONITOR_TEXTS)) return;
  dpgMonitor(module, DOT_MONITOR_TEXTS, "dotTextCreateBlock returned:\n");
  forEachNode(root, [&](const PlacedNode& at) {
    const dotTextNode* node = at.node;
    // "%*c" pads a blank to the given width, which indents by depth: 2 columns for the root, 6 at
    // depth 2. The glyph's address is cut to 32 bits to match %x.
    dpgMonitor(module, DOT_MONITOR_TEXTS, "%*cBlock: %x %x %g %g %g %g %g %x\n", 2 + 2 * at.depth,
               ' ', node->placement, node->flags, node->x, node->y, node->width, node->height,
               node->spare, static_cast<uint32_t>(reinterpret_cast<uintptr_t>(node->glyph)));
  });
}

}  // namespace

int dotTextStroke(dotOctree* octree, dotGroup* group, const dotText* text) {
  const float widening =
      dotTextSymbolWidening(length(Vector(text->axis1)), length(Vector(text->axis2)));
  dotTextNode* root = dotTextCreateBlock(text->text, widening);
  report(root);
  dotGroup* target = strokeGroup(group);
  dotGroupClearRecords(target, DOT_RECORDS_LINES);
  Stroker stroker(octree, target, text);
  forEachNode(root, [&](const PlacedNode& at) { stroker.stroke(at); });
  dotTextFreeBlock(root);
  return 0;
}

std::string dotOctreeFindUndrawable(const dotOctree* octree) {
  for (const dotLodSet* set = octree->lodSets; set; set = set->next) {
    for (const dotLod* lod = set->lods; lod; lod = lod->next) {
      for (const dotGroup* group = lod->groups; group; group = group->next) {
        for (const dotText* text = group->texts; text; text = text->next) {
          // Texts without a string are skipped, and the search ends at the first text that has a
          // letter to report.
          std::string letters = text->text ? dotTextFindUndrawable(text->text) : "";
          if (!letters.empty()) return letters;
        }
      }
    }
  }
  return {};
}

int dotOctreeStrokeTexts(dotOctree* octree) {
  for (dotLodSet* set = octree->lodSets; set; set = set->next) {
    for (dotLod* lod = set->lods; lod; lod = lod->next) {
      for (dotGroup* group = lod->groups; group; group = group->next) {
        // The list head is read anew each time, so the loop relies on dotTextDelete to unlink the
        // text from its group. A text without a string is deleted without drawing anything.
        while (dotText* text = group->texts) {
          if (text->text) dotTextStroke(octree, group, text);
          dotTextDelete(text);
        }
      }
    }
  }
  return 0;
}
