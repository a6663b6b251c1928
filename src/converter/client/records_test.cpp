#include "converter/client/records.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>
#include <vector>

TEST(Records, ParameterValuesKeepTheirType) {
  ZemParamvalue value = {};
  int32_t integer = 70000;
  EXPECT_EQ(ZemParamvalueSet(&value, &integer, ZEM_PARAM_NOTE_ID), ZEM_TK_NO_ERROR);

  int32_t result = 0;
  EXPECT_EQ(ZemParamvalueValueGet(&value, ZEM_PARAM_INTEGER, &result), ZEM_TK_BAD_INPUTS);
  EXPECT_EQ(ZemParamvalueValueGet(&value, ZEM_PARAM_NOTE_ID, &result), ZEM_TK_NO_ERROR);
  EXPECT_EQ(result, 70000);

  for (int type : {49, 55, 56, 58}) {
    EXPECT_EQ(ZemParamvalueSet(&value, &integer, type), ZEM_TK_BAD_INPUTS);
  }
  EXPECT_EQ(value.type, ZEM_PARAM_NOTE_ID);
  EXPECT_EQ(ZemParamvalueSet(&value, nullptr, ZEM_PARAM_DOUBLE), ZEM_TK_BAD_INPUTS);
  EXPECT_EQ(ZemParamvalueSet(&value, nullptr, ZEM_PARAM_VOID), ZEM_TK_NO_ERROR);
}

TEST(Records, ATooLongParameterTextIsCut) {
  ZemParamvalue value;
  std::u16string text(200, u'x');
  char16_t line[ZEM_LINE_SIZE];
  ZemParamvalueSet(&value, text.c_str(), ZEM_PARAM_STRING);
  ZemParamvalueValueGet(&value, ZEM_PARAM_STRING, line);
  EXPECT_EQ(std::u16string(line), text.substr(0, ZEM_LINE_SIZE - 1));
}

TEST(Records, WideTextCopiesWhatTheSourceHas) {
  const struct {
    const char* name;
    int count;
    int status;
    const char16_t* result;
  } cases[] = {
      {"all", -1, ZEM_TK_NO_ERROR, u"abc"},
      {"a part", 2, ZEM_TK_NO_ERROR, u"ab"},
      {"more than there is", 4, ZEM_TK_BAD_INPUTS, u"######"},
      {"below -1", -2, ZEM_TK_BAD_INPUTS, u"######"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    char16_t text[8] = u"######";
    EXPECT_EQ(ZemWstringCopy(u"abc", text, c.count), c.status);
    EXPECT_EQ(std::u16string(text), c.result);
  }
  char16_t text[16] = u"Größe ";
  ZemWstringConcatenate(u"ÉTÉ", text, 2);
  EXPECT_EQ(std::u16string(text), u"Größe ÉT");
  ZemWstringToLower(text, text);
  EXPECT_EQ(std::u16string(text), u"größe ét");
  ZemWstringToUpper(text, text);
  EXPECT_EQ(std::u16string(text), u"GRÖßE ÉT");
}

TEST(Records, RepresentationItemsNameAPathOrAThing) {
  const struct {
    const char* name;
    int pathLength, itemId;
    bool hasIds;
    int status;
    int storedLength;
  } cases[] = {
      {"a component", 2, -1, true, ZEM_TK_NO_ERROR, 2},
      {"a thing", -1, 7, false, ZEM_TK_NO_ERROR, -1},
      {"neither", -1, -1, false, ZEM_TK_BAD_INPUTS, 99},
      {"path too long", 26, -1, true, ZEM_TK_BAD_INPUTS, 99},
      {"negative path", -3, -1, true, ZEM_TK_BAD_INPUTS, 99},
      {"length without ids", 2, -1, false, ZEM_TK_NO_ERROR, 0},
  };
  const int ids[25] = {40, 7};
  ZemSimprepAction action;
  ZemSimprepActionInit(ZEM_SIMPREP_INCLUDE, nullptr, &action);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    ZemSimprepdataItem item = {};
    item.pathLength = 99;
    EXPECT_EQ(
        ZemSimprepdataitemInit(c.hasIds ? ids : nullptr, c.pathLength, c.itemId, &action, &item),
        c.status);
    EXPECT_EQ(item.pathLength, c.storedLength);
    if (c.status != ZEM_TK_NO_ERROR) continue;
    EXPECT_EQ(item.itemId, c.itemId);
    EXPECT_EQ(item.action.type, ZEM_SIMPREP_INCLUDE);
    EXPECT_EQ(item.path[1], c.hasIds ? 7 : 0);
  }
}

TEST(Records, CurveDataIsReadByItsOwnKind) {
  ZemCurvedata curve = {};
  curve.type = 0x100 | ZEM_CURVE_LINE;  // only the low byte counts
  curve.line.end2[0] = 5;
  int type = 0;
  double end[3] = {};
  ZemCurvedataTypeGet(&curve, &type);
  EXPECT_EQ(type, ZEM_CURVE_LINE);
  EXPECT_EQ(ZemLinedataGet(&curve, nullptr, end), ZEM_TK_NO_ERROR);
  EXPECT_EQ(end[0], 5);
  EXPECT_EQ(ZemArrowdataGet(&curve, nullptr, end), ZEM_TK_INVALID_TYPE);
  EXPECT_EQ(ZemPointdataGet(nullptr, end), ZEM_TK_BAD_INPUTS);
}
