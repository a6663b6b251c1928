// What the sources of the text layout share.
#pragma once

#include <cstdint>

// Of the character that was placed last, in any text: frames that touch an arrow go by it.
extern float dotLastSymbolWidth;

// How far a frame's outline tapers at a pointed (or a round) end: parts of its height.
constexpr float kPointedEnd = 0.5f;
constexpr float kRoundEnd = 0.3f;

// By how much symbols are wider than letters in cells of this size, so that they get square ones.
float dotTextSymbolWidening(float width, float height);

constexpr uint32_t kReportTexts = 0x10;  // flag of the monitor module "dot"
