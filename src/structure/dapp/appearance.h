// Appearances and what they are made of: materials, textures and image references.
//
// Each record may belong to one table (file.h), which keeps equal ones once. Materials, textures
// and image references that an appearance points at belong to the table, not to the appearance:
// add them there, and delete your own when the table answers with an equal one.
//
// Comparisons return 0 for equal. Colours count as equal when they give the same bytes.
// Fill a record before you add it: a table finds its entries by content.
//
// The appearance that stands for "none, drawn as wireframe" is dotDefaultAppearance
// (mesh/dot/lod.h).
#pragma once

#include <cstdint>

struct dappFile;

struct dappMaterial {
  dappMaterial* next;
  dappFile* owner;  // null outside a table; likewise below
  float ambient[3];
  float diffuse[3];
  float specular[3];
  float shininess;
  float emissive[3];
  float opacity;  // 1 hides what is behind
};

struct dappTexture {
  dappTexture* next;
  dappFile* owner;
  char* name;      // of the image file
  char* fileName;  // of the detail texture
  float matrix[16];
  uint32_t minify;   // 1 to 8
  uint32_t magnify;  // 1 to 5
  uint8_t clampU;
  uint8_t clampV;
};

struct dappImageRef {
  dappImageRef* next;
  dappFile* owner;
  char* name;
  uint32_t values[2];
  uint8_t bytes[2];
};

struct dappAppearance {
  dappAppearance* next;
  dappFile* owner;
  char* name;
  dappMaterial* material;
  float parameter;
  uint32_t setting;
  dappImageRef* imageRef;
  dappTexture* diffuseTexture;
  uint8_t flag;  // 1 at first
  dappTexture* opacityTexture;
  dappTexture* environmentTexture;
  dappTexture* bumpTexture;
  dappAppearance* forward;  // what replaces it while tables are merged or copied
  uint32_t extra;
  uint32_t order;  // grows along the table's list
};

void dappInit();  // registers the module once

// ---- Colours

int dappColourCompare(const float a[3], const float b[3]);

// ---- Materials

dappMaterial* dappMaterialCreate();  // white, opaque, without gloss
dappMaterial* dappMaterialFromColour(const float colour[3]);
dappMaterial* dappMaterialClone(const dappMaterial* material);
void dappMaterialCopyValues(dappMaterial* target, const dappMaterial* source);
int dappMaterialCompare(const dappMaterial* a, const dappMaterial* b);
// Both take it from the appearances of its table too.
void dappMaterialUnlink(dappMaterial* material);
void dappMaterialDelete(dappMaterial* material);

// ---- Textures

dappTexture* dappTextureCreate();
void dappTextureSetName(dappTexture* texture, const char* name);
void dappTextureSetFileName(dappTexture* texture, const char* fileName);
dappTexture* dappTextureClone(const dappTexture* texture);
void dappTextureCopyValues(dappTexture* target, const dappTexture* source);
int dappTextureCompare(const dappTexture* a, const dappTexture* b);
void dappTextureUnlink(dappTexture* texture);
void dappTextureDelete(dappTexture* texture);

// ---- Image references

dappImageRef* dappImageRefCreate();
void dappImageRefSetName(dappImageRef* imageRef, const char* name);
dappImageRef* dappImageRefCopy(const dappImageRef* imageRef);
int dappImageRefCompare(const dappImageRef* a, const dappImageRef* b);
void dappImageRefUnlink(dappImageRef* imageRef);
void dappImageRefDelete(dappImageRef* imageRef);

// ---- Appearances

dappAppearance* dappAppearanceCreate();
void dappAppearanceSetName(dappAppearance* appearance, const char* name);
void dappAppearanceSetDefaultName(dappAppearance* appearance);  // its digest

// A name made of the content, the same in every job: "Dff0000", "DEFAULT". The appearance must have
// a material; null without one. The caller frees the text.
char* dappAppearanceDigest(const dappAppearance* appearance);

int dappAppearanceCompare(const dappAppearance* a, const dappAppearance* b);
void dappAppearanceCopyValues(dappAppearance* target, const dappAppearance* source);
// A copy that refers to the equal materials and textures of `table`. Not added to it.
dappAppearance* dappAppearanceCopyToFile(const dappAppearance* appearance, dappFile* table);
void dappAppearanceUnlink(dappAppearance* appearance);
void dappAppearanceDelete(dappAppearance* appearance);
