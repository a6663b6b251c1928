// Vectors of `count` floats.
#pragma once

// 0 when equal, else -1. A tolerance of 0 finds every two vectors different.
int dmVectorEqualAbs(const float* a, const float* b, int count, float tolerance);

// The tolerance is a part of the longer vector's length, or of 1 when both are shorter.
int dmVectorEqualRel(const float* a, const float* b, int count, float tolerance);

float dmVectorLength(const float* vector, int count);  // 0 for null
float dmVectorLengthSquared(const float* vector, int count);

float dmMax2(float a, float b);
float dmMax3(float a, float b, float c);
int dmMaxIndex3(const float values[3]);  // of the greatest; among equals 1 before 0 before 2
