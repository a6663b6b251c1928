// How the text of an annotation looks, and what follows for the three ways to write it: a name, a
// record (dvfMarkupText) or strokes.
#pragma once

#include <cstdint>
#include <string>

#include "host/interface/zem.h"

struct dotText;
struct dtarnFile;
struct dvfMarkup;

// By the set-up (setup.h), from the annotation's text style.
struct dtarnTextProps {
  double angle = 0;   // in degrees, in the plane
  double height = 1;  // of a character's cell, in model units; letters fill three fifths of it
  double width = 0.64;
  double lineSpacing = 0.5;
  char horizontal = 0;     // 'l', 'c', 'r'; 0 left open
  char vertical = 0;       // 't', 'c', 'b'; 0 left open
  std::string styleCodes;  // underline and slant
  bool isMirrored = false;
};

constexpr double kTextWidth = 0.64;  // of a cell, as a part of its height

// From the host's text heights to cells, in space and on the screen.
constexpr double kPlanarTextFactor = 1.5384615384615383;
constexpr double kScreenTextFactor = 1.2307692307692308;

// The text with codes in front that say the same as the properties.
std::string dtarnTextPropsFormatCodes(const dtarnTextProps& props, const std::string& text);

// The directions along and up, of length 1 in a frame with such axes.
void dtarnTextPropsGetAxes(const dtarnTextProps& props, const ZemPlaneFrame& frame, double xAxis[3],
                           double yAxis[3]);

// From x towards y, which also holds in a mirror.
void dtarnTextTurnAxes(double degrees, double xAxis[3], double yAxis[3]);

// As in dvfMarkupText: 1 to 9, columns from the left, each from the top down.
uint32_t dtarnTextPropsGetAnchor(const dtarnTextProps& props);

// The text as strokes in the meshes of a planar markup or one on the screen. `corner` is its top left
// one, the axes are a character long; both in the model, or in the screen's frame. Null when the
// corner isn't finite.
dotText* dtarnMarkupDrawText(dtarnFile* job, dvfMarkup* markup, const std::string& text,
                             const double corner[3], const double along[3], const double up[3]);

// How wide and high it is then, in characters of this size.
struct dtarnTextSize {
  double width, height;
};
dtarnTextSize dtarnTextMeasure(const std::string& text, double width, double height);
