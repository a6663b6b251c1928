/*
 * Reads, writes and compares strings and records in memory that the caller provides: wide strings,
 * parameter values, simplified representations and curve data. The functions check their arguments
 * first and answer ZEM_TK_BAD_INPUTS before they write, except that two getters store a substitute
 * number when the record is null. The getters for curves go through `checkType`, which tells a
 * null record from one of another kind, and then through small copy functions that skip null
 * outputs. Output buffers carry no size, so the caller must provide enough room.
 */
#include "converter/client/records.h"

#include <cstring>

#include "converter/client/host.h"
#include "toolkit/text/convert.h"
#include "toolkit/text/wide.h"
#include "toolkit/unicode/classes.h"

namespace {

// Tells whether `count` characters can be taken from `text`, where -1 means the whole of it. For a
// text of three characters, -1 and 0 to 3 are accepted, and 4 is refused because it would reach
// past the terminator. Values below -1 must be excluded before the cast, which would make them
// huge.
bool isPartOf(int count, const char16_t* text) {
  return count >= -1 && (count == -1 || static_cast<size_t>(count) <= wstrlen(text));
}

// Compares only the low 8 bits of the type, as ZemCurvedataTypeGet does.
ZemStatus checkType(const ZemCurvedata* curve, int type) {
  if (!curve) return ZEM_TK_BAD_INPUTS;
  return (curve->type & 0xFF) == type ? ZEM_TK_NO_ERROR : ZEM_TK_INVALID_TYPE;
}

void copyPoint(const double from[3], double to[3]) {
  // The size comes from the type ZemPoint3d because `to` is a pointer here, despite its brackets,
  // and its own size would be that of an address.
  if (to) memcpy(to, from, sizeof(ZemPoint3d));
}

void copyValue(double from, double* to) {
  if (to) *to = from;
}

ZemStatus getEnds(const ZemCurvedata* curve, int type, double end1[3], double end2[3]) {
  // Any status other than 0 ends the function before an output is touched.
  if (ZemStatus status = checkType(curve, type)) return status;
  copyPoint(curve->line.end1, end1);
  copyPoint(curve->line.end2, end2);
  return ZEM_TK_NO_ERROR;
}

// Reads a number from a field of `data`. If `data` is null, stores `missing` instead and returns
// ZEM_TK_BAD_INPUTS.
ZemStatus getNumber(const ZemSimprepdata* data, int32_t ZemSimprepdata::*field, int missing,
                    int* number) {
  // Checked first, because even without `data` a number is stored.
  if (!number) return ZEM_TK_BAD_INPUTS;
  *number = data ? data->*field : missing;
  return data ? ZEM_TK_NO_ERROR : ZEM_TK_BAD_INPUTS;
}

}  // namespace

// ---- Text

char16_t* ZemStringToWstring(char16_t* destination, const char* source) {
  if (!destination || !source) return nullptr;
  return str_to_wstr(destination, source);
}

char* ZemWstringToString(char* destination, const char16_t* source) {
  if (!destination || !source) return nullptr;
  return wstr_to_str(destination, source);
}

int ZemWstringLengthGet(const char16_t* text, int* length) {
  if (!text || !length) return ZEM_TK_BAD_INPUTS;
  *length = static_cast<int>(wstrlen(text));
  return ZEM_TK_NO_ERROR;
}

int ZemWstringCompare(const char16_t* a, const char16_t* b, int count, int* result) {
  // A count beyond the end of a text is allowed here, unlike in ZemWstringCopy; only values below
  // -1 are refused.
  if (!a || !b || !result || count < -1) return ZEM_TK_BAD_INPUTS;
  *result = count == -1 ? wstrcmp(a, b) : wstrncmp(a, b, count);
  return ZEM_TK_NO_ERROR;
}

