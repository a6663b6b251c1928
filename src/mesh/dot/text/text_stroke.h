// Lines in the place of texts, for files and viewers that can't show texts.
#pragma once

struct dappAppearance;
struct dotGroup;
struct dotOctree;
struct dotText;

// Puts the strokes of a text into its group, or into a plain one beside it when the group has a
// line pattern or a vertex format. The text stays. 0.
int dotTextStroke(dotOctree* octree, dotGroup* group, const dotText* text);

// Strokes in the place of all texts. 0.
int dotOctreeStrokeTexts(dotOctree* octree);

// What strokes ask about appearances. The structure library, which knows them, sets it.
struct dotStrokeHooks {
  bool (*hasLinePattern)(const dappAppearance* appearance) = nullptr;
  // Finds or makes one of the same table that has nothing but the material: null without a
  // material. False for an appearance that is in no table.
  bool (*reduceToMaterial)(dappAppearance** appearance) = nullptr;
};
extern dotStrokeHooks dotStrokeAppearances;
