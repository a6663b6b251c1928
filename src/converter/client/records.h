// Functions of the host interface that the plug-in answers itself: wide text, parameter values,
// representation items and curve data. They work on the caller's records, allocate nothing and
// answer a ZemStatus; ZEM_TK_BAD_INPUTS for a null record or output that they need.
#pragma once

#include "host/interface/zem.h"

// ---- Text

// UTF-8 to UTF-16 and back. The destination is answered, or null when an argument is null. It must
// have room for the whole text: plat::ToUtf8 and plat::ToUtf16 (platform/plat/text.h) need no such
// promise.
char16_t* ZemStringToWstring(char16_t* destination, const char* source);
char* ZemWstringToString(char* destination, const char16_t* source);

int ZemWstringLengthGet(const char16_t* text, int* length);
// Compares `count` characters, or all for -1. The result is below, equal to or above 0.
int ZemWstringCompare(const char16_t* a, const char16_t* b, int count, int* result);
// Copies or appends `count` characters, or all for -1; more than the source has are refused.
int ZemWstringCopy(const char16_t* source, char16_t* destination, int count);
int ZemWstringConcatenate(const char16_t* source, char16_t* destination, int count);
int ZemWstringToUpper(const char16_t* source, char16_t* destination);
int ZemWstringToLower(const char16_t* source, char16_t* destination);

// ---- Parameter values

// `data` points at a double, wide text, int32_t, int16_t (boolean) or int32_t (note id), by the
// type.
int ZemParamvalueSet(ZemParamvalue* value, const void* data, int type);
// ZEM_TK_BAD_INPUTS when the value is of another type. Wide text needs room for ZEM_LINE_SIZE
// characters.
int ZemParamvalueValueGet(const ZemParamvalue* value, int type, void* data);
int ZemParamvalueTypeGet(const ZemParamvalue* value, int* type);
bool ZemParamvalueTypeIsValid(int type);

// ---- Simplified representations

// `data` is 128 bytes or null.
int ZemSimprepActionInit(int type, const void* data, ZemSimprepAction* action);
// An item names a component by `ids` (a table of 25, of which `pathLength` count), or with the
// length -1 a thing by `itemId`.
int ZemSimprepdataitemInit(const int* ids, int pathLength, int itemId,
                           const ZemSimprepAction* action, ZemSimprepdataItem* item);
int ZemSimprepdataNameGet(const ZemSimprepdata* data, char16_t* name);
int ZemSimprepdataNameSet(ZemSimprepdata* data, const char16_t* name);
int ZemSimprepdataIsTemporaryGet(const ZemSimprepdata* data, int* isTemporary);
int ZemSimprepdataIsTemporarySet(ZemSimprepdata* data, int isTemporary);
int ZemSimprepdataDefaultActionGet(const ZemSimprepdata* data, int* action);
int ZemSimprepdataDefaultActionSet(ZemSimprepdata* data, int action);
int ZemSimprepdataitemsVisit(const ZemSimprepdata* data, ZemSimprepdataItemFilter filter,
                             ZemSimprepdataItemAction action, void* callerData);

// ---- Curve data

// The getters answer ZEM_TK_INVALID_TYPE for a curve of another kind and skip null outputs.

int ZemCurvedataTypeGet(const ZemCurvedata* curve, int* type);
int ZemPointdataGet(const ZemCurvedata* curve, double point[3]);
int ZemLinedataGet(const ZemCurvedata* curve, double end1[3], double end2[3]);
int ZemArrowdataGet(const ZemCurvedata* curve, double end1[3], double end2[3]);
int ZemArcdataGet(const ZemCurvedata* curve, double vector1[3], double vector2[3], double origin[3],
                  double* startAngle, double* endAngle, double* radius);
int ZemCircledataGet(const ZemCurvedata* curve, double centre[3], double axis[3], double* radius);
int ZemEllipsedataGet(const ZemCurvedata* curve, double centre[3], double xAxis[3],
                      double normal[3], double* xRadius, double* yRadius, double* startAngle,
                      double* endAngle);
