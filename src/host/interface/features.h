// Features, which are the steps from which a model is built, such as holes and extrusions; also
// their groups and patterns.
#ifndef ZEM_FEATURES_H
#define ZEM_FEATURES_H

#include "host/interface/common.h"
#include "host/interface/curves.h"

using ZemPattern = struct ZemPatternObject*;

// The types of features that the plug-in treats in a special way when it converts a model. Features
// can also have other types.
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
  ZEM_FEAT_FILLET_WELD = 1054,
  ZEM_FEAT_GROOVE_WELD = 1055,
  ZEM_FEAT_PLUG_WELD = 1056,  // and slot welds
  ZEM_FEAT_SPOT_WELD = 1057,
  ZEM_FEAT_THREAD = 1070,
  ZEM_FEAT_PROCESS_STEP = 1080,
  ZEM_FEAT_EXPLODE_LINE = 1083,
  ZEM_FEAT_OTHER_WELD = 1089,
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
  ZEM_FEAT_ACTIVE_UNREGENERATED = 6,  // counts as active for components of an assembly only
};

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemSolidFeatVisit, (ZemMdl, model), (ZemItemAction, action), (ZemItemFilter, filter),
             (void*, data))
ZEM_FUNCTION(ZemFeatureInit, (ZemMdl, model), (int, id), (ZemFeature*, feature))
ZEM_FUNCTION(ZemFeatureTypeGet, (const ZemFeature*, feature), (int*, type))
ZEM_FUNCTION(ZemFeatureStatusGet, (const ZemFeature*, feature), (int*, status))
ZEM_FUNCTION(ZemFeatureVisibilityGet, (const ZemFeature*, feature), (int*, visible))
ZEM_FUNCTION(ZemFeatureParentsGet, (const ZemFeature*, feature), (int**, ids))
ZEM_FUNCTION(ZemFeatureGroupGet, (const ZemFeature*, feature), (ZemModelitem*, group))
ZEM_FUNCTION(ZemGroupFeaturesCollect, (const ZemFeature*, group), (ZemFeature**, features))
ZEM_FUNCTION(ZemFeaturePatternGet, (const ZemFeature*, feature), (int, kind),
             (ZemPattern*, pattern))
ZEM_FUNCTION(ZemPatternHeaderGet, (ZemPattern, pattern), (ZemFeature*, leader))
ZEM_FUNCTION(ZemFeatureIsShrinkwrap, (const ZemFeature*, feature), (int*, flag))
ZEM_FUNCTION(ZemFeatureShrinkwrapGetRefCopyGeoms, (const ZemFeature*, feature),
             (ZemModelitem**, items))
ZEM_FUNCTION(ZemFeatureIsShrinkwrapRefCopyGeom, (const ZemFeature*, feature), (int*, flag))
ZEM_FUNCTION(ZemFeatureGeomitemVisit, (const ZemFeature*, feature), (int, itemType),
             (ZemItemAction, action), (ZemItemFilter, filter), (void*, data))
ZEM_FUNCTION(ZemFeatureGeomitemWithOptionsVisit, (const ZemFeature*, feature), (int, itemType),
             (int, options), (ZemItemAction, action), (ZemItemFilter, filter), (void*, data))
// Gives the type of a cosmetic feature, which only draws lines on a model: 0 for a groove, and any
// other number for a sketch.
ZEM_FUNCTION(ZemCosmeticfeatTypeGet, (const ZemFeature*, feature), (int*, type))
ZEM_FUNCTION(ZemCosmeticFeatureCurvesCollect, (const ZemFeature*, feature), (ZemCurve**, curves))
// Gives the other model whose geometry an inheritance feature copies into its own model.
ZEM_FUNCTION(ZemVariantfeatMdlGet, (const ZemFeature*, feature), (ZemMdl*, model))
// An inheritance feature copies the geometry of another model into its own model. Converts the id
// that an item has in the other model into the id of its copy.
ZEM_FUNCTION(ZemVariantfeatItemidFromInheritidGet, (const ZemFeature*, feature), (int, itemType),
             (int, inheritedId), (int*, id))

#endif
