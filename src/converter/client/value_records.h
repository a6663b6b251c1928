// Simple records of the host interface that only contain values, and functions that fill and read
// them without calling the host (see records.h). They return ZEM_TK_BAD_INPUTS if the record or a
// required argument is null. The getters ignore null outputs. Only programs outside the repository
// use this header.
#pragma once

#include <cstring>
#include <type_traits>
#include <utility>

#include "host/interface/zem.h"
#include "toolkit/core/stamp.h"

// ---- Records whose members are copied in and out

// Makes two functions for a record type: init() copies values into the listed members, get() copies
// them out. Other members stay unchanged.
template <class Record, auto... Members>
struct zemFields {
  template <auto Member>
  using Field = std::remove_reference_t<decltype(std::declval<Record&>().*Member)>;

  static int init(const Field<Members>*... from, Record* to) {
    if (!to || !(from && ...)) return ZEM_TK_BAD_INPUTS;
    (memcpy(&(to->*Members), from, sizeof(*from)), ...);
    return ZEM_TK_NO_ERROR;
  }
  static int get(const Record* from, Field<Members>*... to) {
    if (!from) return ZEM_TK_BAD_INPUTS;
    ((to ? memcpy(to, &(from->*Members), sizeof(*to)) : nullptr), ...);
    return ZEM_TK_NO_ERROR;
  }
};

struct ZemBlocks {
  uint8_t first[40], second[40], third[40];
};
using zemBlocksFields =
    zemFields<ZemBlocks, &ZemBlocks::first, &ZemBlocks::second, &ZemBlocks::third>;
constexpr auto* ZemBlocksInit = zemBlocksFields::init;
constexpr auto* ZemBlocksGet = zemBlocksFields::get;

struct ZemMeasure {
  int64_t kind;
  double value;
  uint8_t details[48];
};
using zemMeasureFields = zemFields<ZemMeasure, &ZemMeasure::value, &ZemMeasure::details>;
constexpr auto* ZemMeasureInit = zemMeasureFields::init;
constexpr auto* ZemMeasureGet = zemMeasureFields::get;

struct ZemNumberedcurve {
  ZemCurvedata curve;
  int32_t number;
};
using zemNumberedcurveFields =
    zemFields<ZemNumberedcurve, &ZemNumberedcurve::curve, &ZemNumberedcurve::number>;
constexpr auto* ZemNumberedcurveInit = zemNumberedcurveFields::init;
constexpr auto* ZemNumberedcurveGet = zemNumberedcurveFields::get;

// Copies a whole record of any type. Returns 0, or an error if a pointer is null.
template <class Record>
int ZemRecordCopy(const Record* from, Record* to) {
  if (!from || !to) return ZEM_TK_BAD_INPUTS;
  *to = *from;
  return ZEM_TK_NO_ERROR;
}

// ZemRecordKindGet and ZemRecordKindSet read and set the kind of a record, which is the first
// member of most records. ZemRecordValueGet reads the 8 bytes that start at offset 8. All three
// return 0, or an error if a pointer is null.
int ZemRecordKindGet(const void* record, int32_t* kind);
int ZemRecordKindSet(void* record, int32_t kind);
int ZemRecordValueGet(const void* record, uint64_t* value);

// Copies a vector of three numbers. If `from` is null, `to` is filled with zeros. Returns 0, or an
// error if `to` is null.
int ZemVectorCopy(const double from[3], double to[3]);

// ---- Values with a kind

enum ZemTaggedvalueKind : int {
  ZEM_TAGGED_TEXT = 1,
  ZEM_TAGGED_WORD = 3,    // 8 bytes
  ZEM_TAGGED_VECTOR = 4,  // 24 bytes
  ZEM_TAGGED_BLOCK = 5,   // 40 bytes
};

struct ZemTaggedvalue {
  int32_t kind;
  union {
    char16_t text[ZEM_NAME_SIZE];
    uint64_t word;
    ZemPoint3d vector;
    uint8_t block[40];
  };
};