// Copies the first `count` characters and ends them with a 0: 2 characters of "abc" give "ab".
// `destination` therefore needs room for `count` + 1.
int ZemWstringCopy(const char16_t* source, char16_t* destination, int count) {
  if (!source || !destination) return ZEM_TK_BAD_INPUTS;
  if (!isPartOf(count, source)) return ZEM_TK_BAD_INPUTS;
  // -1 must be replaced by the real length before it serves as a size and an index.
  if (count == -1) count = static_cast<int>(wstrlen(source));
  // The texts may overlap, for example when the beginning of a buffer is cut off in place.
  memmove(destination, source, count * sizeof(char16_t));
  destination[count] = 0;
  return ZEM_TK_NO_ERROR;
}

// Appends by copying to the terminator of `destination`. A wrong `count` is refused in
// ZemWstringCopy before anything is written. A text can also be appended to itself: its length is
// taken before its terminator is overwritten, so "ab" becomes "abab".
int ZemWstringConcatenate(const char16_t* source, char16_t* destination, int count) {
  if (!source || !destination) return ZEM_TK_BAD_INPUTS;
  return ZemWstringCopy(source, destination + wstrlen(destination), count);
}

int ZemWstringToUpper(const char16_t* source, char16_t* destination) {
  if (!source || !destination) return ZEM_TK_BAD_INPUTS;
  btk_wcsupr(source, destination);
  return ZEM_TK_NO_ERROR;
}

int ZemWstringToLower(const char16_t* source, char16_t* destination) {
  if (!source || !destination) return ZEM_TK_BAD_INPUTS;
  btk_wcslwr(source, destination);
  return ZEM_TK_NO_ERROR;
}

// ---- Parameter values

bool ZemParamvalueTypeIsValid(int type) {
  // Relies on the order of the constants: those from ZEM_PARAM_DOUBLE to ZEM_PARAM_NOTE_ID are
  // consecutive kinds of values, and ZEM_PARAM_VOID is accepted separately.
  return (type >= ZEM_PARAM_DOUBLE && type <= ZEM_PARAM_NOTE_ID) || type == ZEM_PARAM_VOID;
}

