// Vectors of `count` floats.
#pragma once

// Compares two vectors element by element. Returns 0 when all elements differ by at most
// `tolerance`, else -1. The tolerance must be above 0; with 0, the result is always -1.
int dmVectorEqualAbs(const float* a, const float* b, int count, float tolerance);

// Compares two vectors by their distance. Returns 0 when it is at most `tolerance` times the longer
// one's length, or `tolerance` itself when both are shorter than 1. Otherwise returns -1.
int dmVectorEqualRel(const float* a, const float* b, int count, float tolerance);

float dmVectorLength(const float* vector, int count);  // 0 for null
float dmVectorLengthSquared(const float* vector, int count);

float dmMax2(float a, float b);
float dmMax3(float a, float b, float c);
int dmMaxIndex3(const float values[3]);  // index of the greatest; among equals 1 before 0 before 2
