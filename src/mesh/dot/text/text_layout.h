// Inside the library: what the sources of the text layout share.
#pragma once

struct dotTextNode;

// How far a frame's outline tapers at a pointed (or a round) end: parts of its height.
constexpr float kPointedEnd = 0.5f;
constexpr float kRoundEnd = 0.3f;

// How far a character leans to the right, as a part of its height; 0 for an upright one.
float dotTextSlant(const dotTextNode* node);

// By how much symbols are wider than letters in cells of this size, so that they get square ones.
float dotTextSymbolWidening(float width, float height);
