// Appearances and the records that they point at: materials, textures and image references.
//
// A record may belong to one table (file.h), which keeps only one of several equal records. The
// materials, textures and image references of an appearance must belong to its table: add them
// there first, and delete your own record when the table returns an equal one.
//
// Fill a record before you add it, because a table finds its records by content. Comparisons return
// 0 for equal records. Colours are equal when they round to the same bytes.
//
// dotDefaultAppearance (mesh/dot/lod.h) stands for "no appearance, drawn as wireframe".
#pragma once

#include <cstdint>

struct dappFile;

struct dappMaterial {
  dappMaterial* next;
  dappFile* owner;  // the table that holds the record, or null
  float ambient[3];
  float diffuse[3];
  float specular[3];
  float shininess;
  float emissive[3];
  float opacity;  // 1: opaque
};

struct dappTexture {
  dappTexture* next;
  dappFile* owner;
  char* name;      // of the image file
  char* fileName;  // of the detail texture's file
  float matrix[16];
  uint32_t minify;   // 1 to 8: index in the writers' list of filters
  uint32_t magnify;  // 1 to 5, likewise for magnification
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
  uint8_t flag;  // initially 1
  dappTexture* opacityTexture;
  dappTexture* environmentTexture;
  dappTexture* bumpTexture;
  dappAppearance* forward;  // its counterpart in another table, while tables are merged or copied
  uint32_t extra;
  uint32_t order;  // increases along the table's list
};

void dappInit();  // registers the module; further calls do nothing

// ---- Colours

int dappColourCompare(const float a[3], const float b[3]);

// ---- Materials

dappMaterial* dappMaterialCreate();  // white, opaque, without gloss
dappMaterial* dappMaterialFromColour(const float colour[3]);
dappMaterial* dappMaterialClone(const dappMaterial* material);
void dappMaterialCopyValues(dappMaterial* target, const dappMaterial* source);
int dappMaterialCompare(const dappMaterial* a, const dappMaterial* b);
// dappMaterialUnlink removes a material from the appearance table that owns it, and from the
// appearances in this table, but doesn't free it. dappMaterialDelete does the same and frees the
// material.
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
void dappAppearanceSetDefaultName(dappAppearance* appearance);  // sets dappAppearanceDigest as name

// Returns a name that is made from the appearance's content, such as "Dff0000" or "DEFAULT". Equal
// appearances get the same name in every job. Returns null if the appearance has no material. The
// caller frees the text.
char* dappAppearanceDigest(const dappAppearance* appearance);

int dappAppearanceCompare(const dappAppearance* a, const dappAppearance* b);
void dappAppearanceCopyValues(dappAppearance* target, const dappAppearance* source);
// Returns a copy of an appearance for use with another appearance table. The copy refers to those
// materials, textures and image references of `table` that equal the original's. The copy itself
// isn't added to `table`.
dappAppearance* dappAppearanceCopyToFile(const dappAppearance* appearance, dappFile* table);
void dappAppearanceUnlink(dappAppearance* appearance);
void dappAppearanceDelete(dappAppearance* appearance);
