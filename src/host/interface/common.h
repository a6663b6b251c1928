// What all topics of the interface to the CAD program (the host) share: status codes, models,
// items, component paths and selections.
//
// Wide text is char16_t; narrow text is UTF-8. Points, boxes and matrices are doubles in model
// units. A matrix has 16 elements and transforms row vectors, so the translation is in the fourth
// row.
//
// An array that the CAD program hands out is a plain pointer to its first element. ZemArraySizeGet
// tells the number of its elements. The caller frees it with ZemArrayFree, or with the special
// function for arrays of its type if there is one.
#pragma once

#include <cstddef>
#include <cstdint>

// ---- Codes

enum ZemStatus : int {
  ZEM_TK_NO_ERROR = 0,
  ZEM_TK_GENERAL_ERROR = -1,  // also returned for a function that the host doesn't have
  ZEM_TK_BAD_INPUTS = -2,
  ZEM_TK_USER_ABORT = -3,
  ZEM_TK_E_NOT_FOUND = -4,
  ZEM_TK_E_FOUND = -5,
  ZEM_TK_LINE_TOO_LONG = -6,
  ZEM_TK_CONTINUE = -7,  // returned by a filter to skip an item
  ZEM_TK_BAD_CONTEXT = -8,
  ZEM_TK_NOT_IMPLEMENTED = -9,
  ZEM_TK_OUT_OF_MEMORY = -10,
  ZEM_TK_COMM_ERROR = -11,
  ZEM_TK_NO_CHANGE = -12,
  ZEM_TK_INVALID_DIR = -15,
  ZEM_TK_INVALID_FILE = -16,
  ZEM_TK_CANT_WRITE = -17,
  ZEM_TK_INVALID_TYPE = -18,
  ZEM_TK_INVALID_PTR = -19,
  ZEM_TK_INVALID_NAME = -22,
  ZEM_TK_NOT_EXIST = -23,
  ZEM_TK_CANT_OPEN = -24,
  ZEM_TK_NOT_VALID = -26,
  ZEM_TK_E_AMBIGUOUS = -36,
  ZEM_TK_E_BUSY = -38,
  ZEM_TK_E_IN_USE = -39,
  ZEM_TK_BSPL_MULTI_INNER_KNOTS = -43,
  ZEM_TK_BAD_SRF_CRV = -44,
  ZEM_TK_EMPTY = -45,
  ZEM_TK_NOT_DISPLAYED = -47,
  ZEM_TK_CHECKOUT_CONFLICT = -49,
  ZEM_TK_REGEN_AGAIN = -56,
  ZEM_TK_CHECK_LAST_ERROR = -66,
  ZEM_TK_APP_INIT_FAIL = -95,
  ZEM_TK_APP_VERSION_MISMATCH = -96,
  ZEM_TK_APP_NEW_VERSION = -98,
};

// Types of models and of their files. Documents of other CAD systems have file types from 737 to
// 1015: ZemMdlFiletypeGet returns these, while ZemMdlTypeGet returns ZEM_MDL_ASSEMBLY or
// ZEM_MDL_PART.
enum ZemMdlType : int {
  ZEM_MDL_UNUSED = -1,
  ZEM_MDL_ASSEMBLY = 1,
  ZEM_MDL_PART = 2,
  ZEM_MDL_DRAWING = 4,
  ZEM_MDL_SECTION_3D = 7,
  ZEM_MDL_SECTION_2D = 11,
  ZEM_MDL_LAYOUT = 19,
  ZEM_MDL_DWGFORM = 33,
  ZEM_MDL_MFG = 37,
  ZEM_MDL_REPORT = 105,
  ZEM_MDL_MARKUP = 116,
  ZEM_MDL_DIAGRAM = 121,
};

// Types of model items, such as features, faces, edges and annotations.
enum ZemItemType : int {
  ZEM_ITEM_ASSEMBLY = 1,
  ZEM_ITEM_PART = 2,
  ZEM_ITEM_FEATURE = 3,
  ZEM_ITEM_SURFACE = 5,
  ZEM_ITEM_EDGE = 6,
  ZEM_ITEM_DIMENSION = 8,
  ZEM_ITEM_LAYER = 17,
  ZEM_ITEM_XSEC = 18,
  ZEM_ITEM_AXIS = 21,
  ZEM_ITEM_CSYS = 25,
  ZEM_ITEM_REF_DIMENSION = 28,
  ZEM_ITEM_GTOL = 32,
  ZEM_ITEM_COMPONENT_PATH = 34,
  ZEM_ITEM_SURFACE_FINISH = 42,
  ZEM_ITEM_QUILT = 57,
  ZEM_ITEM_SYMBOL = 61,
  ZEM_ITEM_CURVE = 62,
  ZEM_ITEM_POINT = 66,
  ZEM_ITEM_NOTE = 68,
  ZEM_ITEM_MODEL = 69,  // a whole model, in functions for appearances
  ZEM_ITEM_SYMBOL_INSTANCE = 76,
  ZEM_ITEM_VIEW = 92,
  ZEM_ITEM_DATUM = 176,
  ZEM_ITEM_ANNOTATION_ELEMENT = 219,
  ZEM_ITEM_SET_DATUM_TAG = 220,
  ZEM_ITEM_ANNOTATION_PLANE = 221,
  ZEM_ITEM_EDGE_2 = 256,  // an edge that a section or a similar feature makes
  ZEM_ITEM_SIMPREP = 309,
  ZEM_ITEM_STYLE = 460,
  ZEM_ITEM_COMBINED_STATE = 463,
  ZEM_ITEM_LAYER_STATE = 465,
  ZEM_ITEM_APPEARANCE_STATE = 467,
  ZEM_ITEM_EXPLODE_STATE = 500,
  ZEM_ITEM_SOLID_GEOMETRY = 622,
  ZEM_ITEM_EDGE_3 = 660,
  ZEM_ITEM_EDGE_4 = 662,
};

// Sizes of text buffers, in characters with the terminating zero.
enum : int {
  ZEM_NAME_SIZE = 32,
  ZEM_LINE_SIZE = 81,
  ZEM_PATH_SIZE = 260,
  ZEM_MDLNAME_SIZE = 260,
};

// ---- Handles

// All handles are opaque pointers. The handle of a model is valid until the model is erased. A
// face, edge, curve or feature keeps its handle and its id as long as its model is in memory, so
// handles can be compared.
using ZemMdl = struct ZemMdlObject*;
using ZemSelection = struct ZemSelectionObject*;  // an item, the path to it and a point on it

// ---- Records

using ZemPoint3d = double[3];
using ZemPoint2d = double[2];

struct ZemModelitem {
  int32_t type;  // ZEM_ITEM_...
  int32_t id;
  ZemMdl owner;
};
using ZemFeature = ZemModelitem;  // of type ZEM_ITEM_FEATURE

// The way from an assembly down to one component: `count` feature ids. The first id is that of a
// component of `owner`, each further one that of a component in the model of the component before.
struct ZemAsmcomppath {
  ZemMdl owner;
  int32_t ids[25];
  int32_t count;
};

static_assert(sizeof(ZemModelitem) == 16);
static_assert(sizeof(ZemAsmcomppath) == 112);

// ---- Visits

// Callbacks for functions that visit all features, layers, notes, representations or other model
// items. The filter returns 0 to accept an item or ZEM_TK_CONTINUE to skip it. The action gets the
// filter's result as `status` and returns 0 to continue; any other value ends the visit, which then
// returns that value.
using ZemItemFilter = int (*)(const ZemModelitem* item, void* data);
using ZemItemAction = int (*)(const ZemModelitem* item, int status, void* data);
