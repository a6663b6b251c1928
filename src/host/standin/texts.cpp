// Text styles.

#include "host/standin/annotations.h"

using namespace host;

namespace {

const TextStyle& styleOf(ZemTextStyle handle) {
  return **reinterpret_cast<const TextStyle* const*>(handle);
}

}  // namespace

ZemStatus host::handOutStyle(const TextStyle* style, ZemTextStyle* handle) {
  if (!style) return ZEM_TK_E_NOT_FOUND;
  *handle = reinterpret_cast<ZemTextStyle>(handOutOne(style));
  return ZEM_TK_NO_ERROR;
}

namespace serve {

#define SERVE_STYLE(name, type, member) \
  int name(ZemTextStyle style, type* value) { return answerIf(styleOf(style).member, value); }
SERVE_STYLE(ZemTextStyleColorGet, ZemColor, color)
SERVE_STYLE(ZemTextStyleJustificationGet, int, justification)
SERVE_STYLE(ZemTextStyleVerticalJustificationGet, int, vertical)
SERVE_STYLE(ZemTextStyleLineSpacingGet, double, spacing)
SERVE_STYLE(ZemTextStyleHeightGet, double, height)
SERVE_STYLE(ZemTextStyleAngleGet, double, angle)
SERVE_STYLE(ZemTextStyleSlantAngleGet, double, slant)
SERVE_STYLE(ZemTextStyleUnderlineGet, int, isUnderlined)
SERVE_STYLE(ZemTextStyleMirrorGet, int, isMirrored)
#undef SERVE_STYLE

int ZemTextStyleFontTitleGet(ZemTextStyle style, char16_t* font, char16_t* fontStyle) {
  if (styleOf(style).font.empty()) return ZEM_TK_E_NOT_FOUND;
  if (int status = copyText(styleOf(style).font, font, ZEM_NAME_SIZE)) return status;
  return copyText(styleOf(style).fontStyle, fontStyle, ZEM_NAME_SIZE);
}

int ZemTextStyleFree(ZemTextStyle* style) {
  giveBack(*style);
  *style = nullptr;
  return ZEM_TK_NO_ERROR;
}

int ZemTextFontDefaultIdGet(ZemMdl, int* id) { return answer(0, id); }

int ZemTextFontNameGet(ZemMdl, int, char16_t* name) {
  return copyText("font", name, ZEM_NAME_SIZE);
}

}  // namespace serve
