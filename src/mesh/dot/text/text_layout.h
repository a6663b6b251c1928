// Inside the library: declarations shared by the sources for layout and drawing of texts.
#pragma once

struct dotTextNode;

// Length of the pointed or round end of a frame, relative to the frame's height.
constexpr float kPointedEnd = 0.5f;
constexpr float kRoundEnd = 0.3f;

// Returns how far the top of a character is shifted to the right, relative to its height; 0 if
// upright.
float dotTextSlant(const dotTextNode* node);

// Returns by how much symbols must be wider than letters to get square cells, relative to the width
// of a letter: 0.5 for letters of 2 x 3. `width` and `height` are those of a letter's cell.
float dotTextSymbolWidening(float width, float height);
