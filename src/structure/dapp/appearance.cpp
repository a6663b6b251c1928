#include "structure/dapp/appearance.h"

#include <cmath>
#include <cstring>

#include "foundation/dpg/init.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "structure/dapp/index.h"

namespace {

// Returns `value` times `scale`, rounded to a byte. Colours that give the same bytes count as
// equal.
uint8_t toByte(float value, float scale) {
  constexpr float kLimit = 1e9f;  // far above any colour; the comparison below also rejects NaN
  const float scaled = scale * value + 0.5f;
  if (!(std::fabs(scaled) < kLimit)) return 0;
  return static_cast<uint8_t>(static_cast<int64_t>(scaled));
}

void appendBytes(std::string* key, const void* data, size_t size) {
  key->append(static_cast<const char*>(data), size);
}

// Appends a text to the key by which equal materials, textures and image references are found. Null
// and an empty text give different keys.
void appendText(std::string* key, const char* text) {
  if (text) {
    key->push_back('t');
    key->append(text);
  }
  key->push_back('\0');
}

void appendColour(std::string* key, const float colour[3]) {
  for (int i = 0; i < 3; i++) key->push_back(static_cast<char>(toByte(colour[i], 255)));
}

void appendHex(std::string* text, uint8_t byte) {
  static const char digits[] = "0123456789abcdef";
  text->push_back(digits[byte >> 4]);
  text->push_back(digits[byte & 15]);
}

void setColour(float target[3], float red, float green, float blue) {
  target[0] = red;
  target[1] = green;
  target[2] = blue;
}

const float kWhite[3] = {1, 1, 1};
const float kBlack[3] = {0, 0, 0};

// Copies all fields of a material, texture, image reference or appearance, except the list link
// `next` and the `owner`.
template <class T>
void copyFields(T* target, const T* source) {
  T* next = target->next;
  dappFile* owner = target->owner;
  *target = *source;
  target->next = next;
  target->owner = owner;
}

// Compares two materials, textures or image references by content. Returns 0 if they are equal,
// else 1.
template <class T>
int compareByKey(const T* a, const T* b) {
  if (a == b) return 0;
  return a && b && dappKey(a) == dappKey(b) ? 0 : 1;
}

}  // namespace

std::string dappColourHex(const float colour[3]) {
  std::string text;
  for (int i = 0; i < 3; i++) appendHex(&text, toByte(colour[i], 255));
  return text;
}

void dappInit() {
  static bool done;
  if (done) return;
  done = true;
  dpgInit();
  dpgMonitorModuleSetInfo(dpgMonitorModuleRegister("dapp"), "Appearance File Library", DPG_VERSION);
}

std::string dappKey(const dappMaterial* material) {
  std::string key;
  appendColour(&key, material->ambient);
  appendColour(&key, material->diffuse);
  appendColour(&key, material->specular);
  appendColour(&key, material->emissive);
  key.push_back(static_cast<char>(toByte(material->shininess, 2)));
  key.push_back(static_cast<char>(toByte(material->opacity, 255)));
  return key;
}

std::string dappKey(const dappTexture* texture) {
  std::string key;
  appendText(&key, texture->name);
  appendText(&key, texture->fileName);
  appendBytes(&key, texture->matrix, sizeof texture->matrix);
  appendBytes(&key, &texture->minify, sizeof texture->minify);
  appendBytes(&key, &texture->magnify, sizeof texture->magnify);
  key.push_back(static_cast<char>(texture->clampU));
  key.push_back(static_cast<char>(texture->clampV));
  return key;
}

std::string dappKey(const dappImageRef* imageRef) {
  std::string key;
  appendText(&key, imageRef->name);
  appendBytes(&key, imageRef->values, sizeof imageRef->values);
  appendBytes(&key, imageRef->bytes, sizeof imageRef->bytes);
  return key;
}

std::string dappKey(const dappAppearance* appearance) {
  return appearance->name ? appearance->name : "";
}

int dappColourCompare(const float a[3], const float b[3]) {
  for (int i = 0; i < 3; i++) {
    if (toByte(a[i], 255) != toByte(b[i], 255)) return 1;
  }
  return 0;
}