// Fills `value` with `size` bytes from `source`. `kind` (ZEM_TAGGED_...) tells what they are, such
// as a text or a vector. If `value` is null, only checks `source` and `size`. Returns 0, or
// ZEM_TK_BAD_INPUTS if they are invalid.
int ZemTaggedvalueSet(int kind, const void* source, size_t size, ZemTaggedvalue* value);
// Fills a value with a text. Returns 0, or ZEM_TK_BAD_INPUTS if the text is null or has
// ZEM_NAME_SIZE or more characters.
int ZemTaggedvalueTextInit(const char16_t* text, ZemTaggedvalue* value);
int ZemTaggedvalueWordInit(const void* word, ZemTaggedvalue* value);
int ZemTaggedvalueVectorInit(const double vector[3], ZemTaggedvalue* value);
int ZemTaggedvalueBlockInit(const void* block, ZemTaggedvalue* value);

struct ZemShortvalue {
  int32_t kind;  // 0 if `data` has 4 bytes, 1 if it has 16
  uint8_t data[16];
};

int ZemShortvalueInit(int kind, const void* data, ZemShortvalue* value);
int ZemShortvalueGet(const ZemShortvalue* value, int* kind, void* data);

// ---- Things with a name

struct ZemNamedvalue {
  char16_t name[ZEM_NAME_SIZE];
  uint8_t value[16];
};

// Finds the entry with this name in `values`, an array of the host, and copies the 16 bytes of its
// value to `value`. Returns 0 on success, and ZEM_TK_E_NOT_FOUND if no entry has this name.
int ZemNamedvalueFind(const ZemNamedvalue* values, const char16_t* name, void* value);

struct ZemNamedcurve {
  int32_t kind;
  int32_t itemType;  // ZEM_ITEM_CSYS, ZEM_ITEM_CURVE or ZEM_ITEM_DATUM
  char16_t name[ZEM_NAME_SIZE];
  ZemCurvedata curve;
};

// Copies the arguments into `named`, the record of a curve that has a name. `itemType` must be the
// type of a coordinate system, a curve or a datum. For any other type, returns ZEM_TK_BAD_INPUTS,
// but has copied the name and the curve nevertheless.
int ZemNamedcurveInit(int kind, int itemType, const char16_t* name, const ZemCurvedata* curve,
                      ZemNamedcurve* named);
constexpr auto* ZemNamedcurveGet =
    zemFields<ZemNamedcurve, &ZemNamedcurve::kind, &ZemNamedcurve::itemType, &ZemNamedcurve::name,
              &ZemNamedcurve::curve>::get;

// ---- Items with an id

struct ZemItemrecord {
  int32_t kind;
  uint64_t first[2], second[2];
  int32_t number;
  uint8_t details[2848];
  int32_t id;
  btkRecordStamp extension;  // contains a copy of the id
  uint8_t reserved[96];
};

// ZemItemrecordInit stores its argument `id` in a record. This function chooses whether it also
// stores a copy in the record's member `extension`. By default it doesn't.
void ZemExtendedidsSet(int32_t isOn);
int32_t ZemExtendedidsGet();

// Fills the record `item`: copies the other arguments into its members of the same names. `details`
// points to 2848 bytes, or is null for zeros. Returns 0, or an error if a required argument is
// null.
int ZemItemrecordInit(int kind, const uint64_t first[2], const uint64_t second[2], int number,
                      const void* details, int id, ZemItemrecord* item);
int ZemItemrecordGet(const ZemItemrecord* item, int* kind, uint64_t first[2], uint64_t second[2],
                     int* number, void* details, int* id);

// ---- Numberings of kinds

constexpr int ZemKindFromOne(int kind) { return kind == 1 ? 2 : 1; }
constexpr int ZemKindFromZero(int kind) { return kind == 0 || kind == 1 ? kind + 1 : 0; }

static_assert(sizeof(ZemNamedvalue) == 80 && sizeof(ZemMeasure) == 64);
static_assert(sizeof(ZemItemrecord) == 3008 && offsetof(ZemItemrecord, details) == 44);
