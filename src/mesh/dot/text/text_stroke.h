// Replaces texts by lines, for files and viewers that can't show texts.
#pragma once

struct dappAppearance;
struct dotGroup;
struct dotOctree;
struct dotText;

// Adds the lines of a text to its group. If the group has a line pattern or a vertex format, a
// plain group beside it is used instead. The text itself stays. Always returns 0.
int dotTextStroke(dotOctree* octree, dotGroup* group, const dotText* text);

// Replaces all texts by lines. Always returns 0.
int dotOctreeStrokeTexts(dotOctree* octree);

// What the drawing of texts needs to know about appearances. The structure library sets these
// functions.
struct dotStrokeHooks {
  bool (*hasLinePattern)(const dappAppearance* appearance) = nullptr;
  // Finds or creates an appearance in the same table that has only the material of the given one;
  // null if that has no material. Returns false if the appearance belongs to no table.
  bool (*reduceToMaterial)(dappAppearance** appearance) = nullptr;
};
extern dotStrokeHooks dotStrokeAppearances;
