// Text styles.

#include "host/standin/annotations.h"

using namespace host;

namespace {

const TextStyle& styleOf(ZemTextStyle handle) {
  return **reinterpret_cast<const TextStyle* const*>(handle);
}

// What a style leaves open has no answer.
template <class From, class To>
int answerIf(const std::optional<From>& value, To* result) {
  if (!value) return ZEM_TK_E_NOT_FOUND;
  *result = *value;
  return ZEM_TK_NO_ERROR;
}

}  // namespace

int host::handOutStyle(const TextStyle* style, ZemTextStyle* handle) {
  if (!style) return ZEM_TK_E_NOT_FOUND;
  *handle = reinterpret_cast<ZemTextStyle>(handOutOne(style));
  return ZEM_TK_NO_ERROR;
}

namespace serve {

int ZemTextStyleColorGet(ZemTextStyle style, ZemColor* color) {
  return answerIf(styleOf(style).color, color);
}
int ZemTextStyleJustificationGet(ZemTextStyle style, int* justification) {
  return answerIf(styleOf(style).justification, justification);
}
int ZemTextStyleVerticalJustificationGet(ZemTextStyle style, int* justification) {
  return answerIf(styleOf(style).vertical, justification);
}
int ZemTextStyleLineSpacingGet(ZemTextStyle style, double* factor) {
  return answerIf(styleOf(style).spacing, factor);
}
int ZemTextStyleHeightGet(ZemTextStyle style, double* height) {
  return answerIf(styleOf(style).height, height);
}
int ZemTextStyleAngleGet(ZemTextStyle style, double* degrees) {
  return answerIf(styleOf(style).angle, degrees);
}
int ZemTextStyleSlantAngleGet(ZemTextStyle style, double* degrees) {
  return answerIf(styleOf(style).slant, degrees);
}
int ZemTextStyleUnderlineGet(ZemTextStyle style, int* flag) {
  return answerIf(styleOf(style).isUnderlined, flag);
}
int ZemTextStyleMirrorGet(ZemTextStyle style, int* flag) {
  return answerIf(styleOf(style).isMirrored, flag);
}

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
