// A section through the model in an author state (a saved presentation of the model): the model is
// cut by a plane, or by a sketch that is extruded.
#pragma once

#include <cstdint>

struct dvfStateNode;

enum dvfSectionType : uint8_t { DVF_SECTION_PLANE = 0, DVF_SECTION_OFFSET = 1 };

enum dvfSectionFlag : uint8_t {
  DVF_SECTION_SELF = 0x1,      // cuts the component itself; initially set
  DVF_SECTION_CHILDREN = 0x2,  // cuts everything below the component; initially set
  DVF_SECTION_UNCAPPED = 0x10,
  DVF_SECTION_ONE_SIDED = 0x20,
  DVF_SECTION_FLIPPED = 0x40,
};

struct dvfSectionPolyline {
  dvfSectionPolyline* next;
  dvfSectionPolyline* previous;
  double (*points)[2];
  int32_t count;
};

struct dvfSection {
  dvfSection* next;
  dvfSection* previous;
  dvfStateNode* owner;
  char* name;
  double point[3];
  double xAxis[3];
  double yAxis[3];
  dvfSectionPolyline* sketch;  // only for offset sections; in the plane's coordinates
  uint8_t type;                // DVF_SECTION_PLANE or DVF_SECTION_OFFSET
  uint8_t flags;
};

dvfSection* dvfSectionCreate();
void dvfSectionDelete(dvfSection* section);
void dvfSectionDetach(dvfSection* section);
void dvfSectionSetName(dvfSection* section, const char* name);
void dvfStateNodeAddSection(dvfStateNode* node, dvfSection* section);

// A section cuts the model, so that its inside can be seen. Copies the name, the plane and all
// other data of a section to `target`, which stays in its list.
void dvfSectionCopy(const dvfSection* source, dvfSection* target);

// A section can cut the model along a sketch, a line with corners, instead of a plane. Adds a line
// to this sketch. If it starts exactly where the last line ended, both become part of the same
// polyline.
void dvfSectionAddSegment(dvfSection* section, const double from[2], const double to[2]);
