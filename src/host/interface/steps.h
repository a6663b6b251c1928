// Steps of a process assembly, which describes how a product is put together. Each step is a
// feature whose data stand in a tree of elements.
#ifndef ZEM_STEPS_H
#define ZEM_STEPS_H

#include "host/interface/common.h"

using ZemElemtree = struct ZemElemtreeObject*;
using ZemElempath = struct ZemElempathObject*;
using ZemElement = struct ZemElementObject*;
using ZemValue = struct ZemValueObject*;

// A step is a feature that describes one action when a product is put together. Its data are a tree
// of elements, such as the description and the cost. These numbers identify the elements.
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

// The kinds of steps in a process assembly, which describes how a product is put together. The
// element ZEM_STEP_TYPE of a step has one of these values.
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
// A callback for each component below an assembly. It is called twice for a component: with
// `descending` 1 before the components inside it, and with `descending` 0 after them.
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
// Appends the values of an element in the data of an assembly step to `values`, an array that the
// caller has made with ZemArrayAlloc.
ZEM_FUNCTION(ZemElementValuesGet, (ZemElement, element), (ZemValue**, values))
ZEM_FUNCTION(ZemValueDataGet, (ZemValue, value), (ZemValuedata*, data))

#endif