int ZemParamvalueSet(ZemParamvalue* value, const void* data, int type) {
  if (!value || !ZemParamvalueTypeIsValid(type)) return ZEM_TK_BAD_INPUTS;
  // Only a void value has no data. For it, the switch below does nothing and just the type is
  // stored.
  if (!data && type != ZEM_PARAM_VOID) return ZEM_TK_BAD_INPUTS;
  value->type = type;
  switch (type) {
    case ZEM_PARAM_DOUBLE:
      memcpy(&value->number, data, sizeof(value->number));
      break;
    case ZEM_PARAM_STRING: {
      auto text = static_cast<const char16_t*>(data);
      wstrncpy(value->line, text, ZEM_LINE_SIZE - 1);
      // Needed for a text that fills the line, as `wstrncpy` adds no terminator then. Longer text
      // is cut to ZEM_LINE_SIZE - 1 characters.
      value->line[ZEM_LINE_SIZE - 1] = 0;
      break;
    }
    case ZEM_PARAM_INTEGER:
    case ZEM_PARAM_NOTE_ID:
      memcpy(&value->integer, data, sizeof(value->integer));
      break;
    case ZEM_PARAM_BOOLEAN:
      memcpy(&value->boolean, data, sizeof(value->boolean));
      break;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemParamvalueValueGet(const ZemParamvalue* value, int type, void* data) {
  // The types must be equal, not merely stored alike: a note id can't be read as an integer,
  // although both are kept in `integer`.
  if (!value || !data || value->type != type) return ZEM_TK_BAD_INPUTS;
  switch (type) {
    case ZEM_PARAM_DOUBLE:
      memcpy(data, &value->number, sizeof(value->number));
      break;
    case ZEM_PARAM_STRING:
      // Has no limit of its own; `data` needs room for up to ZEM_LINE_SIZE characters.
      wstrcpy(static_cast<char16_t*>(data), value->line);
      break;
    case ZEM_PARAM_INTEGER:
    case ZEM_PARAM_NOTE_ID:
      memcpy(data, &value->integer, sizeof(value->integer));
      break;
    case ZEM_PARAM_BOOLEAN:
      memcpy(data, &value->boolean, sizeof(value->boolean));
      break;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemParamvalueTypeGet(const ZemParamvalue* value, int* type) {
  if (!value || !type) return ZEM_TK_BAD_INPUTS;
  *type = value->type;
  return ZEM_TK_NO_ERROR;
}

// ---- Simplified representations

int ZemSimprepActionInit(int type, const void* data, ZemSimprepAction* action) {
  if (!action) return ZEM_TK_BAD_INPUTS;
  // Clears the record first, so without `data` its contents are zeros. `data` must not point into
  // the record itself.
  memset(action, 0, sizeof(*action));
  action->type = type;
  // Copies the full size of the field whatever the type is, so `data` must be at least that large.
  if (data) memcpy(action->data, data, sizeof(action->data));
  return ZEM_TK_NO_ERROR;
}

int ZemSimprepdataitemInit(const int* ids, int pathLength, int itemId,
                           const ZemSimprepAction* action, ZemSimprepdataItem* item) {
  const int longest = sizeof(item->path) / sizeof(item->path[0]);
  // An item is given either by a path or, with a length of -1, by its id alone, which then mustn't
  // be -1. With a path, the length may be from 0 to the size of the array, and the id isn't
  // checked.
  bool isValid = pathLength == -1 ? itemId != -1 : pathLength >= 0 && pathLength <= longest;
  if (!isValid || !action) return ZEM_TK_BAD_INPUTS;
  // Without a record to fill, the call only checks the other arguments.
  if (!item) return ZEM_TK_NO_ERROR;
  if (ids) {
    item->pathLength = pathLength;
    // Copies the whole array and not just `pathLength` numbers, so `ids` must be as long as the
    // record's path.
    memcpy(item->path, ids, sizeof(item->path));
  } else {
    // Without `ids` there is no path to store, so a length of 3, for example, becomes 0. -1 is
    // kept, since it marks an item without a path.
    item->pathLength = pathLength == -1 ? -1 : 0;
  }
  item->itemId = itemId;
  item->action = *action;
  return ZEM_TK_NO_ERROR;
}

int ZemSimprepdataNameGet(const ZemSimprepdata* data, char16_t* name) {
  if (!data || !name) return ZEM_TK_BAD_INPUTS;
  // Writes the whole array, not only the characters up to the terminator, so a buffer that just
  // fits the name is too small.
  memcpy(name, data->name, sizeof(data->name));
  return ZEM_TK_NO_ERROR;
}

int ZemSimprepdataNameSet(ZemSimprepdata* data, const char16_t* name) {
  if (!data || !name) return ZEM_TK_BAD_INPUTS;
  wstrncpy(data->name, name, ZEM_NAME_SIZE - 1);
  data->name[ZEM_NAME_SIZE - 1] = 0;
  return ZEM_TK_NO_ERROR;
}

int ZemSimprepdataIsTemporaryGet(const ZemSimprepdata* data, int* isTemporary) {
  // For a null record the caller gets -1 along with the error.
  return getNumber(data, &ZemSimprepdata::isTemporary, -1, isTemporary);
}

int ZemSimprepdataIsTemporarySet(ZemSimprepdata* data, int isTemporary) {
  if (!data) return ZEM_TK_BAD_INPUTS;
  data->isTemporary = isTemporary;
  return ZEM_TK_NO_ERROR;
}

int ZemSimprepdataDefaultActionGet(const ZemSimprepdata* data, int* action) {
  return getNumber(data, &ZemSimprepdata::defaultAction, ZEM_SIMPREP_DEFAULT, action);
}

int ZemSimprepdataDefaultActionSet(ZemSimprepdata* data, int action) {
  if (!data) return ZEM_TK_BAD_INPUTS;
  data->defaultAction = action;
  return ZEM_TK_NO_ERROR;
}

// Calls `action` for the items that `filter` lets through. ZEM_TK_CONTINUE from the filter skips
// an item; any other status is handed to `action`, whose own result then decides: 0 goes on,
// anything else ends the visit and is returned. Without an action, a status from the filter ends
// it likewise.
int ZemSimprepdataitemsVisit(const ZemSimprepdata* data, ZemSimprepdataItemFilter filter,
                             ZemSimprepdataItemAction action, void* callerData) {
  if (!data) return ZEM_TK_BAD_INPUTS;
  int count = 0;
  // If the size can't be obtained, the loop doesn't start and that status is returned. The count
  // is read once, so the callbacks mustn't shorten the array.
  int status = ZemArraySizeGet(data->items, &count);
  for (int i = 0; status == ZEM_TK_NO_ERROR && i < count; i++) {
    const ZemSimprepdataItem* item = &data->items[i];
    if (filter) status = filter(item, callerData);
    if (status == ZEM_TK_CONTINUE) {
      // Resets the status, or the loop condition would end the visit at the first skipped item.
      status = ZEM_TK_NO_ERROR;
    } else if (action) {
      status = action(item, status, callerData);
    }
  }
  return status;
}

// ---- Curve data

int ZemCurvedataTypeGet(const ZemCurvedata* curve, int* type) {
  if (!curve || !type) return ZEM_TK_BAD_INPUTS;
  *type = curve->type & 0xFF;
  return ZEM_TK_NO_ERROR;
}

int ZemPointdataGet(const ZemCurvedata* curve, double point[3]) {
  if (int status = checkType(curve, ZEM_CURVE_POINT)) return status;
  copyPoint(curve->point, point);
  return ZEM_TK_NO_ERROR;
}

int ZemLinedataGet(const ZemCurvedata* curve, double end1[3], double end2[3]) {
  return getEnds(curve, ZEM_CURVE_LINE, end1, end2);
}

int ZemArrowdataGet(const ZemCurvedata* curve, double end1[3], double end2[3]) {
  return getEnds(curve, ZEM_CURVE_ARROW, end1, end2);
}

int ZemArcdataGet(const ZemCurvedata* curve, double vector1[3], double vector2[3], double origin[3],
                  double* startAngle, double* endAngle, double* radius) {
  // The kind is checked before `arc` is read, since these fields mean something only for an arc.
  // Each output may be null, so a caller can ask for the radius alone.
  if (int status = checkType(curve, ZEM_CURVE_ARC)) return status;
  copyPoint(curve->arc.vector1, vector1);
  copyPoint(curve->arc.vector2, vector2);
  copyPoint(curve->arc.origin, origin);
  copyValue(curve->arc.startAngle, startAngle);
  copyValue(curve->arc.endAngle, endAngle);
  copyValue(curve->arc.radius, radius);
  return ZEM_TK_NO_ERROR;
}

int ZemCircledataGet(const ZemCurvedata* curve, double centre[3], double axis[3], double* radius) {
  if (int status = checkType(curve, ZEM_CURVE_CIRCLE)) return status;
  copyPoint(curve->circle.centre, centre);
  copyPoint(curve->circle.axis, axis);
  copyValue(curve->circle.radius, radius);
  return ZEM_TK_NO_ERROR;
}

int ZemEllipsedataGet(const ZemCurvedata* curve, double centre[3], double xAxis[3],
                      double normal[3], double* xRadius, double* yRadius, double* startAngle,
                      double* endAngle) {
  if (int status = checkType(curve, ZEM_CURVE_ELLIPSE)) return status;
  copyPoint(curve->ellipse.centre, centre);
  copyPoint(curve->ellipse.xAxis, xAxis);
  copyPoint(curve->ellipse.normal, normal);
  copyValue(curve->ellipse.xRadius, xRadius);
  copyValue(curve->ellipse.yRadius, yRadius);
  // The angles are passed on as stored, neither sorted nor brought into a range.
  copyValue(curve->ellipse.startAngle, startAngle);
  copyValue(curve->ellipse.endAngle, endAngle);
  return ZEM_TK_NO_ERROR;
}
