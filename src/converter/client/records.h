// Functions of the host interface that work without calling the host: UTF-16 text, parameter
// values, items of simplified representations, and curve data. They use the caller's records,
// allocate no memory and return a ZemStatus. It is ZEM_TK_BAD_INPUTS if a required record or output
// is null.
#pragma once

#include "host/interface/zem.h"

// ---- Text

// Convert between UTF-8 and UTF-16. They return the destination, or null if an argument is null.
// The destination must be large enough for the whole text; plat::ToUtf8 and plat::ToUtf16
// (platform/plat/text.h) don't have this restriction.
char16_t* ZemStringToWstring(char16_t* destination, const char* source);
char* ZemWstringToString(char* destination, const char16_t* source);

int ZemWstringLengthGet(const char16_t* text, int* length);
// Compares the first `count` characters, or the whole texts if `count` is -1. `result` is negative,
// 0 or positive.
int ZemWstringCompare(const char16_t* a, const char16_t* b, int count, int* result);
// Copy or append the first `count` characters, or the whole text if `count` is -1. They fail if
// `count` exceeds the length of the source.
int ZemWstringCopy(const char16_t* source, char16_t* destination, int count);
int ZemWstringConcatenate(const char16_t* source, char16_t* destination, int count);
int ZemWstringToUpper(const char16_t* source, char16_t* destination);
int ZemWstringToLower(const char16_t* source, char16_t* destination);

// ---- Parameter values

// `data` points to a value whose type depends on `type`: double, UTF-16 text, int32_t, int16_t
// (boolean) or int32_t (id of a note).
int ZemParamvalueSet(ZemParamvalue* value, const void* data, int type);
// Copies a value to `data`. Returns ZEM_TK_BAD_INPUTS if the value has another type. For a text
// `data` must have room for ZEM_LINE_SIZE characters.
int ZemParamvalueValueGet(const ZemParamvalue* value, int type, void* data);
int ZemParamvalueTypeGet(const ZemParamvalue* value, int* type);
bool ZemParamvalueTypeIsValid(int type);

// ---- Simplified representations

// `data` points to 128 bytes or is null.
int ZemSimprepActionInit(int type, const void* data, ZemSimprepAction* action);
// Fills an item that refers to a component by its path, or to another item by `itemId` if
// `pathLength` is -1. `ids` must be an array of 25 elements, of which the first `pathLength` are
// used.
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

// The getters return ZEM_TK_INVALID_TYPE for a curve of another type, and ignore null outputs.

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
