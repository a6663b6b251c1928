// Simplified representations: which components of an assembly are shown, and how.
#ifndef ZEM_REPRESENTATIONS_H
#define ZEM_REPRESENTATIONS_H

#include "host/interface/common.h"

using ZemSimprep = ZemModelitem;  // of type ZEM_ITEM_SIMPREP

enum ZemSimprepActionType : int {
  ZEM_SIMPREP_DEFAULT = 0,
  ZEM_SIMPREP_REVERSE = 1,
  ZEM_SIMPREP_INCLUDE = 2,
  ZEM_SIMPREP_EXCLUDE = 3,
  ZEM_SIMPREP_SUBSTITUTE = 4,
  ZEM_SIMPREP_GEOMETRY = 5,
  ZEM_SIMPREP_GRAPHICS = 6,
  ZEM_SIMPREP_NONE = 7,
  ZEM_SIMPREP_AUTOMATIC = 10,
};

// A simplified representation is a saved choice of what an assembly shows. It can replace a
// component, and these codes say by what.
enum ZemSubstitutionType : int32_t {
  ZEM_SUBSTITUTE_COMPONENT = 1,
  ZEM_SUBSTITUTE_PART_SIMPREP = 2,      // the same part in one of its own representations
  ZEM_SUBSTITUTE_ASSEMBLY_SIMPREP = 3,  // the same sub-assembly in one of its own
  ZEM_SUBSTITUTE_OTHER_COMPONENT = 4,
};

// What a simplified representation shows in place of a component: another component, or a
// representation of the component's model. Only used when the type of the component's
// ZemSimprepAction is ZEM_SIMPREP_SUBSTITUTE.
struct ZemSimprepSubstitution {
  int32_t type;  // ZEM_SUBSTITUTE_...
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
  int32_t pathLength;  // -1: there is no path, and `itemId` names the item
  int32_t path[25];
  int32_t itemId;
  ZemSimprepAction action;
};

struct ZemSimprepdata {
  char16_t name[ZEM_NAME_SIZE];
  int32_t isTemporary;
  int32_t defaultAction;
  ZemSimprepdataItem* items;  // an array: ZemArraySizeGet tells its size
};

static_assert(sizeof(ZemSimprepAction) == 136);
static_assert(sizeof(ZemSimprepdataItem) == 248);

using ZemSimprepdataItemFilter = int (*)(const ZemSimprepdataItem* item, void* data);
using ZemSimprepdataItemAction = int (*)(const ZemSimprepdataItem* item, int status, void* data);

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemSolidSimprepVisit, (ZemMdl, model), (ZemItemFilter, filter),
             (ZemItemAction, action), (void*, data))
ZEM_FUNCTION(ZemSimprepInit, (const char16_t*, name), (int, id), (ZemMdl, model),
             (ZemSimprep*, simprep))
ZEM_FUNCTION(ZemSimprepActiveGet, (ZemMdl, model), (ZemSimprep*, simprep))
ZEM_FUNCTION(ZemSimprepActivate, (ZemMdl, model), (const ZemSimprep*, simprep))
ZEM_FUNCTION(ZemSimprepTypeGet, (const ZemSimprep*, simprep), (int*, type))
ZEM_FUNCTION(ZemSimprepIsDefault, (const ZemSimprep*, simprep), (int*, flag))
ZEM_FUNCTION(ZemSimprepdataGet, (const ZemSimprep*, simprep), (ZemSimprepdata**, data))
ZEM_FUNCTION(ZemSimprepdataSet, (const ZemSimprep*, simprep), (const ZemSimprepdata*, data))
ZEM_FUNCTION(ZemSimprepdataAlloc, (const char16_t*, name), (int, isTemporary), (int, defaultAction),
             (ZemSimprepdata**, data))
ZEM_FUNCTION(ZemSimprepdataitemAdd, (ZemSimprepdata*, data), (const ZemSimprepdataItem*, item))
ZEM_FUNCTION(ZemSimprepdataFree, (ZemSimprepdata**, data))
ZEM_FUNCTION(ZemAssemblySimprepMdlnameRetrieve, (const char16_t*, name), (int, type),
             (const char16_t*, simprepName), (const ZemSimprepdata*, data), (ZemMdl*, model))
ZEM_FUNCTION(ZemAssemblySimprepRetrieve, (const char16_t*, name), (const char16_t*, simprepName),
             (const ZemSimprepdata*, data), (ZemMdl*, model))
ZEM_FUNCTION(ZemSimprepSubstitutionNameGet, (const ZemSimprep*, simprep),
             (const ZemSimprepdataItem*, item), (char16_t*, name))
// Loads the part with this name and type in its simplified representation `simprepName`. The result
// is a separate model.
ZEM_FUNCTION(ZemSimprepMdlnameRetrieve, (const char16_t*, name), (int, type), (int, unused),
             (const char16_t*, simprepName), (ZemMdl*, model))
ZEM_FUNCTION(ZemGraphicsSimprepRetrieve, (const char16_t*, name), (ZemMdl*, model))
ZEM_FUNCTION(ZemGeomSimprepRetrieve, (const char16_t*, name), (ZemMdl*, model))

#endif
