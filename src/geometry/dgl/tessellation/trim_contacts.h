// Inside the library: finds out quickly whether trim polygons touch. Nearly all don't.
#pragma once

#include <vector>

struct dglTrimPolygon;

// Whether any two sides of the polygons meet. Neighbouring sides may share their common corner.
bool dglTrimPolygonsMeet(const std::vector<dglTrimPolygon>& polygons);