// ---- Materials

dappMaterial* dappMaterialCreate() {
  auto* material = static_cast<dappMaterial*>(dpgCalloc(1, sizeof(dappMaterial)));
  setColour(material->ambient, 1, 1, 1);
  setColour(material->diffuse, 1, 1, 1);
  material->opacity = 1;
  return material;
}

dappMaterial* dappMaterialFromColour(const float colour[3]) {
  dappMaterial* material = dappMaterialCreate();
  setColour(material->ambient, colour[0], colour[1], colour[2]);
  setColour(material->diffuse, 0.85f * colour[0], 0.85f * colour[1], 0.85f * colour[2]);
  setColour(material->specular, 0.8f, 0.8f, 0.8f);
  material->shininess = 32;
  return material;
}

dappMaterial* dappMaterialClone(const dappMaterial* material) {
  dappMaterial* clone = dappMaterialCreate();
  dappMaterialCopyValues(clone, material);
  return clone;
}

void dappMaterialCopyValues(dappMaterial* target, const dappMaterial* source) {
  if (target == source) return;
  dappChange(target, [&] { copyFields(target, source); });
}

int dappMaterialCompare(const dappMaterial* a, const dappMaterial* b) { return compareByKey(a, b); }

void dappMaterialUnlink(dappMaterial* material) {
  if (!material || !material->owner) return;
  for (dappAppearance* a = material->owner->appearances.first; a; a = a->next) {
    if (a->material == material) a->material = nullptr;
  }
  dappRemove(material);
}

void dappMaterialDelete(dappMaterial* material) {
  dappMaterialUnlink(material);
  free(material);
}

// ---- Textures

dappTexture* dappTextureCreate() {
  auto* texture = static_cast<dappTexture*>(dpgCalloc(1, sizeof(dappTexture)));
  for (int i = 0; i < 16; i += 5) texture->matrix[i] = 1;
  return texture;
}

void dappTextureSetName(dappTexture* texture, const char* name) {
  dappChange(texture, [&] { dpgReplaceText(&texture->name, name); });
}

void dappTextureSetFileName(dappTexture* texture, const char* fileName) {
  dappChange(texture, [&] { dpgReplaceText(&texture->fileName, fileName); });
}

dappTexture* dappTextureClone(const dappTexture* texture) {
  dappTexture* clone = dappTextureCreate();
  dappTextureCopyValues(clone, texture);
  return clone;
}

void dappTextureCopyValues(dappTexture* target, const dappTexture* source) {
  if (target == source) return;
  dappChange(target, [&] {
    free(target->name);
    free(target->fileName);
    copyFields(target, source);
    target->name = dpgStrdup(source->name);
    target->fileName = dpgStrdup(source->fileName);
  });
}

int dappTextureCompare(const dappTexture* a, const dappTexture* b) { return compareByKey(a, b); }

void dappTextureUnlink(dappTexture* texture) {
  if (!texture || !texture->owner) return;
  for (dappAppearance* a = texture->owner->appearances.first; a; a = a->next) {
    for (dappTexture** slot :
         {&a->diffuseTexture, &a->opacityTexture, &a->environmentTexture, &a->bumpTexture}) {
      if (*slot == texture) *slot = nullptr;
    }
  }
  dappRemove(texture);
}

void dappTextureDelete(dappTexture* texture) {
  if (!texture) return;
  dappTextureUnlink(texture);
  free(texture->name);
  free(texture->fileName);
  free(texture);
}

// ---- Image references

dappImageRef* dappImageRefCreate() {
  return static_cast<dappImageRef*>(dpgCalloc(1, sizeof(dappImageRef)));
}

void dappImageRefSetName(dappImageRef* imageRef, const char* name) {
  dappChange(imageRef, [&] { dpgReplaceText(&imageRef->name, name); });
}

dappImageRef* dappImageRefCopy(const dappImageRef* imageRef) {
  dappImageRef* copy = dappImageRefCreate();
  copyFields(copy, imageRef);
  copy->name = dpgStrdup(imageRef->name);
  return copy;
}

int dappImageRefCompare(const dappImageRef* a, const dappImageRef* b) { return compareByKey(a, b); }

