#include "converter/client/value_records.h"

#include <algorithm>

#include "converter/client/host.h"
#include "toolkit/text/wide.h"

namespace {

int32_t hasExtendedIds = 0;

template <class T>
void copyOut(const T& from, void* to) {
  if (to) memcpy(to, &from, sizeof(from));
}

size_t sizeOf(const ZemShortvalue& value) { return value.kind == 0 ? 4 : sizeof(value.data); }

}  // namespace

int ZemRecordKindGet(const void* record, int32_t* kind) {
  if (!record || !kind) return ZEM_TK_BAD_INPUTS;
  memcpy(kind, record, sizeof(*kind));
  return ZEM_TK_NO_ERROR;
}

int ZemRecordKindSet(void* record, int32_t kind) {
  if (!record) return ZEM_TK_BAD_INPUTS;
  memcpy(record, &kind, sizeof(kind));
  return ZEM_TK_NO_ERROR;
}

int ZemRecordValueGet(const void* record, uint64_t* value) {
  if (!record || !value) return ZEM_TK_BAD_INPUTS;
  memcpy(value, static_cast<const char*>(record) + sizeof(*value), sizeof(*value));
  return ZEM_TK_NO_ERROR;
}

int ZemVectorCopy(const double from[3], double to[3]) {
  static constexpr ZemPoint3d kZeros = {};
  if (!to) return ZEM_TK_BAD_INPUTS;
  std::copy_n(from ? from : kZeros, 3, to);
  return ZEM_TK_NO_ERROR;
}

// ---- Values with a kind

int ZemTaggedvalueSet(int kind, const void* source, size_t size, ZemTaggedvalue* value) {
  if (!source || size == 0 || size > sizeof(value->text)) return ZEM_TK_BAD_INPUTS;
  if (!value) return ZEM_TK_NO_ERROR;
  value->kind = kind;
  memcpy(value->text, source, size);
  return ZEM_TK_NO_ERROR;
}

int ZemTaggedvalueTextInit(const char16_t* text, ZemTaggedvalue* value) {
  if (!text) return ZEM_TK_BAD_INPUTS;
  return ZemTaggedvalueSet(ZEM_TAGGED_TEXT, text, (wstrlen(text) + 1) * sizeof(*text), value);
}

int ZemTaggedvalueWordInit(const void* word, ZemTaggedvalue* value) {
  return ZemTaggedvalueSet(ZEM_TAGGED_WORD, word, sizeof(value->word), value);
}

int ZemTaggedvalueVectorInit(const double vector[3], ZemTaggedvalue* value) {
  return ZemTaggedvalueSet(ZEM_TAGGED_VECTOR, vector, sizeof(value->vector), value);
}

int ZemTaggedvalueBlockInit(const void* block, ZemTaggedvalue* value) {
  return ZemTaggedvalueSet(ZEM_TAGGED_BLOCK, block, sizeof(value->block), value);
}

int ZemShortvalueInit(int kind, const void* data, ZemShortvalue* value) {
  if (!data || !value || (kind != 0 && kind != 1)) return ZEM_TK_BAD_INPUTS;
  *value = {kind, {}};
  memcpy(value->data, data, sizeOf(*value));
  return ZEM_TK_NO_ERROR;
}

int ZemShortvalueGet(const ZemShortvalue* value, int* kind, void* data) {
  if (!value) return ZEM_TK_BAD_INPUTS;
  copyOut(value->kind, kind);
  if (data) memcpy(data, value->data, sizeOf(*value));
  return ZEM_TK_NO_ERROR;
}

// ---- Things with a name

int ZemNamedvalueFind(const ZemNamedvalue* values, const char16_t* name, void* value) {
  int count = 0;
  if (!values || !name || !value || ZemArraySizeGet(values, &count) != ZEM_TK_NO_ERROR) {
    return ZEM_TK_BAD_INPUTS;
  }
  const ZemNamedvalue* end = values + count;
  const ZemNamedvalue* found = std::find_if(
      values, end, [=](const ZemNamedvalue& entry) { return wstrcmp(entry.name, name) == 0; });
  if (found == end) return ZEM_TK_E_NOT_FOUND;
  copyOut(found->value, value);
  return ZEM_TK_NO_ERROR;
}

int ZemNamedcurveInit(int kind, int itemType, const char16_t* name, const ZemCurvedata* curve,
                      ZemNamedcurve* named) {
  if (!name || !curve || !named) return ZEM_TK_BAD_INPUTS;
  named->kind = kind;
  wstrncpy(named->name, name, ZEM_NAME_SIZE - 1);
  named->name[ZEM_NAME_SIZE - 1] = 0;
  named->curve = *curve;
  if (itemType != ZEM_ITEM_CSYS && itemType != ZEM_ITEM_CURVE && itemType != ZEM_ITEM_DATUM) {
    return ZEM_TK_BAD_INPUTS;
  }
  named->itemType = itemType;
  return ZEM_TK_NO_ERROR;
}

// ---- Items with an id

void ZemExtendedidsSet(int32_t isOn) { hasExtendedIds = isOn; }
int32_t ZemExtendedidsGet() { return hasExtendedIds; }

int ZemItemrecordInit(int kind, const uint64_t first[2], const uint64_t second[2], int number,
                      const void* details, int id, ZemItemrecord* item) {
  if (!first || !second || !item) return ZEM_TK_BAD_INPUTS;
  *item = {};
  item->kind = kind;
  std::copy_n(first, 2, item->first);
  std::copy_n(second, 2, item->second);
  item->number = number;
  if (details) memcpy(item->details, details, sizeof(item->details));
  item->id = id;
  if (hasExtendedIds) item->extension = {kBtkStamp, {}, id};
  return ZEM_TK_NO_ERROR;
}

int ZemItemrecordGet(const ZemItemrecord* item, int* kind, uint64_t first[2], uint64_t second[2],
                     int* number, void* details, int* id) {
  if (!item) return ZEM_TK_BAD_INPUTS;
  copyOut(item->kind, kind);
  copyOut(item->first, first);
  copyOut(item->second, second);
  copyOut(item->number, number);
  copyOut(item->details, details);
  const bool isExtended = btk_stamp_is_set(&item->extension);
  copyOut(isExtended ? btk_stamp_get_value(&item->extension) : item->id, id);
  return ZEM_TK_NO_ERROR;
}
