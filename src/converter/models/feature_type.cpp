/*
 * Translates a numeric feature type into its name by means of tables that each cover an unbroken
 * run of codes. The lookup goes through the runs, takes the one that contains the code and uses
 * the distance from the run's first code as the index. Codes in the gaps between runs, negative
 * codes and codes past the last run get the general name "FEATURE". Nothing is allocated or
 * changed, and the returned texts are literals that stay valid for the whole program.
 */
#include "converter/models/feature_type.h"

#include <span>

namespace {

// Names of feature types whose codes follow one another. `first` is the code of the first name.
struct Run {
  // A run covers the codes from `first` up to, but not including, `first + names.size()`. It only
  // refers to its array, which therefore has to live as long as the run.
  int32_t first;
  std::span<const char* const> names;
};

// The position of a name decides its code, so an insertion or removal in the middle shifts all
// names after it. The 40 names cover 911 to 950, and 951 has no name.
constexpr const char* kFrom911[] = {
    "HOLE",       "SHAFT",      "ROUND",        "CHAMFER",    "SLOT",     "CUT",
    "PROTRUSION", "NECK",       "FLANGE",       "RIB",        "EAR",      "DOME",
    "DATUM",      "LOC_PUSH",   "UDF",          "DATUM_AXIS", "DRAFT",    "SHELL",
    "DOME2",      "CORN_CHAMF", "DATUM_POINT",  "IMPORT",     "COSMETIC", "ETCH",
    "MERGE",      "MOLD",       "SAW",          "TURN",       "MILL",     "DRILL",
    "OFFSET",     "DATUM_SURF", "REPLACE_SURF", "GROOVE",     "PIPE",     "DATUM_QUILT",
    "ASSEM_CUT",  "UDF_THREAD", "CURVE",        "SRF_MDL"};
// Covers 952 to 1009 with 58 names. The next run starts at 1013, so 1010 to 1012 remain without a
// name.
constexpr const char* kFrom952[] = {
    "WALL",          "BEND",        "UNBEND",    "CUT_SMT",    "FORM",       "THICKEN",
    "BEND_BACK",     "UDF_NOTCH",   "UDF_PUNCH", "INT_UDF",    "SPLIT_SURF", "GRAPH",
    "SMT_MFG_PUNCH", "SMT_MFG_CUT", "FLATTEN",   "SET",        "VDA",        "SMT_MFG_FORM",
    "SMT_PUNCH_PNT", "LIP",         "MANUAL",    "MFG_GATHER", "MFG_TRIM",   "MFG_USEVOL",
    "LOCATION",      "CABLE_SEGM",  "CABLE",     "CSYS",       "CHANNEL",    "AREA_NIBBLE",
    "PATCH",         "PLY",         "CORE",      "EXTRACT",    "MFG_REFINE", "SILH_TRIM",
    "SPLIT",         "EXTEND",      "SOLIDIFY",  "INTERSECT",  "ATTACH",     "XSEC",
    "UDF_ZONE",      "UDF_CLAMP",   "DRL_GRP",   "ISEGM",      "CABLE_COSM", "SPOOL",
    "COMPONENT",     "MFG_MERGE",   "SETUP",     "FLAT_PAT",   "CONT_MAP",   "EXP_RATIO",
    "RIP",           "OPERATION",   "WORKCELL",  "CUT_MOTION"};
constexpr const char* kFrom1013[] = {
    "BLD_PATH",      "DRV_TOOL_SKETCH",   "DRV_TOOL_EDGE", "DRV_TOOL_CURVE",
    "DRV_TOOL_SURF", "MAT_REMOVAL",       "TORUS",         "PIPE_SET_START",
    "PIPE_PNT_PNT",  "PIPE_EXT",          "PIPE_TRIM",     "PIPE_FOLL",
    "PIPE_JOIN",     "AUXILIARY",         "PIPE_LINE",     "LINE_STOCK",
    "SLD_PIPE",      "BULK_OBJECT",       "SHRINKAGE",     "PIPE_JOINT",
    "PIPE_BRANCH",   "DRV_TOOL_TWO_CNTR", "SUBHARNESS",    "SMT_OPTIMIZE",
    "DECLARE",       "SMT_POPULATE",      "OPER_COMP",     "MEASURE",
    "DRAFT_LINE",    "REMOVE_SURFS",      "RIBBON_CABLE"};
constexpr const char* kFrom1046[] = {
    "ATTACH_VOLUME",  "BLD_OPERATION", "UDF_WRK_REG",  "SPINAL_BEND",      "TWIST",
    "FREE_FORM",      "ZONE",          "WELDING_ROD",  "WELD_FILLET",      "WELD_GROOVE",
    "WELD_PLUG_SLOT", "WELD_SPOT",     "SMT_SHEAR",    "PATH_SEGM",        "RIBBON_SEGM",
    "ASMCUT_COPY",    "DEFORM_AREA",   "RIBBON_SOLID", "FLAT_RIBBON_SEGM", "POSITION_FOLD",
    "SPRING_BACK",    "BEAM_SECTION",  "SHRINK_DIM"};
constexpr const char* kFrom1070[] = {
    "THREAD",        "SMT_CONVERSION", "CMM_MEASSTEP", "CMM_CONSTR", "CMM_VERIFY",   "CAV_SCAN_SET",
    "CAV_FIT",       "CAV_DEVIATION",  "SMT_ZONE",     "SMT_CLAMP",  "PROCESS_STEP", "EDGE_BEND",
    "DRV_TOOL_PROF", "EXPLODE_LINE",   "GEOM_COPY",    "ANALYSIS",   "WATER_LINE",   "UDF_RMDT",
    "VOL_SPLIT",     "WLD_EDG_PREP",   "SMM_OFFSET",   "SMM_MATREM", "SMM_COSMETIC", "SMM_APPROACH",
    "SMM_SLOT",      "SMM_SHAPE",      "IPM_QUILT",    "DRVD",       "SMT_CRN_REL"};
constexpr const char* kFrom1101[] = {"SLDBEND",   "FLATQLT",    "DRV_TOOL_TURN", "GROUP_HEAD",
                                     "FR_SYS",    "HULL_COMPT", "REFERENCE",     "SHELL_EXP",
                                     "FREEFORM",  "KERNEL",     "WELD_PROCESS",  "HULL_REP_TMP",
                                     "INSULATION"};
constexpr const char* kFrom1211[] = {
    "HULL_PLATE",  "HULL_HOLE",       "HULL_CUTOUT", "HULL_STIFFENER", "HULL_BEAM",
    "HULL_ENDCUT", "HULL_WLD_FLANGE", "HULL_COLLAR", "HULL_DRAW",      "HULL_BRACKET"};
constexpr const char *kFirst[] = {"FIRST_FEAT"}, *kInheritance[] = {"INHERITANCE"},
                     *kUser[] = {"USER_FEAT"};

// The ranges don't overlap, so the order of the runs has no influence on the result. A code that
// stands alone is a run with one name. An array that grows must still end before the first code of
// the next higher run.
constexpr Run kRuns[] = {{0, kFirst},       {1238, kInheritance}, {2000, kUser},
                         {911, kFrom911},   {952, kFrom952},      {1013, kFrom1013},
                         {1046, kFrom1046}, {1070, kFrom1070},    {1101, kFrom1101},
                         {1211, kFrom1211}};

}  // namespace

const char* dtarnFeatureTypeName(int32_t type) {
  for (const auto& [first, names] : kRuns) {
    // The first comparison keeps the difference from being negative, which makes the later cast to
    // size_t valid. For type 953, the run from 911 gives 42 and is passed over because it has 40
    // names. The run from 952 gives 1, which is "BEND".
    if (type >= first && type - first < static_cast<int32_t>(names.size())) {
      return names[static_cast<size_t>(type - first)];
    }
  }
  return "FEATURE";
}
