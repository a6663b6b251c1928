// The look of annotation texts, and the functions for writing a text as a name, as a record
// (dvfMarkupText) or as strokes.
#pragma once

#include <cstdint>
#include <string>

#include "host/interface/zem.h"

struct dotText;
struct dtarnFile;
struct dvfMarkup;

// dtarnFileSetupAnnotation (setup.h) takes these properties from the annotation's text style.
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

// Factors from the host's text heights to the heights of cells, in the model and on the screen.
constexpr double kPlanarTextFactor = 1.5384615384615383;
constexpr double kScreenTextFactor = 1.2307692307692308;

// Returns the text, preceded by codes that express the properties.
std::string dtarnTextPropsFormatCodes(const dtarnTextProps& props, const std::string& text);

// Gives the directions along the text and up. They are unit vectors if the frame's axes are.
void dtarnTextPropsGetAxes(const dtarnTextProps& props, const ZemPlaneFrame& frame, double xAxis[3],
                           double yAxis[3]);

// Turns the axes by an angle, from x towards y. That is also right for mirrored axes.
void dtarnTextTurnAxes(double degrees, double xAxis[3], double yAxis[3]);

// Returns the anchor of a text as dvfMarkupText has it: 1 to 9, in columns from the left, each from
// the top down.
uint32_t dtarnTextPropsGetAnchor(const dtarnTextProps& props);

// Adds a text to the meshes of a markup that is planar or on the screen. `corner` is the top left
// corner; `along` and `up` are as long as a character's cell. All three are in the coordinates of
// the model or of the screen's markup. Returns null when the corner isn't finite.
dotText* dtarnMarkupDrawText(dtarnFile* job, dvfMarkup* markup, const std::string& text,
                             const double corner[3], const double along[3], const double up[3]);

struct dtarnTextSize {
  double width, height;
};
// Returns the size of a text whose characters have this width and height.
dtarnTextSize dtarnTextMeasure(const std::string& text, double width, double height);
