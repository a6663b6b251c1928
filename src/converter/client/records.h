// Functions of the host interface that work without calling the host: UTF-16 text, parameter
// values, items of simplified representations, and curve data. They use the caller's records,
// allocate no memory and return a ZemStatus. It is ZEM_TK_BAD_INPUTS if a required record or output
// is null. Functions without a caller here are for programs outside the repository.
#pragma once

#include "host/interface/zem.h"

// ---- Text

// Both functions convert a text, the first one from UTF-8 to UTF-16 and the second one back. They
// return `destination`, or null if an argument is null. `destination` must be large enough for the
// whole text. plat::ToUtf8 and plat::ToUtf16 (platform/plat/text.h) don't have this restriction.
char16_t* ZemStringToWstring(char16_t* destination, const char* source);
char* ZemWstringToString(char* destination, const char16_t* source);

int ZemWstringLengthGet(const char16_t* text, int* length);
// Compares the first `count` characters of two texts, or the whole texts if `count` is -1. Sets
// `result` to a negative number if `a` comes first, to 0 if they are equal, and to a positive
// number if `b` comes first. Returns 0, or ZEM_TK_BAD_INPUTS if an argument is invalid.
int ZemWstringCompare(const char16_t* a, const char16_t* b, int count, int* result);
// ZemWstringCopy copies the first `count` characters of a text to `destination`, and
// ZemWstringConcatenate appends them to the text there. If `count` is -1, they take the whole text.
// `destination` must be large enough. Both return 0, or an error if `count` exceeds the length of
// the source.
int ZemWstringCopy(const char16_t* source, char16_t* destination, int count);
int ZemWstringConcatenate(const char16_t* source, char16_t* destination, int count);
int ZemWstringToUpper(const char16_t* source, char16_t* destination);
int ZemWstringToLower(const char16_t* source, char16_t* destination);

// ---- Parameter values

// Sets a parameter value. `data` points to a value whose C++ type depends on `type`: double, UTF-16
// text, int32_t, int16_t (boolean) or int32_t (id of a note). Returns 0, or an error if an argument
// is invalid.
int ZemParamvalueSet(ZemParamvalue* value, const void* data, int type);
// Copies a parameter value to `data`. For a text, `data` must have room for ZEM_LINE_SIZE
// characters. Returns 0, or ZEM_TK_BAD_INPUTS if the value doesn't have this type.
int ZemParamvalueValueGet(const ZemParamvalue* value, int type, void* data);
int ZemParamvalueTypeGet(const ZemParamvalue* value, int* type);
bool ZemParamvalueTypeIsValid(int type);

// ---- Simplified representations

// A simplified representation shows an assembly without some of its components. Fills `action`,
// which tells what happens to one component. `type` is the kind of action, such as
// ZEM_SIMPREP_EXCLUDE, which hides the component. `data` points to 128 bytes whose meaning depends
// on `type`, or is null for zeros. Returns 0, or ZEM_TK_BAD_INPUTS if `action` is null.
int ZemSimprepActionInit(int type, const void* data, ZemSimprepAction* action);
// A simplified representation shows an assembly without some of its components. This function fills
// one of its rules. The rule is for the component with the path `ids` or, if `pathLength` is -1,
// for the item `itemId`. `ids` must be an array of 25 elements, of which the first `pathLength` are
// used. Returns 0, or ZEM_TK_BAD_INPUTS if an argument is invalid.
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

// The functions below read curve records. They return ZEM_TK_INVALID_TYPE if the curve has another
// type than the function's name says. An output that the caller doesn't need may be null.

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
