// The host application's interface: the handles, records, codes and callbacks that pass between the
// plug-in and its host. Both sides are built with this header, so its layouts are the contract.
//
// Wide text is char16_t; narrow text is UTF-8. Points, boxes and matrices are doubles in model
// units; a matrix has 16 elements for row vectors, the translation in the fourth row.
//
// An array that the host hands out is a plain pointer to its first element. Its count comes from
// ZemArraySizeGet, and it goes back with ZemArrayFree unless a function of its own frees it.
//
// The functions are listed in functions.inc.
#pragma once

#include <cstddef>
#include <cstdint>

// ---- Codes

enum ZemStatus : int {
  ZEM_TK_NO_ERROR = 0,
  ZEM_TK_GENERAL_ERROR = -1,  // also the answer for a function that the host lacks
  ZEM_TK_BAD_INPUTS = -2,
  ZEM_TK_USER_ABORT = -3,
  ZEM_TK_E_NOT_FOUND = -4,
  ZEM_TK_E_FOUND = -5,
  ZEM_TK_LINE_TOO_LONG = -6,
  ZEM_TK_CONTINUE = -7,  // a filter's answer that skips the thing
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

// Types of models and of their files. Foreign documents have further file types (737 to 1015);
// ZemMdlTypeGet answers ASSEMBLY or PART for them, ZemMdlFiletypeGet the finer code.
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

// Types of model items.
enum ZemItemType : int {
  ZEM_ITEM_ASSEMBLY = 1,
  ZEM_ITEM_PART = 2,
  ZEM_ITEM_FEATURE = 3,
  ZEM_ITEM_SURFACE = 5,
  ZEM_ITEM_EDGE = 6,
  ZEM_ITEM_DIMENSION = 8,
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
  ZEM_ITEM_MODEL = 69,  // a whole model, when an appearance is asked for
  ZEM_ITEM_SYMBOL_INSTANCE = 76,
  ZEM_ITEM_VIEW = 92,
  ZEM_ITEM_DATUM = 176,
  ZEM_ITEM_ANNOTATION_ELEMENT = 219,
  ZEM_ITEM_SET_DATUM_TAG = 220,
  ZEM_ITEM_SIMPREP = 309,
  ZEM_ITEM_STYLE = 460,
  ZEM_ITEM_COMBINED_STATE = 463,
  ZEM_ITEM_LAYER_STATE = 465,
  ZEM_ITEM_APPEARANCE_STATE = 467,
  ZEM_ITEM_EXPLODE_STATE = 500,
  ZEM_ITEM_SOLID_GEOMETRY = 622,
};

// Types of features that steer the conversion.
enum ZemFeatureType : int {
  ZEM_FEAT_PROTRUSION = 917,
  ZEM_FEAT_DATUM_PLANE = 923,
  ZEM_FEAT_DATUM_AXIS = 926,
  ZEM_FEAT_DATUM_POINT = 931,
  ZEM_FEAT_COSMETIC = 933,
  ZEM_FEAT_CURVE = 949,
  ZEM_FEAT_CABLE_SEGMENT = 977,
  ZEM_FEAT_CABLE = 978,
  ZEM_FEAT_CSYS = 979,
  ZEM_FEAT_CABLE_COSMETIC = 998,
  ZEM_FEAT_COMPONENT = 1000,
  ZEM_FEAT_WELD_ROD = 1053,
  ZEM_FEAT_THREAD = 1070,
  ZEM_FEAT_PROCESS_STEP = 1080,
  ZEM_FEAT_EXPLODE_LINE = 1083,
  ZEM_FEAT_GROUP_HEAD = 1104,
  ZEM_FEAT_WELD_PROCESS = 1111,
  ZEM_FEAT_MARKED = 1234,
  ZEM_FEAT_INHERITANCE = 1238,
  ZEM_FEAT_COMPONENT_2 = 1296,
};

enum ZemFeatureStatus : int {
  ZEM_FEAT_ACTIVE = 0,
  ZEM_FEAT_SIMPREP_SUPPRESSED = 3,
  ZEM_FEAT_SUPPRESSED = 5,
  ZEM_FEAT_ACTIVE_UNREGENERATED = 6,  // active in an assembly walk, nowhere else
};

enum ZemUnitType : int {
  ZEM_UNIT_LENGTH = 0,
  ZEM_UNIT_MASS = 1,
  ZEM_UNIT_FORCE = 2,
  ZEM_UNIT_TIME = 3,
};

enum ZemParamType : int {
  ZEM_PARAM_DOUBLE = 50,
  ZEM_PARAM_STRING = 51,
  ZEM_PARAM_INTEGER = 52,
  ZEM_PARAM_BOOLEAN = 53,
  ZEM_PARAM_NOTE_ID = 54,
  ZEM_PARAM_VOID = 57,
};

enum ZemCurveType : int {
  ZEM_CURVE_NONE = -1,
  ZEM_CURVE_POINT = 1,
  ZEM_CURVE_LINE = 2,
  ZEM_CURVE_ARC = 3,
  ZEM_CURVE_TEXT = 6,
  ZEM_CURVE_ARROW = 8,
  ZEM_CURVE_CIRCLE = 10,
  ZEM_CURVE_SPLINE = 12,
  ZEM_CURVE_B_SPLINE = 19,
  ZEM_CURVE_ELLIPSE = 30,
  ZEM_CURVE_POLYGON = 40,
  ZEM_CURVE_COMPOSITE = 41,
  ZEM_CURVE_ON_SURFACE = 56,
};

enum ZemSurfaceType : int {
  ZEM_SURFACE_PLANE = 34,
  ZEM_SURFACE_CYLINDER = 36,
  ZEM_SURFACE_CONE = 37,
  ZEM_SURFACE_TORUS = 38,
  ZEM_SURFACE_RULED = 42,
  ZEM_SURFACE_REVOLVED = 43,
  ZEM_SURFACE_TABULATED_CYLINDER = 44,
  ZEM_SURFACE_NURBS = 45,
};

enum ZemSimprepActionType : int {
  ZEM_SIMPREP_DEFAULT = 0,
  ZEM_SIMPREP_REVERSE = 1,
  ZEM_SIMPREP_INCLUDE = 2,
  ZEM_SIMPREP_EXCLUDE = 3,
  ZEM_SIMPREP_SUBSTITUTE = 4,
  ZEM_SIMPREP_GEOMETRY = 5,
  ZEM_SIMPREP_GRAPHICS = 6,
  ZEM_SIMPREP_NONE = 7,
};

// Sizes of text buffers, in characters with the terminator.
enum : int {
  ZEM_NAME_SIZE = 32,
  ZEM_LINE_SIZE = 81,
  ZEM_PATH_SIZE = 260,
  ZEM_MDLNAME_SIZE = 260,
};

// ---- Handles

// A model stays valid until it is erased; a face, edge, curve or feature has one handle and one id
// as long as its model is in session, so handles may be compared.
using ZemMdl = struct ZemMdlObject*;
using ZemSurface = struct ZemSurfaceObject*;
using ZemEdge = struct ZemEdgeObject*;
using ZemCurve = struct ZemCurveObject*;
using ZemQuilt = struct ZemQuiltObject*;
using ZemPattern = struct ZemPatternObject*;
using ZemView = struct ZemViewObject*;
using ZemUnit = struct ZemUnitObject*;
using ZemUnitsystem = struct ZemUnitsystemObject*;
using ZemTessellation = struct ZemTessellationObject*;
using ZemTessellationInput = struct ZemTessellationInputObject*;
using ZemImage = struct ZemImageObject*;
using ZemSelection = struct ZemSelectionObject*;
using ZemAnnotationPlane = struct ZemAnnotationPlaneObject*;
using ZemGtolAttachment = struct ZemGtolAttachmentObject*;
using ZemGtolLeader = struct ZemGtolLeaderObject*;
using ZemToolkitDll = struct ZemToolkitDllObject*;

// ---- Records

using ZemPoint3d = double[3];
using ZemPoint2d = double[2];
using ZemTriangle = int32_t[3];

struct ZemModelitem {
  int32_t type;  // ZEM_ITEM_...
  int32_t id;
  ZemMdl owner;
};
using ZemFeature = ZemModelitem;  // of type ZEM_ITEM_FEATURE
using ZemLayer = ZemModelitem;
using ZemSimprep = ZemModelitem;  // of type ZEM_ITEM_SIMPREP

// From an assembly down to one component: `count` feature ids, each of a component in the model
// before.
struct ZemAsmcomppath {
  ZemMdl owner;
  int32_t ids[25];
  int32_t count;
};

struct ZemLayerItem {
  int32_t type;
  int32_t id;
  int32_t hasPath;  // 1: `path` holds, else `owner`
  union {
    ZemMdl owner;
    ZemAsmcomppath path;
  };
};

struct ZemParamvalue {
  int32_t type;  // ZEM_PARAM_...
  union {
    double number;
    char16_t line[ZEM_LINE_SIZE];
    int32_t integer;
    int16_t boolean;
  };
};

struct ZemParameter {
  ZemModelitem owner;
  char16_t name[ZEM_NAME_SIZE];
};

struct ZemNamedParamvalue {
  char16_t name[ZEM_NAME_SIZE];
  ZemParamvalue value;
};

struct ZemConnectorParameter {
  char16_t name[ZEM_NAME_SIZE];
  int32_t kind;  // 0 `value`, 1 `table`
  union {
    ZemParamvalue value;
    ZemNamedParamvalue* table;  // host array
  };
};

struct ZemTaggedValue {
  int32_t kind;
  union {
    int32_t integer;
    int32_t flag;
    double number;
    char* text;
    char16_t* wideText;
  };
};

struct ZemArgument {
  char16_t name[ZEM_NAME_SIZE];
  ZemTaggedValue value;
};

// What an action of type ZEM_SIMPREP_SUBSTITUTE carries.
struct ZemSimprepSubstitution {
  int32_t type;  // 1 and 4 another component, 2 the part's and 3 the sub-assembly's representation
  ZemSimprep simprep;
  const ZemAsmcomppath* component;
};

struct ZemSimprepAction {
  int32_t type;  // ZEM_SIMPREP_...
  union {
    ZemSimprepSubstitution substitution;
    uint64_t data[16];
  };
};

struct ZemSimprepdataItem {
  int32_t pathLength;  // -1 none: the item is named by `itemId`
  int32_t path[25];
  int32_t itemId;
  ZemSimprepAction action;
};

struct ZemSimprepdata {
  char16_t name[ZEM_NAME_SIZE];
  int32_t isTemporary;
  int32_t defaultAction;
  ZemSimprepdataItem* items;  // host array
};

// The low byte of `type` is the curve's type, which selects the member.
struct ZemCurvedata {
  int32_t type;
  int32_t degree;  // of a B-spline
  union {
    ZemPoint3d point;
    struct {
      ZemPoint3d end1, end2;
    } line;  // also an arrow
    struct {
      ZemPoint3d vector1, vector2, origin;
      double startAngle, endAngle, radius;
    } arc;
    struct {
      ZemPoint3d centre, axis;
      double radius;
    } circle;
    struct {
      ZemPoint3d centre, xAxis, normal;
      double xRadius, yRadius, startAngle, endAngle;
    } ellipse;
    struct {
      double* knots;
      double* weights;  // null for a curve without weights
      ZemPoint3d* points;
      int32_t knotCount, pointCount;
    } bspline;
    struct {
      char16_t text[ZEM_PATH_SIZE];
      ZemPoint3d point;
      double angle;
      int32_t font;
      int32_t attributes[16];
      uint64_t reserved[4];
    } text;
  };
};

struct ZemSurfacedata {
  int32_t type;  // ZEM_SURFACE_...
  ZemPoint2d uvMin, uvMax;
  ZemPoint3d xyzMin, xyzMax;
  int32_t orientation;  // negative: the normal is reversed
  union {
    struct {
      ZemPoint3d e1, e2, e3, origin;
      union {
        double values[2];        // radius or half angle; second radius
        ZemCurvedata curves[2];  // generating curves
      };
    } frame;
    struct {
      int32_t uDegree, vDegree;
      double* uKnots;
      double* vKnots;
      double* weights;     // null for a surface without weights
      ZemPoint3d* points;  // point (i, j) at i * (number in v) + j
      int32_t uKnotCount, vKnotCount, pointCount;
    } nurbs;
  };
};

struct ZemContour {
  int32_t traversal;  // 1 outer, 0 none, else inner
  int32_t* edgeIds;   // host array
};

struct ZemGeomitemdata {
  int32_t type;  // ZEM_ITEM_SURFACE, else ZEM_ITEM_EDGE for edges and curves
  union {
    ZemSurfacedata* surface;
    ZemCurvedata* curve;
  };
  ZemContour* contours;  // host array, surfaces only
};

struct ZemColor {
  int32_t method;  // 1 `index` of the colour map, 2 `rgb`
  union {
    int32_t index;
    double rgb[3];
  };
};

struct ZemAppearanceProps {
  double ambient, diffuse, highlight;  // factors, 0 to 1 as all values here
  double shininess;
  double transparency;
  double color[3];
  double highlightColor[3];
  double reserved;
  char16_t name[ZEM_NAME_SIZE];
};

struct ZemTexturePlacement {
  int32_t projection;  // 0 none
  int32_t textureType;
  double values[12];
};

struct ZemTextureProps {
  char textureName[ZEM_PATH_SIZE];
  char fileName[ZEM_PATH_SIZE];
};

// An item below an assembly that the assembly gives another appearance.
struct ZemAppliedItem {
  ZemModelitem item;
  char16_t name[ZEM_NAME_SIZE];
  ZemAsmcomppath path;
};

struct ZemUnitConversion {
  double scale;
  double offset;
};

static_assert(sizeof(ZemModelitem) == 16);
static_assert(sizeof(ZemAsmcomppath) == 112);
static_assert(sizeof(ZemLayerItem) == 128 && offsetof(ZemLayerItem, owner) == 16);
static_assert(sizeof(ZemParamvalue) == 176 && offsetof(ZemParamvalue, number) == 8);
static_assert(sizeof(ZemConnectorParameter) == 248);
static_assert(sizeof(ZemArgument) == 80);
static_assert(sizeof(ZemSimprepAction) == 136);
static_assert(sizeof(ZemSimprepdataItem) == 248);
static_assert(sizeof(ZemCurvedata) == 664);
static_assert(sizeof(ZemSurfacedata) == 1520 && offsetof(ZemSurfacedata, orientation) == 88 &&
              offsetof(ZemSurfacedata, frame) == 96 &&
              offsetof(ZemSurfacedata, frame.curves) == 192 &&
              offsetof(ZemSurfacedata, nurbs.uKnotCount) == 136);

// ---- Callbacks

// A filter answers 0 to take the thing and ZEM_TK_CONTINUE to skip it. An action gets the filter's
// answer and returns 0 to go on; any other answer ends the visit and is its result.
using ZemSurfaceFilter = int (*)(ZemSurface surface, void* data);
using ZemSurfaceAction = int (*)(ZemSurface surface, int status, void* data);
using ZemCurveFilter = int (*)(ZemCurve curve, void* data);
using ZemCurveAction = int (*)(ZemCurve curve, int status, void* data);
using ZemQuiltFilter = int (*)(ZemQuilt quilt, void* data);
using ZemQuiltAction = int (*)(ZemQuilt quilt, int status, void* data);
// Features, layers, notes, representations and the other model items.
using ZemItemFilter = int (*)(const ZemModelitem* item, void* data);
using ZemItemAction = int (*)(const ZemModelitem* item, int status, void* data);
using ZemParameterFilter = int (*)(const ZemParameter* parameter, void* data);
using ZemParameterAction = int (*)(const ZemParameter* parameter, int status, void* data);
using ZemSimprepdataItemFilter = int (*)(const ZemSimprepdataItem* item, void* data);
using ZemSimprepdataItemAction = int (*)(const ZemSimprepdataItem* item, int status, void* data);

using ZemCommandAction = int (*)(int command, void* data);

// ---- Start and end

// One function that the host offers. The table is sorted by name in plain byte order, without
// duplicates, and stays where it is as long as the plug-in is loaded.
struct HostFunctionEntry {
  void (*function)();
  const char* name;
};

// The two functions that the plug-in exports, "user_initialize_plus" and "user_terminate_plus".
using ZemInitialize = int (*)(int argument1, void* argument2, const char* hostRelease,
                              const char* hostBuild, int reserved1, char16_t* message,
                              const char* textRoot, const char16_t* wideLibraryPath,
                              const char* libraryPath, int applicationId, int reserved2,
                              const HostFunctionEntry* functions, int functionCount, int language);
using ZemTerminate = void (*)();

enum : int { ZEM_MESSAGE_SIZE = 1024 };  // characters of the buffer `message`
