// Colours, appearances and textures.
#ifndef ZEM_APPEARANCES_H
#define ZEM_APPEARANCES_H

#include "host/interface/common.h"

using ZemImage = struct ZemImageObject*;

struct ZemColor {
  int32_t method;  // 1: `index` into the colour map; 2: `rgb`
  union {
    int32_t index;
    double rgb[3];
  };
};

// How a surface looks. All factors and colours run from 0 to 1.
struct ZemAppearanceProps {
  double ambient, diffuse, highlight;
  double shininess;
  double transparency;
  double color[3];
  double highlightColor[3];
  double reserved;
  char16_t name[ZEM_NAME_SIZE];
};

struct ZemTexturePlacement {
  int32_t projection;  // 0: no projection
  int32_t textureType;
  double values[12];
};

struct ZemTextureProps {
  char textureName[ZEM_PATH_SIZE];
  char fileName[ZEM_PATH_SIZE];
};

// A component, or an item of one, to which an assembly gives an appearance of its own.
struct ZemAppliedItem {
  ZemModelitem item;
  char16_t name[ZEM_NAME_SIZE];
  ZemAsmcomppath path;
};

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemSurfaceSideAppearancepropsGet, (const ZemModelitem*, item), (int, side),
             (ZemAppearanceProps*, properties))
ZEM_FUNCTION(ZemSurfaceSideTexturepropsGet, (const ZemModelitem*, item), (int, side),
             (ZemTextureProps*, properties))
ZEM_FUNCTION(ZemSurfaceSideTextureplacementpropsGet, (const ZemModelitem*, item), (int, side),
             (ZemTexturePlacement**, placements))
ZEM_FUNCTION(ZemMdlVisibleSideAppearancepropsGet, (const ZemModelitem*, item),
             (const ZemAsmcomppath*, path), (int, side), (ZemAppearanceProps*, properties))
ZEM_FUNCTION(ZemMdlAppliedSurfacepropsGet, (ZemMdl, model), (ZemAppliedItem**, items),
             (ZemAppearanceProps**, properties), (ZemTexturePlacement**, placements),
             (void**, unknown))
ZEM_FUNCTION(ZemMdlAppliedTextureplacementpropsArrayFree, (ZemTexturePlacement**, placements))
ZEM_FUNCTION(ZemSurfpropsGetTextureMatrix, (ZemMdl, model), (int, itemType), (int, id), (int, side),
             (ZemPoint3d*, matrix))
ZEM_FUNCTION(ZemTexturePathGet, (const char16_t*, textureName), (int, unused), (char16_t*, path),
             (int*, isTemporary))
ZEM_FUNCTION(ZemTextureResetSearchpath)
ZEM_FUNCTION(ZemColormapGet, (int, index), (double*, rgb))

#endif
