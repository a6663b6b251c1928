// The look of annotation texts, and the functions for writing a text as a name, as a record
// (dvfMarkupText) or as strokes.
#pragma once

#include <cstdint>
#include <string>

#include "host/interface/zem.h"

struct dotText;
struct dtarnFile;
struct dvfMarkup;

// How the text of an annotation looks. dtarnFileSetupAnnotation (setup.h) reads this from the text
// style in the host.
struct dtarnTextProps {
  double angle = 0;     // in degrees, in the plane
  double height = 1;    // of a character's cell, in model units; letters fill 3/5
  double width = 0.64;  // of a cell
  double lineSpacing = 0.5;
  char horizontal = 0;     // 'l', 'c', 'r'; 0: not set
  char vertical = 0;       // 't', 'c', 'b'; 0: not set
  std::string styleCodes;  // codes for underlined and slanted text
  bool isMirrored = false;
};

constexpr double kTextWidth = 0.64;  // width of a cell, relative to its height

// In the output, the height of a text is that of a character's cell, the rectangle that is reserved
// for one character. The cell is higher than the text height that the host gives. These are the
// ratios of the two, for texts in the model and for texts on the screen.
constexpr double kPlanarTextFactor = 1.5384615384615383;
constexpr double kScreenTextFactor = 1.2307692307692308;

// Returns the text with codes in front of it that express the properties, such as its
// justification.
std::string dtarnTextPropsFormatCodes(const dtarnTextProps& props, const std::string& text);

// Gives the direction in which the text runs (`xAxis`) and its upward direction (`yAxis`). They are
// unit vectors if the axes of `frame` are.
void dtarnTextPropsGetAxes(const dtarnTextProps& props, const ZemPlaneFrame& frame, double xAxis[3],
                           double yAxis[3]);

// Turns the two axes of a text in their plane by an angle, from x towards y. This also works if the
// text is mirrored.
void dtarnTextTurnAxes(double degrees, double xAxis[3], double yAxis[3]);

// Returns which point of a text's outline lies at the position of the text. This depends on the
// justification. The codes 1 to 9 count the nine points in columns, from the top left.
uint32_t dtarnTextPropsGetAnchor(const dtarnTextProps& props);

// Draws a text into the mesh of an annotation in a plane or on the screen. `corner` is the top left
// corner of the text. `along` has the length of a character's width, `up` that of its height. All
// three are in the coordinates of the model or, for an annotation on the screen, relative to its
// point. Returns null when the corner isn't finite.
dotText* dtarnMarkupDrawText(dtarnFile* job, dvfMarkup* markup, const std::string& text,
                             const double corner[3], const double along[3], const double up[3]);

struct dtarnTextSize {
  double width, height;
};
// Returns the size of a text. `width` and `height` are those of a single character.
dtarnTextSize dtarnTextMeasure(const std::string& text, double width, double height);
