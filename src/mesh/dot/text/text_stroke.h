// Replaces texts by lines, for files and viewers that can't show texts.
#pragma once

#include <string>

struct dappAppearance;
struct dotGroup;
struct dotOctree;
struct dotText;

// Draws a text as lines, which are added to the text's group. The lines must be solid and have no
// normals, colours or texture coordinates. If the group doesn't allow that, they are added to
// another group of the same LOD. The text itself stays. Always returns 0.
int dotTextStroke(dotOctree* octree, dotGroup* group, const dotText* text);

// Returns the first letters in the texts that can't be drawn as lines, or an empty text. '?' is
// drawn for each.
std::string dotOctreeFindUndrawable(const dotOctree* octree);

// Replaces all texts by lines. Always returns 0.
int dotOctreeStrokeTexts(dotOctree* octree);

// Functions that the drawing of texts calls to examine appearances, which contain for example a
// material and a line pattern. The mesh library can't read appearances itself, so the library in
// src/structure/dvf sets these functions.
struct dotStrokeHooks {
  bool (*hasLinePattern)(const dappAppearance* appearance) = nullptr;
  // Replaces `*appearance` by one that has only its material, or by null if it has none. The new
  // appearance is in the same appearance table and is created there if necessary. Returns false if
  // `*appearance` belongs to no table.
  bool (*reduceToMaterial)(dappAppearance** appearance) = nullptr;
};
extern dotStrokeHooks dotStrokeAppearances;
