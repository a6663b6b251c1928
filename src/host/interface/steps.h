// Steps of a process assembly: features whose data stand in a tree of elements.
#ifndef ZEM_STEPS_H
#define ZEM_STEPS_H

#include "host/interface/common.h"

using ZemElemtree = struct ZemElemtreeObject*;
using ZemElempath = struct ZemElempathObject*;
using ZemElement = struct ZemElementObject*;
using ZemValue = struct ZemValueObject*;

// Elements of a step.
enum ZemStepElement : int {
  ZEM_STEP_COMPONENTS = 278,
  ZEM_STEP_DESCRIPTION = 279,  // one text for each line
  ZEM_STEP_SIMPREP = 280,
  ZEM_STEP_EXPLODE = 281,
  ZEM_STEP_TYPE_NAME = 283,  // of a general step
  ZEM_STEP_ITEMS = 284,      // of a general step
  ZEM_STEP_TIME = 285,
  ZEM_STEP_COST = 286,
  ZEM_STEP_TYPE = 613,
};

// Values of the element ZEM_STEP_TYPE.
enum ZemStepType : int {
  ZEM_STEP_ASSEMBLE = 0,
  ZEM_STEP_DISASSEMBLE = 1,
  ZEM_STEP_REASSEMBLE = 2,
  ZEM_STEP_REPOSITION = 3,
  ZEM_STEP_GENERAL = 4,
  ZEM_STEP_SURFACE = 5,
  ZEM_STEP_VOLUME = 6,
  ZEM_STEP_MFG_MODEL = 7,
};

struct ZemElempathItem {
  int32_t type;  // 1: `id` names an element
  int32_t id;
};

enum ZemValueType : int {
  ZEM_VALUE_INTEGER = 0,
  ZEM_VALUE_DOUBLE = 1,
  ZEM_VALUE_TEXT = 2,
  ZEM_VALUE_SELECTION = 3,
};

struct ZemValuedata {
  int32_t type;  // ZEM_VALUE_...
  union {
    int32_t integer;
    double number;
    const char16_t* text;  // owned by the host
    ZemSelection selection;
  };
};

using ZemCompFilter = int (*)(const ZemAsmcomppath* path, ZemMdl model, void* data);
// Called twice for each component: before the components below it (`descending` is 1) and after
// them (0).
using ZemCompAction = int (*)(const ZemAsmcomppath* path, ZemMdl model, int descending, void* data);

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemProcstepVisit, (ZemMdl, model), (ZemItemAction, action), (ZemItemFilter, filter),
             (void*, data))
ZEM_FUNCTION(ZemProcstepActiveGet, (ZemMdl, model), (ZemFeature*, step))
ZEM_FUNCTION(ZemProcstepActiveSet, (ZemMdl, model), (const ZemFeature*, step))
ZEM_FUNCTION(ZemProcstepNumberGet, (ZemMdl, model), (const ZemFeature*, step), (int*, number))
ZEM_FUNCTION(ZemExpldstateActivate, (ZemMdl, model), (const ZemModelitem*, state))
ZEM_FUNCTION(ZemSolidDispCompVisit, (ZemMdl, model), (ZemCompAction, action),
             (ZemCompFilter, filter), (void*, data))
ZEM_FUNCTION(ZemSolidDisplay, (ZemMdl, model))

ZEM_FUNCTION(ZemFeatureElemtreeCreate, (const ZemFeature*, feature), (ZemElemtree*, tree))
ZEM_FUNCTION(ZemElempathAlloc, (ZemElempath*, path))
ZEM_FUNCTION(ZemElempathDataSet, (ZemElempath, path), (const ZemElempathItem*, items), (int, count))
ZEM_FUNCTION(ZemElempathFree, (ZemElempath*, path))
ZEM_FUNCTION(ZemElemtreeElementGet, (ZemElemtree, tree), (ZemElempath, path),
             (ZemElement*, element))
// Appends the values to `values`, an array that the caller has made with ZemArrayAlloc.
ZEM_FUNCTION(ZemElementValuesGet, (ZemElement, element), (ZemValue**, values))
ZEM_FUNCTION(ZemValueDataGet, (ZemValue, value), (ZemValuedata*, data))

#endif
