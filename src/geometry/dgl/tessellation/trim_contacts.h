// Inside the library: finds out quickly that trim polygons keep away from each other, as nearly all
// do.
#pragma once

#include <vector>

struct dglTrimPolygon;

// Whether any two sides meet, in one polygon or in two, other than neighbours in their common
// corner.
bool dglTrimPolygonsMeet(const std::vector<dglTrimPolygon>& polygons);
