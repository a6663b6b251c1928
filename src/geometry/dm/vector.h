// Vectors of `count` floats.
#pragma once

// Returns 0 when all elements differ by at most `tolerance`, else -1. With a tolerance of 0, all
// vectors count as different.
int dmVectorEqualAbs(const float* a, const float* b, int count, float tolerance);

// Returns 0 when the distance between the vectors is at most `tolerance` times the longer one's
// length, or times 1 when both are shorter than 1. Otherwise returns -1.
int dmVectorEqualRel(const float* a, const float* b, int count, float tolerance);

float dmVectorLength(const float* vector, int count);  // 0 for null
float dmVectorLengthSquared(const float* vector, int count);

float dmMax2(float a, float b);
float dmMax3(float a, float b, float c);
int dmMaxIndex3(const float values[3]);  // index of the greatest; among equals 1 before 0 before 2
