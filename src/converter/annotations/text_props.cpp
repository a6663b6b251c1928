#include "converter/annotations/text_props.h"

#include <charconv>
#include <cmath>
#include <iterator>

#include "converter/annotations/text_codes.h"
#include "geometry/dmd/quaternion.h"

namespace {

// The first four characters of the number, in every locale: "0.32".
std::string shortened(double number) {
  char text[32];
  const auto end = std::to_chars(text, std::end(text), number, std::chars_format::fixed, 6);
  return end.ec == std::errc() ? std::string(text, end.ptr).substr(0, 4) : "0.32";
}

}  // namespace

std::string dtarnTextPropsFormatCodes(const dtarnTextProps& props, const std::string& text) {
  constexpr float kSpacingOfCells = 0.65f;  // cells are higher than the host's texts
  std::string codes = kCodeStart;
  if (props.lineSpacing != 0) {
    codes += "%LS{" + shortened(props.lineSpacing * kSpacingOfCells) + "}";
  }
  if (props.horizontal && props.horizontal != 'l') codes += std::string("%1j") + props.horizontal;
  return codes + props.styleCodes + text;
}

void dtarnTextPropsGetAxes(const dtarnTextProps& props, const ZemPlaneFrame& frame, double xAxis[3],
                           double yAxis[3]) {
  for (int i = 0; i < 3; i++) {
    xAxis[i] = frame.xAxis[i];
    yAxis[i] = frame.yAxis[i];
  }
  if (props.angle != 0) {
    double turn[4];
    dmdQuaternionFromVector(turn, frame.normal, props.angle * M_PI / 180);
    dmdQuaternionRotatePoint(xAxis, xAxis, turn);
    dmdQuaternionRotatePoint(yAxis, yAxis, turn);
  }
  if (!props.isMirrored) return;
  for (int i = 0; i < 3; i++) xAxis[i] = -xAxis[i];
}

uint32_t dtarnTextPropsGetAnchor(const dtarnTextProps& props) {
  const uint32_t column = props.horizontal == 'c' ? 1 : props.horizontal == 'r' ? 2 : 0;
  const uint32_t row = props.vertical == 'c' ? 1 : props.vertical == 'b' ? 2 : 0;
  return 1 + 3 * column + row;
}