void dappImageRefUnlink(dappImageRef* imageRef) {
  if (!imageRef || !imageRef->owner) return;
  for (dappAppearance* a = imageRef->owner->appearances.first; a; a = a->next) {
    if (a->imageRef == imageRef) a->imageRef = nullptr;
  }
  dappRemove(imageRef);
}

void dappImageRefDelete(dappImageRef* imageRef) {
  if (!imageRef) return;
  dappImageRefUnlink(imageRef);
  free(imageRef->name);
  free(imageRef);
}

// ---- Appearances

dappAppearance* dappAppearanceCreate() {
  auto* appearance = static_cast<dappAppearance*>(dpgCalloc(1, sizeof(dappAppearance)));
  appearance->flag = 1;
  return appearance;
}

void dappAppearanceSetName(dappAppearance* appearance, const char* name) {
  dappChange(appearance, [&] { dpgReplaceText(&appearance->name, name); });
}

void dappAppearanceSetDefaultName(dappAppearance* appearance) {
  dpgOwned<char> digest(dappAppearanceDigest(appearance));
  if (digest) dappAppearanceSetName(appearance, digest.get());
}

char* dappAppearanceDigest(const dappAppearance* appearance) {
  const dappMaterial* material = appearance->material;
  if (!material) return nullptr;

  std::string digest;
  if (dappColourCompare(material->ambient, kWhite) != 0) {
    digest += 'A' + dappColourHex(material->ambient);
  }
  if (dappColourCompare(material->diffuse, kWhite) != 0) {
    digest += 'D' + dappColourHex(material->diffuse);
  }
  const uint8_t shininess = toByte(material->shininess, 2);
  if (shininess || dappColourCompare(material->specular, kBlack) != 0) {
    digest += 'S' + dappColourHex(material->specular);
    appendHex(&digest, shininess);
  }
  if (dappColourCompare(material->emissive, kBlack) != 0) {
    digest += 'E' + dappColourHex(material->emissive);
  }
  const uint8_t opacity = toByte(material->opacity, 255);
  if (opacity < 255) {
    digest += 'O';
    appendHex(&digest, opacity);
  }
  if (const dappTexture* texture = appearance->diffuseTexture) {
    digest += 'T';
    if (texture->name) digest += texture->name;
    if (texture->clampU || texture->clampV) {
      digest += static_cast<char>('0' + texture->clampU);
      digest += static_cast<char>('0' + texture->clampV);
    }
  }
  if (appearance->imageRef) {
    digest += 'L';
    if (appearance->imageRef->name) digest += appearance->imageRef->name;
  }
  return dpgStrdup(digest.empty() ? "DEFAULT" : digest.c_str());
}

int dappAppearanceCompare(const dappAppearance* a, const dappAppearance* b) {
  if (a == b) return 0;
  if (!a || !b) return 1;
  return dpgStrcmp(a->name, b->name) != 0 || !dappHaveSameContent(a, b);
}

bool dappHaveSameContent(const dappAppearance* a, const dappAppearance* b) {
  return dappMaterialCompare(a->material, b->material) == 0 && a->parameter == b->parameter &&
         a->setting == b->setting && dappImageRefCompare(a->imageRef, b->imageRef) == 0 &&
         dappTextureCompare(a->diffuseTexture, b->diffuseTexture) == 0 &&
         dappTextureCompare(a->opacityTexture, b->opacityTexture) == 0 &&
         dappTextureCompare(a->environmentTexture, b->environmentTexture) == 0 &&
         dappTextureCompare(a->bumpTexture, b->bumpTexture) == 0 && a->flag == b->flag;
}

void dappAppearanceCopyValues(dappAppearance* target, const dappAppearance* source) {
  if (target == source) return;
  dappChange(target, [&] {
    free(target->name);
    copyFields(target, source);
    target->name = dpgStrdup(source->name);
  });
}

void dappAppearanceUnlink(dappAppearance* appearance) {
  if (appearance) dappRemove(appearance);
}

void dappAppearanceDelete(dappAppearance* appearance) {
  if (!appearance) return;
  dappRemove(appearance);
  free(appearance->name);
  free(appearance);
}
